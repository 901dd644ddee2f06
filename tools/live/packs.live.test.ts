/**
 * Files dropped into the running game: a texture mod shows at once, survives a restart and can be switched off. Body
 * archives are only kept if they are valid.
 */

import { linkSync, mkdtempSync, readdirSync, readFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { writeBundle } from '../../src/assets/bundles/testing/writeBundle';
import { until, value } from '../drive/app';
import { KeyPlayer } from '../drive/keyPlayer';
import { removeFolder } from '../drive/removeFolder';

/**
 * Files reach the game in two ways, through a drop event built inside the page and through the
 * browser's file dialog. Results are read from the texts on the screen and, for textures, from the
 * share of pink in a screenshot. Each test closes its game and starts another on the same
 * `storageRoot` without handing the files over again, so what the second game shows must have been
 * stored by the first.
 */
const dataFolder = path.resolve('build/province');
const storageRoot = mkdtempSync(path.join(os.tmpdir(), 'corvel-packs-'));
/** Texture archives of house walls, and more records than any of them has. */
const WALLS = [10, 11, 12, 13];
const RECORDS = 40;
/**
 * Four values repeated over 4 by 4 pixels, 64 bytes in all. Full red and blue without green is
 * what `pinkFraction` looks for.
 */
const PINK = Uint8Array.from({ length: 4 * 4 * 4 }, (_, at) => [255, 0, 255, 255][at % 4]!);
/**
 * Holds 4 × 40 = 160 pictures, named from `10_0-0` to `13_39-0`, so the test need not know which
 * records the houses in view use.
 */
const mod = writeBundle({
  name: 'pink',
  packing: 'lz4',
  pictures: WALLS.flatMap((archive) =>
    Array.from({ length: RECORDS }, (_, record) => ({
      name: `${archive}_${record}-0`,
      width: 4,
      height: 4,
      format: 4,
      data: PINK,
    })),
  ),
});

let player: KeyPlayer | undefined;
afterEach(async () => {
  // The game is closed first, because it works in the folder that is removed next.
  await player?.app.close();
  removeFolder(storageRoot);
});

async function startWithRendering(start: Parameters<typeof KeyPlayer.start>[0]): Promise<KeyPlayer> {
  // Drawing is off only while the game starts. A test that takes screenshots has to start this way
  // or draw from the beginning.
  const at = await KeyPlayer.start({ ...start, noRendering: true }, 500);
  await at.enableRendering();
  return at;
}

/** Expression for bytes in the page, from base64. */
const inPage = (bytes: string) => `Uint8Array.from(atob('${bytes}'), (letter) => letter.charCodeAt(0))`;

/** Fraction of the screen that is pink, in any light. */
async function pinkFraction(at: KeyPlayer): Promise<number> {
  // The screenshot goes back into the page, where the browser decodes it and counts. A pixel is
  // pink if the lesser of red and blue is above twice the green plus 20: a dim 90, 10, 90 counts,
  // since 90 is above 40, but a grey 90, 90, 90 does not, since the limit is then 200.
  const { page } = await at.app.window('game');
  const { data } = await page.send('Page.captureScreenshot', { format: 'png' });
  return value(
    page,
    `createImageBitmap(new Blob([${inPage(data)}])).then((picture) => {
      const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d');
      context.drawImage(picture, 0, 0);
      const { data } = context.getImageData(0, 0, picture.width, picture.height);
      let pink = 0;
      for (let at = 0; at < data.length; at += 4) {
        if (Math.min(data[at], data[at + 2]) > data[at + 1] * 2 + 20) pink++;
      }
      return (pink * 4) / data.length;
    })`,
  );
}

const waitForPink = (at: KeyPlayer, what: string, isSo: (share: number) => boolean) =>
  until(what, async () => (isSo(await pinkFraction(at)) ? true : undefined), 120);

/**
 * The files are made inside the page, with their bytes written into the expression as base64.
 * Names are put between single quotes as they stand, so they must contain neither quotes nor
 * backslashes.
 */
const dropFiles = (at: KeyPlayer, files: Readonly<Record<string, Uint8Array>>) =>
  at.read(`(() => {
    const dataTransfer = new DataTransfer();
    ${Object.entries(files)
      .map(([name, file]) => `new File([${inPage(Buffer.from(file).toString('base64'))}], '${name}')`)
      .map((file) => `dataTransfer.items.add(${file});`)
      .join('')}
    document.body.dispatchEvent(new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer }));
  })()`);

/** Presses a button that opens the file dialog, and selects files. */
async function pickFiles(at: KeyPlayer, button: string, files: readonly string[]): Promise<void> {
  const { page } = await at.app.window('game');
  // Has to be on before the button is pressed; otherwise the browser opens its own dialog and
  // reports nothing.
  await page.send('Page.setInterceptFileChooserDialog', { enabled: true });
  // Listens before the press, so the event cannot be missed. It names the input element that the
  // files are then given to.
  const asked = new Promise<number>((resolve) =>
    page.on('Page.fileChooserOpened', ({ backendNodeId }) => resolve(backendNodeId)),
  );
  await at.choose(button);
  await page.send('DOM.setFileInputFiles', { files, backendNodeId: await asked });
}

test('a dropped mod textures the walls until it is switched off, and a broken one changes nothing', async () => {
  const start = { dataFolder, storageRoot, query: 'hands&place=square' };
  player = await startWithRendering(start);
  // Shows that the scene has almost no pink of its own, so a later rise comes from the mod.
  expect(await pinkFraction(player)).toBeLessThan(0.01);
  // Only the first 3,000 bytes, so the file begins properly but breaks off.
  await dropFiles(player, { 'broken.corvmod': mod.subarray(0, 3000) });
  await player.waitForText('broken.corvmod cannot be read');
  await player.closeWindows();
  await dropFiles(player, { 'Pink walls.corvmod': mod });
  await player.waitForText('Pink walls is attached');
  await player.closeWindows();
  await waitForPink(player, 'pink walls', (share) => share > 0.03);
  await player.app.close();

  // No file is dropped this time.
  player = await startWithRendering(start);
  await waitForPink(player, 'the walls to be pink again', (share) => share > 0.03);
  await player.press('Escape');
  for (const step of ['Settings', 'Replacement packs', 'Pink walls', 'Switch off']) await player.choose(step);
  await player.waitForText('Switch on');
  await player.closeWindows();
  await waitForPink(player, 'the walls of before', (share) => share < 0.01);
}, 900_000);

test('body archives are only kept if they are complete and both are there, and can be removed again', async () => {
  const BODIES = ['TARNWICK.QBA', 'TARNWICK.QSM'] as const;
  const [archive, master] = BODIES.map((name) => readFileSync(path.join(dataFolder, name)));
  // In the same folder as the province, because hard links need the same disk.
  const bare = mkdtempSync(`${dataFolder}-bare-`);
  onTestFinished(() => removeFolder(bare));
  // Links everything but the two body archives, which gives a province without them and copies no
  // data.
  for (const name of readdirSync(dataFolder))
    if (!BODIES.some((body) => body === name)) linkSync(path.join(dataFolder, name), path.join(bare, name));
  const start = { dataFolder: bare, storageRoot };

  player = await KeyPlayer.start(start);
  // The spelling differs in case from the archive's own name, yet only the partner may be reported
  // as missing.
  await dropFiles(player, { 'Tarnwick.qba': archive! });
  await player.waitForText('TARNWICK.QSM is missing');
  await player.press('Escape');
  // Both names are present now, but the first file is cut to 9,000 bytes, so completeness is
  // tested apart from presence.
  await dropFiles(player, { 'Tarnwick.qba': archive!.subarray(0, 9000), 'Tarnwick.qsm': master! });
  await player.waitForText('Not working');
  await player.press('Escape');
  await player.press('Escape');
  await player.waitForWindow('');
  await player.chooseFromMenu('Settings');
  // Taken from the full province, since the game's own folder lacks them.
  const bodies = BODIES.map((name) => path.join(dataFolder, name));
  await pickFiles(player, 'Attach data', bodies);
  await player.waitForText('Attached');
  await player.app.close();

  player = await KeyPlayer.start(start);
  await player.choose('Settings');
  // The two files count as one archive, and they are found although `bare` still does not contain
  // them.
  await player.waitForText('1 archive attached');
  for (const step of ['Remove data', 'Remove']) await player.choose(step);
  await player.waitForText('none attached');
}, 300_000);
