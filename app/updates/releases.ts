/** Queries the release service. Timeouts, error codes and invalid responses all count as no answer. */

import { fail, type Manifest, type PackNames, parseManifestFile, sha256 } from './gameFormat';
import { UnfinishedUpload } from './gamePlan';
import { readBody } from './httpBody';
import { type CopyFacts, manualDownloadFile } from './ownCopy';
import { type NewsItem, newsFrom } from './patchNotes';
import {
  type Asset,
  assetsOf,
  assetUrl,
  isReleaseDownload,
  latestDownloadUrl,
  type PackAssets,
  type ReleaseService,
  SERVICE_HEADERS,
} from './releaseFiles';
import { readReleaseList } from './releaseList';
import { compareVersions, parseReleaseTag } from './versions';

/** The page of a release is opened only on this site. */
const CODE_HOST = 'https://github.com/';
/** Without data. The whole list may take longer: it grows with each release. */
const LIST_SILENCE_MS = 10_000;
const LIST_MAX = 16_000_000;
const MAX_NEWS = 20;
const MANIFEST_MS = 30_000;
const MANIFEST_MAX = 64_000_000;
const MANIFEST_TRIES = 3;

export interface LatestRelease {
  readonly tag: string;
  /** The release's web page. */
  readonly url: string;
  /** The file for this copy, or the web page if there is none. */
  readonly download: string;
  readonly assets: readonly Asset[];
}

/** A kept-alive connection may have been closed: the second attempt opens a new one. */
async function reach(address: string, options: RequestInit): Promise<Response> {
  try {
    return await fetch(address, options);
  } catch (error) {
    if (!(error instanceof TypeError)) throw error;
    return fetch(address, options);
  }
}

type Fields = Readonly<Record<string, unknown>>;

/** The published release with the highest version. */
function newestOf(releases: readonly unknown[]): Fields | null {
  let newest: Fields | null = null;
  for (const value of releases) {
    const release = (typeof value === 'object' && value !== null ? value : {}) as Fields;
    const version = parseReleaseTag(release['tag_name']);
    if (!version || release['draft'] || release['prerelease']) continue;
    const best = newest && parseReleaseTag(newest['tag_name']);
    if (!best || compareVersions(version, best) > 0) newest = release;
  }
  return newest;
}

export class Releases {
  /** Null if no release service is configured. */
  readonly service: ReleaseService | null;
  /** The public key for checking releases. If null, releases are trusted because of their address. */
  private readonly key: string | null;
  /** The name of the release file that this copy came from. */
  private readonly ownFile: string | null;
  private listedDownload: string | null = null;
  /** A running request, which further callers share. */
  private asking: Promise<readonly unknown[]> | null = null;

  constructor(service: ReleaseService | null, key: string | null, copy: CopyFacts) {
    this.service = service;
    this.key = key;
    this.ownFile = manualDownloadFile(copy);
  }

  private list(service: ReleaseService): Promise<readonly unknown[]> {
    this.asking ??= this.readList(service).finally(() => {
      this.asking = null;
    });
    return this.asking;
  }

  private async readList({ list }: ReleaseService): Promise<readonly unknown[]> {
    const silence = new AbortController();
    const timer = setTimeout(() => silence.abort(new Error('the service is silent')), LIST_SILENCE_MS);
    try {
      // Caches on the way would hide a new release for hours.
      const options: RequestInit = { cache: 'no-store', signal: silence.signal };
      const answer = await reach(list, { ...options, headers: SERVICE_HEADERS });
      if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
      return readReleaseList(await readBody(answer, LIST_MAX, () => timer.refresh()), this.key);
    } finally {
      clearTimeout(timer);
    }
  }

  async latest(): Promise<LatestRelease | null> {
    const { service, ownFile } = this;
    if (!service) return null;
    try {
      const release = newestOf(await this.list(service));
      if (!release) return null;
      const { tag_name: tag, html_url: page } = release;
      const url = typeof page === 'string' && page.startsWith(CODE_HOST) ? page : service.page;
      const assets = assetsOf(service, release);
      const listed = ownFile && assetUrl(assets, ownFile);
      if (listed) this.listedDownload = listed;
      const download = listed || (ownFile ? latestDownloadUrl(service, ownFile) : url);
      return { tag: String(tag), url, download, assets };
    } catch (error) {
      console.warn(`[updates] no list of releases: ${error instanceof Error ? error.message : error}`);
      return null;
    }
  }

  /** Null if the service did not answer. */
  async news(): Promise<NewsItem[] | null> {
    try {
      return this.service && newsFrom(await this.list(this.service)).slice(0, MAX_NEWS);
    } catch {
      return null;
    }
  }

  /** The newest installer for this copy. */
  ownDownloadUrl(): string | null {
    const { service, ownFile } = this;
    if (!service) return null;
    return this.listedDownload ?? (ownFile ? latestDownloadUrl(service, ownFile) : service.page);
  }

  /** Downloads a file of a release. Other addresses are refused. */
  async download(link: string, options: RequestInit): Promise<Response> {
    if (!this.service || !isReleaseDownload(this.service, link)) {
      throw new Error("not one of this repository's release downloads");
    }
    return reach(link, { ...options, headers: { ...SERVICE_HEADERS, ...options.headers } });
  }

  /**
   * Reads a pack's manifest. Throws a `GameChannelError` if the release itself is faulty, and other errors if it may
   * work later: the connection failed, or the release is still being uploaded.
   */
  async manifest(assets: PackAssets, names: PackNames, version: string): Promise<Manifest> {
    const bytes = await this.readWhole(assets.manifest);
    if (sha256(bytes) !== assets.id) throw new UnfinishedUpload('the manifest is not the one that is listed');
    const manifest = parseManifestFile(bytes, { version, names });
    if (manifest.pack.size !== assets.packSize)
      fail('pack', "the release's pack is not the one its manifest names");
    return manifest;
  }

  private async readWhole(link: string): Promise<Uint8Array> {
    for (let tries = 1; ; tries++) {
      try {
        const answer = await this.download(link, { signal: AbortSignal.timeout(MANIFEST_MS) });
        if (answer.status === 404) throw new UnfinishedUpload('the release lists what it does not have');
        if (!answer.ok) throw new Error(`its manifest answered HTTP ${answer.status}`);
        return await readBody(answer, MANIFEST_MAX);
      } catch (error) {
        if (error instanceof UnfinishedUpload || tries >= MANIFEST_TRIES) throw error;
      }
    }
  }
}
