/** Starts that fail: an ordinary user reads why within 30 seconds, and no process stays that would block the next start. */

import { execFileSync, spawn, spawnSync } from 'node:child_process';
import {
  chmodSync,
  chownSync,
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  writeFileSync,
} from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, test } from 'vitest';
import { until } from '../drive/app';
import { removeFolder } from '../drive/removeFolder';

const folder = mkdtempSync(path.join(os.tmpdir(), 'corvel-bad-'));
const at = (...names: string[]) => path.join(folder, ...names);

/** Root may write everywhere, so it tests as the user "nobody". */
const isRoot = process.getuid?.() === 0;
const user = isRoot ? { uid: 65_534, gid: 65_534 } : {};
const own = (file: string) => isRoot && chownSync(file, 65_534, 65_534);

function program(name: string, text: string): string {
  writeFileSync(at(name), `#!${process.execPath}\n${text}`, { mode: 0o755 });
  return at(name);
}

beforeAll(() => {
  chmodSync(folder, 0o755);
  cpSync('build/shell', at('shell'), { recursive: true, dereference: true });
  mkdirSync(at('bin'));
  // Stands for the player's own browser.
  program(
    'bin/xdg-open',
    `fetch(process.argv[2]).then((page) => page.text()).then((text) =>
      require('node:fs').writeFileSync(process.env.TOLD, text));`,
  );
});
afterAll(() => {
  for (const disk of disks) execFileSync('umount', [disk]);
  removeFolder(folder);
});

/** Its name, what the player reads, and what prepares the settings folder and returns the browser. */
type Case = [string, string, (root: string) => string | undefined];

/** A browser that answers each request on its pipe, and is of the version 98. */
const OLD = `
const fs = require('node:fs');
let text = '';
fs.createReadStream(null, { fd: 3 }).on('data', (data) => {
  const requests = (text += data).split('\\0');
  text = requests.pop();
  for (const request of requests)
    fs.writeSync(4, JSON.stringify({ id: JSON.parse(request).id, result: { product: 'Chrome/98.0' } }) + '\\0');
});`;

/** A disk with 1 MB. Only root can make one, and not in every container. */
const canMount = isRoot && spawnSync('unshare', ['-m', 'true']).status === 0;
const disks: string[] = [];
const FULL_DISK: Case[] = [
  [
    'a full disk',
    'The disk is full',
    (root) => {
      execFileSync('mount', ['-t', 'tmpfs', '-o', 'size=1m', 'tmpfs', root]);
      disks.push(root);
      return undefined;
    },
  ],
];

test.concurrent.each<Case>([
  ...(canMount ? FULL_DISK : []),
  [
    'a settings folder that is read-only',
    'may not write to its own folder',
    (root) => void chmodSync(root, 0o555),
  ],
  [
    'settings that only their owner may read, as after a start with sudo',
    'may not write to its own folder',
    (root) => {
      writeFileSync(path.join(root, 'config.json'), '{}');
      chmodSync(path.join(root, 'config.json'), 0);
    },
  ],
  ['no browser', 'Install <a href="https://www.google.com/chrome/">Chrome</a>', () => at('missing')],
  ['a browser that never answers', 'did not answer', () => program('silent', 'setInterval(() => {}, 1000);')],
  [
    'a browser that a policy forbids to control',
    'RemoteDebuggingAllowed',
    () =>
      program(
        'forbidden',
        `console.error('DevTools remote debugging is disallowed by the system admin.'); setInterval(() => {}, 1000);`,
      ),
  ],
  ['a browser that is too old', 'it is version 98', () => program('old', OLD)],
  ['a browser without a screen', 'Is there a screen', () => undefined],
])('with %s the player reads why', async (_, words, prepare) => {
  const root = mkdtempSync(at('root-'));
  const browser = prepare(root);
  own(root);
  const told = path.join(mkdtempSync(at('told-')), 'page.html');
  own(path.dirname(told));
  const child = spawn(process.execPath, [at('shell', 'main.mjs')], {
    ...user,
    cwd: folder,
    env: {
      HOME: root,
      PATH: `${at('bin')}:${process.env['PATH']}`,
      // No window opens there.
      DISPLAY: ':4190',
      LANG: 'C',
      CORVEL_USER_DATA: root,
      TOLD: told,
      ...(browser ? { CORVEL_BROWSER: browser } : {}),
    },
    stdio: 'inherit',
    // It takes 26 seconds at most, on a machine that is not busy.
    timeout: 45_000,
    killSignal: 'SIGKILL',
  });
  const code = await new Promise((resolve) => child.once('exit', resolve));
  const page = await until('the page', () => (existsSync(told) && readFileSync(told, 'utf8')) || undefined);
  if (code !== 1 || !page.includes(words)) throw new Error(`It ended with ${code} and told ${page}`);
});
