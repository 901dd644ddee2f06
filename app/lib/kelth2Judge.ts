/** Checks whether a folder is a complete data folder, or contains one. Read-only; never throws. */

import { readdirSync, readFileSync, realpathSync, statSync } from 'node:fs';
import path from 'node:path';
import { REQUIRED_KELTH2 } from '../../src/core/shell';
import type { Judgement, Whole } from './kelth2Answers';

/** In a store's layout the data folder is three levels below the game's folder. */
export const SEARCH_DEPTH = 4;
export const SEARCH_DIRS_MAX = 400;
export const CORVELLINE_DIR_RE = /corvelline/i;
/** A macOS application bundle, such as the game's own. */
export const BUNDLE_RE = /\.app$/i;
/** Names that lead to the data folder. The search opens these first. */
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

/** The entries that match a name regardless of letter case. */
export function allCaseInsensitive(folder: string, name: string): string[] {
  const wanted = name.toUpperCase();
  return (namesIn(folder) ?? [])
    .filter((entry) => entry.toUpperCase() === wanted)
    .map((entry) => path.join(folder, entry));
}

export function findCaseInsensitive(folder: string, name: string): string | null {
  return allCaseInsensitive(folder, name).at(-1) ?? null;
}

/** The required files that are missing in the folder; null if it cannot be read. */
export function missingKelth2(folder: string): string[] | null {
  const names = namesIn(folder);
  if (!names) return null;
  const there = new Set(names.map((name) => name.toUpperCase()));
  return REQUIRED_KELTH2.filter((file) => !there.has(file));
}

/** The check that everything uses: accepts the data folder or its direct parent. */
export function judgeKelth2(folder: unknown): Judgement {
  if (typeof folder !== 'string' || folder === '') return { missing: null, unreadable: false };
  const own = missingKelth2(folder);
  if (!own) return { missing: null, unreadable: true };
  if (own.length === 0) return { dir: folder };
  let missing = own.length < REQUIRED_KELTH2.length ? own : null;
  // On case-sensitive systems there may be several.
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

interface WalkResult {
  readonly dir: string | null;
  /** What the first incomplete data folder lacks; null if there is none. */
  readonly missing: readonly string[] | null;
  /** The search stopped at its limit. */
  readonly cut: boolean;
}

/**
 * Searches below a folder. Folders whose names suggest the game come first, so that other games do not use up
 * the limit.
 */
export function walkForKelth2(root: string, depth = SEARCH_DEPTH): WalkResult {
  let missing: WalkResult['missing'] = null;
  const leads: { folder: string; level: number }[] = [];
  const rest: typeof leads = [];
  const opened = new Set<string>();
  (LEAD_RE.test(path.basename(root)) ? leads : rest).push({ folder: root, level: 0 });
  while (leads.length + rest.length > 0) {
    if (opened.size === SEARCH_DIRS_MAX) return { dir: null, missing, cut: true };
    const isLead = leads.length > 0;
    const next = leads.shift() ?? rest.shift();
    if (!next) break;
    const real = realPath(next.folder);
    if (opened.has(real)) continue;
    opened.add(real);
    const judgement = judgeKelth2(next.folder);
    if (isWhole(judgement)) return { dir: judgement.dir, missing, cut: false };
    missing ??= judgement.missing;
    if (next.level === depth) continue;
    for (const folder of childDirs(next.folder)) {
      (isLead || LEAD_RE.test(path.basename(folder)) ? leads : rest).push({ folder, level: next.level + 1 });
    }
  }
  return { dir: null, missing, cut: false };
}

export function searchKelth2(root: string, depth = SEARCH_DEPTH): string | null {
  return walkForKelth2(root, depth).dir;
}

/** Accepts a folder chosen by the player, which may also be the game's or the store's folder. */
export function pickKelth2(folder: string): Judgement {
  const judgement = judgeKelth2(folder);
  if (isWhole(judgement) || judgement.unreadable) return judgement;
  const { dir, missing, cut } = walkForKelth2(folder);
  if (dir !== null) return { dir };
  // After a search that was cut, a complete folder may still be there.
  return cut ? { ...judgement, cut } : { missing, unreadable: false, cut };
}

export function readText(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
