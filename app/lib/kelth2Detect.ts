/**
 * Searches the machine for complete data folders, and answers the questions of a probe. The number of folders
 * it opens is limited, and it never throws. Its calls block, so the shell runs it in a separate process
 * (`kelth2Probe`).
 */

import path from 'node:path';
import type { Answer, Find, Question, Source } from './kelth2Answers';
import {
  CORVELLINE_DIR_RE,
  childDirs,
  judgeKelth2,
  pickKelth2,
  realPath,
  resolveKelth2,
  searchKelth2,
} from './kelth2Judge';
import { type SearchContext, type SearchPlace, searchContext, searchPlaces } from './kelth2Places';

export * from './kelth2Answers';
export * from './kelth2Judge';
export * from './kelth2Places';

export interface DetectOptions extends Partial<SearchContext> {
  readonly onFound?: (find: Find) => void;
}

/** All complete data folders of the machine without duplicates, best source first. */
export function detectKelth2({ onFound, ...given }: DetectOptions = {}): Find[] {
  const finds: Find[] = [];
  const seen = new Set<string>();
  const context = searchContext(given);
  const { platform } = context;
  try {
    for (const place of searchPlaces(context)) {
      if (place.onlyIfNothing && finds.length > 0) continue;
      for (const dir of foldersAt(place)) add(dir, place.source);
    }
  } catch {
    // Returns what was found before the error.
  }
  return finds;

  function add(dir: string | null, source: Source): void {
    if (dir === null) return;
    const real = realPath(dir);
    const identity = platform === 'linux' ? real : real.toLowerCase();
    if (seen.has(identity)) return;
    seen.add(identity);
    const find = { dir: real, source };
    finds.push(find);
    try {
      onFound?.(find);
    } catch {
      // An error in the listener must not end the search.
    }
  }
}

/** Yields the complete data folders at one place. */
function* foldersAt({ folder, look }: SearchPlace): Generator<string | null> {
  if (look === 'walk') {
    yield searchKelth2(folder);
    return;
  }
  yield resolveKelth2(folder);
  if (look === 'judge') return;
  for (const child of childDirs(folder)) {
    if (CORVELLINE_DIR_RE.test(path.basename(child))) yield searchKelth2(child);
  }
}

/** Answers a probe's question. */
export function answerKelth2(question: Question, onFound: (find: Find) => void): Answer {
  if (question.op === 'judge') return judgeKelth2(question.dir);
  if (question.op === 'pick') return pickKelth2(question.dir);
  if (question.op !== 'detect') return { failed: true };
  const looseDirs = Array.isArray(question.looseDirs) ? question.looseDirs : [];
  detectKelth2({ looseDirs, onFound });
  return { done: true };
}
