/**
 * Versions of a fake game. All bytes follow from the version's number, so that a test can tell whether one is complete.
 */

import { GAME_ENTRY } from '../../../app/updates/gameFormat';
import { type Pages, packFiles, seedOf } from '../../release/pack';

export const INSTALLED = '1.0.0';
const SHELL = 'a'.repeat(64);
const FILES = 10;

/** In each version a quarter of the files change, one is added and one removed. */
export function pagesOf(version: string): Pages {
  const number = Number(version.split('.')[2]);
  const pages = new Map([[GAME_ENTRY, new TextEncoder().encode(`the game v${version}`)]]);
  for (let file = number % 5; file < FILES + (number % 5); file++) {
    const state = number - ((number + file) % 4);
    const text = `file ${file} as of ${state} `;
    pages.set(`assets/${file % 3}/${file}.js`, new TextEncoder().encode(text.repeat(20 + file * 10)));
  }
  return pages;
}

export const releaseOf = (version: string) => packFiles(pagesOf(version), { version, shell: SHELL });
export const installedSeed = () => seedOf(pagesOf(INSTALLED), { version: INSTALLED, shell: SHELL });
export const nextOf = (version: string) => version.replace(/\d+$/, (patch) => String(Number(patch) + 1));
