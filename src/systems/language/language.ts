/** The language of the game's texts: one at a time, loaded when it is chosen. */

import { Emitter } from '../../core/emitter';
import { readStringTable } from '../../text/stringTable';
import { currentLanguage, setLanguage } from '../../text/textManager';
import { getPref, setPref } from '../settings/uiPrefs';

const tables = import.meta.glob<string>(['../../../data/strings/*.csv', '!**/en.csv'], {
  query: '?raw',
  import: 'default',
});
const codeOf = (path: string) => path.slice(path.lastIndexOf('/') + 1, -'.csv'.length);

/** Every language with a table, English first. */
export const LANGUAGES: readonly string[] = ['en', ...Object.keys(tables).map(codeOf)];

/** All translations were made by a machine; the player is told. */
export const isMachineMade = (code: string): boolean => code !== 'en';

export const languageChanged = new Emitter<[code: string]>();

async function loadTable(code: string): Promise<ReadonlyMap<string, string>> {
  const load = Object.entries(tables).find(([path]) => codeOf(path) === code)?.[1];
  if (!load) throw new Error(`there are no texts in ${code}`);
  return readStringTable(await load());
}

/** Makes a language the current one; fails when its texts cannot be loaded, and the old one stays. */
export async function switchLocale(code: string): Promise<void> {
  if (code === 'en') setLanguage('en');
  else setLanguage(code, { table: await loadTable(code) });
  document.documentElement.lang = code;
  languageChanged.emit(code);
}

/** The player's choice. It stays stored even when the switch fails. */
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

/** At the start: the stored language becomes the current one. */
export async function startLanguage(): Promise<void> {
  const stored = getPref('language');
  if (stored && stored !== 'en') await switchSoftly(stored);
}

/** The language to offer once: what the platform says the player speaks, when there is a table for it. */
export function languageToOffer(wished: readonly string[] = navigator.languages): string | undefined {
  if (getPref('languageOffered') || currentLanguage() !== 'en') return undefined;
  const code = wished[0] === undefined ? undefined : matchLanguage(wished[0]);
  return code === 'en' ? undefined : code;
}

/** The table for a language as the platform writes it: a region's variant takes its language's table. */
export function matchLanguage(wished: string): string | undefined {
  let locale: Intl.Locale;
  try {
    locale = new Intl.Locale(wished).maximize();
  } catch {
    return undefined;
  }
  const { language, script } = locale;
  const spoken = language === 'no' || language === 'nn' ? 'nb' : language;
  return LANGUAGES.find((code) => {
    const table = new Intl.Locale(code).maximize();
    return table.language === spoken && table.script === script;
  });
}

/** The four texts with which a language is offered, in that language. */
export async function offerTexts(code: string): Promise<(key: string) => string> {
  const table = await loadTable(code);
  return (key) => table.get(key) ?? '';
}

let segmenter: Intl.Segmenter | undefined;

/** The letters that a reader sees, whatever they are made of. */
export function splitGraphemes(text: unknown): string[] {
  const whole = text == null ? '' : String(text);
  if (!('Segmenter' in Intl)) return [...whole];
  segmenter ??= new Intl.Segmenter(undefined, { granularity: 'grapheme' });
  return Array.from(segmenter.segment(whole), ({ segment }) => segment);
}
