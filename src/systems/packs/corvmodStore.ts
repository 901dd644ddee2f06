/** Stores texture mods in the page's database: the file, and an index of its contents. */

import type { BundleContents } from '../../assets/bundles/unityBundle';
import { fileFingerprint } from '../data/fingerprint';
import { PACK_STORES, pageDatabase, restoreAsBlob } from '../data/pageDatabase';
import { readBundleContents } from '../workers/bundles';

export interface Corvmod {
  /** File name without its ending. */
  readonly title: string;
  /** Hash of the file, to distinguish files with the same name. */
  readonly fingerprint: string;
  readonly contents: BundleContents;
}

const FILES = 'corvmod/';
const INDEXES = 'corvmod-index/';
/** Increase it when the index contains more or more formats can be decoded, so that all mods are indexed again. */
const INDEX_VERSION = 3;

let known: Promise<readonly Corvmod[]> | null = null;

/** All texture mods by title; empty if the page has no database. */
export function storedCorvmods(): Promise<readonly Corvmod[]> {
  known ??= readAll().catch((error: unknown) => {
    console.warn('[packs] the texture mods cannot be read:', error);
    return [];
  });
  return known;
}

export async function corvmodKeys(): Promise<readonly string[]> {
  const keys = (await (await pageDatabase()).getAllKeys(PACK_STORES.mods)).map(String);
  return keys.filter((key) => key.startsWith(FILES) || key.startsWith(INDEXES));
}

export const keysOf = (title: string): readonly string[] => [FILES + title, INDEXES + title];

/** The title in a key. */
export const titleOf = (key: string): string => key.slice(key.indexOf('/') + 1);

async function readAll(): Promise<readonly Corvmod[]> {
  if (typeof indexedDB === 'undefined') return [];
  const titles = (await corvmodKeys()).filter((key) => key.startsWith(FILES)).map(titleOf);
  const mods = await Promise.all(
    titles.map(async (title) => {
      try {
        return (await readIndex(title)) ?? (await rebuildIndex(title));
      } catch (error) {
        console.warn(`[packs] the texture mod ${title} cannot be read:`, error);
        return null;
      }
    }),
  );
  return mods.filter((mod) => mod !== null);
}

async function readIndex(title: string): Promise<Corvmod | null> {
  const blob = await restoreAsBlob(PACK_STORES.mods, INDEXES + title);
  if (!blob) return null;
  const { version, ...mod } = JSON.parse(await blob.text()) as Corvmod & { readonly version: number };
  return version === INDEX_VERSION ? mod : null;
}

async function rebuildIndex(title: string): Promise<Corvmod | null> {
  const file = await corvmodFile(title);
  return file && storeCorvmod(title, file);
}

export const corvmodFile = (title: string): Promise<Blob | null> =>
  restoreAsBlob(PACK_STORES.mods, FILES + title);

/** Reads the file first and stores it only if it is valid. Replaces a mod with the same title. */
export async function storeCorvmod(title: string, file: Blob): Promise<Corvmod> {
  const mod = { title, fingerprint: await fileFingerprint(file), contents: await readBundleContents(file) };
  const index = new Blob([JSON.stringify({ version: INDEX_VERSION, ...mod })], { type: 'application/json' });
  const transaction = (await pageDatabase()).transaction(PACK_STORES.mods, 'readwrite');
  await Promise.all([
    transaction.store.put(file, FILES + title),
    transaction.store.put(index, INDEXES + title),
    transaction.done,
  ]);
  known = null;
  return mod;
}

export async function deleteCorvmodKeys(keys: readonly string[]): Promise<void> {
  const transaction = (await pageDatabase()).transaction(PACK_STORES.mods, 'readwrite');
  await Promise.all([...keys.map((key) => transaction.store.delete(key)), transaction.done]);
  known = null;
}
