/** Places that the player builds outdoors, by keyboard: built, saved, found in a later game, used and removed. */

import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { SETTINGS_KEY } from '../../src/core/shell';
import { KeyPlayer } from '../drive/keyPlayer';
import { throwAway } from '../drive/throwAway';

const dataFolder = path.resolve('build/province');
const storageRoot = mkdtempSync(path.join(os.tmpdir(), 'corvel-places-'));
const pref = (name: string) => path.join(storageRoot, 'Prefs', name);
/** Seconds of play until a key press has taken effect. */
const A_LOOK = 1;

let player: KeyPlayer | undefined;
afterEach(async () => {
  await player?.app.close();
  throwAway(storageRoot);
});

async function takes(at: KeyPlayer, thing: string): Promise<void> {
  await at.press('KeyK');
  await at.turnsTo(thing);
  await at.choose(thing);
  await at.window('');
  await at.waits(A_LOOK);
}

const toNote = (at: KeyPlayer): Promise<number> => at.read("hands.distance('sign', 'A note')");

test('a place with a portal exists in later games, teleports the player, and can be removed', async () => {
  mkdirSync(pref(''), { recursive: true });
  writeFileSync(pref(SETTINGS_KEY), JSON.stringify({ World: { OwnPlaces: true } }));
  player = await KeyPlayer.start(
    { dataFolder, storageRoot, query: 'hands&place=hills', blindfold: true },
    300,
  );
  await takes(player, 'A note');
  await player.press('KeyE');
  await player.hears('Metres east');
  await player.takesLeave();
  await takes(player, 'A pair of portals');
  await player.press('KeyE');
  await player.waits(A_LOOK);
  // The player now carries the second portal and places it elsewhere.
  await player.press('KeyS:2500');
  await player.press('KeyE');
  await player.waits(A_LOOK);
  await player.press('Escape');
  await player.sees('sign', 'A note');
  const away = await toNote(player);
  expect(away).toBeGreaterThan(5);
  await player.press('F9');
  await player.app.close();

  player = await KeyPlayer.start({ dataFolder, storageRoot, blindfold: true });
  await player.fromTitle('Continue');
  await player.inWorld();
  await player.sees('sign', 'A note');
  expect(Math.abs((await toNote(player)) - away)).toBeLessThan(1);
  for (let steps = 0; steps < 20 && (await toNote(player)) > 3; steps++) await player.press('KeyW:150');
  await player.waits(A_LOOK);
  // The player has come out beside the first portal, after fewer steps than the distance needs.
  expect(await toNote(player)).toBeLessThan(3);

  await player.press('KeyK');
  // The object in view is selected at first. The whole place is in the list.
  await player.turnsTo('You are there.');
  const isWhole = "document.querySelector('.layer:not([inert])').textContent.includes('Retire the place')";
  if (!(await player.read<boolean>(isWhole))) await player.choose('My place');
  await player.hears('Retire the place');
  await player.choose('Retire the place');
  await player.hears('gone for good');
  await player.choose('Retire the place');
  await player.hears('is no more');
  await player.takesLeave();
  await player.waits(A_LOOK);
  expect(await player.read<boolean>("hands.stands('sign', 'A note')")).toBe(false);
  expect(JSON.parse(readFileSync(pref('corvel.places.v1'), 'utf8'))).toMatchObject({ places: [] });
  expect(player.app.errors).toEqual([]);
}, 900_000);
