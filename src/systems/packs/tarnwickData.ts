/**
 * The files that give people bodies in the round: the data folder's own, or those that the player attached. The latter
 * stay when the data folder changes.
 */

import type { BodyStock } from '../../assets/tarnwick/body';
import { TARNWICK_MASTER } from '../../assets/tarnwick/masterFile';
import { NoBodyError } from '../../assets/tarnwick/tarnNpc';
import { TARNWICK_ARCHIVE } from '../../assets/tarnwick/tarnQbaFile';
import { Emitter } from '../../core/emitter';
import { folderChanged, getBytes } from '../data/dataSource';
import { normalizeName } from '../data/looseArchive';
import { PACK_STORES, pageDatabase, restoreAsBlob } from '../data/pageDatabase';
import { openBodies, proveBodies } from '../workers/bodies';

const FILES = [TARNWICK_ARCHIVE, TARNWICK_MASTER] as const;

export type TarnwickOwner = 'folder' | 'player';

/** What is wrong with the bodies, for whoever reads the settings. */
export type TarnwickTrouble =
  | { readonly kind: 'files'; readonly error: string }
  | { readonly kind: 'noBody'; readonly race: string; readonly found: readonly string[] }
  | { readonly kind: 'third'; readonly stage: string; readonly error: string }
  | { readonly kind: 'arms'; readonly notes: string };

/** Other files: everybody is to be dressed anew. */
export const tarnwickDataChanged = new Emitter();
/** What is told of the bodies in the settings. */
export const tarnwickNews = new Emitter();

let armsStand = false;
/** Whether the player's arms are put together: that happens only in a game. */
export const tarnwickArmsStand = (): boolean => armsStand;
export function noteTarnwickArms(stand: boolean): void {
  armsStand = stand;
  tarnwickNews.emit();
}

const troubles = new Map<TarnwickTrouble['kind'], TarnwickTrouble>();
export const tarnwickTroubles = (): readonly TarnwickTrouble[] => [...troubles.values()];

/** Keeps what went wrong until it goes well: then `trouble` is null. */
export function noteTarnwickTrouble(kind: TarnwickTrouble['kind'], trouble: TarnwickTrouble | null): void {
  if (JSON.stringify(troubles.get(kind) ?? null) === JSON.stringify(trouble)) return;
  if (trouble) troubles.set(kind, trouble);
  else troubles.delete(kind);
  tarnwickNews.emit();
}

/** What came of dressing somebody: nothing, or why they have no body. */
export function noteDressed(error: unknown): void {
  if (error instanceof NoBodyError)
    noteTarnwickTrouble('noBody', { kind: 'noBody', race: error.race, found: error.found });
  else
    noteTarnwickTrouble(
      'third',
      error === null ? null : { kind: 'third', stage: 'clothes', error: errorText(error) },
    );
}

let loading: Promise<{ readonly owner: TarnwickOwner; readonly stock: BodyStock } | null> | null = null;

/** All that bodies are made of; null where there are no such files, or none that can be read. */
export async function loadBodyStock(): Promise<BodyStock | null> {
  loading ??= load();
  return (await loading)?.stock ?? null;
}

/** Whose files are in use. */
export async function tarnwickOwner(): Promise<TarnwickOwner | null> {
  loading ??= load();
  return (await loading)?.owner ?? null;
}

async function load(): Promise<{ owner: TarnwickOwner; stock: BodyStock } | null> {
  noteTarnwickTrouble('files', null);
  for (const [owner, read] of [
    ['folder', getBytes],
    ['player', storedBytes],
  ] as const) {
    try {
      const [archive, master] = await Promise.all(FILES.map((name) => read(name).catch(() => null)));
      if (archive && master) return { owner, stock: await openBodies({ archive, master }) };
    } catch (error) {
      console.warn('[tarn] the bodies cannot be read:', error);
      noteTarnwickTrouble('files', { kind: 'files', error: errorText(error) });
    }
  }
  return null;
}

const errorText = (error: unknown): string => (error instanceof Error ? error.message : String(error));

async function storedBytes(name: string): Promise<Uint8Array | null> {
  const blob = await restoreAsBlob(PACK_STORES.tarnwick, name);
  return blob && new Uint8Array(await blob.arrayBuffer());
}

export const isTarnwickFile = ({ name }: File): boolean =>
  (FILES as readonly string[]).includes(normalizeName(name));

/**
 * Keeps both files, once they have proved to be sound; whatever was attached before stays until then. Answers the names
 * of those that are missing.
 */
export async function storeTarnwickFiles(files: readonly File[]): Promise<readonly string[]> {
  const found = FILES.map((name) => ({
    name,
    file: files.find((file) => normalizeName(file.name) === name),
  }));
  const missing = found.flatMap(({ name, file }) => (file ? [] : [name]));
  if (missing.length > 0) return missing;
  const [archive, master] = await Promise.all(
    found.map(async ({ file }) => new Uint8Array(await file!.arrayBuffer())),
  );
  await proveBodies({ archive: archive!, master: master! });
  const transaction = (await pageDatabase()).transaction(PACK_STORES.tarnwick, 'readwrite');
  await Promise.all([...found.map(({ name, file }) => transaction.store.put(file, name)), transaction.done]);
  changed();
  return [];
}

export async function clearStoredTarnwick(): Promise<void> {
  await (await pageDatabase()).clear(PACK_STORES.tarnwick);
  changed();
}

/** How many archives the player has attached. */
export async function countTarnwickArchives(): Promise<number> {
  try {
    return await (await pageDatabase()).count(PACK_STORES.tarnwick, TARNWICK_ARCHIVE);
  } catch {
    return 0;
  }
}

function changed(): void {
  loading = null;
  for (const kind of [...troubles.keys()]) noteTarnwickTrouble(kind, null);
  tarnwickDataChanged.emit();
}
folderChanged.on(changed);
