/** The release service's addresses, and the files of a release. */

import { isCount, isDigest, type PackNames } from './gameFormat';
import { LIST_FILE } from './releaseList';

/** A web server with plain files. */
export interface ReleaseService {
  readonly list: string;
  /** The web page of the latest release. */
  readonly page: string;
  readonly downloads: string;
}

export const SERVICE_HEADERS: Readonly<Record<string, string>> = { 'User-Agent': 'corvelline-web-app' };

/** Downloads are executed, so they need https. Only a service on this computer may use http. */
export function releaseServiceAt(address: string | undefined): ReleaseService | null {
  if (!address || !URL.canParse(address)) return null;
  const url = new URL(address);
  const local = url.protocol === 'http:' && ['127.0.0.1', 'localhost'].includes(url.hostname);
  if (url.protocol !== 'https:' && !local) return null;
  const base = url.origin + url.pathname.replace(/\/+$/, '');
  return {
    list: `${base}/${LIST_FILE}`,
    page: `${base}/releases/latest/`,
    downloads: `${base}/releases`,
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

/** A file of a release. */
export interface Asset {
  readonly name: string;
  readonly url: string;
  readonly size: number;
  readonly sha256: string;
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

/** The files that a release lists. Incomplete entries and links to other addresses are left out. */
export function assetsOf(service: ReleaseService, release: unknown): Asset[] {
  const assets = (release as { assets?: unknown } | null | undefined)?.assets;
  if (!Array.isArray(assets)) return [];
  return assets.flatMap((asset: unknown) => {
    if (typeof asset !== 'object' || asset === null) return [];
    const { name, browser_download_url: link, size, sha256 } = asset as Readonly<Record<string, unknown>>;
    const isWhole = typeof name === 'string' && isCount(size) && isDigest(sha256);
    return isWhole && isReleaseDownload(service, link) ? [{ name, url: link, size, sha256 }] : [];
  });
}

/** The link to a file, also if it has another product's name before its `platformTail`. */
export function assetUrl(assets: readonly Asset[], file: string): string | null {
  const tail = platformTail(file);
  const found =
    assets.find(({ name }) => name === file) ?? (tail && assets.find(({ name }) => name.endsWith(tail)));
  return found ? found.url : null;
}

/** A pack of a release. */
export interface PackAssets {
  /** Digest of the manifest file. */
  readonly id: string;
  readonly manifest: string;
  readonly pack: string;
  readonly packSize: number;
}

/** Null if the release does not have the pack. */
export function packAssetsOf(assets: readonly Asset[], names: PackNames): PackAssets | null {
  const manifest = assets.find(({ name }) => name === names.manifest);
  const pack = assets.find(({ name }) => name === names.pack);
  if (!manifest || !pack) return null;
  return { id: manifest.sha256, manifest: manifest.url, pack: pack.url, packSize: pack.size };
}
