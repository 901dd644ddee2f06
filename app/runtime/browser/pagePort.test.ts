/*
 * Checks that a dialog keeps the gamepad until the press that closed it has ended, using one fake
 * pad whose state is read anew at each poll.
 */
import { expect, it } from 'vitest';
import { padsOutsideDialogs } from './pagePort';

it('the press that closes a dialog does not reach the page under it', () => {
  let pressed = false;
  let inDialog = false;
  const pad = () => ({ mapping: 'standard', buttons: [{ pressed }] }) as unknown as Gamepad;
  const getGamepads = padsOutsideDialogs(
    () => [pad()],
    () => inDialog,
  );
  const pressSeen = (isPressed: boolean, isInDialog: boolean) => {
    [pressed, inDialog] = [isPressed, isInDialog];
    return getGamepads()[0]?.buttons[0]?.pressed ?? false;
  };
  expect(pressSeen(true, false)).toBe(true);
  expect(pressSeen(true, true)).toBe(false);
  // The dialog is gone but the button is still down, so the page must not see it until a poll
  // finds it released.
  expect(pressSeen(true, false)).toBe(false);
  expect(pressSeen(false, false)).toBe(false);
  expect(pressSeen(true, false)).toBe(true);
});
