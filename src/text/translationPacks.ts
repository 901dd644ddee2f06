/**
 * A translation that the player adds: a folder or archive with `pack.json` ({ kind, name, language }) and, in any
 * subfolders, string tables (`*.csv`), books (`BOK00001.TXT`), quests (`*.txt`, only their messages are used) and fonts
 * (`display.woff2`, `data.woff2`).
 */

import { readSpreadsheet } from './stringTable';

export interface PackFile {
  readonly name: string;
  readonly bytes: Uint8Array<ArrayBuffer>;
}

export const PACK_KIND = 'corvel-translation';
export const TEXT_KINDS = ['tables', 'quests', 'books'] as const;
export type TextKind = (typeof TEXT_KINDS)[number];

const MANIFEST = 'pack.json';
const ownName = (path: string): string => path.slice(path.lastIndexOf('/') + 1);

interface Manifest {
  readonly name: string;
  readonly language: string;
}

function manifestOf(files: readonly PackFile[]): Manifest | undefined {
  const file = files.find(({ name }) => ownName(name) === MANIFEST);
  if (!file) return undefined;
  try {
    const raw = JSON.parse(new TextDecoder().decode(file.bytes)) as Record<string, unknown> | null;
    const { kind, name, language } = raw ?? {};
    if (kind !== PACK_KIND || typeof name !== 'string' || typeof language !== 'string') return undefined;
    return { name: name.slice(0, 80), language };
  } catch {
    return undefined;
  }
}

/** Whether the files are a translation, and into `language` if given. */
export const isTranslationPack = (files: readonly PackFile[], language?: string): boolean => {
  const manifest = manifestOf(files);
  return manifest !== undefined && (language === undefined || manifest.language === language);
};

export const packNameOf = (files: readonly PackFile[]): string => manifestOf(files)?.name ?? '';

/** Kind of a file in a pack; undefined if it is not used. */
export function classifyPackFile(path: string): TextKind | 'face' | undefined {
  const name = ownName(path);
  if (/^BOK\d{5}\.TXT$/i.test(name)) return 'books';
  if (/\.csv$/i.test(name)) return 'tables';
  if (/\.txt$/i.test(name)) return 'quests';
  return /\.(woff2?|ttf|otf)$/i.test(name) ? 'face' : undefined;
}

/** The rows of a pack's table; empty if the file is no table or cannot be read. */
function tableIn({ name, bytes }: PackFile): ReadonlyMap<string, string> {
  if (classifyPackFile(name) !== 'tables') return new Map();
  try {
    return readSpreadsheet(new TextDecoder().decode(bytes));
  } catch (error) {
    console.warn(`[text] ${name} of the translation pack:`, error);
    return new Map();
  }
}

export function packContents(files: readonly PackFile[]): Readonly<Record<TextKind, number>> {
  const count = (kind: TextKind) => files.filter(({ name }) => classifyPackFile(name) === kind).length;
  return {
    tables: files.filter((file) => tableIn(file).size > 0).length,
    quests: count('quests'),
    books: count('books'),
  };
}

/** All rows of a pack's tables: those of the interface (keys with a dot) and those of the engine. */
export function packTables(files: readonly PackFile[]): {
  readonly table: ReadonlyMap<string, string>;
  readonly engine: ReadonlyMap<string, string>;
} {
  const table = new Map<string, string>();
  const engine = new Map<string, string>();
  for (const file of files)
    for (const [key, text] of tableIn(file)) (key.includes('.') ? table : engine).set(key, text);
  return { table, engine };
}
