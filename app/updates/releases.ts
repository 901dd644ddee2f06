/** What the release service says. Silence, a refusal and nonsense are all the same here: no answer. */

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

/** A release's own page is opened only there. */
const CODE_HOST = 'https://github.com/';
const ANSWER_MS = 10_000;
const ANSWER_MAX = 16_000_000;

export interface LatestRelease {
  readonly tag: string;
  /** Its page. */
  readonly url: string;
  /** The file that this copy runs from, or the page where it has none. */
  readonly download: string;
  readonly game: GameAssets | null;
}

/** A connection kept from the last question may have been closed since: the second try makes a new one. */
async function reach(address: string, options: RequestInit): Promise<Response> {
  try {
    return await fetch(address, options);
  } catch (error) {
    if (!(error instanceof TypeError)) throw error;
    return fetch(address, options);
  }
}

export class Releases {
  /** Null for a copy that has nowhere to ask. */
  readonly service: ReleaseService | null;
  /** Whoever made this copy signs its releases with this key; null: they are trusted as their address is. */
  readonly key: string | null;
  /** The name of the file that this copy runs from. */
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

  /** Null when they could not be heard. */
  async news(): Promise<NewsItem[] | null> {
    try {
      return this.service && newsFrom(await this.ask(this.service.listApi));
    } catch {
      return null;
    }
  }

  /** This copy's own newest installer. */
  ownDownloadUrl(): string | null {
    const { service, ownFile } = this;
    if (!service) return null;
    return this.listedDownload ?? (ownFile ? latestDownloadUrl(service, ownFile) : service.page);
  }

  /** The game channel's door to the network: it leads to files of releases only. */
  async download(link: string, options: RequestInit): Promise<Response> {
    if (!this.service || !isReleaseDownload(this.service, link)) {
      throw new Error("not one of this repository's release downloads");
    }
    return reach(link, { ...options, headers: { ...SERVICE_HEADERS, ...options.headers } });
  }
}
