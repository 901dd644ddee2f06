/** Writes `releases.json`, in which copies look for new versions. */

import { type KeyObject, sign } from 'node:crypto';

export interface ListedFile {
  readonly name: string;
  readonly size: number;
  readonly sha256: string;
}

export interface ListedRelease {
  readonly version: string;
  /** The number that players know the update by. */
  readonly update?: string | undefined;
  /** Release notes. */
  readonly body: string;
  readonly publishedAt: string;
  readonly files: readonly ListedFile[];
}

/** `service` is the address that the folder is uploaded to. */
export function releaseList(releases: readonly ListedRelease[], service: string, key?: KeyObject): string {
  const records = releases.map(({ version, update, body, publishedAt, files }) => {
    const tag = `app-v${version}`;
    const assets = files.map(({ name, size, sha256 }) => {
      return { name, size, sha256, browser_download_url: `${service}/releases/download/${tag}/${name}` };
    });
    const name = update ? `Update ${update}` : tag;
    return {
      tag_name: tag,
      name,
      body,
      published_at: publishedAt,
      draft: false,
      prerelease: false,
      assets,
    };
  });
  const list = JSON.stringify(records);
  const signature = key && sign(null, Buffer.from(list), key).toString('base64');
  return JSON.stringify({ list, signature });
}
