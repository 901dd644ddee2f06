/** Says whether a folder is a whole data folder, or holds one somewhere below. It only reads, and never throws. */

import { readdirSync, readFileSync, realpathSync, statSync } from 'node:fs';
import path from 'node:path';
import { REQUIRED_KELTH2 } from '../../src/core/shell';
import type { Judgement, Whole } from './kelth2Answers';

/** A store's own layout puts the data folder three levels below the game's. */
export const SEARCH_DEPTH = 4;
export const SEARCH_DIRS_MAX = 400;
export const CORVELLINE_DIR_RE = /corvelline/i;
/** An application bundle of macOS; the game's own is one. */
export const BUNDLE_RE = /\.app$/i;
/** Folders on the way to the data folder, which a walk opens first. */
export const LEAD_RE = /corvelline|^(corv|corvel|kelth2)$/i;

export function isWhole(answer: object): answer is Whole {
  return 'dir' in answer && typeof answer.dir === 'string' && answer.dir !== '';
}

function namesIn(folder: string): string[] | null {
  try {
    return readdirSync(folder);
  } catch {
    return null;
  }
}

/** The entries whose names are equal but for their letters' case. */
export function allCaseInsensitive(folder: string, name: string): string[] {
  const wanted = name.toUpperCase();
  return (namesIn(folder) ?? [])
    .filter((entry) => entry.toUpperCase() === wanted)
    .map((entry) => path.join(folder, entry));
}

export function findCaseInsensitive(folder: string, name: string): string | null {
  return allCaseInsensitive(folder, name).at(-1) ?? null;
}

/** The required files that the folder itself lacks; null when it cannot be listed. */
export function missingKelth2(folder: string): string[] | null {
  const names = namesIn(folder);
  if (!names) return null;
  const there = new Set(names.map((name) => name.toUpperCase()));
  return REQUIRED_KELTH2.filter((file) => !there.has(file));
}

/** The one test, for every door: the folder itself, or the data folder right inside it. */
export function judgeKelth2(folder: unknown): Judgement {
  if (typeof folder !== 'string' || folder === '') return { missing: null, unreadable: false };
  const own = missingKelth2(folder);
  if (!own) return { missing: null, unreadable: true };
  if (own.length === 0) return { dir: folder };
  let missing = own.length < REQUIRED_KELTH2.length ? own : null;
  // Two may stand side by side where letters' case counts.
  for (const child of allCaseInsensitive(folder, 'KELTH2')) {
    const lacks = missingKelth2(child);
    if (!lacks) continue;
    if (lacks.length === 0) return { dir: child };
    if (lacks.length < REQUIRED_KELTH2.length) missing ??= lacks;
  }
  return { missing, unreadable: false };
}

export function resolveKelth2(folder: string): string | null {
  const judgement = judgeKelth2(folder);
  return isWhole(judgement) ? judgement.dir : null;
}

export function realPath(folder: string): string {
  try {
    return realpathSync(folder);
  } catch {
    return path.resolve(folder);
  }
}

export function isFolder(file: string): boolean {
  try {
    return statSync(file).isDirectory();
  } catch {
    return false;
  }
}

export function childDirs(folder: string): string[] {
  try {
    return readdirSync(folder, { withFileTypes: true })
      .filter(({ name }) => !BUNDLE_RE.test(name))
      .filter(
        (entry) => entry.isDirectory() || (entry.isSymbolicLink() && isFolder(path.join(folder, entry.name))),
      )
      .map(({ name }) => path.join(folder, name));
  } catch {
    return [];
  }
}

/** Looks under a folder, along the names that lead to the game first, so that other games cannot eat up the budget. */
export function walkForKelth2(root: string, depth = SEARCH_DEPTH): { dir: string | null; cut: boolean } {
  const leads: { folder: string; level: number }[] = [];
  const rest: typeof leads = [];
  const opened = new Set<string>();
  (LEAD_RE.test(path.basename(root)) ? leads : rest).push({ folder: root, level: 0 });
  while (leads.length + rest.length > 0) {
    if (opened.size === SEARCH_DIRS_MAX) return { dir: null, cut: true };
    const isLead = leads.length > 0;
    const next = leads.shift() ?? rest.shift();
    if (!next) break;
    const real = realPath(next.folder);
    if (opened.has(real)) continue;
    opened.add(real);
    const judgement = judgeKelth2(next.folder);
    if (isWhole(judgement)) return { dir: judgement.dir, cut: false };
    if (next.level === depth) continue;
    for (const folder of childDirs(next.folder)) {
      (isLead || LEAD_RE.test(path.basename(folder)) ? leads : rest).push({ folder, level: next.level + 1 });
    }
  }
  return { dir: null, cut: false };
}

export function searchKelth2(root: string, depth = SEARCH_DEPTH): string | null {
  return walkForKelth2(root, depth).dir;
}

/** A folder that the player picked: they may have picked the game's, or the store's. */
export function pickKelth2(folder: string): Judgement {
  const judgement = judgeKelth2(folder);
  if (isWhole(judgement) || judgement.unreadable) return judgement;
  const { dir, cut } = walkForKelth2(folder);
  return dir !== null ? { dir } : { ...judgement, cut };
}

export function readText(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
