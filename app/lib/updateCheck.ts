/**
 * Release tags and versions, and where they are asked for. Whatever does not parse is never newer, so a doubtful answer
 * changes nothing.
 */

export type Version = readonly [major: number, minor: number, patch: number];

function parse(text: unknown, shape: RegExp): Version | null {
  const [, major, minor, patch] = shape.exec(String(text ?? '').trim()) ?? [];
  if (major === undefined || minor === undefined || patch === undefined) return null;
  return [Number(major), Number(minor), Number(patch)];
}

export function parseReleaseTag(tag: unknown): Version | null {
  return parse(tag, /^app-v(\d+)\.(\d+)\.(\d+)$/);
}

export function parseVersion(version: unknown): Version | null {
  return parse(version, /^(\d+)\.(\d+)\.(\d+)$/);
}

/** Below zero when the first is the older one. */
export function compareVersions(a: Version, b: Version): number {
  return a[0] - b[0] || a[1] - b[1] || a[2] - b[2];
}

export function isNewerRelease(currentVersion: unknown, tag: unknown): boolean {
  const current = parseVersion(currentVersion);
  const release = parseReleaseTag(tag);
  return current !== null && release !== null && compareVersions(release, current) > 0;
}

export function versionOfTag(tag: unknown): string | null {
  return parseReleaseTag(tag) && String(tag).trim().slice('app-v'.length);
}

/** The addresses of a release service. */
export interface ReleaseService {
  readonly latestApi: string;
  readonly listApi: string;
  /** The latest release as a page for people. */
  readonly page: string;
  readonly downloads: string;
}

export const SERVICE_HEADERS: Readonly<Record<string, string>> = { 'User-Agent': 'corvelline-web-app' };
export const API_HEADERS: Readonly<Record<string, string>> = {
  ...SERVICE_HEADERS,
  Accept: 'application/vnd.github+json',
};

/** What comes from there is run, so it must come unchanged: only a service on this very machine needs no https. */
export function releaseServiceAt(origin: string | undefined): ReleaseService | null {
  if (!origin || !URL.canParse(origin)) return null;
  const url = new URL(origin);
  const local = url.protocol === 'http:' && ['127.0.0.1', 'localhost'].includes(url.hostname);
  if (url.protocol !== 'https:' && !local) return null;
  return {
    latestApi: `${url.origin}/api/releases/latest`,
    listApi: `${url.origin}/api/releases?per_page=20`,
    page: `${url.origin}/releases/latest`,
    downloads: `${url.origin}/releases`,
  };
}
