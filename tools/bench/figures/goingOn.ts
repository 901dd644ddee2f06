/** Measures how long "Continue" takes when the save is in the middle of a city. */

import { existsSync, mkdtempSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { AppWindow } from '../../../app/runtime/browser/appWindow';
import { App, pause, press, until, value } from '../../drive/app';
import { removeFolder } from '../../drive/removeFolder';
import type { Figures } from '../figure';

const dataFolder = path.resolve('build/province');
const size = { width: 640, height: 400, deviceScaleFactor: 1, mobile: false };
/** Seconds that a player spends on the menu. */
const MENU_SECONDS = 4;

async function withGame<T>(
  storageRoot: string,
  query: string,
  work: (window: AppWindow) => Promise<T>,
): Promise<T> {
  const app = await App.start({ play: true, dataFolder, storageRoot, query });
  try {
    const window = await app.window('game');
    await window.page.send('Emulation.setDeviceMetricsOverride', size);
    await app.loaded(window, 200);
    return await work(window);
  } finally {
    await app.close();
  }
}

/** Seconds from page load until the land around the save was preloaded. NaN if the player was faster. */
const PRELOADED_S = `(performance.getEntriesByName('raised')[0]?.startTime ?? NaN) / 1000`;

const IS_MENU_READY = `document.activeElement?.matches('.entry.continue') ?? false`;

/** Milliseconds from the click until the city is visible. */
const CONTINUE = `new Promise((resolve) => {
  const { frames } = corvelReport;
  const begun = performance.now();
  const look = () => {
    const isCovered = document.querySelector('.loading:not(.lifted)') !== null;
    if (isCovered || corvelReport.frames === frames) requestAnimationFrame(look);
    else resolve(performance.now() - begun);
  };
  document.querySelector('.entry.continue').click();
  look();
})`;

export const figures: Figures = {
  async 'going on: first picture of a city'() {
    const folder = mkdtempSync(path.join(os.tmpdir(), 'corvel-bench-'));
    try {
      await withGame(folder, 'place=square', async ({ page }) => {
        await press(page, 'F9');
        await until('the save', () => existsSync(path.join(folder, 'Saves')) || undefined);
      });
      const { took, raised } = await withGame(folder, '', async ({ page }) => {
        await until('the menu', async () => {
          await press(page, 'Enter:20');
          return (await value<boolean>(page, IS_MENU_READY)) || undefined;
        });
        await pause(MENU_SECONDS * 1000);
        return { took: await value<number>(page, CONTINUE), raised: await value<number>(page, PRELOADED_S) };
      });
      const isRaised = Number.isNaN(raised) ? 'no' : `after ${raised.toFixed(1)} s`;
      return {
        value: took,
        unit: 'ms',
        yardstick: 1000,
        yardstickIs: 'what one waits for gladly',
        landWasRaised: isRaised,
      };
    } finally {
      removeFolder(folder);
    }
  },
};
