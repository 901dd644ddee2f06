/**
 * Measures a walk from the market through the gate into the hills in the real game: script time and allocations per
 * frame.
 */

import path from 'node:path';
import type { AppWindow } from '../../../app/runtime/browser/appWindow';
import { App } from '../../drive/app';
import { allocatedPerFrame, evenFrames } from '../../drive/evenFrames';
import { recordFrames } from '../../drive/frameTimes';
import type { Figures } from '../figure';

interface Walk {
  /** Script time of each frame in milliseconds, ascending. */
  readonly frames: readonly number[];
  readonly figures: Readonly<Record<string, number>>;
}

/**
 * One walk serves the frame times and the draws, whichever figure asks first. The allocations are
 * measured in another.
 */
let walk: Promise<Walk> | undefined;

async function walkOnce(): Promise<Walk> {
  return inWalk(async (app, window) => {
    // Recording begins before the wait for the page's figures, so that the frames of the walk are
    // not missed.
    const stop = await recordFrames(window.page);
    const { figures } = await app.loaded(window, 400);
    return { frames: await stop('walk', 'walked'), figures };
  });
}

/**
 * Starts a fresh game for each call and closes it even if the measurement fails.
 */
async function inWalk<T>(measure: (app: App, window: AppWindow) => Promise<T>): Promise<T> {
  const app = await App.start({
    play: true,
    dataFolder: path.resolve('build/province'),
    query: 'place=walk',
  });
  try {
    const window = await app.window('game');
    // A fixed size makes the pixels to draw independent of the computer's screen.
    const size = { width: 640, height: 400, deviceScaleFactor: 1, mobile: false };
    await window.page.send('Emulation.setDeviceMetricsOverride', size);
    await evenFrames(window.page, 'walk');
    return await measure(app, window);
  } finally {
    await app.close();
  }
}

/**
 * Returns a function, so nothing starts until the figure is asked for. The frames are ascending,
 * so a share is a position: of 3,000 frames, 0.5 reads index 1,500. The share must stay below 1,
 * as 1 would point past the end and give NaN.
 */
const frameAt = (share: number) => async () => {
  walk ??= walkOnce();
  const { frames, figures } = await walk;
  return {
    value: frames[Math.floor(frames.length * share)] ?? Number.NaN,
    unit: 'ms',
    yardstick: figures['sortMs'] ?? Number.NaN,
    yardstickIs: "a map pixel's heights sorted in the same page",
  };
};

export const figures: Figures = {
  'walk: script of a frame': frameAt(0.5),
  'walk: 99 of 100 frames': frameAt(0.99),
  'walk: 999 of 1,000 frames': frameAt(0.999),
  async 'walk: allocated in a frame'() {
    // Takes a walk of its own, in which `recordFrames` does not run and so cannot add to the
    // allocations.
    const bytes = await inWalk((_, { page }) => allocatedPerFrame(page, 'walk'));
    return { value: bytes / 1000, unit: 'kB', yardstick: 30, yardstickIs: 'what a frame may leave behind' };
  },
  async 'walk: most draws'() {
    walk ??= walkOnce();
    const { figures } = await walk;
    return {
      value: figures['mostDraws'] ?? Number.NaN,
      unit: 'draws',
      yardstick: figures['metres'] ?? Number.NaN,
      yardstickIs: 'metres walked',
    };
  },
};
