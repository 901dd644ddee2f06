/** Lets the shell speak as the game does: in the language that the player has chosen there, or in their system's. */

import { UI_PREFS_KEY } from '../../src/core/shell';
import { readPref } from '../lib/fileStorage';
import { speak } from '../words';

export function applyGameLanguage(storageRoot: string, systems: string): void {
  let chosen: { readonly language?: unknown; readonly languageOffered?: unknown } = {};
  try {
    chosen = JSON.parse(readPref(storageRoot, UI_PREFS_KEY) || '{}') ?? {};
  } catch {
    // A damaged setting; the game tells of it.
  }
  const { language, languageOffered } = chosen;
  // Who was offered another language and has none chose English.
  if (typeof language === 'string' && language !== '') speak(language);
  else speak(languageOffered === true ? 'en' : systems);
}
