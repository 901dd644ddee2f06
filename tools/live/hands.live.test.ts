/** Every window by gamepad only, and by touch only. */

import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Session } from '../../app/runtime/browser/devtools';
import { App, until, value } from '../drive/app';
import { leanPad, middleOf, pressPad, slide, takePad, tap } from '../drive/hands';

const [A, B, X, DOWN, RIGHT] = [0, 1, 2, 13, 15];
/** Size of a handheld's screen. */
const SCREEN = { width: 1024, height: 640, deviceScaleFactor: 1, mobile: false };

let app: App;
let page: Session;
async function open(query: string) {
  app = await App.start({ play: true, dataFolder: path.resolve('build/province'), query });
  const window = await app.window('game');
  await app.loaded(window);
  ({ page } = window);
  await page.send('Emulation.setDeviceMetricsOverride', SCREEN);
}
beforeEach(() => open('lab=windows'));
afterEach(() => app.close());

/** Changes if a window closes or goes back to its last step. */
const titles = () =>
  value<string>(
    page,
    '[...document.querySelectorAll("[role=dialog]")].map((shown) => shown.ariaLabel).join()',
  );
const turnTo = (name: string) => value<number>(page, `turnTo('${name}')`);
const focused = () => value<string>(page, 'document.activeElement?.textContent ?? ""');

test('arrows and a gamepad reach every control of every window without jumping over one, and each is large enough for touch', async () => {
  const faults: string[] = [];
  const look = async (name: string, how: string) => {
    const missed = await value<string[]>(page, 'missedByHands()');
    faults.push(...missed.map((fault) => `${name}, ${how}: ${fault}`));
  };
  await takePad(page);
  const names = await value<string[]>(page, 'windowNames');
  for (const skin of ['enhanced', 'classic']) {
    await value(page, `wear('${skin}')`);
    for (const name of names) {
      await turnTo(name);
      // Most windows of the classic skin differ only in their colours.
      const isOwn = await value<boolean>(page, 'document.querySelector(".art-window") !== null');
      if (skin === 'classic' && !isOwn) continue;
      await look(name, skin);
      const before = await titles();
      await pressPad(page, B);
      if ((await titles()) === before) faults.push(`${name}, ${skin}: it does not close`);
    }
  }
  await app.close();
  await open('lab=menu&saves');
  for (const name of await value<string[]>(page, 'windowNames')) {
    await value(page, `turnTo('${name}'), new Promise((done) => setTimeout(done, 20))`);
    await look(name, 'menu');
  }
  expect(faults).toEqual([]);
}, 600_000);

test('a gamepad sets a slider, enters a number, and moves and presses a map', async () => {
  await takePad(page);
  await turnTo('amount');
  const amount = () => value<string>(page, 'document.querySelector(".field").value');
  expect(await amount()).toBe('20');
  await pressPad(page, RIGHT, RIGHT);
  expect(await amount()).toBe('22');
  // The field below opens a row of digits when pressed.
  await pressPad(page, DOWN, A);
  expect(await value(page, 'document.querySelectorAll(".letter-row button").length')).toBe(10);
  await pressPad(page, A, X, B);
  await until('the written number', async () => ((await amount()) === '22' ? true : undefined));

  await turnTo('town');
  const picture = () => value<string>(page, 'document.querySelector("canvas.map").toDataURL()');
  const whole = await picture();
  await pressPad(page, 7, 7);
  const near = await picture();
  await leanPad(page, 1, 1, 0);
  expect(new Set([whole, near, await picture()]).size).toBe(3);
  // The left stick shows a pointer, and a button clicks at its position.
  await turnTo('travel');
  await leanPad(page, 0, -0.6, 0, 4);
  await pressPad(page, A);
  expect(await focused()).not.toBe('');
});

test('touch selects an item before it uses it, drags it, scrolls lists, and moves a map', async () => {
  await page.send('Emulation.setTouchEmulationEnabled', { enabled: true, maxTouchPoints: 3 });
  await turnTo('inventory');
  const row = '.own .item:nth-child(3)';
  const worn = () => value<boolean>(page, `document.querySelector('${row}').classList.contains('worn')`);
  const items = () => value<number>(page, 'document.querySelectorAll(".own .item").length');
  const spot = await middleOf(page, row);
  const [before, many] = [await worn(), await items()];
  await tap(page, spot);
  expect([await worn(), await items()]).toEqual([before, many]);
  expect(await value(page, `document.activeElement === document.querySelector('${row}')`)).toBe(true);

  const chest = await middleOf(page, '.other .rows');
  await slide(page, [spot, { x: chest.x, y: spot.y }]);
  expect(await items()).toBe(many - 1);

  const list = () => value<number>(page, 'document.querySelector(".own .rows").scrollTop');
  await slide(page, [
    { x: spot.x, y: 480 },
    { x: spot.x, y: 220 },
  ]);
  await until('the list to turn', async () => ((await list()) > 0 ? true : undefined));

  await turnTo('town');
  const picture = () => value<string>(page, 'document.querySelector("canvas.map").toDataURL()');
  const whole = await picture();
  const { x, y } = await middleOf(page, 'canvas.map');
  const pinch = [-1, 1].map(
    (side) =>
      [
        { x: x + side * 30, y },
        { x: x + side * 120, y },
      ] as const,
  );
  await slide(page, ...pinch);
  const near = await picture();
  await slide(page, [
    { x, y },
    { x: x + 90, y },
  ]);
  expect(new Set([whole, near, await picture()]).size).toBe(3);
});
