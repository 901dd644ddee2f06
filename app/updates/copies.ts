/**
 * Complete copies of the application that updates have downloaded, each in its own folder. The copy that the player
 * starts hands over to the newest one (`main/starter`). A folder never changes once `state.json` names it.
 *
 * Starters of old downloads read `state.json` too. New versions may add fields, but must not change these.
 */

import { readFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { writeAtomic } from '../lib/atomicFile';
import { isNewer } from './versions';

export interface Copy {
  readonly version: string;
  /** Identifies the upload. A corrected one of the same version has another id and folder. */
  readonly id: string;
  /** Starts that have not opened a window since the last one that did. */
  readonly tries: number;
  /** It has opened a window before. */
  readonly proved: boolean;
  /** The process that starts it for the first time, and since when in milliseconds. 0 if none does. */
  readonly starter: number;
  readonly startedAt: number;
}

export interface CopiesState {
  readonly copies: readonly Copy[];
  /** Ids of copies that did not start. They are not downloaded again. */
  readonly failed: readonly string[];
}

/** A start may end for another reason, such as a power cut, so one more is allowed. */
export const MAX_TRIES = 2;
const MAX_FAILED = 20;
/** Folders of copies. Nothing else is ever deleted. */
export const COPY_FOLDER = /^v\d+\.\d+\.\d+-[0-9a-f]{8}$/;

/** On this computer only: on Windows, `applicationData` may be copied to others. */
function localData(env: NodeJS.ProcessEnv): string {
  const home = os.homedir();
  if (process.platform === 'win32') return env['LOCALAPPDATA'] || path.join(home, 'AppData', 'Local');
  if (process.platform === 'darwin') return path.join(home, 'Library', 'Application Support');
  return env['XDG_DATA_HOME'] || path.join(home, '.local', 'share');
}

export function newCopy(version: string, id: string): Copy {
  return { version, id, tries: 0, proved: false, starter: 0, startedAt: 0 };
}

/** Each storage root has its own copies, because its instance lock protects them. */
export function copiesRoot(env: NodeJS.ProcessEnv): string {
  const storageRoot = env['CORVEL_USER_DATA'];
  return storageRoot ? path.join(storageRoot, 'Copies') : path.join(localData(env), 'cvo-zuvuvu');
}

export function copyFolder(root: string, { version, id }: Pick<Copy, 'version' | 'id'>): string {
  return path.join(root, `v${version}-${id.slice(0, 8)}`);
}

function readCopy(value: unknown): Copy[] {
  const { version, id, tries, proved, starter, startedAt } = (value ?? {}) as Readonly<
    Record<string, unknown>
  >;
  if (typeof version !== 'string' || typeof id !== 'string') return [];
  // Both become part of a path.
  if (!COPY_FOLDER.test(path.basename(copyFolder('', { version, id })))) return [];
  const number = (field: unknown) => Number(field) || 0;
  return [
    {
      version,
      id,
      tries: number(tries),
      proved: proved === true,
      starter: number(starter),
      startedAt: number(startedAt),
    },
  ];
}

/** A missing or damaged file counts as empty: the copy that the player has started runs then. */
export function readCopies(root: string): CopiesState {
  try {
    const { copies, failed } = JSON.parse(readFileSync(path.join(root, 'state.json'), 'utf8'));
    return {
      copies: Array.isArray(copies) ? copies.flatMap(readCopy) : [],
      failed: Array.isArray(failed) ? failed.filter((id) => typeof id === 'string') : [],
    };
  } catch {
    return { copies: [], failed: [] };
  }
}

export function writeCopies(root: string, { copies, failed }: CopiesState): void {
  const state = { copies, failed: failed.slice(-MAX_FAILED) };
  writeAtomic(path.join(root, 'state.json'), JSON.stringify(state));
}

/** Copies that are newer than `version`, the newest first. */
export function newerCopies({ copies }: CopiesState, version: string): Copy[] {
  const newer = copies.filter((copy) => isNewer(copy.version, version));
  return newer.sort((a, b) => (isNewer(a.version, b.version) ? -1 : 1));
}

/** It did not start. */
export function hasGivenUp({ tries, proved }: Copy): boolean {
  return !proved && tries >= MAX_TRIES;
}

export function hasFailed({ copies, failed }: CopiesState, id: string): boolean {
  return failed.includes(id) || copies.some((copy) => copy.id === id && hasGivenUp(copy));
}

export function changeCopy(root: string, id: string, change: Partial<Copy>): void {
  const state = readCopies(root);
  const copies = state.copies.map((copy) => (copy.id === id ? { ...copy, ...change } : copy));
  writeCopies(root, { ...state, copies });
}
