/** `news.json`: a cache of the patch notes, so that the launcher can show them at once. */

import { readFileSync } from 'node:fs';
import path from 'node:path';
import { writeAtomic } from '../lib/atomicFile';
import { cachedNews, type NewsItem } from './patchNotes';

const FILE = 'news.json';

export function loadNews(storageRoot: string): NewsItem[] {
  try {
    return cachedNews(JSON.parse(readFileSync(path.join(storageRoot, FILE), 'utf8')));
  } catch {
    return [];
  }
}

/** If this fails, the next launch downloads them again. */
export function saveNews(storageRoot: string, items: readonly NewsItem[]): void {
  try {
    writeAtomic(path.join(storageRoot, FILE), JSON.stringify({ items }, null, 2));
  } catch {
    // The notes are already shown.
  }
}
