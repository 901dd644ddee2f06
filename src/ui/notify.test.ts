/*
 * Checks the message boxes without any window: first with no presenter, where the text must go to
 * the HUD, then with one that records the requests, so that the test can answer them itself.
 */
import { expect, it } from 'vitest';
import { type MessageBoxRequest, messageBox, onHudText, registerPresenter } from './notify';

it('without a presenter a message becomes one line on the HUD', async () => {
  const lines: string[] = [];
  const stop = onHudText((text) => lines.push(text));
  const box = messageBox(['The gate is shut.', 'Come back at dawn.']).addNext('Or climb.');
  stop();
  expect([box.done, box.mounted, await box]).toEqual([true, false, -1]);
  expect(lines).toEqual(['The gate is shut. Come back at dawn.']);
});

it('follow-up boxes appear one after another, and the promise has the first answer', async () => {
  const shown: MessageBoxRequest[] = [];
  const stop = registerPresenter((request) => shown.push(request) > 0);
  const box = messageBox('Rest here?', { buttons: ['Yes', 'No'] })
    .addNext('You rest.')
    .addNext('Day breaks.');
  shown[0]!.answer(1);
  // Closing a follow-up with -1 still brings up the next one, and its answer does not replace the
  // 1.
  shown[1]!.answer(-1);
  expect(box.done).toBe(false);
  shown[2]!.answer(-1);
  stop();
  expect(shown.map(({ rows }) => rows[0])).toEqual(['Rest here?', 'You rest.', 'Day breaks.']);
  expect([box.done, await box]).toEqual([true, 1]);
});
