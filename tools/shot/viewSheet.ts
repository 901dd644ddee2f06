/** Takes pictures of forty fixed views on one page, to compare the game's look before and after a change. */

import { mkdir, writeFile } from 'node:fs/promises';
import path from 'node:path';
import type { Weather } from '../../src/land/weather/weather';
import { App, pause, press, value } from '../drive/app';

interface Moment {
  readonly hour: number;
  readonly weather: Weather;
}

const HOURS = [7.5, 12, 18.2, 22];
const DAY: readonly Moment[] = HOURS.map((hour) => ({ hour, weather: 'sunny' }));
const SKIES: readonly Moment[] = (['rain', 'fog', 'snow'] as const).map((weather) => ({ hour: 12, weather }));
const NOON = DAY.slice(1, 2);

/** Places of `?place=`, and the moments at which they are shown. */
const VIEWS: Readonly<Record<string, readonly Moment[]>> = {
  square: DAY,
  harbour: DAY,
  Jungle: DAY,
  Mountains: DAY,
  Steppe: DAY,
  gate: SKIES,
  Woodlands: SKIES,
  Moor: SKIES,
  Desert: NOON,
  coast: NOON,
  tavern: NOON,
  palace: NOON,
  Temple: NOON,
  Armorer: NOON,
  Alchemist: NOON,
  crypt: NOON,
  cave: NOON,
  Laboratory: NOON,
  cell: NOON,
};
/** Here the player has a weapon and a torch in hand. */
const DANGEROUS: readonly string[] = ['crypt', 'cave', 'Laboratory', 'cell'];

const SIZE = { width: 960, height: 600, deviceScaleFactor: 1, mobile: false };
/** Small frames while the world loads: without a GPU, drawing would take most of the time. */
const LOADING_SIZE = { ...SIZE, width: 160, height: 100 };
/** Seconds for clouds, wet ground and raised hands to settle. */
const SETTLES_S = 4;

const HIDE_HUD = `document.head.append(
  Object.assign(document.createElement('style'), { textContent: '.hud { display: none }' }),
)`;

/** Changes the clock and the weather, which then stays. */
const setMoment = ({ hour, weather }: Moment): string => `(() => {
  const { clock, sky } = hands.world;
  clock.advance((((${hour} - clock.hour) % 24) + 24) % 24 * 60);
  sky.held = true;
  sky.set('${weather}');
})()`;

const sheet = (names: readonly string[]): string => `<!doctype html>
<meta charset="utf-8">
<title>Views</title>
<style>
  body { margin: 0; background: #222; color: #eee; font: 14px sans-serif; }
  figure { display: inline-block; margin: 4px; }
  img { display: block; width: 470px; }
</style>
${names.map((name) => `<figure><img src="${name}.jpg" alt=""><figcaption>${name}</figcaption></figure>`).join('\n')}
`;

/** `only` is a pattern for the places' names. Returns the errors of the pages. */
export async function writeViewSheet(folder: string, only = ''): Promise<readonly string[]> {
  await mkdir(folder, { recursive: true });
  const pattern = new RegExp(only);
  const names: string[] = [];
  const errors: string[] = [];
  for (const [place, moments] of Object.entries(VIEWS)) {
    if (!pattern.test(place)) continue;
    const app = await App.start({ play: true, query: `place=${place}&hands`, dataFolder: 'build/province' });
    try {
      const window = await app.window('game');
      const { page } = window;
      await page.send('Emulation.setDeviceMetricsOverride', LOADING_SIZE);
      await app.loaded(window, 300);
      await value(page, HIDE_HUD);
      if (DANGEROUS.includes(place)) await press(page, 'KeyZ');
      for (const moment of moments) {
        await value(page, setMoment(moment));
        await pause((SETTLES_S * 1000) / 2);
        await page.send('Emulation.setDeviceMetricsOverride', SIZE);
        await pause((SETTLES_S * 1000) / 2);
        const { data } = await page.send('Page.captureScreenshot', { format: 'jpeg' });
        const name = `${place}-${moment.hour}-${moment.weather}`;
        await writeFile(path.join(folder, `${name}.jpg`), Buffer.from(data, 'base64'));
        names.push(name);
        await page.send('Emulation.setDeviceMetricsOverride', LOADING_SIZE);
      }
    } finally {
      errors.push(...app.errors);
      await app.close();
    }
  }
  await writeFile(path.join(folder, 'index.html'), sheet(names));
  return errors;
}
