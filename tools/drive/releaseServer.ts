/** Serves releases from memory. */

import type { KeyObject } from 'node:crypto';
import { sha256 } from '../../app/updates/gameFormat';
import { LIST_FILE } from '../../app/updates/releaseList';
import { releaseList } from '../release/list';
import { FileServer, type ServedFile } from '../release/service';

/**
 * The end is exclusive, as in subarray, and each read returns a view that shares memory with the
 * release's bytes.
 */
function inMemory(bytes: Uint8Array): ServedFile {
  return { size: bytes.length, read: (start, end) => bytes.subarray(start, end) };
}

export interface Release {
  readonly version: string;
  readonly body?: string;
  readonly files: ReadonlyMap<string, Uint8Array>;
}

export class ReleaseServer extends FileServer {
  /**
   * Searched anew for each lookup, so a changed array counts from the next one. If two entries
   * have the same version, the first wins.
   */
  releases: Release[] = [];
  /** Signs the list. */
  key: KeyObject | undefined;

  constructor() {
    // The arrow function delays the use of `this`, which does not exist until super returns.
    super((asked) => this.findRelease(asked));
  }

  private findRelease(asked: string): ServedFile | null {
    if (asked === `/${LIST_FILE}`) return inMemory(new TextEncoder().encode(this.list()));
    // "/releases/download/app-v1.2.0/a.zip" gives "1.2.0" and "a.zip". Without a match the version
    // is undefined, no release is found, and the result is null.
    const [, version, name = ''] = /^\/releases\/download\/app-v([^/]+)\/([^/]+)$/.exec(asked) ?? [];
    const bytes = this.releases.find((one) => one.version === version)?.files.get(name);
    return bytes ? inMemory(bytes) : null;
  }

  private list(): string {
    const listed = this.releases.map(({ version, body = '', files }) => ({
      version,
      body,
      publishedAt: '2026-12-30T07:00:00Z',
      files: Array.from(files, ([name, bytes]) => ({ name, size: bytes.length, sha256: sha256(bytes) })),
    }));
    return releaseList(listed, this.origin, this.key);
  }
}
