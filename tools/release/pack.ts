/** What a release carries of the game: its pages in one pack, the manifest of it, and the index for an installed copy. */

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

/** The game's pages by their paths below the folder of the site. */
export type Pages = ReadonlyMap<string, Uint8Array>;

export interface ReleaseFacts {
  readonly version: string;
  /** Names the build of the shell that the pages were made for. */
  readonly shell: string;
  readonly update?: string;
}

/** Every file of a folder by its path, in an order that no machine changes. */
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
  // What a copy would refuse must not go out.
  parseManifestFile(manifest, { version: facts.version });
  return { manifest, pack: Buffer.concat(parts) };
}
