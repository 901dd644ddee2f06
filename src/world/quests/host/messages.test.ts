import { expect, test } from 'vitest';
import { testWorld } from '../../testWorld';
import { QuestMessages } from './messages';

test('a quest moves the player out of a fight that other players can see', async () => {
  const world = testWorld({
    windowsPause: false,
    combat: { inBattle: () => true },
    untilVisible: () => Promise.resolve(),
    until: (isDone) => (isDone() ? Promise.resolve() : new Promise(() => {})),
  });
  const moved = new Promise<void>((done) => {
    new QuestMessages(world).moveAfter(async () => done());
  });
  await expect(moved).resolves.toBeUndefined();
});
