/** Beasts that the player felled can be skinned: whoever holds the button draws the knife, a short press searches the body. */

import { hideOf, skinned } from '../../rules/crafts/catches';
import { GentleHold } from '../../rules/crafts/hands/gentle';
import { Trace } from '../../rules/crafts/hands/trace';
import { gatherXp, hasTool } from '../../rules/crafts/nodes';
import { rankIn } from '../../rules/crafts/professions';
import type { Foe } from '../../scenes/foes/foe';
import type { ItemPile } from '../../scenes/foes/itemPiles';
import { input } from '../../systems/input/input';
import { readSetting } from '../../systems/settings/settings';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';
import type { Work } from './work';

/** Seconds after which a press was meant for the knife. */
const HELD = 0.28;

export class Hunting {
  /** Felled by the player and not skinned yet. */
  readonly #game = new WeakSet<Foe>();
  #pressed: { readonly foe: Foe; readonly search: () => void; seconds: number } | null = null;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: WorldRuntime,
    private readonly fights: Fights,
    private readonly work: Work,
  ) {
    const { hooks } = world;
    hooks.guardedPile.add('usual', (pile, changed) => this.#reach(pile, changed));
    this.#undo = [
      hooks.foeDied.on((foe, byPlayer) => {
        if (byPlayer && hideOf(foe.entity.name)) this.#game.add(foe);
      }),
      world.played.on((seconds) => this.#wait(seconds)),
    ];
  }

  #reach(pile: ItemPile, changed: () => void): true | null {
    const { world, work } = this;
    const foe = this.fights.stage?.foes.find(({ key }) => key === pile.key);
    const hide = foe && this.#game.has(foe) ? hideOf(foe.entity.name) : undefined;
    const can = hide && rankIn(work.record.practice, 'hunting') >= hide.rank;
    if (!foe || !can || !hasTool(world.player, 'Skinning Knife') || world.hooks.inBattle()) return null;
    this.#pressed = { foe, seconds: 0, search: () => world.hooks.openPile(pile, changed) };
    return true;
  }

  #wait(seconds: number): void {
    const pressed = this.#pressed;
    if (!pressed) return;
    pressed.seconds += seconds;
    if (!input.held('activate')) {
      this.#pressed = null;
      pressed.search();
    } else if (pressed.seconds >= HELD) {
      this.#pressed = null;
      this.#skin(pressed.foe);
    }
  }

  #skin(foe: Foe): void {
    const { work } = this;
    const hide = hideOf(foe.entity.name)!;
    work.gathering.begin({
      hand: readSetting('Gameplay', 'GentleHands')
        ? new GentleHold({ first: 'hold.hold', meanwhile: 'hold.skinning' })
        : new Trace(Math.random),
      at: foe.feet,
      up: 0.15,
      done: (end) => {
        if (!this.#game.delete(foe)) return;
        const isClean = end === 'clean';
        work.gain('hunting', skinned(hide, isClean, Math.random), gatherXp(hide.rank, isClean));
      },
    });
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
