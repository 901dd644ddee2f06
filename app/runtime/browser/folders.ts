/**
 * Folders for the folder picker. They are read by a separate process, which can be killed if a drive hangs.
 */

import { existsSync, readdirSync } from 'node:fs';
import path from 'node:path';
import { isFolder } from '../../lib/kelth2Judge';
import type { Children } from './children';

export interface Folder {
  readonly name: string;
  readonly path: string;
}

export interface FolderListing {
  readonly parent: string | null;
  readonly folders: readonly Folder[];
  /** Why the folder cannot be shown, as a text for the player. */
  readonly problem: string | null;
}

/** The parent of all drives. */
export const COMPUTER = '';

const DEADLINE_MS = 5000;

function parentOf(folder: string): string | null {
  if (folder === COMPUTER) return null;
  const above = path.dirname(folder);
  return above === folder ? COMPUTER : above;
}

function foldersIn(folder: string): Folder[] {
  return readdirSync(folder, { withFileTypes: true })
    .filter(
      (entry) => entry.isDirectory() || (entry.isSymbolicLink() && isFolder(path.join(folder, entry.name))),
    )
    .map(({ name }) => ({ name, path: path.join(folder, name) }))
    .sort((a, b) => {
      // Hidden folders come last.
      const hidden = Number(a.name.startsWith('.')) - Number(b.name.startsWith('.'));
      return hidden || a.name.localeCompare(b.name, 'en', { sensitivity: 'base', numeric: true });
    });
}

/** Drives by their letters, or the root and the usual mount points. */
function drives(): Folder[] {
  if (process.platform === 'win32') {
    const roots = [...'CDEFGHIJKLMNOPQRSTUVWXYZAB'].map((letter) => `${letter}:\\`);
    return roots.filter((root) => existsSync(root)).map((root) => ({ name: root, path: root }));
  }
  const user = process.env['USER'] ?? '';
  const media =
    process.platform === 'darwin' ? ['/Volumes'] : [`/media/${user}`, `/run/media/${user}`, '/mnt'];
  return [{ name: '/', path: '/' }, ...media.filter((folder) => existsSync(folder)).flatMap(foldersIn)];
}

/** Lists a folder. Runs in the separate process. */
export function listFolder(folder: string): FolderListing {
  const parent = parentOf(folder);
  try {
    return { parent, folders: folder === COMPUTER ? drives() : foldersIn(folder), problem: null };
  } catch (error) {
    const code = (error as NodeJS.ErrnoException).code;
    const problem =
      code === 'EACCES' || code === 'EPERM'
        ? 'This folder cannot be read: you are not allowed to open it.'
        : 'This folder cannot be read - is its drive connected?';
    return { parent, folders: [], problem };
  }
}

/** Asks the separate process, and gives up after DEADLINE_MS. */
export function askFolder(children: Children, reader: string, folder: string): Promise<FolderListing> {
  return new Promise((resolve) => {
    const settle = (listing: FolderListing) => {
      clearTimeout(timer);
      child.kill();
      resolve(listing);
    };
    const silent = () => {
      const problem = 'This folder did not answer in time - is its drive asleep, or disconnected?';
      settle({ parent: parentOf(folder), folders: [], problem });
    };
    const timer = setTimeout(silent, DEADLINE_MS);
    const child = children.start(reader, {
      message: (listing) => settle(listing as FolderListing),
      exit: silent,
    });
    child.post(folder);
  });
}
