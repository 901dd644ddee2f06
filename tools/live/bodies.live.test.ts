/** The viewer for bodies: clothes, and a lost graphics context. */

import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { App, pause, until, value } from '../drive/app';

let app: App;
afterEach(() => app.close());

test('a body looks the same after the graphics context was lost and restored', async () => {
  const query = 'lab=tarnViewer&worn=shirt,greaves,shield,sword&clip=ready1h&at=0.3&yaw=25';
  app = await App.start({ play: true, dataFolder: path.resolve('build/province'), query });
  const window = await app.window('game');
  await app.loaded(window);
  const { page } = window;
  /** Only the body's canvas: text beside it is not always rendered identically. */
  const { x, y, width, height } = await value<Record<'x' | 'y' | 'width' | 'height', number>>(
    page,
    `document.querySelector('canvas').getBoundingClientRect().toJSON()`,
  );
  const picture = async () => {
    const shot = { format: 'png', clip: { x, y, width, height, scale: 1 } } as const;
    return (await page.send('Page.captureScreenshot', shot)).data;
  };
  const seen = (what: string, isThere: (now: string) => boolean) =>
    until(what, async () => isThere(await picture()) || undefined);
  const press = (name: string) =>
    value(page, `[...document.querySelectorAll('button')].find((b) => b.textContent === '${name}').click()`);

  const before = await picture();
  await press('sword');
  await seen('the sword to be put down', (now) => now !== before);
  await press('sword');
  await seen('the sword to be taken up again', (now) => now === before);

  await value(
    page,
    `globalThis.loss = document.querySelector('canvas').getContext('webgl2').getExtension('WEBGL_lose_context'); loss.loseContext()`,
  );
  await pause(300);
  expect(await picture()).not.toBe(before);
  await value(page, 'loss.restoreContext()');
  await seen('the body to come back', (now) => now === before);
}, 90_000);
