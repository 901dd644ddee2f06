/** A first evening, by keyboard: from the starting cell to a room at an inn, and on after a restart. */

import { mkdtempSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { KeyPlayer } from '../drive/keyPlayer';
import { becomesAnybody, wakes } from '../drive/newCharacter';
import { throwAway } from '../drive/throwAway';

const dataFolder = path.resolve('build/province');
const storageRoot = mkdtempSync(path.join(os.tmpdir(), 'corvel-evening-'));

let player: KeyPlayer | undefined;
afterEach(async () => {
  await player?.app.close();
  throwAway(storageRoot);
});

test('from New Game out of the dungeon to a room at the inn, and the same after a restart', async () => {
  player = await KeyPlayer.start({ dataFolder, storageRoot });
  await player.playsBlindfold();
  await player.fromTitle('New Game');
  await becomesAnybody(player);
  await wakes(player, false);

  // Equipment can be taken off and put on again.
  const worn = () => player!.read<number>('document.querySelectorAll(".item.worn").length');
  // The browser's own shortcut for F6 must not get in the way.
  await player.press('F6');
  await player.window('Inventory');
  const before = await worn();
  await player.press('Enter');
  expect(await worn()).toBe(before - 1);
  await player.press('Enter');
  expect(await worn()).toBe(before);
  await player.press('F6');
  await player.window('');

  // A corpse in the cell has a weapon.
  expect(await player.does('use', 'door')).toBe(true);
  expect(await player.does('use', 'loot')).toBe(true);
  await player.window('Things');
  await player.press('KeyE');
  await player.window('');
  expect((await player.look()).carried).toContain('Iron Shortsword');

  await player.dare('the rat', () => player!.defeats('Giant Rat'));
  await player.dare(
    'the watchman behind the grating',
    async () => (await player!.does('use', 'lever')) && player!.defeats('Skeletal Warrior'),
  );
  await player.sleep();
  await player.dare('out into the day', () => player!.goThrough('Way out', 'exterior'));
  await player.dare('the road to the inn', () => player!.goThrough(' Inn$', 'interior'));

  const { gold } = await player.look();
  await player.askFor('A room for the night');
  await player.window('A room for the night');
  await player.choose('One night');
  await player.press('Escape');
  await player.press('Escape');
  await player.window('');
  expect((await player.look()).gold).toBeLessThan(gold);
  await player.sleep();
  await player.press('F9');
  const evening = await player.look();
  expect(evening.place).toMatch(/ Inn, /);
  expect(player.app.errors).toEqual([]);
  await player.app.close();

  player = await KeyPlayer.start({ dataFolder, storageRoot });
  await player.playsBlindfold();
  await player.fromTitle('Continue');
  await player.inWorld();
  // A messenger may bring a letter at any time.
  expect(await player.look()).toEqual({ ...evening, carried: expect.arrayContaining([...evening.carried]) });
  expect(player.app.errors).toEqual([]);
}, 600_000);
