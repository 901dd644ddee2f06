/** The patch notes that the launcher shows, read from the release service's list or from the copy kept of it. */

import { compareVersions, parseReleaseTag, parseVersion, type Version } from './versions';

export interface NewsItem {
  readonly version: string;
  /** As the service gave it, or empty. */
  readonly date: string;
  readonly text: string;
  /** The number under which players know the update. */
  readonly update?: string;
}

export const UPDATE_NAME_RE = /^Update (\d+\.\d+\.\d+)$/;

/** Here begins what the service adds by itself: a list of merged changes that tells a player nothing. */
const GENERATED = /^(##\s*What['’]s Changed\b|\*\*Full Changelog\*\*|##\s*New Contributors\b)/m;

/** What is not a record reads as one without fields. */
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
