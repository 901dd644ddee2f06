import { expect, test, vi } from 'vitest';
import { testWorld } from '../../testWorld';
import { QuestMessages } from './messages';

const messageBox = vi.hoisted(() => vi.fn(() => Promise.resolve(1)));
vi.mock('../../../ui/notify', () => ({ messageBox }));

/** A fight that goes on while other players are near, so that nothing pauses. */
const fight = () =>
  testWorld({
    windowsPause: false,
    combat: { inBattle: () => true },
    untilVisible: () => Promise.resolve(),
    until: (isDone) => (isDone() ? Promise.resolve() : new Promise(() => {})),
  });

test('a quest moves the player out of a fight that other players can see', async () => {
  await new Promise<void>((done) => {
    new QuestMessages(fight()).moveAfter(async () => done());
  });
});

test('a foe that asks for mercy is heard before the fight is over', async () => {
  const messages = new QuestMessages(fight());
  const answer = await new Promise((done) => {
    messages.answers.ask({ lines: [{ text: 'Mercy?' }], choices: ['yes', 'no'], answer: done });
  });
  expect(answer).toBe(1);
  messages.tell({ lines: [{ text: 'Thank you.' }] });
  await new Promise((done) => setTimeout(done));
  expect(messageBox).toHaveBeenCalledTimes(1);
});
