/** Reads the player's data folder: from memory, the page's database, or the server of the page. */

import { MODELS_KIND } from '../../assets/classic/arch3dFile';
import { BLOCKS_KIND } from '../../assets/classic/blocksFile';
import { DataFileError } from '../../assets/classic/bytes';
import { PALETTE_KIND } from '../../assets/classic/corvPalette';
import { MAPS_KIND } from '../../assets/classic/mapsFile';
import { MONSTERS_KIND } from '../../assets/classic/monsterFile';
import { type FileKind, hasKnownLayout, hasWholeLength } from '../../assets/classic/recordFile';
import { TEXTS_KIND } from '../../assets/classic/textRsc';
import { WoodsWldReader } from '../../assets/classic/woodsFile';
import { Emitter } from '../../core/emitter';
import { DERIVED_STORE, KELTH2_STORE, REQUIRED_KELTH2 } from '../../core/shell';
import { t } from '../../text/textManager';
import { appRoot } from './appRoot';
import { type LooseArchive, makeLooseArchive, normalizeName } from './looseArchive';
import { pageDatabase, restoreAsBlob } from './pageDatabase';

export { REQUIRED_KELTH2 };

/** Delay in milliseconds before a failed download is retried. */
const RETRY_DELAY_MS = 150;

/** The player has chosen another data folder. */
export const folderChanged = new Emitter();

/** Files that are still in use, so that all their readers share the same bytes. */
const openFiles = new Map<string, WeakRef<ArrayBufferLike>>();
const pendingReads = new Map<string, Promise<Uint8Array>>();

/**
 * A file of the data folder. Rejects if it is nowhere to be found. Callers share the bytes and must not change them.
 */
export function getBytes(fileName: string): Promise<Uint8Array> {
  const name = normalizeName(fileName);
  const known = openFiles.get(name)?.deref();
  if (known) return Promise.resolve(new Uint8Array(known));
  let reading = pendingReads.get(name);
  if (!reading) {
    reading = readUncached(name).finally(() => pendingReads.delete(name));
    pendingReads.set(name, reading);
  }
  return reading;
}

async function readUncached(name: string): Promise<Uint8Array> {
  const stored = await storedBytes(name);
  const bytes = stored ?? (await fetchKelth2Bytes(name));
  if (!bytes) throw new DataFileError(`[data] ${name}: the data folder does not have it`);
  openFiles.set(name, new WeakRef(bytes.buffer));
  return bytes;
}

async function storedBytes(name: string): Promise<Uint8Array | null> {
  try {
    const blob = await restoreAsBlob(KELTH2_STORE, name);
    return blob && new Uint8Array(await blob.arrayBuffer());
  } catch (error) {
    // Private windows may have no database, but the server may still have the folder.
    console.warn(`[data] ${name}: the page's database does not answer`, error);
    return null;
  }
}

/**
 * Downloads the file from the server of the page; null if it is not there. Retries, because browsers abort downloads
 * when the computer changes networks, even from localhost.
 */
export async function fetchKelth2Bytes(name: string): Promise<Uint8Array | null> {
  const address = new URL(`kelth2/${name}`, appRoot ?? globalThis.location.href);
  for (let more = 3; ; more--) {
    try {
      const response = await fetch(address);
      return response.ok ? new Uint8Array(await response.arrayBuffer()) : null;
    } catch (error) {
      if (more === 0) throw error;
      await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_MS));
    }
  }
}

// --- Is there a data folder, and can this build read it?

export type Kelth2State =
  | { readonly state: 'ready' }
  | { readonly state: 'missing'; readonly files: readonly string[] }
  /** No file is missing, but `file` has an unknown format or is truncated. */
  | { readonly state: FileFault; readonly file: string };

type FileFault = 'unknown' | 'damaged';

const LAYOUTS: Readonly<Record<string, FileKind>> = {
  'ARCH3D.QBA': MODELS_KIND,
  'BLOCKS.QBA': BLOCKS_KIND,
  'MAPS.QBA': MAPS_KIND,
  'MONSTER.QBA': MONSTERS_KIND,
  'TEXT.RSC': TEXTS_KIND,
  'ART_PAL.COL': PALETTE_KIND,
};

function faultOf(name: string, bytes: Uint8Array): FileFault | null {
  if (bytes.length === 0) return 'damaged';
  const layout = LAYOUTS[name];
  const woods = new WoodsWldReader();
  if (layout ? !hasKnownLayout(layout, bytes) : !woods.load(bytes)) return 'unknown';
  return (layout ? hasWholeLength(bytes) : woods.isWhole) ? null : 'damaged';
}

/** Result of the last check of the current folder. */
let isChecked = false;

/** Checks every required file before the game uses the folder. */
export async function ensureKelth2(): Promise<Kelth2State> {
  if (isChecked) return { state: 'ready' };
  const found = await Promise.all(
    REQUIRED_KELTH2.map(async (name) => ({ name, bytes: await getBytes(name).catch(() => null) })),
  );
  const files = found.filter(({ bytes }) => !bytes).map(({ name }) => name);
  if (files.length > 0) return { state: 'missing', files };
  for (const { name, bytes } of found) {
    const fault = bytes && faultOf(name, bytes);
    if (!fault) continue;
    // The player may copy the folder again.
    openFiles.clear();
    return { state: fault, file: name };
  }
  isChecked = true;
  return { state: 'ready' };
}

/** The error message for the player, in one sentence. */
export function incompleteKelth2Text(state: Exclude<Kelth2State, { state: 'ready' }>): string {
  return state.state === 'missing'
    ? t('data.missing', { files: state.files })
    : t(`data.${state.state}`, { file: state.file });
}

/** The required files that are missing in a set of files. */
export function missingKelth2(files: LooseArchive): string[] {
  return REQUIRED_KELTH2.filter((name) => !files.get(name));
}

/** Stores a folder that the player chose, completely or not at all, and removes the previous one. */
export async function storeKelth2(files: LooseArchive): Promise<void> {
  const transaction = (await pageDatabase()).transaction([KELTH2_STORE, DERIVED_STORE], 'readwrite');
  const folder = transaction.objectStore(KELTH2_STORE);
  await Promise.all([
    folder.clear(),
    transaction.objectStore(DERIVED_STORE).clear(),
    ...files.names.map((name) => folder.put(files.get(name), name)),
    transaction.done,
  ]);
  clearCache();
  folderChanged.emit();
}

/** Removes the stored folder, so that the one on the server is used. */
export const dropKelth2 = (): Promise<void> => storeKelth2(makeLooseArchive([]));

function clearCache(): void {
  openFiles.clear();
  isChecked = false;
}
