/** Places that the player builds outdoors, by keyboard: built, saved, found in a later game, used and removed. */

import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { SETTINGS_KEY } from '../../src/core/shell';
import { KeyPlayer } from '../drive/keyPlayer';
import { removeFolder } from '../drive/removeFolder';

const dataFolder = path.resolve('build/province');
const storageRoot = mkdtempSync(path.join(os.tmpdir(), 'corvel-places-'));
const pref = (name: string) => path.join(storageRoot, 'Prefs', name);
/** Seconds of play until a key press has taken effect. */
const KEY_EFFECT_S = 1;

let player: KeyPlayer | undefined;
afterEach(async () => {
  await player?.app.close();
  removeFolder(storageRoot);
});

async function takePart(at: KeyPlayer, thing: string): Promise<void> {
  await at.press('KeyK');
  await at.turnPagesTo(thing);
  await at.choose(thing);
  await at.waitForWindow('');
  await at.wait(KEY_EFFECT_S);
}

const toNote = (at: KeyPlayer): Promise<number> => at.read("hands.distance('sign', 'A note')");

test('a place with a portal exists in later games, teleports the player, and can be removed', async () => {
  mkdirSync(pref(''), { recursive: true });
  writeFileSync(pref(SETTINGS_KEY), JSON.stringify({ World: { OwnPlaces: true } }));
  player = await KeyPlayer.start(
    { dataFolder, storageRoot, query: 'hands&place=hills', noRendering: true },
    300,
  );
  await takePart(player, 'A note');
  await player.press('KeyE');
  await player.waitForText('Metres east');
  await player.closeWindows();
  await takePart(player, 'A pair of portals');
  await player.press('KeyE');
  await player.wait(KEY_EFFECT_S);
  // The player now carries the second portal and places it elsewhere.
  await player.press('KeyS:2500');
  await player.press('KeyE');
  await player.wait(KEY_EFFECT_S);
  await player.press('Escape');
  await player.waitForObject('sign', 'A note');
  const away = await toNote(player);
  expect(away).toBeGreaterThan(5);
  await player.press('F9');
  await player.app.close();

  player = await KeyPlayer.start({ dataFolder, storageRoot, noRendering: true });
  await player.pressMenuEntry('Continue');
  await player.waitForWorld();
  await player.waitForObject('sign', 'A note');
  expect(Math.abs((await toNote(player)) - away)).toBeLessThan(1);
  for (let steps = 0; steps < 20 && (await toNote(player)) > 3; steps++) await player.press('KeyW:150');
  await player.wait(KEY_EFFECT_S);
  // The player has come out beside the first portal, after fewer steps than the distance needs.
  expect(await toNote(player)).toBeLessThan(3);

  await player.press('KeyK');
  // The object in view is selected at first. The whole place is in the list.
  await player.turnPagesTo('You are there.');
  const isWhole = "document.querySelector('.layer:not([inert])').textContent.includes('Retire the place')";
  if (!(await player.read<boolean>(isWhole))) await player.choose('My place');
  await player.waitForText('Retire the place');
  await player.choose('Retire the place');
  await player.waitForText('gone for good');
  await player.choose('Retire the place');
  await player.waitForText('is no more');
  await player.closeWindows();
  await player.wait(KEY_EFFECT_S);
  expect(await player.read<boolean>("hands.stands('sign', 'A note')")).toBe(false);
  expect(JSON.parse(readFileSync(pref('corvel.places.v1'), 'utf8'))).toMatchObject({ places: [] });
  expect(player.app.errors).toEqual([]);
}, 900_000);
