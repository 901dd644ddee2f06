/** Where releases are asked for, and the files that one offers, found in what it lists. */

import { GAME_FILES, isCount } from './gameFormat';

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

export const DOWNLOAD_FILES = Object.freeze({
  winSetup: 'CVO-Zuvuvu-win-x64-setup.exe',
  winPortable: 'CVO-Zuvuvu-win-x64-portable.exe',
  mac: 'CVO-Zuvuvu-mac-arm64.dmg',
  linux: 'CVO-Zuvuvu-linux-x86_64.AppImage',
});

/** Every release carries a second copy of each file under the name it had before: old copies know no other. */
export const LEGACY_DOWNLOAD_FILES = Object.freeze({
  winSetup: 'CorvellineRarezi-win-x64-setup.exe',
  winPortable: 'CorvellineRarezi-win-x64-portable.exe',
  mac: 'CorvellineRarezi-mac-arm64.dmg',
  linux: 'CorvellineRarezi-linux-x86_64.AppImage',
});

interface Asset {
  readonly name: string;
  readonly url: string | null;
  readonly size: unknown;
}

export function latestDownloadUrl({ downloads }: ReleaseService, file: string): string {
  return `${downloads}/latest/download/${file}`;
}

/** The only links that are taken from a release. */
export function isReleaseDownload({ downloads }: ReleaseService, link: unknown): link is string {
  return typeof link === 'string' && link.startsWith(`${downloads}/download/`);
}

/** What stands before it is the product's name, which can change. */
export function platformTail(file: string): string | null {
  return /-(?:win|mac|linux)-[^/]+$/.exec(file)?.[0] ?? null;
}

function assetsOf(service: ReleaseService, release: unknown): Asset[] {
  const assets = (release as { assets?: unknown } | null | undefined)?.assets;
  if (!Array.isArray(assets)) return [];
  return assets.flatMap((asset: unknown) => {
    if (typeof asset !== 'object' || asset === null) return [];
    const { name, browser_download_url: link, size } = asset as Readonly<Record<string, unknown>>;
    if (typeof name !== 'string') return [];
    return [{ name, url: isReleaseDownload(service, link) ? link : null, size }];
  });
}

export function releaseAssetUrl(service: ReleaseService, release: unknown, file: string): string | null {
  const assets = assetsOf(service, release).filter(({ url }) => url !== null);
  const tail = platformTail(file);
  const found =
    assets.find(({ name }) => name === file) ?? (tail && assets.find(({ name }) => name.endsWith(tail)));
  return found ? found.url : null;
}

/** The size that a release lists for a file. */
export function releaseAssetSize(service: ReleaseService, release: unknown, file: string): unknown {
  return assetsOf(service, release).find(({ name }) => name === file)?.size;
}

/** The game in a release's listing. */
export interface GameAssets {
  readonly manifest: string;
  readonly pack: string;
  readonly packSize: number;
  /** Of a release that somebody has signed. */
  readonly signature?: string;
}

/** Null when the release carries no game. */
export function gameAssetsOf(service: ReleaseService, release: unknown): GameAssets | null {
  const manifest = releaseAssetUrl(service, release, GAME_FILES.manifest);
  const pack = releaseAssetUrl(service, release, GAME_FILES.pack);
  const packSize = releaseAssetSize(service, release, GAME_FILES.pack);
  const signature = releaseAssetUrl(service, release, GAME_FILES.signature);
  return manifest && pack && isCount(packSize)
    ? { manifest, pack, packSize, ...(signature ? { signature } : {}) }
    : null;
}
