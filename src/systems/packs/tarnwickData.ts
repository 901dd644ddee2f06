/**
 * Loads the files with 3D bodies: those that the player added, which stay when the data folder changes, or else those of
 * the folder.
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

/** A problem with the 3D bodies, shown in the settings. */
export type TarnwickProblem =
  | { readonly kind: 'files'; readonly error: string }
  | { readonly kind: 'noBody'; readonly race: string; readonly found: readonly string[] }
  | { readonly kind: 'third'; readonly stage: string; readonly error: string }
  | { readonly kind: 'arms'; readonly notes: string };

/** Other files are in use: all bodies must be built again. */
export const tarnwickDataChanged = new Emitter();
/** The messages in the settings have changed. */
export const tarnwickStatusChanged = new Emitter();

let hasArms = false;
/** Whether the player's 3D arms exist. They are built only during a game. */
export const hasTarnwickArms = (): boolean => hasArms;
export function setTarnwickArms(stand: boolean): void {
  hasArms = stand;
  tarnwickStatusChanged.emit();
}

const problems = new Map<TarnwickProblem['kind'], TarnwickProblem>();
export const tarnwickProblems = (): readonly TarnwickProblem[] => [...problems.values()];

/** Sets the problem of this kind; null clears it. */
export function setTarnwickProblem(kind: TarnwickProblem['kind'], trouble: TarnwickProblem | null): void {
  if (JSON.stringify(problems.get(kind) ?? null) === JSON.stringify(trouble)) return;
  if (trouble) problems.set(kind, trouble);
  else problems.delete(kind);
  tarnwickStatusChanged.emit();
}

/** Records the result of building a body: an error, or null. */
export function reportBodyResult(error: unknown): void {
  if (error instanceof NoBodyError)
    setTarnwickProblem('noBody', { kind: 'noBody', race: error.race, found: error.found });
  else
    setTarnwickProblem(
      'third',
      error === null ? null : { kind: 'third', stage: 'clothes', error: errorText(error) },
    );
}

let loading: Promise<{ readonly owner: TarnwickOwner; readonly stock: BodyStock } | null> | null = null;

/** All body parts; null if there are no readable files. */
export async function loadBodyStock(): Promise<BodyStock | null> {
  loading ??= load();
  return (await loading)?.stock ?? null;
}

/** Whether the files in use are from the folder or the player. */
export async function tarnwickOwner(): Promise<TarnwickOwner | null> {
  loading ??= load();
  return (await loading)?.owner ?? null;
}

async function load(): Promise<{ owner: TarnwickOwner; stock: BodyStock } | null> {
  setTarnwickProblem('files', null);
  for (const [owner, read] of [
    ['player', storedBytes],
    ['folder', getBytes],
  ] as const) {
    try {
      const [archive, master] = await Promise.all(FILES.map((name) => read(name).catch(() => null)));
      if (archive && master) return { owner, stock: await openBodies({ archive, master }) };
    } catch (error) {
      console.warn('[tarn] the bodies cannot be read:', error);
      setTarnwickProblem('files', { kind: 'files', error: errorText(error) });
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

/** Checks both files, then stores them; the previous ones stay until then. Returns the names of missing files. */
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

/** Number of archives that the player has added. */
export async function countTarnwickArchives(): Promise<number> {
  try {
    return await (await pageDatabase()).count(PACK_STORES.tarnwick, TARNWICK_ARCHIVE);
  } catch {
    return 0;
  }
}

function changed(): void {
  loading = null;
  for (const kind of [...problems.keys()]) setTarnwickProblem(kind, null);
  tarnwickDataChanged.emit();
}
folderChanged.on(changed);
