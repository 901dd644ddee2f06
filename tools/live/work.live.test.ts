/** Gathering and crafting by keyboard: an axe, a pine, a bow and its price; then a fish, a fire and a meal. */

import { mkdtempSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { KeyPlayer } from '../drive/keyPlayer';
import { removeFolder } from '../drive/removeFolder';

/** Map pixel of a harbour town without walls, in the woods. */
const TOWN = '491,220';
const SHOPS = {
  goods: "'s Goods|Shelf$|Basket$|Scales$|Barrel$",
  furnisher: "'s Furniture|Leg$|Chair$|Bench$",
  smith: "'s Blades|Edge$|Hammer$|Forge$|Grindstone$",
};
const storageRoot = mkdtempSync(path.join(os.tmpdir(), 'corvel-work-'));

let player: KeyPlayer | undefined;
afterEach(async () => {
  await player?.app.close();
  removeFolder(storageRoot);
});

test('with an axe and a net the player can make a bow to sell and catch a meal', async () => {
  const dataFolder = path.resolve('build/province');
  const app = await KeyPlayer.start({ dataFolder, storageRoot, query: `hands&place=${TOWN}` }, 240);
  player = app;
  const gold = async () => (await app.look()).gold;
  const carried = async () => (await app.look()).carried;
  /** Closes all windows: ending a trade returns to the conversation. */
  const leave = async () => {
    const isOpen = 'document.querySelector(".layer .window") !== null';
    while (await app.read<boolean>(isOpen)) await app.press('Escape:300');
  };
  const workAt = async (node: string) => {
    for (let tries = 0; tries < 4; tries++) {
      if ((await app.act('use', 'thing', node)) && (await app.read<boolean>('hands.work()'))) return;
    }
    throw new Error(`There is no way to work at ${node}.`);
  };

  expect(await app.goThrough(SHOPS.goods, 'interior')).toBe(true);
  await app.askAnyone('Buy and sell');
  for (const tool of ['Wood-Axe', 'Fishing-Net', 'Tinderbox']) await app.choose(tool);
  await app.press('KeyR');
  await leave();
  expect(await carried()).toEqual(expect.arrayContaining(['Wood-Axe', 'Fishing-Net', 'Tinderbox']));
  expect(await app.goThrough('Way out', 'exterior')).toBe(true);

  await workAt('^Pine$');
  await workAt('^Pine$');

  expect(await app.goThrough(SHOPS.furnisher, 'interior')).toBe(true);
  expect(await app.act('use', 'thing', 'Workbench')).toBe(true);
  await app.waitForWindow('Workbench');
  await app.choose('Pine Plank');
  for (let log = 0; log < 2; log++) {
    await app.choose('Saw');
    await app.waitForText('Pine Plank (2).');
    await app.waitForText(`(${log === 0 ? '+14' : '+7'} Carpentry XP`);
  }
  await app.choose('Short Bow');
  await app.choose('Make');
  while (await app.read<boolean>('document.querySelector(".trial") !== null')) await app.press('Space:4000');
  await app.waitForText('Short Bow, ');
  expect(await app.read('document.querySelector(".workbench").textContent')).not.toContain('the first time');
  await leave();
  expect(await carried()).toContain('Short Bow');
  expect(await app.goThrough('Way out', 'exterior')).toBe(true);

  const before = await gold();
  expect(await app.goThrough(SHOPS.smith, 'interior')).toBe(true);
  await app.askAnyone('Buy and sell');
  await app.read('document.querySelectorAll(".trade .list")[1].querySelector("button.item").focus()');
  await app.choose('Short Bow');
  await app.press('KeyR');
  await leave();
  expect(await gold()).toBeGreaterThan(before);
  expect(await app.goThrough('Way out', 'exterior')).toBe(true);

  await workAt('^Rising school$');
  // Back on land, with wood from the second pine.
  expect(await app.goThrough('House', 'interior')).toBe(true);
  expect(await app.goThrough('Way out', 'exterior')).toBe(true);
  await app.press('KeyI');
  await app.waitForWindow('Inventory');
  await app.choose('Tinderbox');
  await app.waitForText('You light a fire.');
  await leave();
  await app.waitForObject('thing', '^Fire$');
  expect(await app.act('use', 'thing', '^Fire$')).toBe(true);
  await app.waitForWindow('Fire');
  await app.choose('Grilled Fish');
  await app.choose('Cook');
  await app.press('Space');
  await app.waitForText('Grilled Fish. (+');
  await leave();
  await app.press('KeyI');
  await app.waitForWindow('Inventory');
  await app.choose('Grilled Fish');
  await app.waitForText('That was good.');
  expect(app.app.errors).toEqual([]);
}, 900_000);
