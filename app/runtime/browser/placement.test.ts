/*
 * Checks where windows are placed and when the browser is started in kiosk mode. The first table
 * runs `Placement` against a fake browser session that keeps the window's bounds in a variable,
 * and compares the final bounds. The second only looks at the switches for a program, platform and
 * window state.
 */
import { expect, test } from 'vitest';
import type { WindowPlace } from '../runtime';
import type { Session } from './devtools';
import { Placement, placeSwitches } from './placement';
import type { WindowBounds } from './protocol';

/**
 * What the fake window adds around its content: 1280 × 800 of content makes a window of 1296 ×
 * 839.
 */
const FRAME = { width: 16, height: 39 };

/** Where a window of 1280 × 800 opens on a screen of that size. */
async function placed(screen: readonly [number, number], saved: WindowPlace | null) {
  let bounds: WindowBounds = { left: 10, top: 10, width: 1280, height: 800, windowState: 'normal' };
  // Plays the browser: bounds are merged, so fields that a command leaves out keep their value,
  // and each reply carries the current state.
  const send = async (command: string, given: { bounds?: WindowBounds; width?: number; height?: number }) => {
    if (command === 'Browser.setWindowBounds') bounds = { ...bounds, ...given.bounds };
    if (command === 'Browser.setContentsSize') {
      const { width = 0, height = 0 } = given;
      bounds = { ...bounds, width: width + FRAME.width, height: height + FRAME.height };
    }
    return { windowId: 1, bounds };
  };
  const placement = new Placement({ send } as unknown as Session, async () => [0, 0, ...screen]);
  await placement.put({ width: 1280, height: 800 }, saved);
  return [bounds.left, bounds.top, bounds.width, bounds.height, bounds.windowState];
}

const large = { left: 100, top: 50, width: 1600, height: 1000 };

// Without a saved place the window is expected in the middle: (1920 - 1296) / 2 = 312. On the
// laptop 839 does not fit into 728, so the height is 728 - 40 = 688, with 20 above, and the window
// is maximized.
test.each([
  ['a large screen', [1920, 1040], null, [312, 101, 1296, 839, 'normal']],
  ['a laptop', [1366, 728], null, [35, 20, 1296, 688, 'maximized']],
  ['a laptop with enlarged text', [1280, 680], null, [0, 20, 1280, 640, 'maximized']],
  ['the same screen as before', [1920, 1040], { ...large, state: 'normal' }, [100, 50, 1600, 1000, 'normal']],
  [
    'a smaller screen than before',
    [1366, 728],
    { ...large, state: 'normal' },
    [35, 20, 1296, 688, 'maximized'],
  ],
  [
    'a smaller screen, maximized',
    [1366, 728],
    { ...large, state: 'maximized' },
    [100, 50, 1600, 1000, 'maximized'],
  ],
  [
    'a laptop without its second screen',
    [1366, 728],
    { ...large, left: 2000, state: 'fullscreen' },
    [35, 20, 1296, 688, 'fullscreen'],
  ],
] as const)('on %s all of the window is in sight', async (_, screen, saved, expected) => {
  expect(await placed(screen, saved)).toEqual(expected);
});

// The last column tells whether `--kiosk` is expected. A saved `fullscreen` state is not enough:
// the program and the platform count too.
test.each([
  ['chromium', 'linux', 'fullscreen', true],
  ['chromium', 'linux', 'normal', false],
  // It would store no data.
  ['microsoft-edge', 'linux', 'fullscreen', false],
  // Players could not leave the game.
  ['Google Chrome', 'darwin', 'fullscreen', false],
] as const)('%s on %s, %s: kiosk mode is %s', (program, platform, state, isKiosk) => {
  const options = { width: 1280, height: 800, place: { ...large, state } };
  expect(placeSwitches(options, `/bin/${program}`, platform).includes('--kiosk')).toBe(isKiosk);
});
