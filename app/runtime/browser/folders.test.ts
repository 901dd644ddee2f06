/*
 * Checks folder listings on a real temporary folder, and how a path typed by the player is
 * understood. `listFolder` is called directly, without the separate process that the picker uses.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { listFolder } from './folders';
import { typedPath } from './overlay/folderPicker';

test('a link that cannot be followed does not hide the folders beside it', () => {
  const home = mkdtempSync(path.join(os.tmpdir(), 'corvel-folders-'));
  mkdirSync(path.join(home, 'games'));
  // The type matters only on Windows, where a junction needs no special rights.
  symlinkSync(path.join(home, 'games'), path.join(home, 'more games'), 'junction');
  // Fails like a link to a drive that is not connected, or to another user's folder.
  symlinkSync(path.join(home, 'lost'), path.join(home, 'lost'), 'junction');
  // The link to itself is left out of the list, and `problem` stays null because the folder itself
  // could be read.
  const { folders, problem } = listFolder(home);
  expect([folders.map(({ name }) => name), problem]).toEqual([['games', 'more games'], null]);
  rmSync(home, { recursive: true });
});

test.each([
  ['copied in Windows', ' "D:\\Old games\\KELTH2" ', 'D:\\Old games\\KELTH2'],
  ['from a guide for Linux', '~/.steam/steam', '/home/ada/.steam/steam'],
  ['with a name that begins with ~', '~old/KELTH2', '~old/KELTH2'],
])('a path %s is found', (_, text, found) => {
  expect(typedPath(text, '/home/ada')).toBe(found);
});
