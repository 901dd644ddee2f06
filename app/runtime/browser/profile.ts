/**
 * If the shell was killed, its browser lives on for a moment and keeps the profile locked. Only the owner of
 * the storage root may end it, because the profile is in there.
 */

import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { readFileSync, readlinkSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { isSnap } from './findBrowser.mjs';

/** As Chromium, Chrome and Edge name it. */
const SOCKET_FOLDER = /^\.?(?:org\.chromium|com\.google|com\.microsoft)\.\w+\.\w+$/i;

/**
 * The folder for the game's browser data. A snap package may not write to hidden folders, so it gets one of its own. Saves
 * and settings are not in there.
 */
export function gameProfile(storageRoot: string, program: string): string {
  if (process.platform !== 'linux' || !isSnap(program)) return path.join(storageRoot, 'Browser');
  const name = createHash('sha256').update(storageRoot).digest('hex').slice(0, 8);
  return path.join(os.homedir(), 'snap', 'chromium', 'common', `corvelline-${name}`);
}

function commandOf(pid: number): string {
  try {
    if (process.platform === 'linux')
      return readFileSync(`/proc/${pid}/cmdline`, 'utf8').replaceAll('\0', ' ');
    return execFileSync('ps', ['-p', String(pid), '-o', 'command='], { encoding: 'utf8' });
  } catch {
    return '';
  }
}

/** The browser that holds the profile. Its lock is a link to "computer-process". */
function holderOf(profile: string): { readonly computer: string; readonly pid: number } | null {
  try {
    const [, computer = '', pid] =
      /^(.*)-(\d+)$/.exec(readlinkSync(path.join(profile, 'SingletonLock'))) ?? [];
    return { computer, pid: Number(pid) };
  } catch {
    return null;
  }
}

/** The name of another computer that has the profile open, or had when it was switched off. */
export function computerWith(profile: string): string | null {
  const { computer = os.hostname() } = holderOf(profile) ?? {};
  return computer === os.hostname() ? null : computer;
}

/** Keeps the lock of another computer unless it is to be `taken`. */
export function unlockProfile(profile: string, taken = false): void {
  if (process.platform === 'win32') return;
  const holder = holderOf(profile);
  if (!holder) return;
  if (holder.computer !== os.hostname()) {
    if (!taken) return;
  } else if (holder.pid > 0 && commandOf(holder.pid).includes(`--user-data-dir=${profile}`)) {
    // Otherwise the process id belongs to another program by now.
    try {
      process.kill(holder.pid, 'SIGKILL');
    } catch {
      // It has just ended.
    }
  }
  try {
    // A killed browser leaves its socket in a temporary folder.
    const socket = path.dirname(readlinkSync(path.join(profile, 'SingletonSocket')));
    if (SOCKET_FOLDER.test(path.basename(socket))) rmSync(socket, { recursive: true, force: true });
  } catch {
    // There is no socket.
  }
  for (const name of ['SingletonLock', 'SingletonSocket', 'SingletonCookie']) {
    rmSync(path.join(profile, name), { force: true });
  }
}
