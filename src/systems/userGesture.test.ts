/*
 * Tests `asUserGesture` with a fake shell and no user activation at the start.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { asUserGesture } from './userGesture';

afterEach(() => vi.unstubAllGlobals());

test('a file dialog that a gamepad opens runs through the shell, which then locks the pointer as before', async () => {
  const relock = vi.fn();
  let isActive = false;
  const page: { __corvelRelock: () => void; corvelShell: unknown } = {
    __corvelRelock: relock,
    corvelShell: {
      relockPointer: () =>
        setTimeout(() => {
          isActive = true;
          page.__corvelRelock();
        }),
    },
  };
  vi.stubGlobal('window', page);
  vi.stubGlobal('navigator', {
    userActivation: {
      get isActive() {
        return isActive;
      },
    },
  });
  // `true` shows that the action waited for the shell; run at once, it would give `false`.
  expect(await asUserGesture(() => isActive)).toBe(true);
  expect(relock).not.toHaveBeenCalled();
  // The temporary hook puts the old one back before it runs the action.
  expect(page.__corvelRelock).toBe(relock);
});
