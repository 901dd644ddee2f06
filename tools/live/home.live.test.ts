/** The player's own house, by keyboard: bought, furnished, slept in, loaded again, and sold without losing anything. */

import { mkdtempSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { KeyPlayer } from '../drive/keyPlayer';
import { removeFolder } from '../drive/removeFolder';

const dataFolder = path.resolve('build/province');
const storageRoot = mkdtempSync(path.join(os.tmpdir(), 'corvel-home-'));
const HOME = 'residence$';
/** Seconds of play until a key press has taken effect. */
const KEY_EFFECT_S = 0.4;

let player: KeyPlayer | undefined;
afterEach(async () => {
  await player?.app.close();
  removeFolder(storageRoot);
});

/** Opens the bank's list of houses and ships, and accepts an offer. */
async function askForProperty(at: KeyPlayer, wish: string): Promise<void> {
  await at.askAnyone('I have business with the bank.');
  await at.turnPagesTo(wish);
  await at.choose(wish);
  await at.choose('Yes');
}

/** Places a piece of furniture or an item from the pack, and tries other spots if there is no room. */
async function placePiece(at: KeyPlayer, name: string, beside = name): Promise<void> {
  await at.press('KeyB');
  await at.waitForText('From your pack');
  await at.turnPagesTo(beside);
  await at.choose(name);
  for (const step of ['KeyS:300', 'KeyA:400', 'KeyD:900', 'KeyW:500', 'KeyS:900']) {
    await at.wait(KEY_EFFECT_S);
    await at.press('KeyE');
    await at.wait(KEY_EFFECT_S);
    if (await at.read<boolean>(`hands.stands('thing', 'Take up: ${name}')`)) {
      // Escape ends the placing mode.
      await at.press('Escape');
      await at.wait(KEY_EFFECT_S);
      return;
    }
    await at.press(step);
  }
  throw new Error(`There is no room for the ${name}.`);
}

test('a house is bought and furnished, all is there after a night, and comes back when it is sold', async () => {
  const query = 'hands&place=Bank&purse=15300';
  player = await KeyPlayer.start({ dataFolder, storageRoot, query, noRendering: true }, 500);
  await askForProperty(player, 'The house by');
  await player.waitForText('The deed is yours');
  await player.closeWindows();
  expect(await player.goThrough('Way out', 'exterior')).toBe(true);
  expect(await player.goThrough(HOME, 'interior')).toBe(true);
  await placePiece(player, 'Stool');
  await placePiece(player, 'Torch', 'Bandage');
  await player.press('F6');
  await player.waitForText('Torch (3)');
  await player.closeWindows();
  await player.sleep();
  await player.press('F9');
  await player.app.close();

  player = await KeyPlayer.start({ dataFolder, storageRoot, noRendering: true });
  await player.pressMenuEntry('Continue');
  await player.waitForWorld();
  expect((await player.look()).place).toContain('residence');
  await player.press('KeyB');
  await player.waitForText('From your pack');
  await player.turnPagesTo('2 pieces stand here');
  await player.closeWindows();
  expect(await player.goThrough('Way out', 'exterior')).toBe(true);
  expect(await player.goThrough('Bank', 'interior')).toBe(true);
  await askForProperty(player, 'Sell your house');
  // One of the two pieces was the player's own item, and is returned.
  await player.waitForText('Its 1 placed piece went with it');
  await player.closeWindows();
  await player.press('F6');
  await player.waitForText('Torch (4)');
  await player.closeWindows();
  expect(player.app.errors).toEqual([]);
}, 1_200_000);
