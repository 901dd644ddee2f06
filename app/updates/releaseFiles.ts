/** The release service's addresses, and the files of a release. */

import { GAME_FILES, isCount } from './gameFormat';

export interface ReleaseService {
  readonly latestApi: string;
  readonly listApi: string;
  /** The web page of the latest release. */
  readonly page: string;
  readonly downloads: string;
}

export const SERVICE_HEADERS: Readonly<Record<string, string>> = { 'User-Agent': 'corvelline-web-app' };
export const API_HEADERS: Readonly<Record<string, string>> = {
  ...SERVICE_HEADERS,
  Accept: 'application/vnd.github+json',
};

/** Downloads are executed, so they need https. Only a service on this computer may use http. */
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

/** Every release also contains each file under its old name, because old copies look for that. */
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

/** Whether a link leads to a file of this service's releases. Others are not followed. */
export function isReleaseDownload({ downloads }: ReleaseService, link: unknown): link is string {
  return typeof link === 'string' && link.startsWith(`${downloads}/download/`);
}

/** The part before it is the product's name, which can change. */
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

/** The size of a file as listed by the release. */
export function releaseAssetSize(service: ReleaseService, release: unknown, file: string): unknown {
  return assetsOf(service, release).find(({ name }) => name === file)?.size;
}

/** The game's files in a release. */
export interface GameAssets {
  readonly manifest: string;
  readonly pack: string;
  readonly packSize: number;
  /** Only for signed releases. */
  readonly signature?: string;
}

/** Null if the release does not contain the game. */
export function gameAssetsOf(service: ReleaseService, release: unknown): GameAssets | null {
  const manifest = releaseAssetUrl(service, release, GAME_FILES.manifest);
  const pack = releaseAssetUrl(service, release, GAME_FILES.pack);
  const packSize = releaseAssetSize(service, release, GAME_FILES.pack);
  const signature = releaseAssetUrl(service, release, GAME_FILES.signature);
  return manifest && pack && isCount(packSize)
    ? { manifest, pack, packSize, ...(signature ? { signature } : {}) }
    : null;
}
