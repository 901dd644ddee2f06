/** Queries the release service. Timeouts, error codes and invalid responses all count as no answer. */

import { readBody } from './httpBody';
import { type CopyFacts, manualDownloadFile } from './ownCopy';
import { type NewsItem, newsFrom } from './patchNotes';
import {
  API_HEADERS,
  type GameAssets,
  gameAssetsOf,
  isReleaseDownload,
  latestDownloadUrl,
  type ReleaseService,
  releaseAssetUrl,
  SERVICE_HEADERS,
} from './releaseFiles';

/** The page of a release is opened only on this site. */
const CODE_HOST = 'https://github.com/';
const ANSWER_MS = 10_000;
const ANSWER_MAX = 16_000_000;

export interface LatestRelease {
  readonly tag: string;
  /** The release's web page. */
  readonly url: string;
  /** The file for this copy, or the web page if there is none. */
  readonly download: string;
  readonly game: GameAssets | null;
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

export class Releases {
  /** Null if no release service is configured. */
  readonly service: ReleaseService | null;
  /** The public key for checking releases. If null, releases are trusted because of their address. */
  readonly key: string | null;
  /** The name of the release file that this copy came from. */
  private readonly ownFile: string | null;
  private listedDownload: string | null = null;

  constructor(service: ReleaseService | null, key: string | null, copy: CopyFacts) {
    this.service = service;
    this.key = key;
    this.ownFile = manualDownloadFile(copy);
  }

  private async ask(address: string): Promise<unknown> {
    const answer = await reach(address, { headers: API_HEADERS, signal: AbortSignal.timeout(ANSWER_MS) });
    if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
    return JSON.parse(Buffer.from(await readBody(answer, ANSWER_MAX)).toString('utf8'));
  }

  async latest(): Promise<LatestRelease | null> {
    const { service, ownFile } = this;
    if (!service) return null;
    try {
      const release = (await this.ask(service.latestApi)) as Readonly<Record<string, unknown>>;
      const { tag_name: tag, html_url: page } = release;
      if (typeof tag !== 'string') return null;
      const url = typeof page === 'string' && page.startsWith(CODE_HOST) ? page : service.page;
      const listed = ownFile && releaseAssetUrl(service, release, ownFile);
      if (listed) this.listedDownload = listed;
      const download = listed || (ownFile ? latestDownloadUrl(service, ownFile) : url);
      return { tag, url, download, game: gameAssetsOf(service, release) };
    } catch {
      return null;
    }
  }

  /** Null if the service did not answer. */
  async news(): Promise<NewsItem[] | null> {
    try {
      return this.service && newsFrom(await this.ask(this.service.listApi));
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
}
