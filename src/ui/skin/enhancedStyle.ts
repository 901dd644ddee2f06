/** Adds the enhanced skin to a page: style sheet, materials and fonts. */

import { languageChanged, languageName } from '../../systems/language/language';
import { watchPref } from '../../systems/settings/uiPrefs';
import { currentLanguage } from '../../text/textManager';
import { applyFolderArt } from '../classic/folderArt';
import classic from './classic.css?inline';
import { gauntletCursor } from './gauntlet';
import menu from './menu.css?inline';
import skin from './skin.css?inline';
import { materials } from './vellum';

const STYLE_ID = 'corvel-enhanced-style';
const FONTS_ID = 'corvel-enhanced-fonts';
/**
 * Written as CSS font shorthands, the form that `fonts.load` takes. The size is there because the
 * shorthand requires one.
 */
const FACES = [
  ...['400', '600', '700'].map((weight) => `${weight} 1rem Cormorant`),
  ...['400', '500', '600'].map((weight) => `${weight} 1rem "Barlow Semi Condensed", "Roboto Condensed"`),
];

/** Called by every window; only the first call has an effect. */
export function ensureEnhancedStyle(doc: Document = document): void {
  // The element's id is the mark that the work is done. It also keeps the watchers below from
  // being registered again for the same page.
  if (doc.getElementById(STYLE_ID)) return;
  const style = doc.createElement('style');
  style.id = STYLE_ID;
  // The order matters: where two rules are equally specific, the later sheet wins, so classic.css
  // can override the other two.
  style.textContent = skin + menu + classic;
  doc.head.append(style);

  const root = doc.documentElement;
  for (const [name, value] of Object.entries(materials())) root.style.setProperty(name, value);
  watchPref('skin', (name) => {
    root.dataset['skin'] = name;
    if (name === 'classic') void applyFolderArt();
  });
  watchPref('uiColour', (colour) => (root.dataset['colour'] = colour));
  watchPref('textSize', (size) => root.style.setProperty('--text-size', String(size)));
  watchPref('font', (font) => {
    // `JSON.stringify` puts the name in quotes and escapes quotes inside it, so a name with spaces
    // stays one family in CSS. An empty name removes the property instead of setting an empty
    // family.
    if (font) root.style.setProperty('--own-face', JSON.stringify(font));
    else root.style.removeProperty('--own-face');
  });
  watchPref('cursor', (cursor) => {
    root.dataset['cursor'] = cursor;
    // The picture is painted only when this cursor is chosen.
    if (cursor === 'gauntlet') root.style.setProperty('--gauntlet', gauntletCursor());
  });
  watchPref('hudScale', (scale) => root.style.setProperty('--hud-scale', String(scale)));
  const quiet = matchMedia('(prefers-reduced-motion: reduce)');
  const setMotion = (motion: 'system' | 'full' | 'reduced') => {
    // 'full' overrides the system's wish for less motion, and 'reduced' applies without it. Only
    // 'system' asks the media query, so the attribute holds a final answer of two values.
    const reduced = motion === 'reduced' || (motion === 'system' && quiet.matches);
    root.dataset['motion'] = reduced ? 'reduced' : 'full';
  };
  watchPref('motion', setMotion);
  ensureEnhancedFonts(doc);
}

/** The fonts are part of the game. `?nofonts` in the URL leaves them out. */
export function ensureEnhancedFonts(doc: Document = document, query: string = location.search): void {
  if (new URLSearchParams(query).has('nofonts') || doc.getElementById(FONTS_ID)) return;
  const style = doc.createElement('style');
  style.id = FONTS_ID;
  // Added while still empty: a second call during the import finds the id and does not load the
  // fonts twice.
  doc.head.append(style);
  void import('./fonts.css?inline').then(({ default: fonts }) => {
    style.textContent = fonts;
    // Loaded early, so that text does not change its width when a window opens.
    const load = () => {
      // The browser fetches only those faces whose `unicode-range` covers the given text. The
      // language's name is added so that letters beyond "Aa" can request their faces too.
      const letters = `Aa ${languageName(currentLanguage())}`;
      for (const face of FACES) void doc.fonts.load(face, letters);
    };
    // Runs only after the sheet has its text, since faces that are not yet declared cannot be
    // found. A change of language repeats it with the new name.
    load();
    languageChanged.on(load);
  });
}

/**
 * Reads the result that `setMotion` stored, in which 'system' is already resolved. Without the
 * attribute the answer is false.
 */
export const reducedMotion = (): boolean => document.documentElement.dataset['motion'] === 'reduced';
