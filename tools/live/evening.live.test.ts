/** A first evening, by keyboard: from the starting cell to a room at an inn, and on after a restart. */

import { mkdtempSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { pause } from '../drive/app';
import { KeyPlayer } from '../drive/keyPlayer';
import { createRandomCharacter, enterWorld } from '../drive/newCharacter';
import { removeFolder } from '../drive/removeFolder';

const dataFolder = path.resolve('build/province');
const storageRoot = mkdtempSync(path.join(os.tmpdir(), 'corvel-evening-'));

let player: KeyPlayer | undefined;
afterEach(async () => {
  await player?.app.close();
  removeFolder(storageRoot);
});

test('from New Game out of the dungeon to a room at the inn, and the same after a restart', async () => {
  player = await KeyPlayer.start({ dataFolder, storageRoot });
  await player.disableRendering();
  await player.pressMenuEntry('New Game');
  await createRandomCharacter(player);
  await enterWorld(player, false);

  // Equipment can be taken off and put on again.
  const worn = () => player!.read<number>('document.querySelectorAll(".item.worn").length');
  // The browser's own shortcut for F6 must not get in the way.
  await player.press('F6');
  await player.waitForWindow('Inventory');
  const before = await worn();
  await player.press('Enter');
  expect(await worn()).toBe(before - 1);
  await player.press('Enter');
  expect(await worn()).toBe(before);
  await player.press('F6');
  await player.waitForWindow('');

  // A corpse in the cell has a weapon.
  expect(await player.act('use', 'door')).toBe(true);
  expect(await player.act('use', 'loot')).toBe(true);
  await player.waitForWindow('Things');
  await player.press('KeyE');
  await player.waitForWindow('');
  expect((await player.look()).carried).toContain('Iron Shortsword');

  await player.retryAfterDeath('the rat', () => player!.defeat('Giant Rat'));
  await player.retryAfterDeath(
    'the watchman behind the grating',
    async () => (await player!.act('use', 'lever')) && player!.defeat('Skeletal Warrior'),
  );
  await player.sleep();
  await player.retryAfterDeath('out into the day', () => player!.goThrough('Way out', 'exterior'));
  await player.retryAfterDeath('the road to the inn', () => player!.goThrough(' Inn$', 'interior'));

  const { gold } = await player.look();
  await player.askAnyone('A room for the night');
  await player.waitForWindow('A room for the night');
  // Rows of services ignore a double press.
  await pause(700);
  await player.choose('One night');
  await player.press('Escape');
  await player.press('Escape');
  await player.waitForWindow('');
  expect((await player.look()).gold).toBeLessThan(gold);
  await player.sleep();
  await player.press('F9');
  const evening = await player.look();
  expect(evening.place).toMatch(/ Inn, /);
  expect(player.app.errors).toEqual([]);
  await player.app.close();

  player = await KeyPlayer.start({ dataFolder, storageRoot });
  await player.disableRendering();
  await player.pressMenuEntry('Continue');
  await player.waitForWorld();
  // A messenger may bring a letter at any time.
  expect(await player.look()).toEqual({ ...evening, carried: expect.arrayContaining([...evening.carried]) });
  expect(player.app.errors).toEqual([]);
}, 600_000);
