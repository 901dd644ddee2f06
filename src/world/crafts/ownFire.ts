/** Campfires that the player lights with a tinderbox and wood. They can be used for cooking. */

import { mayPartWith } from '../../rules/items/item';
import { takeFromList } from '../../rules/items/stacks';
import { templateNamed } from '../../rules/items/templates';
import { t } from '../../text/textManager';
import { CAMP_FIRE, type OpenFires } from '../events/openFires';
import { dryGroundAhead } from '../openGround';
import type { WorldRuntime } from '../worldRuntime';

const TINDERBOX = templateNamed('Tinderbox').index;
const FUEL = ['Firewood', 'Pine Log', 'Pine Plank', 'Charcoal'].map((name) => templateNamed(name).index);
/** Game minutes. */
const BURN_MINUTES = 120;
/** Metres in front of the player. */
const DISTANCE_M = 1.7;

export class OwnFire {
  #out: (() => void) | null = null;
  #until = 0;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fires: OpenFires,
    /** Takes wood from the Materials Bag. False if there is none. */
    private readonly fromBag: (fuel: readonly number[]) => boolean,
  ) {
    world.crafts.useTool.answer('ownFire', (item) =>
      item.templateIndex === TINDERBOX ? this.#light() : null,
    );
    this.#undo = [
      world.played.on(() => {
        if (this.#out && world.clock.ownMinutes > this.#until) this.#douse();
      }),
      world.departing.on(() => this.#douse()),
    ];
  }

  #light(): string {
    const { controller, body, player, clock } = this.world;
    const spot = dryGroundAhead(this.world, DISTANCE_M);
    if (controller.mode !== 'exterior' || body.isPlayerSwimming || !spot) return t('prof.fire.notHere');
    const wood = player.items.find((item) => mayPartWith(item) && FUEL.includes(item.templateIndex));
    if (!(wood && takeFromList(player.items, wood, 1)) && !this.fromBag(FUEL)) return t('prof.fire.noWood');
    this.#douse();
    this.#out = this.fires.light(CAMP_FIRE, [spot]);
    this.#until = clock.ownMinutes + BURN_MINUTES;
    return t('prof.fire.lit');
  }

  #douse(): void {
    this.#out?.();
    this.#out = null;
  }

  end(): void {
    this.#douse();
    for (const undo of this.#undo) undo();
  }
}
