/** `news.json`: the last patch notes heard, so that the launcher's panel is not empty while it asks again. */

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

/** What cannot be written is asked for again by the next launch. */
export function saveNews(storageRoot: string, items: readonly NewsItem[]): void {
  try {
    writeAtomic(path.join(storageRoot, FILE), JSON.stringify({ items }, null, 2));
  } catch {
    // The panel shows what it has.
  }
}
