/*
 * Runs the starter that ships with the Linux-style archive as a player would, with a shell script
 * in place of Node.js. One starter is made from a tiny game, and each test lets it unpack into an
 * empty data folder. The tests then damage the unpacked files, kill the unpacking or make `tar`
 * fail, and start it again. A start has worked when the script prints its line. Commands put into
 * `bin` replace those of the system, so a test must remove its own `tar` before the next normal
 * start.
 */
import { execFileSync, spawn, spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { writeStarter } from '../archives';

const folder = mkdtempSync(path.join(os.tmpdir(), 'corvel-starter-'));
const data = path.join(folder, 'data');
const store = path.join(data, 'cvo-zuvuvu');
/**
 * The folder's name consists of the version and the build that `writeStarter` gets below.
 */
const home = path.join(store, '1.0.0-0000abcd');
let starter = '';

const put = (file: string, text: string) => {
  mkdirSync(path.dirname(path.join(folder, file)), { recursive: true });
  // All files are executable, because some of them are run as commands.
  writeFileSync(path.join(folder, file), text, { mode: 0o755 });
};

beforeAll(async () => {
  // Prints the number of its arguments, so `plays 2` shows that the program ran and how many it
  // received.
  put('game/node', '#!/bin/sh\necho plays $#');
  for (const name of ['main.mjs', 'dist/a.js', 'dist/b.js', 'province/c']) put(`game/app/${name}`, name);
  const archive = path.join(folder, 'game.tar.gz');
  execFileSync('tar', ['--mtime=@0', '-czf', archive, '-C', path.join(folder, 'game'), '.']);
  // The message goes to the first dialog program that is installed.
  put('bin/zenity', `#!/bin/sh\nfor last; do :; done; echo "$last" >"${folder}/told"`);
  starter = await writeStarter({ uploads: folder, version: '1.0.0', build: '0000abcd' }, archive);
});
// Each test starts as on a machine where the game was never unpacked and no message was shown.
beforeEach(() => {
  rmSync(data, { recursive: true, force: true });
  rmSync(path.join(folder, 'told'), { force: true });
});
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * `bin` comes first in the path, so its commands win over installed ones.
 */
const env = { PATH: `${folder}/bin:${process.env['PATH']}`, HOME: folder, XDG_DATA_HOME: data };
const start = () => spawnSync(starter, ['--play'], { env, encoding: 'utf8' });

test.each([
  ['half of its files', () => rmSync(path.join(home, 'app', 'dist'), { recursive: true })],
  ['its program', () => rmSync(path.join(home, 'node'))],
  ['all files but not the folders', () => execFileSync('find', [home, '-type', 'f', '-delete'])],
])('the download starts again after a disk cleaner took %s', (_, clean) => {
  // The first start unpacks the game, so that there is something to clean.
  expect(start().stdout).toBe('plays 2\n');
  clean();
  // Besides running again, the starter must leave a single folder in the store, without remains of
  // the second unpacking.
  expect([start().stdout, readdirSync(store)]).toEqual(['plays 2\n', [path.basename(home)]]);
  expect(readFileSync(path.join(home, 'app', 'dist', 'b.js'), 'utf8')).toBe('dist/b.js');
});

test('it starts after unpacking was killed', async () => {
  // This `tar` never finishes in time, which holds the starter in the middle of its work.
  put('bin/tar', '#!/bin/sh\nsleep 60');
  // Detached, the starter leads its own process group. The negative id below then kills its `tar`
  // along with it.
  const first = spawn(starter, { env, stdio: 'ignore', detached: true });
  // Waits until something lies in the store, or the kill could come before the work has begun.
  await expect.poll(() => readdirSync(store, { recursive: true }).length).toBeGreaterThan(0);
  process.kill(-first.pid!, 'SIGKILL');
  rmSync(path.join(folder, 'bin', 'tar'));
  expect(start().stdout).toBe('plays 2\n');
});

test.each([
  ['the disk is full', 'echo "tar: ./node: Cannot write: No space left on device" >&2; exit 2', 'no room'],
  ['the download is damaged', 'echo "gzip: unexpected end of file" >&2; exit 2', 'Download the file again'],
])('if %s, the player reads it, and nothing half unpacked stays', (_, tar, words) => {
  put('bin/tar', `#!/bin/sh\n${tar}`);
  const { status, stderr } = start();
  rmSync(path.join(folder, 'bin', 'tar'));
  // The store itself stays, but it must be empty after the failure.
  expect([status, readdirSync(store)]).toEqual([1, []]);
  // The message must appear both in the dialog, whose last argument is kept in `told`, and on the
  // error output.
  expect(readFileSync(path.join(folder, 'told'), 'utf8')).toContain(words);
  expect(stderr).toContain(words);
  expect(start().stdout).toBe('plays 2\n');
});
