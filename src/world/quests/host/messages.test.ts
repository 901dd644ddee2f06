/*
 * Tests when quest texts, questions and moves reach the screen, with the message box and the HUD
 * replaced by mocks. Each test gives `QuestMessages` a small world whose fight, death and loading
 * screen it controls, and then looks at which boxes were opened. Waiting for a zero timeout lets
 * the promise chain of the queue run as far as it can, so a box that has not opened by then is
 * truly held back.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { testWorld } from '../../testWorld';
import { QuestMessages } from './messages';

/**
 * Hoisted because `vi.mock` is moved above the other code and needs the mocks to exist by then.
 * The box answers 1 by default, which is the second button.
 */
const messageBox = vi.hoisted(() => vi.fn((_text: unknown) => Promise.resolve(1)));
const hudText = vi.hoisted(() => vi.fn());
vi.mock('../../../ui/notify', () => ({ messageBox, hudText }));

beforeEach(() => messageBox.mockClear());

/** A fight that goes on while other players are near, so that nothing pauses. */
const fight = () =>
  testWorld({
    windowsPause: false,
    combat: { inBattle: () => true, isPlayerDown: () => false },
    untilVisible: () => Promise.resolve(),
    // A condition that is false at the first look is never asked again, so whatever must wait for
    // the end of this fight stays in the queue.
    until: (isDone) => (isDone() ? Promise.resolve() : new Promise(() => {})),
  });

test('a message marked as an aside is shown on the HUD', () => {
  new QuestMessages(fight()).tell({ lines: [{ text: '"Stop' }, { text: 'them!"' }], isAside: true });
  expect(hudText).toHaveBeenCalledWith('"Stop them!"');
});

test('a quest moves the player out of a fight that other players can see', async () => {
  // There is no `expect`: if the move were held back by the fight, the promise would never resolve
  // and the test would time out.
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
  // Only the question has been shown. Once it was answered nothing urgent was left, so the thanks
  // wait for the end of the fight.
  expect(messageBox).toHaveBeenCalledTimes(1);
});

test.each([
  { mustChoose: true, closed: 0, answers: [1] },
  { mustChoose: true, closed: 3, answers: [1] },
  { mustChoose: false, closed: 1, answers: [] },
])(
  'a box that closed $closed times by death or a journey is no answer (mustChoose: $mustChoose)',
  async (row) => {
    // Each -1 is a box closed without a choice. After three of them the default 1 follows, so a
    // question that must be answered is asked four times and answered once.
    for (let times = 0; times < row.closed; times++) messageBox.mockResolvedValueOnce(-1);
    const answers: number[] = [];
    new QuestMessages(fight()).answers.ask({
      lines: [{ text: 'Will you spare him?' }],
      choices: ['yes', 'no'],
      mustChoose: row.mustChoose,
      answer: (choice) => answers.push(choice),
    });
    await new Promise((done) => setTimeout(done));
    expect(answers).toEqual(row.answers);
  },
);

/** An `until` of the world that asks its condition again with each `look`, as the world does in each frame. */
function frames() {
  // Holds only the latest condition, which is enough because the queue waits for one at a time.
  let check = () => {};
  const until = (isDone: () => boolean) =>
    new Promise<void>((resolve) => {
      check = () => void (isDone() && resolve());
      check();
    });
  return { until, look: () => check() };
}

test('a text that waits for the end of a fight does not cover the loading screen behind a door', async () => {
  let isFighting = true;
  let arrive = () => {};
  const { until, look } = frames();
  const world = testWorld({
    windowsPause: false,
    combat: { inBattle: () => isFighting, isPlayerDown: () => false },
    // Once the fight is over this stays pending until `arrive` is called, like a loading screen
    // that is still up.
    untilVisible: () => (isFighting ? Promise.resolve() : new Promise<void>((done) => (arrive = done))),
    until,
  });
  new QuestMessages(world).tell({ lines: [{ text: 'Time is running out.' }] });
  await new Promise((done) => setTimeout(done));
  isFighting = false;
  look();
  await new Promise((done) => setTimeout(done));
  // The fight no longer holds the text back, but the loading screen does.
  expect(messageBox).not.toHaveBeenCalled();
  arrive();
  await new Promise((done) => setTimeout(done));
  expect(messageBox).toHaveBeenCalledTimes(1);
});

test('no box opens while the player is down', async () => {
  let isDown = true;
  const { until, look } = frames();
  // With pausing windows a fight or another window would not delay the box, so the player being
  // down is the only thing that can.
  const world = testWorld({
    windowsPause: true,
    combat: { inBattle: () => false, isPlayerDown: () => isDown },
    untilVisible: () => Promise.resolve(),
    until,
  });
  new QuestMessages(world).tell({ lines: [{ text: 'Time is running out.' }] });
  await new Promise((done) => setTimeout(done));
  expect(messageBox).not.toHaveBeenCalled();
  isDown = false;
  look();
  await new Promise((done) => setTimeout(done));
  expect(messageBox).toHaveBeenCalledTimes(1);
});
