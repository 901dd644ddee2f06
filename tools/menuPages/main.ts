/**
 * Takes screenshots of every menu page, in English and in pseudo-languages with longer words and other letters:
 * node scripts/run.mjs tools/menuPages/main.ts --out FOLDER [--size 1280x800 …] [--words '' …] [--page home …]
 */

import { mkdir, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { parseArgs } from 'node:util';
import { App, pause, value } from '../drive/app';

const { values: wishes } = parseArgs({
  options: {
    out: { type: 'string', default: 'build/menuPages' },
    size: { type: 'string', multiple: true, default: ['1024x640', '1280x800', '3840x2160'] },
    words: { type: 'string', multiple: true, default: ['', 'long', 'ja'] },
    page: { type: 'string', multiple: true },
    skin: { type: 'string', default: 'enhanced' },
  },
});

const app = await App.start({ play: true, dataFolder: 'build/province', query: 'lab=menu&saves' });
try {
  const window = await app.window('game');
  const { page } = window;
  await app.loaded(window);
  await value(page, `wear(${JSON.stringify(wishes.skin)})`);
  const names = wishes.page ?? (await value<string[]>(page, 'menuPages'));
  await mkdir(wishes.out, { recursive: true });
  for (const size of wishes.size) {
    const [width = 0, height = 0] = size.split('x').map(Number);
    await page.send('Emulation.setDeviceMetricsOverride', {
      width,
      height,
      deviceScaleFactor: 1,
      mobile: false,
    });
    for (const words of wishes.words) {
      for (const name of names) {
        await value(page, `speak(${JSON.stringify(words)}), turnTo(${JSON.stringify(name)})`);
        // Wait for the animations of the window and the focus.
        await pause(450);
        const { data } = await page.send('Page.captureScreenshot', { format: 'png' });
        const file = `${size}-${words || 'en'}-${name}.png`;
        await writeFile(path.join(wishes.out, file), Buffer.from(data, 'base64'));
      }
    }
  }
  console.log(`${names.length} pages in ${wishes.out}`, ...app.errors);
} finally {
  await app.close();
}
