/** Features can be switched at any moment of the game. */

import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { KeyPlayer } from '../drive/keyPlayer';

let player: KeyPlayer | undefined;
afterEach(() => player?.app.close());

/** Runs in the page: calls `visit` on each tab of the window, and collects what it returns. */
const onEachTab = (visit: string) => `(async () => {
  const top = () => document.querySelector('.layer:not([inert])');
  const drawn = () => new Promise((next) => setTimeout(next, 10));
  const switches = () => [...top().querySelectorAll('.body [role=switch]')];
  const found = [];
  for (let tab = 0; tab < top().querySelectorAll('[role=tab]').length; tab++) {
    top().querySelectorAll('[role=tab]')[tab].click();
    await drawn();
    ${visit}
  }
  return found;
})()`;
const STATES = onEachTab(
  `found.push(...switches().map((row) => row.textContent.slice(0, 20) + ' ' + row.ariaChecked))`,
);
const FLIP_EACH = onEachTab(`for (let place = 0; place < switches().length; place++)
    for (const _ of ['there', 'back']) {
      switches()[place].click();
      await drawn();
    }`);

/** By label, as the keyboard would need a hundred steps to get there. */
const press = (label: string) =>
  `[...document.querySelectorAll('.layer:not([inert]) footer button')].find((button) => button.textContent === '${label}').click()`;

test('each feature, and all at once, can be turned off and on again during play', async () => {
  player = await KeyPlayer.start(
    { dataFolder: path.resolve('build/province'), query: 'hands&place=hills', noRendering: true },
    300,
  );
  const states = () => player!.read<readonly string[]>(STATES);
  await player.chooseFromMenu('Features');
  await player.waitForWindow('Features');
  const before = await states();
  expect(before.length).toBeGreaterThan(50);
  await player.read(FLIP_EACH);
  expect(await states()).toEqual(before);
  await player.read(press('All off'));
  await player.waitForWindow('Turn Everything Off');
  await player.press('Enter');
  await player.waitForWindow('Features');
  expect(await states()).not.toContain('true');
  await player.read(press('Restore'));
  expect(await states()).toEqual(before);
  expect(player.app.errors).toEqual([]);
}, 300_000);
