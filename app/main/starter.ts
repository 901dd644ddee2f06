/**
 * Built as `main.mjs`, which every start runs: hands over to the newest copy that updates have downloaded. One that does
 * not start is passed over, and in the end this copy runs.
 *
 * Downloaded files stay on players' computers for years, so all later versions must work with this code: they send a
 * message once the player sees something (`reportStart`), and keep to the format of `copies` and the instance lock. It
 * is built without imports of other files, as some of them may be missing.
 */

import { spawn } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { notifyInstance } from '../runtime/browser/instanceLock';
import { applicationData } from '../runtime/browser/places';
import {
  type Copy,
  changeCopy,
  copiesRoot,
  copyFolder,
  hasGivenUp,
  MAX_TRIES,
  newerCopies,
  readCopies,
} from '../updates/copies';
import { storageRootOf } from './storageRoot';

/** Virus scanners and slow disks can delay the first window by half a minute. */
const START_MS = 60_000;
/** The player or the system has ended it. That is no failure. */
const ENDED_BY_OTHERS: readonly unknown[] = ['SIGTERM', 'SIGINT', 'SIGHUP', 'SIGKILL'];

const appFolder = path.dirname(fileURLToPath(import.meta.url));

function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0);
  } catch {
    return false;
  }
  try {
    // In a container, killed processes may stay as zombies.
    return !/^State:\s*Z/m.test(readFileSync(`/proc/${pid}/status`, 'utf8'));
  } catch {
    // Only Linux has this file.
    return true;
  }
}

/** Another start waits for its first window: an impatient player has opened the game again. */
function isStarting({ starter, startedAt }: Copy): boolean {
  const age = Date.now() - startedAt;
  // Process ids begin again when the computer does.
  const isSameBoot = age < os.uptime() * 1000;
  return starter > 0 && age >= 0 && age < START_MS && isSameBoot && isRunning(starter);
}

/** Resolves to true once the player sees something of the copy. */
function starts(folder: string): Promise<boolean> {
  const isWindows = process.platform === 'win32';
  const program = path.join(folder, isWindows ? 'node.exe' : 'node');
  const output = isWindows ? 'ignore' : 'inherit';
  return new Promise((resolve) => {
    const child = spawn(program, [path.join(folder, 'app', 'main.mjs'), ...process.argv.slice(2)], {
      detached: true,
      windowsHide: true,
      stdio: ['ignore', output, output, 'ipc'],
    });
    const timer = setTimeout(() => {
      resolve(false);
      child.kill('SIGKILL');
    }, START_MS);
    child.once('message', () => resolve(true));
    child.once('error', () => resolve(false));
    child.once('exit', (code, signal) => {
      clearTimeout(timer);
      resolve(code === 0 || ENDED_BY_OTHERS.includes(signal));
    });
  });
}

/** Returns true if another process shows the game. */
async function handOver(): Promise<boolean> {
  const { version } = JSON.parse(readFileSync(path.join(appFolder, 'package.json'), 'utf8')) as {
    version: string;
  };
  const root = copiesRoot(process.env);
  const newer = newerCopies(readCopies(root), version);
  if (newer.length === 0) return false;
  if (await notifyInstance(storageRootOf(applicationData(), process.env), version)) return true;
  for (const copy of newer) {
    if (isStarting(copy)) return true;
    if (hasGivenUp(copy)) continue;
    // Noted before the start: it may take the whole computer down.
    const started = { starter: process.pid, startedAt: Date.now() };
    if (!copy.proved) changeCopy(root, copy.id, { tries: copy.tries + 1, ...started });
    if (await starts(copyFolder(root, copy))) return true;
    changeCopy(root, copy.id, { tries: MAX_TRIES, starter: 0 });
  }
  return false;
}

const isRelease = existsSync(path.join(appFolder, 'game-seed.json'));
// Another copy has started this one.
const isChosen = process.connected;
// With a full disk nothing can be noted: this copy runs.
if (isRelease && !isChosen && (await handOver().catch(() => false))) process.exit();
await import(/* @vite-ignore */ pathToFileURL(path.join(appFolder, 'application.mjs')).href);
