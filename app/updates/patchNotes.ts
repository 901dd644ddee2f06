/** The launcher's patch notes, read from the release service's list or from the cache. */

import { compareVersions, parseReleaseTag, parseVersion, type Version } from './versions';

export interface NewsItem {
  readonly version: string;
  /** As sent by the service, or empty. */
  readonly date: string;
  readonly text: string;
  /** The update's number as shown to players. */
  readonly update?: string;
}

export const UPDATE_NAME_RE = /^Update (\d+\.\d+\.\d+)$/;

/** The start of the list of merged changes that the service adds automatically. It is cut off. */
const GENERATED = /^(##\s*What['’]s Changed\b|\*\*Full Changelog\*\*|##\s*New Contributors\b)/m;

/** Returns an empty record for other values. */
function record(value: unknown): Readonly<Record<string, unknown>> {
  return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {};
}

function text(value: unknown): string {
  return typeof value === 'string' ? value : '';
}

export function playerNotes(body: unknown): string {
  const notes = text(body).replaceAll('\r\n', '\n');
  const end = notes.search(GENERATED);
  return (end < 0 ? notes : notes.slice(0, end)).trim();
}

export function updateOfName(name: unknown): string | null {
  return UPDATE_NAME_RE.exec(text(name).trim())?.[1] ?? null;
}

function newestFirst(entries: readonly { version: Version; item: NewsItem }[]): NewsItem[] {
  return [...entries].sort((a, b) => compareVersions(b.version, a.version)).map(({ item }) => item);
}

export function newsFrom(releases: unknown): NewsItem[] {
  if (!Array.isArray(releases)) return [];
  return newestFirst(
    releases.map(record).flatMap((release) => {
      const version = parseReleaseTag(release['tag_name']);
      if (!version || release['draft'] || release['prerelease']) return [];
      const update = updateOfName(release['name']);
      const item = {
        version: version.join('.'),
        date: text(release['published_at']),
        text: playerNotes(release['body']),
        ...(update === null ? {} : { update }),
      };
      return [{ version, item }];
    }),
  );
}

export function cachedNews(json: unknown): NewsItem[] {
  const items = record(json)['items'];
  if (!Array.isArray(items)) return [];
  return newestFirst(
    items.map(record).flatMap((entry) => {
      const version = parseVersion(entry['version']);
      if (!version || typeof entry['text'] !== 'string') return [];
      const update = text(entry['update']);
      const item = {
        version: text(entry['version']).trim(),
        date: text(entry['date']),
        text: entry['text'],
        ...(/^\d+\.\d+\.\d+$/.test(update) ? { update } : {}),
      };
      return [{ version, item }];
    }),
  );
}
