/*
 * Runs a small quest in which using the wand creates a foe, and checks what usePlayerItem returns
 * while the quest waits for that use and once it no longer does.
 */
import { expect, test } from 'vitest';
import { start } from '../../quests/machine/testQuest';
import { makeByName } from '../../rules/items/makeItem';
import { testCharacter } from '../../rules/testCharacter';
import { testWorld } from '../testWorld';
import { usePlayerItem } from './itemUse';

test('a wand that raises a skeleton for its quest is not called useless, until it is spent', () => {
  const { quest, use } = start(
    'get item _thing_\n_thing_ used do _risen_\n\n_risen_ task:\n\tcreate foe _beast_ every 0 minutes 1 times with 100% success\n',
  );
  const world = testWorld({ player: testCharacter(), clock: { ownMinutes: 0 } });
  world.quests.useItem.answer('quest', ({ symbol }) => {
    // Asked before use(symbol), since that call can end the waiting. The answer 'done' suppresses
    // the no-use text.
    const isAwaited = quest.waitsForUse(symbol);
    use(symbol);
    return isAwaited ? 'done' : null;
  });
  const wand = { ...makeByName('Wand'), questItem: true, quest: quest.ref('_thing') };
  const useWand = () => usePlayerItem(world, wand, () => {});
  expect([useWand(), useWand()]).toEqual([null, 'You can think of no use for it.']);
});
