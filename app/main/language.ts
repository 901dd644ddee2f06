/** Sets the shell's language: the one chosen in the game, otherwise the system's. */

import { UI_PREFS_KEY } from '../../src/core/shell';
import { readPref } from '../lib/fileStorage';
import { speak } from '../words';

export function applyGameLanguage(storageRoot: string, systems: string): void {
  let chosen: { readonly language?: unknown; readonly languageOffered?: unknown } = {};
  try {
    chosen = JSON.parse(readPref(storageRoot, UI_PREFS_KEY) || '{}') ?? {};
  } catch {
    // The setting is damaged; the game reports that.
  }
  const { language, languageOffered } = chosen;
  // A player who was offered another language and has not set one chose English.
  if (typeof language === 'string' && language !== '') speak(language);
  else speak(languageOffered === true ? 'en' : systems);
}
