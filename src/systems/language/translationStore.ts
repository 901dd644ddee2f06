/** The player's translation packs in the page's database, at most one per language. */

import {
  classifyPackFile,
  isTranslationPack,
  type PackFile,
  packContents,
  packNameOf,
  type TextKind,
} from '../../text/translationPacks';
import { PACK_STORES, pageDatabase } from '../data/pageDatabase';

const PREFIX = 'translation/';

export interface InstalledPack {
  readonly language: string;
  readonly name: string;
  readonly contents: Readonly<Record<TextKind, number>>;
}

interface StoredPack {
  readonly name: string;
  readonly files: readonly { readonly name: string; readonly blob: Blob }[];
}

/** The chosen files that belong to a pack. */
export const packEntriesFromFiles = (files: readonly PackFile[]): readonly PackFile[] =>
  files.filter(({ name }) => classifyPackFile(name) !== undefined || name.endsWith('pack.json'));

/** Stores a pack and replaces the language's previous one. False if it is not a pack for that language. */
export async function installPack(language: string, files: readonly PackFile[]): Promise<boolean> {
  if (!isTranslationPack(files, language)) return false;
  const entries = packEntriesFromFiles(files).map(({ name, bytes }) => ({ name, blob: new Blob([bytes]) }));
  const pack: StoredPack = { name: packNameOf(files), files: entries };
  await (await pageDatabase()).put(PACK_STORES.mods, pack, PREFIX + language);
  return true;
}

/** Files of a language's pack; empty if there is none. */
export async function packFiles(language: string): Promise<readonly PackFile[]> {
  const database = await pageDatabase();
  const pack = (await database.get(PACK_STORES.mods, PREFIX + language)) as StoredPack | undefined;
  return Promise.all(
    (pack?.files ?? []).map(async ({ name, blob }) => ({
      name,
      bytes: new Uint8Array(await blob.arrayBuffer()),
    })),
  );
}

export async function installedPack(language: string): Promise<InstalledPack | undefined> {
  const files = await packFiles(language);
  return files.length > 0 ? { language, name: packNameOf(files), contents: packContents(files) } : undefined;
}

export async function removePack(language: string): Promise<void> {
  await (await pageDatabase()).delete(PACK_STORES.mods, PREFIX + language);
}
