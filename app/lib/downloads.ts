/** The files that a release offers for download, found in what the release lists. */

import type { ReleaseService } from './updateCheck';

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

/** How a copy runs. */
export interface CopyFacts {
  readonly platform: string;
  readonly packaged: boolean;
  /** Unpacks itself to a temporary folder at each start. */
  readonly portable: boolean;
}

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

/** The file that this copy runs from; null when it has none. */
export function manualDownloadFile({ platform, portable, packaged }: CopyFacts): string | null {
  if (!packaged) return null;
  if (platform === 'darwin') return DOWNLOAD_FILES.mac;
  if (platform === 'win32') return portable ? DOWNLOAD_FILES.winPortable : DOWNLOAD_FILES.winSetup;
  return platform === 'linux' ? DOWNLOAD_FILES.linux : null;
}
