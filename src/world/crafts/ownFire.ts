/** Campfires that the player lights with a tinderbox and wood. They can be used for cooking. */

import * as v from 'valibot';
import { savedForm, section } from '../../core/saveSection';
import { moment, type Value } from '../../core/schema';
import type { Vec3 } from '../../core/units';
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

/** A burning fire in a save. `at` is in metres from the corner of the map pixel `x`, `y`. */
const SAVED_FIRE = v.object({
  until: moment('minutes'),
  x: v.number(),
  y: v.number(),
  at: v.tuple([v.number(), v.number(), v.number()]),
});
type SavedFire = Value<typeof SAVED_FIRE>;
const SAVED = savedForm('campfire', v.nullable(SAVED_FIRE));

interface Fire {
  /** Game minute at which it burns out. */
  readonly until: number;
  readonly locate: () => Vec3;
  readonly putOut: () => void;
}

export class OwnFire {
  #fire: Fire | null = null;
  /** Lit in the first time step after loading, when the land is there. */
  #saved: SavedFire | null = null;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fires: OpenFires,
    /** Takes gathered wood. False if there is none. */
    private readonly burnGathered: (fuel: readonly number[]) => boolean,
  ) {
    world.crafts.useTool.answer('ownFire', (item) =>
      item.templateIndex === TINDERBOX ? this.#light() : null,
    );
    this.#undo = [
      world.played.on(() => {
        if (this.#saved) this.#relight(this.#saved);
        if (this.#fire && world.clock.ownMinutes > this.#fire.until) this.#douse();
      }),
      world.departing.on(() => this.#douse()),
    ];
  }

  #light(): string {
    const { controller, body, player, clock } = this.world;
    const spot = dryGroundAhead(this.world, DISTANCE_M);
    if (controller.mode !== 'exterior' || body.isPlayerSwimming || !spot) return t('prof.fire.notHere');
    const wood = player.items.find((item) => mayPartWith(item) && FUEL.includes(item.templateIndex));
    if (!(wood && takeFromList(player.items, wood, 1)) && !this.burnGathered(FUEL))
      return t('prof.fire.noWood');
    this.#burn(spot, clock.ownMinutes + BURN_MINUTES);
    return t('prof.fire.lit');
  }

  #burn(spot: Vec3, until: number): void {
    this.#douse();
    const locate = this.world.origin.follow(spot);
    this.#fire = { until, locate, putOut: this.fires.light(CAMP_FIRE, [spot]) };
  }

  #relight({ until, x, y, at }: SavedFire): void {
    const corner = this.world.streamer.pixelTranslation(x, y);
    this.#burn([corner[0] + at[0], corner[1] + at[1], corner[2] + at[2]], until);
  }

  #douse(): void {
    this.#fire?.putOut();
    this.#fire = null;
    this.#saved = null;
  }

  readonly section = section(SAVED, {
    write: () => {
      if (!this.#fire) return this.#saved;
      const { until, locate } = this.#fire;
      const { streamer } = this.world;
      const { x, y } = streamer.current;
      const [corner, at] = [streamer.pixelTranslation(x, y), locate()];
      return { until, x, y, at: [at[0] - corner[0], at[1] - corner[1], at[2] - corner[2]] as const };
    },
    load: (saved) => {
      this.#douse();
      this.#saved = saved;
    },
  });

  end(): void {
    this.#douse();
    for (const undo of this.#undo) undo();
  }
}
