/** Features can be switched at any moment of the game. */

import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { KeyPlayer } from '../drive/keyPlayer';

let player: KeyPlayer | undefined;
afterEach(() => player?.app.close());

/** Runs in the page: the state of each switch, on all tabs of the window. */
const STATES = `(async () => {
  const top = () => document.querySelector('.layer:not([inert])');
  const drawn = () => new Promise((next) => setTimeout(next, 10));
  const switches = () => [...top().querySelectorAll('.body [role=switch]')];
  const found = [];
  for (let tab = 0; tab < top().querySelectorAll('[role=tab]').length; tab++) {
    top().querySelectorAll('[role=tab]')[tab].click();
    await drawn();
    found.push(...switches().map((row) => row.textContent.slice(0, 20) + ' ' + row.ariaChecked));
  }
  return found;
})()`;

/** By label, as the keyboard would need a hundred steps to get there. */
const press = (label: string) =>
  `[...document.querySelectorAll('.layer:not([inert]) footer button')].find((button) => button.textContent === '${label}').click()`;

/** `npm run features` has the long form: more places, pictures, and features beside each other. */
test('features do what they promise during play, and can all be turned off and on again', async () => {
  player = await KeyPlayer.start(
    { dataFolder: path.resolve('build/province'), query: 'hands&place=square', noRendering: true },
    300,
  );
  expect(await player.read("featureTrial('square', { pictures: false })")).toEqual([]);
  const states = () => player!.read<readonly string[]>(STATES);
  await player.chooseFromMenu('Features');
  await player.waitForWindow('Features');
  const before = await states();
  expect(before.length).toBeGreaterThan(50);
  await player.read(press('All off'));
  await player.waitForWindow('Turn Everything Off');
  await player.press('Enter');
  await player.waitForWindow('Features');
  expect((await states()).filter((state) => state.endsWith(' true'))).toEqual([]);
  await player.read(press('Restore'));
  expect(await states()).toEqual(before);
  expect(player.app.errors).toEqual([]);
}, 300_000);
