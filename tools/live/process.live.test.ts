/** The application as a separate process: started twice, and killed. */

import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import {
  cpSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readlinkSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, test, vi } from 'vitest';
import { findBrowser } from '../../app/runtime/browser/findBrowser.mjs';
import { App, until, value } from '../drive/app';
import { removeFolder } from '../drive/removeFolder';

const PROVINCE = path.resolve('build/province');

function launch(storageRoot: string): ChildProcess {
  return spawn(process.execPath, ['build/shell/main.mjs', '--play'], {
    env: { ...process.env, CORVEL_USER_DATA: storageRoot, CORVEL_HEADLESS: '1' },
    stdio: 'inherit',
  });
}

const ended = (child: ChildProcess) => new Promise<number | null>((resolve) => child.once('exit', resolve));

test('a second start exits; after a kill the next start works', async () => {
  const storageRoot = mkdtempSync(path.join(os.tmpdir(), 'corvel-process-'));
  writeFileSync(path.join(storageRoot, 'config.json'), JSON.stringify({ kelth2Path: PROVINCE }));
  const first = launch(storageRoot);
  const lock = path.join(storageRoot, 'Browser', 'SingletonLock');
  await until('the first window', () => lstatSync(lock, { throwIfNoEntry: false }) && true);

  expect(await ended(launch(storageRoot))).toBe(0);
  expect(first.exitCode).toBeNull();

  const gone = ended(first);
  first.kill('SIGKILL');
  await gone;
  // The killed process's browser may still run and lock the profile.
  const next = await App.start({ play: true, dataFolder: PROVINCE, storageRoot });
  const game = await next.window('game');
  await next.loaded(game);
  await next.close();
  expect(readdirSync(storageRoot).filter((name) => name.startsWith('instance'))).toEqual([]);
  removeFolder(storageRoot);
});

test('if another computer plays with the same saves, the player decides', async () => {
  const storageRoot = mkdtempSync(path.join(os.tmpdir(), 'corvel-process-'));
  const lock = path.join(storageRoot, 'Browser', 'SingletonLock');
  mkdirSync(path.dirname(lock));
  symlinkSync('kitchen-pc-1234', lock);
  for (const choice of ['Quit', 'Play here']) {
    const app = await App.start({ play: true, dataFolder: PROVINCE, storageRoot });
    const box = await app.window('launcher');
    const buttons =
      '[...document.getElementById("corvel-overlay")?.contentDocument.querySelectorAll("button") ?? []]';
    const button = `${buttons}.find((one) => one.textContent === "${choice}")`;
    await until('the question', async () => (await value<boolean>(box.page, `!!${button}`)) || undefined);
    expect(readlinkSync(lock)).toBe('kitchen-pc-1234');
    await value(box.page, `${button}.click()`);
    if (choice === 'Play here') await app.loaded(await app.window('game'));
    else await until('the end', () => box.isClosed || undefined);
    await app.close();
  }
  removeFolder(storageRoot);
});

test('a browser from a snap package gets a folder that it may write to', async () => {
  const home = mkdtempSync(path.join(os.tmpdir(), 'corvel-process-'));
  const program = path.join(home, 'chromium');
  const script = `#!/bin/sh
# As /snap/bin/chromium does.
case "$*" in
  *--user-data-dir=${home}/snap/*) exec '${findBrowser()}' "$@" ;;
esac
exit 1
`;
  writeFileSync(program, script, { mode: 0o755 });
  vi.stubEnv('HOME', home);
  vi.stubEnv('CORVEL_BROWSER', program);
  const app = await App.start({ play: true, dataFolder: PROVINCE });
  await app.loaded(await app.window('game'));
  await app.close();
  vi.unstubAllEnvs();
  removeFolder(home);
});

test.each([
  ['during a look at a drive that hangs', ['--play'], 'kelth2Probe'],
  ['while the launcher is open', [], 'corvel-launcher-'],
])('ended %s, it leaves no process and no folder behind', async (_, args, sign) => {
  const folder = mkdtempSync(path.join(os.tmpdir(), 'corvel-process-'));
  const [copy, temporary, storageRoot] = ['copy', 'temporary', 'root'].map((name) => path.join(folder, name));
  cpSync('build/shell', copy!, { recursive: true, dereference: true });
  writeFileSync(path.join(copy!, 'kelth2Probe.mjs'), 'setInterval(() => {}, 1000);');
  for (const made of [temporary!, storageRoot!]) mkdirSync(made);
  writeFileSync(path.join(storageRoot!, 'config.json'), JSON.stringify({ kelth2Path: PROVINCE }));
  const child = spawn(process.execPath, [path.join(copy!, 'main.mjs'), ...args], {
    env: { ...process.env, TMPDIR: temporary, CORVEL_USER_DATA: storageRoot, CORVEL_HEADLESS: '1' },
    stdio: 'inherit',
  });
  const others = () => {
    const running = execFileSync('ps', ['-eo', 'pid,args'], { encoding: 'utf8' }).split('\n');
    return running.filter((line) => line.includes(folder) && !line.includes(`${child.pid} `));
  };
  await until(sign, () => others().some((line) => line.includes(sign)) || undefined);
  // Wait until the browser has started completely: before that, it cannot clean up after itself.
  const standing = (name: string) =>
    lstatSync(path.join(temporary!, name, 'Default', 'Preferences'), { throwIfNoEntry: false }) !== undefined;
  if (args.length === 0)
    await until('the launcher', () => readdirSync(temporary!).some(standing) || undefined);
  const gone = ended(child);
  child.kill('SIGTERM');
  expect(await gone).toBe(0);
  expect([others(), readdirSync(temporary!)]).toEqual([[], []]);
  removeFolder(folder);
});
