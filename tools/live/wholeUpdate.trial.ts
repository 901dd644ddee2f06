/** The long form of `wholeUpdate.live.test.ts`: npm run release -- trial */

import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, statfsSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { pause } from '../drive/app';
import { Player, ReleaseSite, surviveKill } from '../drive/releasedCopy';
import { removeFolder } from '../drive/removeFolder';

const KILLS = 20;

let site: ReleaseSite;
let download = '';
let updateMs = 0;
const players: Player[] = [];

function player(home?: string): Player {
  const one = new Player(download, home);
  players.push(one);
  return one;
}

beforeAll(async () => {
  site = await ReleaseSite.open();
  await site.release('0.1.0');
  download = await site.download('0.1.0');
  await site.release('0.2.0');
  const begun = performance.now();
  const one = player();
  one.start();
  await one.update('0.2.0');
  updateMs = performance.now() - begun;
  await endPlayers();
}, 300_000);
async function endPlayers(): Promise<void> {
  for (const one of players.splice(0)) {
    await one.kill();
    removeFolder(one.home);
  }
}
afterEach(endPlayers);
afterAll(() => {
  site.server.close();
  removeFolder(site.folder);
});

const LONG = { timeout: 300_000 };

test.each(Array.from({ length: KILLS }, Math.random))(
  'after a kill at %f of an update, the next start opens a window and updates',
  LONG,
  (moment) => surviveKill(player(), moment * updateMs, '0.2.0'),
);

const isRoot = process.getuid?.() === 0;

test.runIf(isRoot)(
  'on a disk that is too full, the old version plays until there is room',
  LONG,
  async () => {
    const disk = mkdtempSync(path.join(os.tmpdir(), 'corvel-disk-'));
    execFileSync('mount', ['-t', 'tmpfs', '-o', 'size=300m', 'tmpfs', disk]);
    try {
      const one = player(path.join(disk, 'home'));
      // Only unpacks itself.
      site.server.faultsFor = () => ({ status: 503 });
      one.start();
      expect(await one.window()).toBe('0.1.0');
      await one.quit();
      site.server.faultsFor = () => undefined;
      const filler = path.join(disk, 'filler');
      const { bavail, bsize } = statfsSync(disk);
      writeFileSync(filler, new Uint8Array(bavail * bsize - 40_000_000));
      for (let starts = 0; starts < 2; starts++) {
        one.start();
        expect(await one.window()).toBe('0.1.0');
        await pause(updateMs);
        expect([await one.window(), one.state.copies]).toEqual(['0.1.0', []]);
        await one.quit();
      }
      rmSync(filler);
      one.start();
      await one.update('0.2.0');
      await one.kill();
    } finally {
      execFileSync('umount', ['-l', disk]);
    }
  },
);

test('a new version that never opens a window is ended, and the old one plays', LONG, async () => {
  await site.release('0.3.0', (shell) =>
    writeFileSync(path.join(shell, 'main.mjs'), 'setInterval(() => {}, 1000);'),
  );
  const one = player();
  one.start();
  await one.failure(180);
  expect(await one.window()).toBe('0.1.0');
  expect([...one.processes().values()].filter((command) => command.includes('/v0.3.0-'))).toEqual([]);
});
