/**
 * If the shell was killed, its browser lives on for a moment and keeps the profile locked. Only the owner of
 * the storage root may end it, because the profile is in there.
 */

import { execFileSync } from 'node:child_process';
import { readFileSync, readlinkSync, rmSync } from 'node:fs';
import path from 'node:path';

/** As Chromium, Chrome and Edge name it. */
const SOCKET_FOLDER = /^\.?(?:org\.chromium|com\.google|com\.microsoft)\.\w+\.\w+$/i;

function commandOf(pid: number): string {
  try {
    if (process.platform === 'linux')
      return readFileSync(`/proc/${pid}/cmdline`, 'utf8').replaceAll('\0', ' ');
    return execFileSync('ps', ['-p', String(pid), '-o', 'command='], { encoding: 'utf8' });
  } catch {
    return '';
  }
}

export function unlockProfile(profile: string): void {
  if (process.platform === 'win32') return;
  const lock = path.join(profile, 'SingletonLock');
  try {
    const pid = Number(/-(\d+)$/.exec(readlinkSync(lock))?.[1]);
    // The process id may belong to another program by now.
    if (pid > 0 && commandOf(pid).includes(`--user-data-dir=${profile}`)) process.kill(pid, 'SIGKILL');
  } catch {
    return;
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
