/** Measures the longest task of the page's main thread in the first seconds after the player enters a place. */

import path from 'node:path';
import { App, pause, value } from '../../drive/app';
import { recordLongestTask } from '../../drive/frameTimes';
import type { Figures } from '../figure';

const SECONDS = 10;
/** Sets a mark when the loading screen has gone. */
const MARK_ENTERED = `new Promise((done) => {
  const look = () => {
    if (!document.querySelector('.hud') || document.querySelector('.loading')) return requestAnimationFrame(look);
    performance.mark('entered');
    done(0);
  };
  look();
})`;

const figure = (place: string) => async () => {
  const app = await App.start({
    play: true,
    dataFolder: path.resolve('build/province'),
    query: `place=${place}`,
  });
  try {
    const { page } = await app.window('game');
    const size = { width: 640, height: 400, deviceScaleFactor: 1, mobile: false };
    await page.send('Emulation.setDeviceMetricsOverride', size);
    const stop = await recordLongestTask(page);
    await value(page, MARK_ENTERED);
    await pause(SECONDS * 1000);
    await value(page, `performance.mark('settled'), 0`);
    return {
      value: await stop('entered', 'settled'),
      unit: 'ms',
      yardstick: 50,
      yardstickIs: 'what a task may take',
    };
  } finally {
    await app.close();
  }
};

export const figures: Figures = {
  'entering: longest task in a town': figure('square'),
  'entering: longest task in a dungeon': figure('crypt'),
};
