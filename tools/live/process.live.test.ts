/** The application as a process of its own: started twice, and killed. */

import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, lstatSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { App, until } from '../drive/app';

const PROVINCE = path.resolve('build/province');

function launch(storageRoot: string): ChildProcess {
  return spawn(process.execPath, ['build/shell/main.mjs', '--play'], {
    env: { ...process.env, CORVEL_USER_DATA: storageRoot, CORVEL_HEADLESS: '1' },
    stdio: 'inherit',
  });
}

const ended = (child: ChildProcess) => new Promise<number | null>((resolve) => child.once('exit', resolve));

test('a second start ends by itself; after a kill the next start plays', async () => {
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
  // The browser of the killed process may still be there, with its lock on the profile.
  const next = await App.start({ play: true, dataFolder: PROVINCE, storageRoot });
  const game = await next.window('game');
  await next.loaded(game);
  await next.close();
  expect(existsSync(path.join(storageRoot, 'instance.sock'))).toBe(false);
  rmSync(storageRoot, { recursive: true, force: true, maxRetries: 5 });
});
