/** Writes the packs of a release with their manifests, and the index of an installed copy's pages. */

import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { gzipSync } from 'node:zlib';
import {
  encodeFile,
  GAME_CHANNEL,
  GAME_PACK,
  type PackedFile,
  type PackNames,
  parseManifestFile,
  type Seed,
  sha256,
} from '../../app/updates/gameFormat';

/** Pages by path, relative to the site's folder. */
export type Pages = ReadonlyMap<string, Uint8Array>;

export interface ReleaseFacts {
  readonly version: string;
  /** Hash of everything but the pages. Copies with another one need the whole application. */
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

export interface Packed {
  readonly manifest: Uint8Array;
  readonly pack: Uint8Array;
}

const encoded = new Map<string, ReturnType<typeof encodeFile>>();

/** The pages are in two packs, and compressing takes most of the time. */
function encodeOnce(name: string, bytes: Uint8Array, digest: string): ReturnType<typeof encodeFile> {
  const key = `${path.extname(name)} ${digest}`;
  const known = encoded.get(key) ?? encodeFile(name, bytes);
  encoded.set(key, known);
  return known;
}

export function packFiles(
  content: ReadonlyMap<string, Uint8Array>,
  { version, shell, update }: ReleaseFacts,
  names: PackNames = GAME_PACK,
): Packed {
  let size = 0;
  const parts: Uint8Array[] = [];
  const files = Array.from(content, ([name, bytes]): PackedFile => {
    const digest = sha256(bytes);
    const { encoding, data } = encodeOnce(name, bytes, digest);
    const offset = size;
    parts.push(data);
    size += data.length;
    const file = { path: name, size: bytes.length, sha256: digest };
    return { ...file, encoding, offset, length: data.length };
  });
  const value = { channel: GAME_CHANNEL, version, shell, update, pack: { file: names.pack, size }, files };
  const manifest = gzipSync(JSON.stringify(value));
  // Throws if a copy would reject the manifest.
  parseManifestFile(manifest, { version, names });
  return { manifest, pack: Buffer.concat(parts) };
}
