/** The update format: all pages in one pack, a manifest, and an index of the files of an installed copy. */

import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { gzipSync } from 'node:zlib';
import {
  encodeFile,
  GAME_CHANNEL,
  GAME_FILES,
  type PackedFile,
  parseManifestFile,
  type Seed,
  sha256,
} from '../../app/updates/gameFormat';

/** Pages by path, relative to the site's folder. */
export type Pages = ReadonlyMap<string, Uint8Array>;

export interface ReleaseFacts {
  readonly version: string;
  /** Hash of the shell that the pages were built for. */
  readonly shell: string;
  readonly update?: string;
}

/** All files of a folder by path, in the same order on every machine. */
export function filesIn(folder: string): Map<string, Uint8Array> {
  const names = readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => path.relative(folder, path.join(entry.parentPath, entry.name)).replaceAll(path.sep, '/'));
  return new Map(names.sort().map((name) => [name, readFileSync(path.join(folder, name))]));
}

export function seedOf(pages: Pages, { version, shell }: ReleaseFacts): Seed {
  const files = Array.from(pages, ([name, bytes]) => {
    return { path: name, size: bytes.length, sha256: sha256(bytes) };
  });
  return { channel: GAME_CHANNEL, version, shell, files };
}

export function packPages(pages: Pages, facts: ReleaseFacts): { manifest: Uint8Array; pack: Uint8Array } {
  let size = 0;
  const parts: Uint8Array[] = [];
  const files = Array.from(pages, ([name, bytes]): PackedFile => {
    const { encoding, data } = encodeFile(name, bytes);
    const offset = size;
    parts.push(data);
    size += data.length;
    const file = { path: name, size: bytes.length, sha256: sha256(bytes) };
    return { ...file, encoding, offset, length: data.length };
  });
  const value = { channel: GAME_CHANNEL, ...facts, pack: { file: GAME_FILES.pack, size }, files };
  const manifest = gzipSync(JSON.stringify(value));
  // Throws if a copy would reject the manifest.
  parseManifestFile(manifest, { version: facts.version });
  return { manifest, pack: Buffer.concat(parts) };
}
