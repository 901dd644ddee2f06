/** `npm run shot`: takes a screenshot of the real application and prints its figures as JSON. */

import { existsSync } from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { parseArgs } from 'node:util';
import { shot } from '../../scripts/commands.mjs';
import type { PageReport } from '../../src/core/shell';
import { App, pause, press, value } from '../drive/app';
import { writeViewSheet } from './viewSheet';
import { writeWindowSheet } from './windowSheet';

const { values: wishes } = parseArgs(shot);

// Both kinds of sheet end the process here, so the rest handles a single screenshot.
if (wishes.windows !== undefined || wishes.sheet) {
  // With `--place`, only the views of such places.
  const errors = wishes.sheet
    ? await writeViewSheet('build/views', wishes.place)
    : await writeWindowSheet('build/windows', wishes.windows ?? '', wishes.language ?? ['en', 'de']);
  for (const error of errors) console.error(error);
  process.exit(errors.length > 0 ? 1 : 0);
}

/**
 * `hour=12` becomes a name and a value. A wish without `=` makes the constructor throw.
 */
const query = new URLSearchParams((wishes.query ?? []).map((pair) => pair.split('=', 2)));
// Replaces a place that was given through `--query`.
if (wishes.place) query.set('place', wishes.place);
const isGame = wishes.window === 'game';

/**
 * Taken before the start, so `allMs` includes starting the application.
 */
const begun = performance.now();
const app = await App.start({
  play: isGame,
  query: query.toString(),
  dataFolder: existsSync(wishes.data) ? wishes.data : undefined,
});
try {
  const window = await app.window(isGame ? 'game' : 'launcher');
  const { page } = window;
  // `1280x800` becomes the numbers 1280 and 800. The default depends on the window.
  const [width = 0, height = 0] = (wishes.size ?? (isGame ? '1280x800' : '960x600')).split('x').map(Number);
  const deviceScaleFactor = Number(wishes.scale);
  const resize = (width: number, height: number) =>
    page.send('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor, mobile: false });
  // Without a GPU, most of the time would go into rendering frames while the world loads: keep them small.
  const builds = isGame && wishes.place !== undefined;
  if (builds) await resize(160, 100);
  else await resize(width, height);

  if (isGame) {
    // Take the screenshot even if the page fails.
    await app.loaded(window, Number(wishes.timeout)).catch((error: Error) => {
      // A failed page often leads to a timeout as well. The timeout is noted only if there is no
      // error yet that tells more.
      if (app.errors.length === 0) app.errors.push(error.message);
    });
  }
  // The full size must be back before keys are pressed and the wait begins, so that the page
  // settles at the size of the picture.
  if (builds) await resize(width, height);
  // Keys are pressed one after the other. The filter drops the empty entry that splitting an empty
  // string gives.
  for (const wish of wishes.keys.split(' ').filter(Boolean)) await press(page, wish);
  await pause(Number(wishes.wait) * 1000);
  // Two frames, so that the reported state is also painted.
  await value(page, 'new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))');
  // Any name that does not end with `.jpg` or `.jpeg` gets a PNG.
  const format = /\.jpe?g$/.test(wishes.out) ? 'jpeg' : 'png';
  const { data: picture } = await page.send('Page.captureScreenshot', { format });
  await mkdir(path.dirname(path.resolve(wishes.out)), { recursive: true });
  await writeFile(wishes.out, Buffer.from(picture, 'base64'));

  // A page without a report gives null, and the figures taken from it are then null or left out.
  const report = await value<PageReport | null>(page, 'globalThis.corvelReport ?? null');
  const [firstPaint, heap] = await value<[number | null, number]>(
    page,
    '[performance.getEntriesByName("first-paint")[0]?.startTime ?? null, performance.memory.usedJSHeapSize]',
  );
  const frames = report?.lastFrames ?? [];
  const last = frames.at(-1);
  // Sorted by number, because the default order compares as text and puts 10 before 9. The middle
  // entry is reported: the third of five, and also the third of four. It hides single slow frames
  // better than an average.
  const scripts = frames.map((frame) => frame.scriptMs).sort((a, b) => a - b);
  // Turns undefined into null as well, because JSON would otherwise drop the entry.
  const whole = (figure: number | null | undefined) => (figure == null ? null : Math.round(figure));
  console.log(
    JSON.stringify({
      out: wishes.out,
      firstPaintMs: whole(firstPaint),
      loadedMs: whole(report?.loadedAt),
      allMs: whole(performance.now() - begun),
      frameScriptMs: scripts[scripts.length >> 1] ?? null,
      draws: last?.draws ?? null,
      triangles: last?.triangles ?? null,
      heapMb: Math.round(heap / 1e5) / 10,
      ...report?.figures,
      errors: app.errors,
    }),
  );
  // Only sets the code, since exiting here would skip closing the application below.
  if (app.errors.length > 0) process.exitCode = 1;
} finally {
  await app.close();
}
