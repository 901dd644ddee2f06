/** The application replaces itself: real releases, the real download, and processes as players run them. */

import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { copyFolder, newCopy, writeCopies } from '../../app/updates/copies';
import { pause } from '../drive/app';
import { filesOf, Player, ReleaseSite, stampsOf, surviveKill } from '../drive/releasedCopy';
import { removeFolder } from '../drive/removeFolder';

let site: ReleaseSite;
let download = '';
let updateMs = 0;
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
const LONG = { timeout: 300_000 };

test('the download brings newer versions, restarts into them and keeps saves', LONG, async () => {
  await site.release('0.2.0');
  const one = player();
  const save = path.join(one.storageRoot, 'Saves', 'SAVE1', 'SaveData.txt');
  mkdirSync(path.dirname(save), { recursive: true });
  writeFileSync(save, 'a hero');
  const begun = performance.now();
  one.start();
  const unpacked = path.join(one.copies, '0.1.0-0000abcd');
  expect(await one.window()).toBe('0.1.0');
  const before = stampsOf(unpacked);
  await one.update('0.2.0');
  updateMs = performance.now() - begun;
  expect(await one.window()).toBe('0.2.0');
  const second = copyFolder(one.copies, one.state.copies[0]!);
  expect(filesOf(path.join(second, 'app'))).toEqual(filesOf(site.appOf('0.2.0')));
  await one.quit();

  // From one new version to the next. No file of a copy that has run is written or deleted.
  const own = stampsOf(second);
  await site.release('0.3.0');
  one.start();
  await one.update('0.3.0');
  expect(await one.window()).toBe('0.3.0');
  expect([stampsOf(unpacked), stampsOf(second)]).toEqual([before, own]);
  expect(readFileSync(save, 'utf8')).toBe('a hero');
  await one.quit();

  // An impatient player opens it again and again while the new version starts for the first time.
  const [third] = one.state.copies;
  writeCopies(one.copies, { copies: [newCopy('0.3.0', third!.id)], failed: [] });
  for (let clicks = 0; clicks < 4; clicks++) {
    one.start();
    await pause(200);
  }
  await one.update('0.3.0');
  expect([await one.window(), one.state.failed]).toEqual(['0.3.0', []]);
});

test.each([Math.random(), Math.random()])(
  'after a kill at %f of an update, the next start opens a window and updates',
  LONG,
  (moment) => surviveKill(player(), moment * updateMs, '0.3.0'),
);

test('a new version that throws at its start is passed over, now and at later starts', LONG, async () => {
  await site.release('0.4.0', (shell) =>
    writeFileSync(path.join(shell, 'main.mjs'), 'throw new Error("broken")'),
  );
  const one = player();
  one.start();
  await one.failure();
  expect(await one.window()).toBe('0.1.0');
  await one.quit();
  one.start();
  expect(await one.window()).toBe('0.1.0');
  expect(one.state).toMatchObject({ copies: [], failed: [expect.any(String)] });
});
