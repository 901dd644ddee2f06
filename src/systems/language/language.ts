/** Loads and switches the language of the game's texts. */

import { Emitter } from '../../core/emitter';
import { matchLanguage } from '../../text/languages';
import { readStringTable } from '../../text/stringTable';
import { currentLanguage, setLanguage } from '../../text/textManager';
import { classifyPackFile, type PackFile, packTables } from '../../text/translationPacks';
import { normalizeName } from '../data/looseArchive';
import { getPref, setPref } from '../settings/uiPrefs';
import { applyPackFonts } from './packFonts';
import { packFiles } from './translationStore';

const tables = import.meta.glob<string>(['../../../data/strings/*.csv', '!**/en.csv'], {
  query: '?raw',
  import: 'default',
});
const codeOf = (path: string) => path.slice(path.lastIndexOf('/') + 1, -'.csv'.length);

/** Every language with a table, English first. */
export const LANGUAGES: readonly string[] = ['en', ...Object.keys(tables).map(codeOf)];

/** All translations were made by a machine, which players are informed about. */
export const isMachineMade = (code: string): boolean => code !== 'en';

export const languageChanged = new Emitter<[code: string]>();

async function loadTable(code: string): Promise<ReadonlyMap<string, string>> {
  const load = Object.entries(tables).find(([path]) => codeOf(path) === code)?.[1];
  if (!load) throw new Error(`there are no texts in ${code}`);
  return readStringTable(await load());
}

let pack: readonly PackFile[] = [];

/** A book or quest from the current language's pack, if there is one. */
export function packText(name: string): Uint8Array<ArrayBuffer> | undefined {
  const wanted = normalizeName(name);
  return pack.find((file) => normalizeName(file.name) === wanted)?.bytes;
}

export const packQuests = (): readonly PackFile[] =>
  pack.filter(({ name }) => classifyPackFile(name) === 'quests');

/** The last requested language. Texts of an earlier request that arrive later are dropped. */
let wished = 'en';

/** Switches the language. Rejects if its texts cannot be loaded; the old language then stays. */
export async function switchLocale(code: string): Promise<void> {
  wished = code;
  if (code === 'en') {
    pack = [];
    setLanguage('en');
  } else {
    const [table, files] = await Promise.all([loadTable(code), packFiles(code).catch(() => [])]);
    if (wished !== code) return;
    const { table: own, engine } = packTables(files);
    pack = files;
    setLanguage(code, { table: own.size > 0 ? new Map([...table, ...own]) : table, engine });
  }
  await applyPackFonts(code, pack, () => wished === code);
  if (wished !== code) return;
  document.documentElement.lang = code;
  languageChanged.emit(code);
}

/** Stores the player's choice, even if the switch fails, and switches. */
export async function chooseLanguage(code: string): Promise<void> {
  setPref('language', code);
  setPref('languageOffered', true);
  await switchSoftly(code);
}

async function switchSoftly(code: string): Promise<void> {
  try {
    await switchLocale(code);
  } catch (error) {
    console.error('[text] the language could not switch:', error instanceof Error ? error.message : error);
    languageChanged.emit(currentLanguage());
  }
}

/** Switches to the stored language at the start. */
export async function startLanguage(code: string = getPref('language')): Promise<void> {
  if (code && code !== 'en') await switchSoftly(code);
}

/** A language to suggest once: that of the browser, if the game has it. */
export function languageToOffer(wished: readonly string[] = navigator.languages): string | undefined {
  if (getPref('languageOffered') || currentLanguage() !== 'en') return undefined;
  const code = wished[0] === undefined ? undefined : matchLanguage(wished[0], LANGUAGES);
  return code === 'en' ? undefined : code;
}

/** Returns texts of a language that is not active, for suggesting it. */
export async function offerTexts(code: string): Promise<(key: string) => string> {
  const table = await loadTable(code);
  return (key) => table.get(key) ?? '';
}

/** Name of a language in that language. */
export function languageName(code: string): string {
  const name = new Intl.DisplayNames([code], { type: 'language' }).of(code) ?? code;
  return name.charAt(0).toLocaleUpperCase(code) + name.slice(1);
}
