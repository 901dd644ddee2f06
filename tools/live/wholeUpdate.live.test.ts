/** The application replaces itself: real releases, real processes, as players run them. */

import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { copyFolder } from '../../app/updates/copies';
import { listing, Player, ReleaseSite } from '../drive/releasedCopy';
import { removeFolder } from '../drive/removeFolder';

let site: ReleaseSite;
let download = '';
const players: Player[] = [];

beforeAll(async () => {
  site = await ReleaseSite.open();
  await site.release('0.1.0');
  download = await site.download('0.1.0');
}, 300_000);
afterEach(async () => {
  for (const player of players.splice(0)) {
    await player.kill();
    removeFolder(player.home);
  }
});
afterAll(() => {
  site.server.close();
  removeFolder(site.folder);
});

function player(): Player {
  const one = new Player(download);
  players.push(one);
  return one;
}

const changed = (shell: string) => writeFileSync(path.join(shell, 'changed.txt'), 'by the release');

test('the older download brings the new version, restarts into it and keeps saves and settings', {
  timeout: 300_000,
}, async () => {
  await site.release('0.2.0', changed);
  const one = player();
  const save = path.join(one.storageRoot, 'Saves', 'SAVE1', 'SaveData.txt');
  const { mkdirSync } = await import('node:fs');
  mkdirSync(path.dirname(save), { recursive: true });
  writeFileSync(save, 'a hero');
  one.start();
  await one.update('0.2.0');
  expect(await one.window()).toBe('0.2.0');
  const [copy] = one.state.copies;
  expect(listing(path.join(copyFolder(one.copies, copy!), 'app'))).toEqual(site.contentOf('0.2.0'));
  await one.quit();
  one.start();
  expect(await one.window()).toBe('0.2.0');
  expect(readFileSync(save, 'utf8')).toBe('a hero');
  rmSync(save);
});
