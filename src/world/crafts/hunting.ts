/** Skinning animals: holding the use button starts skinning, a short press searches the body. A tap on the screen skins. */

import { GREAT_BEASTS, hideOf, skinned } from '../../rules/crafts/catches';
import { GentleHold } from '../../rules/crafts/minigames/gentle';
import { Trace } from '../../rules/crafts/minigames/trace';
import { gatherXp, hasTool } from '../../rules/crafts/nodes';
import { rankIn } from '../../rules/crafts/professions';
import { greatToday } from '../../rules/crafts/workRecord';
import type { Foe } from '../../scenes/foes/foe';
import type { ItemPile } from '../../scenes/foes/itemPiles';
import { input } from '../../systems/input/input';
import { readSetting } from '../../systems/settings/settings';
import { t } from '../../text/textManager';
import { nameOfUseKey } from '../../ui/crafts/reticleHand';
import type { Fights } from '../fights/fights';
import type { Uses } from '../uses';
import type { Work } from './work';

/** Seconds after which a press starts skinning. */
const HOLD_S = 0.28;
/** Greatest distance in metres between a body and the thing that the player looks at on it. */
const MAX_OFFSET_M = 1;
const KNIFE = 'Skinning Knife';

export class Hunting {
  /**
   * A press on a body that can be skinned, while it is still open whether it means skinning or
   * searching. Null at other times.
   */
  #pressed: { readonly foe: Foe; readonly search: () => void; seconds: number } | null = null;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<'combat' | 'events' | 'lookedAt' | 'loot' | 'played' | 'player'>,
    private readonly fights: Fights,
    private readonly work: Work,
  ) {
    const { events, loot } = world;
    loot.guarded.answer('hunting', (pile, changed) => this.#reach(pile, changed));
    loot.remainsSign.answer('hunting', (foe, name) => this.#signOf(foe, name));
    // From the quick keys, the knife needs no held button: the player only follows the line.
    work.registerToolUse('hunting', () => {
      // When the player looks at nothing, the Infinity makes every distance infinite, so no body
      // matches and the tool use returns null.
      const [x, , z] = world.lookedAt()?.thing.position ?? [Infinity, 0, 0];
      const foe = this.fights.stage?.foes.find(
        (body) => this.#canSkin(body) && Math.hypot(body.feet[0] - x, body.feet[2] - z) < MAX_OFFSET_M,
      );
      if (!foe) return null;
      this.#skin(foe, true);
      return this.#signOf(foe, this.fights.foeName(foe.entity));
    });
    this.#undo = [
      events.foeDied.on((foe, byPlayer, killer) => {
        // Marks the body once at death. The mark needs both a suitable killer and a kind of foe
        // that has a hide, and `#skin` clears it when the work is done.
        foe.isGame = (byPlayer || Boolean(killer?.ai.companion)) && hideOf(foe.entity) !== undefined;
      }),
      world.played.on((seconds) => this.#wait(seconds)),
    ];
  }

  /**
   * The one test that the quick key, the sign and the use button share, so they agree on which
   * bodies can be skinned.
   */
  #canSkin(foe: Foe): boolean {
    const hide = foe.isGame ? hideOf(foe.entity) : undefined;
    const { world, work } = this;
    return (
      hide !== undefined &&
      rankIn(work.record.practice, 'hunting') >= hide.rank &&
      hasTool(world.player, KNIFE) &&
      !world.combat.inBattle() &&
      !this.#reachedDailyLimit(hide.rank)
    );
  }

  #reachedDailyLimit(rank: number): boolean {
    const { record, worldDay } = this.work;
    // The limit holds only for hides of the great beasts' rank or above. Lesser hides return false
    // here however many were taken today.
    return rank >= GREAT_BEASTS.rank && greatToday(record, worldDay) >= GREAT_BEASTS.most;
  }

  /** With a knife, the name of a body also says whether it can be skinned. */
  #signOf(foe: Foe, name: string): string {
    const hide = foe.isGame ? hideOf(foe.entity) : undefined;
    if (!hide || !hasTool(this.world.player, KNIFE)) return name;
    if (this.#canSkin(foe))
      return input.device === 'touch'
        ? t('prof.skinTap', { name })
        : t('prof.skin', { name, key: nameOfUseKey() });
    if (this.#reachedDailyLimit(hide.rank))
      return t('account.refusal.profHuntHigh', { max: GREAT_BEASTS.most });
    return t('prof.node.needsRank', { name, profession: t('prof.name.hunting'), rank: hide.rank });
  }

  #reach(pile: ItemPile, changed: () => void): true | null {
    // The pile and its body share a key. A pile without a body among the foes gives null, as does
    // a body that can't be skinned.
    const foe = this.fights.stage?.foes.find(({ key }) => key === pile.key);
    if (!foe || !this.#canSkin(foe)) return null;
    // A tap cannot be held. Once the hide is off, the next one searches the body.
    if (input.device === 'touch') {
      this.#skin(foe, true);
      return true;
    }
    // Nothing opens yet. The search is kept as a callback, and `#wait` decides between it and
    // skinning in the following time steps.
    this.#pressed = { foe, seconds: 0, search: () => this.world.loot.open(pile, changed) };
    return true;
  }

  #wait(seconds: number): void {
    const pressed = this.#pressed;
    if (!pressed) return;
    pressed.seconds += seconds;
    // The release is tested before the time. With steps of 0.1 s, a button still held at the third
    // step has 0.3 s, past 0.28, and starts skinning; if it is let go by then, the body is
    // searched instead.
    if (!input.held('activate')) {
      this.#pressed = null;
      pressed.search();
    } else if (pressed.seconds >= HOLD_S) {
      // Cleared first, so that the next step doesn't start the same work again.
      this.#pressed = null;
      this.#skin(pressed.foe, false);
    }
  }

  #skin(foe: Foe, isHeld: boolean): void {
    const { work } = this;
    // Every path here has passed `#canSkin`, which requires a hide, so the value can't be
    // undefined.
    const hide = hideOf(foe.entity)!;
    work.gathering.begin({
      hand: readSetting('Gameplay', 'GentleHands')
        ? new GentleHold({ first: 'hold.hold', meanwhile: 'hold.skinning' })
        : new Trace(Math.random),
      at: foe.feet,
      up: 0.15,
      isHeld,
      // Runs only when the mini-game reaches an end. Work that is broken off leaves `isGame` set,
      // so the same body can be tried again.
      done: (end) => {
        if (!foe.isGame) return;
        // Cleared before the goods are handed out, so one body gives its hide once. An end that
        // isn't clean uses up the body too.
        foe.isGame = false;
        const isClean = end === 'clean';
        const found = skinned(hide, work.handOf('hunting', hide.rank, isClean), Math.random);
        work.gain('hunting', found, gatherXp(hide.rank, isClean), {
          isGreat: hide.rank >= GREAT_BEASTS.rank,
        });
      },
    });
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
