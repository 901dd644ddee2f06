/** Allows one instance per storage root and computer. The lock is a local socket, which disappears with its process. */

import { createHash } from 'node:crypto';
import { closeSync, mkdirSync, openSync, rmSync, statSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { START_PROBLEMS, StartError } from '../startError';

/** Maximum age of a takeover's lock file. An older one belongs to a process that was killed. */
const TAKEOVER_MS = 5000;
const REPLY_TIMEOUT_MS = 5000;
/** An instance that is quitting is asked again at this interval, up to MAX_RETRIES times. */
const RETRY_MS = 100;
const MAX_RETRIES = 150;
/** Operating systems limit a socket's path to about a hundred bytes. */
const SOCKET_PATH_MAX = 100;

const hash = (text: string) => createHash('sha256').update(text).digest('hex');

/** Computers may share the folder, and a socket answers only on its own. */
function socketOf(root: string): string {
  const name = `corvel-${hash(path.resolve(root)).slice(0, 24)}`;
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
  const inRoot = path.join(root, `instance-${hash(os.hostname()).slice(0, 8)}.sock`);
  if (Buffer.byteLength(inRoot) < SOCKET_PATH_MAX) return inRoot;
  return path.join(os.tmpdir(), `${name}.sock`);
}

/**
 * Called on every later start, with its version. Returns false if this instance is quitting: the other one then waits
 * for its end.
 */
export type SecondStart = (version: string) => boolean;

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code;

/** Null if the socket exists already. */
function listen(socket: string, onSecondStart: SecondStart): Promise<Server | null> {
  return new Promise((resolve, reject) => {
    const server = createServer((other) => {
      other.on('error', () => {});
      // The greeting of all versions: the later one sends its version, and this one answers.
      other.setTimeout(REPLY_TIMEOUT_MS, () => other.destroy());
      other.once('data', (version) => other.end(onSecondStart(String(version).trim()) ? 'here' : 'leaving'));
    });
    server.once('error', (error) => (codeOf(error) === 'EADDRINUSE' ? resolve(null) : reject(error)));
    server.listen(socket, () => {
      server.unref();
      resolve(server);
    });
  });
}

/**
 * Connects to the instance that holds the socket, which also notifies it. Null if there is none. Throws if it does not
 * answer, or belongs to another user.
 */
function contactInstance(socket: string, version: string): Promise<'here' | 'leaving' | null> {
  return new Promise((resolve, reject) => {
    const other = connect(socket);
    other.write(`${version}\n`);
    other.setTimeout(REPLY_TIMEOUT_MS, () => {
      other.destroy();
      reject(new StartError(START_PROBLEMS.silentInstance));
    });
    other.once('data', (said) => resolve(said.toString() === 'leaving' ? 'leaving' : 'here'));
    other.once('error', (error) => {
      if (codeOf(error) === 'EACCES' || codeOf(error) === 'EPERM') reject(error);
      else resolve(null);
    });
    other.once('close', () => resolve(null));
  });
}

/**
 * Replaces the socket of a killed process. The guard file allows only one start at a time to do so; otherwise
 * two could get the lock. Null if another start has it.
 */
async function takeOver(socket: string, version: string, onSecondStart: SecondStart): Promise<Server | null> {
  const guard = `${socket}.takeover`;
  const age = Date.now() - (statSync(guard, { throwIfNoEntry: false })?.mtimeMs ?? Date.now());
  if (age > TAKEOVER_MS) rmSync(guard, { force: true });
  try {
    closeSync(openSync(guard, 'wx'));
  } catch (error) {
    if (codeOf(error) === 'EEXIST') return null;
    throw error;
  }
  try {
    if (await contactInstance(socket, version)) return null;
    rmSync(socket, { force: true });
    return await listen(socket, onSecondStart);
  } finally {
    rmSync(guard, { force: true });
  }
}

/**
 * Null if another instance holds the lock and has answered. Throws if the folder cannot be written to, or the other
 * instance neither answers nor ends.
 */
export async function holdInstance(
  root: string,
  version: string,
  onSecondStart: SecondStart,
): Promise<Server | null> {
  mkdirSync(root, { recursive: true, mode: 0o700 });
  const socket = socketOf(root);
  for (let asked = 0; asked < MAX_RETRIES; asked++) {
    const own = await listen(socket, onSecondStart);
    if (own) return own;
    const said = await contactInstance(socket, version);
    if (said === 'here') return null;
    const taken = said === null ? await takeOver(socket, version, onSecondStart) : null;
    if (taken) return taken;
    await pause(RETRY_MS);
  }
  throw new StartError(START_PROBLEMS.silentInstance);
}

/** Notifies the running instance, as a second start does. Returns false if there is none, or it is quitting. */
export async function notifyInstance(root: string, version: string): Promise<boolean> {
  return (await contactInstance(socketOf(root), version)) === 'here';
}
