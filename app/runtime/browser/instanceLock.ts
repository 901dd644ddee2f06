/** Allows one instance per storage root. The lock is a local socket, which disappears with its process. */

import { createHash } from 'node:crypto';
import { closeSync, mkdirSync, openSync, rmSync, statSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';

/** Maximum age of a takeover's lock file. An older one belongs to a process that was killed. */
const TAKEOVER_MS = 5000;
/** An instance that does not answer in this time still holds the lock. */
const REPLY_TIMEOUT_MS = 3000;
/** An instance that is quitting is asked again at this interval, up to MAX_RETRIES times. */
const RETRY_MS = 100;
const MAX_RETRIES = 150;
/** Operating systems limit a socket's path to about a hundred bytes. */
const SOCKET_PATH_MAX = 100;

function socketOf(root: string): string {
  const name = `corvel-${createHash('sha256').update(path.resolve(root)).digest('hex').slice(0, 24)}`;
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
  const inRoot = path.join(root, 'instance.sock');
  if (Buffer.byteLength(inRoot) < SOCKET_PATH_MAX) return inRoot;
  return path.join(os.tmpdir(), `${name}.sock`);
}

/**
 * Called on every later start. Returns false if this instance is quitting: the other one then waits for its
 * end.
 */
export type SecondStart = () => boolean;

function listen(socket: string, onSecondStart: SecondStart): Promise<Server> {
  return new Promise((resolve, reject) => {
    const server = createServer((other) => {
      other.on('error', () => {});
      other.end(onSecondStart() ? 'here' : 'leaving');
    });
    server.once('error', reject);
    server.listen(socket, () => {
      server.unref();
      resolve(server);
    });
  });
}

/** Connects to the instance that holds the socket, which also notifies it. Null if there is none. */
function contactInstance(socket: string): Promise<'here' | 'leaving' | null> {
  return new Promise((resolve) => {
    const other = connect(socket);
    const settle = (said: 'here' | 'leaving' | null) => {
      other.destroy();
      resolve(said);
    };
    other.setTimeout(REPLY_TIMEOUT_MS, () => settle('here'));
    other.once('data', (said) => settle(said.toString() === 'leaving' ? 'leaving' : 'here'));
    other.once('error', () => settle(null));
    other.once('close', () => settle(null));
  });
}

/**
 * Replaces the socket of a killed process. The guard file allows only one start at a time to do so; otherwise
 * two could get the lock.
 */
async function takeOver(socket: string, onSecondStart: SecondStart): Promise<Server | null> {
  const guard = `${socket}.takeover`;
  const age = Date.now() - (statSync(guard, { throwIfNoEntry: false })?.mtimeMs ?? Date.now());
  if (age > TAKEOVER_MS) rmSync(guard, { force: true });
  try {
    closeSync(openSync(guard, 'wx'));
  } catch {
    return null;
  }
  try {
    if (await contactInstance(socket)) return null;
    rmSync(socket, { force: true });
    return await listen(socket, onSecondStart);
  } finally {
    rmSync(guard, { force: true });
  }
}

/** Null if another instance holds the lock; it has then been notified. */
export async function holdInstance(root: string, onSecondStart: SecondStart): Promise<Server | null> {
  mkdirSync(root, { recursive: true, mode: 0o700 });
  const socket = socketOf(root);
  for (let asked = 0; asked < MAX_RETRIES; asked++) {
    try {
      return await listen(socket, onSecondStart);
    } catch {
      const said = await contactInstance(socket);
      if (said === 'here') return null;
      if (said === null) return takeOver(socket, onSecondStart);
      await pause(RETRY_MS);
    }
  }
  return null;
}
