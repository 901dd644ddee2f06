/*
 * Checks what the player learns about locks: the HUD line after an Open spell with no door in
 * reach, and the label of a door after a failed attempt with lockpicks. The first test counts
 * calls to a mocked `hudText`, the second reads the returned label.
 */
import { expect, test, vi } from 'vitest';
import { start } from '../../quests/machine/testQuest';
import { spellOf } from '../../rules/magic/spells';
import { testCharacter } from '../../rules/testCharacter';
import { testWorld } from '../testWorld';
import { lockLabel, openLocks } from './locks';

/**
 * Hoisted because `vi.mock` moves above the imports, where an ordinary constant would not be set
 * yet.
 */
const hudText = vi.hoisted(() => vi.fn());
vi.mock('../../ui/notify', () => ({ hudText }));

const OPEN = 18;

test.each([
  ['reports that there is no lock', '', 1],
  ['does not do so while it opens a box of a quest', 'cast Open spell do _open\n\nvariable _open\n', 0],
])('the spell Open %s', (_, logic, told) => {
  // Both rows share this mock; the call from the first would otherwise count in the second.
  hudText.mockClear();
  const world = testWorld({ player: testCharacter(), lookedAt: () => null });
  const { quest } = start(logic);
  world.quests.awaitsSpell.answer('quest', () => quest.waitsForSpell(OPEN));
  openLocks(world, {} as never);
  world.events.spellCast.emit(spellOf(OPEN)!, null);
  expect(hudText).toHaveBeenCalledTimes(told);
});

test('a door whose lock broke the wire names the skill for the next attempt', () => {
  const player = testCharacter();
  const failedSkill = player.skills.Lockpicking;
  const label = lockLabel(testWorld({ player }), 'Locked door', { currentLockValue: 5, failedSkill });
  expect(label).toContain(`Lockpicking ${failedSkill + 1}`);
});
