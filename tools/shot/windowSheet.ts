/** Takes a picture of each window in several sizes and languages, and puts them side by side on one page. */

import { mkdir, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { App, pause, value } from '../drive/app';

interface Look {
  readonly width: number;
  readonly height: number;
  /** Setting `textSize`. */
  readonly letters: number;
  readonly language: string;
}

const SIZES = [
  { width: 960, height: 600, letters: 1 },
  { width: 1280, height: 800, letters: 1.4 },
  { width: 1920, height: 1080, letters: 1 },
] as const;
/** Milliseconds for pictures and fonts of a window to appear. */
const SETTLES_MS = 150;

const nameOf = ({ width, height, letters, language }: Look): string =>
  `${width}x${height}${letters === 1 ? '' : `-${letters * 100}%`}-${language}`;

const sheet = (windows: readonly string[], looks: readonly Look[]): string => `<!doctype html>
<meta charset="utf-8">
<title>Windows</title>
<style>
  body { margin: 0; background: #222; color: #eee; font: 14px sans-serif; }
  table { border-spacing: 4px; }
  img { display: block; width: 480px; }
</style>
<table>
<tr><th>${looks.map((look) => `<th>${nameOf(look)}`).join('')}
${windows.map((name) => `<tr><th>${name}${looks.map((look) => `<td><img loading="lazy" src="${name}-${nameOf(look)}.jpg" alt="">`).join('')}`).join('\n')}
</table>
`;

/** Photographs the windows of one page of `main/lab`, and returns their names and the page's errors. */
async function photograph(
  lab: 'windows' | 'menu',
  folder: string,
  only: RegExp,
  looks: readonly Look[],
): Promise<{ readonly names: readonly string[]; readonly errors: readonly string[] }> {
  const app = await App.start({ play: true, query: `lab=${lab}&saves`, dataFolder: 'build/province' });
  try {
    const window = await app.window('game');
    await app.loaded(window);
    const { page } = window;
    const names = (await value<string[]>(page, 'windowNames')).filter((name) => only.test(name));
    for (const look of looks) {
      const { width, height, letters, language } = look;
      const size = { width, height, deviceScaleFactor: 1, mobile: false };
      await page.send('Emulation.setDeviceMetricsOverride', size);
      await value(page, `enlarge(${letters}), speak('${language}')`);
      for (const name of names) {
        await value(page, `turnTo('${name}')`);
        await pause(SETTLES_MS);
        // Windows fade in.
        await value(page, 'for (const one of document.getAnimations()) one.finish()');
        const { data } = await page.send('Page.captureScreenshot', { format: 'jpeg' });
        await writeFile(path.join(folder, `${name}-${nameOf(look)}.jpg`), Buffer.from(data, 'base64'));
      }
    }
    return { names, errors: app.errors };
  } finally {
    await app.close();
  }
}

/** `only` is a pattern for the windows' names. Returns the errors of the pages. */
export async function writeWindowSheet(
  folder: string,
  only: string,
  languages: readonly string[],
): Promise<readonly string[]> {
  const looks = languages.flatMap((language) => SIZES.map((size) => ({ ...size, language })));
  await mkdir(folder, { recursive: true });
  const pattern = new RegExp(only);
  const windows = await photograph('windows', folder, pattern, looks);
  const menu = await photograph('menu', folder, pattern, looks);
  await writeFile(path.join(folder, 'index.html'), sheet([...windows.names, ...menu.names], looks));
  return [...windows.errors, ...menu.errors];
}
