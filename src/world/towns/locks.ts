/** Opening locked doors with lockpicks, blows and spells. */

import { SOUND } from '../../core/codes/sounds';
import {
  chanceAgainst,
  type DoorLock,
  type LockWork,
  lockWorkOf,
  MAX_PICKABLE_LOCK,
  needsMoreSkill,
  workLock,
} from '../../rules/character/locks';
import { skillName } from '../../rules/character/skills';
import { RANGE } from '../../rules/entity';
import { USE_REACH } from '../../scenes/things';
import { buzz } from '../../systems/input/haptics';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Fights } from '../fights/fights';
import type { WorldRuntime } from '../worldRuntime';

/** Game minutes per attempt with a lockpick. */
const MINUTES_PER_TRY = 1;
/** Noise of a blow on a door, relative to walking. */
const BLOW_NOISE = 4;
/** Reach of ranged spells in metres. */
const SPELL_REACH = 25;

/** The name of a locked door, with the chance to pick it. */
export function lockLabel(world: WorldRuntime, name: string, lock: DoorLock): string {
  const { player } = world;
  if (lock.currentLockValue > MAX_PICKABLE_LOCK) return t('locks.name.held', { name });
  if (needsMoreSkill(player, lock)) {
    const value = (lock.failedSkill ?? 0) + 1;
    return t('locks.name.beyond', { name, skill: skillName('Lockpicking'), value });
  }
  return t('locks.name.chance', { name, chance: chanceAgainst(player, lock, { by: 'picks' }) });
}

/** Makes one attempt to open a lock. Returns whether it opens, and the message for the player. */
export function attemptLock(
  world: WorldRuntime,
  fights: Fights,
  lock: DoorLock,
  work: LockWork,
): { readonly opens: boolean; readonly line: string } {
  const hopeless = work.by === 'picks' && chanceAgainst(world.player, lock, work) === 0;
  if (work.by === 'picks' && !hopeless) world.clock.advance(MINUTES_PER_TRY);
  if (work.by === 'blow') fights.player.makeNoise(BLOW_NOISE);
  const opens = workLock(world.player, lock, work);
  buzz('lock');
  if (opens || work.by === 'locking') world.playAt(SOUND.LeverPull, world.body.eye, 0.5);
  return { opens, line: t(hopeless ? 'locks.hopeless' : `locks.${work.by}.${opens ? 'opens' : 'holds'}`) };
}

/** Lets the player open locked doors. Returns the unsubscribe function. */
export function openLocks(world: WorldRuntime, fights: Fights): () => void {
  const { events, doors, quests } = world;
  doors.lockName.answer('locks', (lock) =>
    lock.watched ? t('watch.gateName') : lockLabel(world, t('world.look.lockedDoor'), lock),
  );
  doors.tryLock.answer('locks', (lock, work) => {
    if (lock.watched && work.by === 'picks') return null;
    const { opens, line } = attemptLock(world, fights, lock, work);
    hudText(line);
    return opens || null;
  });
  const goAt = (reach: number, work: LockWork) => {
    const aim = world.lookedAt(reach);
    if (!aim?.thing.workLock) return false;
    aim.thing.workLock(work);
    return true;
  };
  const undo = [
    events.wallStruck.on((reach) => void goAt(reach, { by: 'blow' })),
    events.spellCast.on(({ name, effects, rangeType }) => {
      const reach = rangeType === RANGE.target ? SPELL_REACH : USE_REACH;
      const works = effects.flatMap((effect) => lockWorkOf(effect, world.player.level) ?? []);
      for (const work of works) {
        // It may open a quest's box instead.
        if (!goAt(reach, work) && !quests.awaitsSpell(name)) hudText(t('locks.noDoor'));
      }
    }),
  ];
  return () => {
    for (const end of undo) end();
  };
}
