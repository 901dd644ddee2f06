/** Locked doors before the player: opened by a spell that waits for one, or by patience and thin wire. */

import { SOUND } from '../../core/codes/sounds';
import { pickLock } from '../../rules/character/locks';
import { chanceAt, effectType } from '../../rules/magic/effects';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { WorldRuntime } from '../worldRuntime';

const OPEN = effectType('open');
/** What each step of a lock takes off a spell's chance, in percent. */
const RESISTS = 3;
/** Every try takes its time. */
const MINUTES_A_TRY = 1;

/** Lets the player open locks, until the answer is called. */
export function openLocks(world: WorldRuntime): () => void {
  /** Chance of the opening spell that was cast and has met no lock yet. */
  let spell = 0;
  world.hooks.tryLock = (lock, position) => {
    if (spell > 0) {
      const opens = Math.random() * 100 < spell - lock * RESISTS;
      spell = 0;
      if (opens) {
        hudText(t('locks.bySpell'));
        return true;
      }
    }
    world.clock.advance(MINUTES_A_TRY);
    if (!pickLock(world.player, lock)) return false;
    world.playAt(SOUND.LeverPull, position, 0.5);
    hudText(t('locks.picked'));
    return true;
  };
  return world.hooks.spellCast.on(({ effects }) => {
    const opening = effects.find(({ type }) => type === OPEN);
    if (opening) spell = chanceAt(opening, world.player.level);
  });
}
