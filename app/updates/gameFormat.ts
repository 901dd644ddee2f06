/**
 * The format of a release's packs: one file with all others, each compressed separately, and a manifest with
 * their positions and digests. No disk or network access. Any violation rejects the whole manifest.
 */

import { createHash } from 'node:crypto';
import { brotliCompressSync, brotliDecompressSync, constants, gunzipSync } from 'node:zlib';
import { parseVersion } from './versions';

/** Increase it only if installed copies must not use newer releases. */
export const GAME_CHANNEL = 1;
export const GAME_ENTRY = 'play/index.html';

export interface PackNames {
  readonly manifest: string;
  readonly pack: string;
  /** A file that the pack must contain. */
  readonly entry: string;
}

function packNames(name: string, entry: string): PackNames {
  return Object.freeze({ manifest: `CVO-Zuvuvu-${name}.json.gz`, pack: `CVO-Zuvuvu-${name}.pack`, entry });
}

/** The game's pages, for the game channel. */
export const GAME_PACK = packNames('game', GAME_ENTRY);
/** The whole application, the same for all systems. */
export const APP_PACK = packNames('app', 'main.mjs');
/** Node.js, and what else lies beside the application. By the platform's name in Node.js. */
export const RUNTIME_PACKS: Readonly<Record<string, PackNames>> = Object.freeze({
  linux: packNames('run-linux', 'node'),
  darwin: packNames('run-mac', 'node'),
  win32: packNames('run-windows', 'node.exe'),
});
export const ENCODINGS = Object.freeze(['br', 'raw'] as const);
export const TEXT_FILE_RE = /\.(?:js|mjs|cjs|json|html|css|svg|txt|xml|map|glsl)$/i;
export const TEXT_QUALITY = 11;
/** Images and sounds hardly shrink at higher levels. */
export const MEDIA_QUALITY = 5;

const MAX_FILES = 200_000;
const MAX_PATH = 512;
/** The largest possible manifest within the other limits. */
const MAX_MANIFEST = MAX_FILES * (MAX_PATH + 256);
const HEX64 = /^[0-9a-f]{64}$/;
/** Device names, which Windows does not allow as file names. */
const RESERVED_SEGMENT = /^(?:con|prn|aux|nul|com\d|lpt\d)(?:\..*)?$/i;

export type GameChannelCode =
  'shape' | 'channel' | 'version' | 'shell' | 'pack' | 'files' | 'path' | 'file' | 'hash' | 'range' | 'state';

export class GameChannelError extends Error {
  override readonly name = 'GameChannelError';
  readonly code: GameChannelCode;

  constructor(code: GameChannelCode, message: string) {
    super(message);
    this.code = code;
  }
}

export function fail(code: GameChannelCode, message: string): never {
  throw new GameChannelError(code, message);
}

export interface GameFile {
  /** Relative to the root of the game's pages, with `/` as separator. */
  readonly path: string;
  readonly size: number;
  readonly sha256: string;
}

export interface PackedFile extends GameFile {
  readonly encoding: (typeof ENCODINGS)[number];
  readonly offset: number;
  readonly length: number;
}

interface Head {
  readonly channel: number;
  readonly version: string;
  /** The digest of the application build that the game needs. */
  readonly shell: string;
}

/** The index of the pages that are installed with the application. */
export interface Seed extends Head {
  readonly files: readonly GameFile[];
}

export interface Manifest extends Head {
  /** Digest of the manifest file. A corrected upload of the same version has another one. */
  readonly id: string;
  /** The update's number as shown to players. */
  readonly update: string | null;
  readonly pack: { readonly file: string; readonly size: number };
  readonly files: readonly PackedFile[];
}

export function sha256(bytes: Uint8Array): string {
  return createHash('sha256').update(bytes).digest('hex');
}

export function isCount(value: unknown): value is number {
  return Number.isSafeInteger(value) && (value as number) >= 0;
}

export function isDigest(value: unknown): value is string {
  return typeof value === 'string' && HEX64.test(value);
}

/** Whether the path is valid on every supported system and stays below its root. */
export function isSafeGamePath(path: unknown): path is string {
  if (typeof path !== 'string' || path.length > MAX_PATH) return false;
  if (path.includes('\\') || path.includes(':') || path.includes('\0')) return false;
  return path.split('/').every((segment) => /[^. ]$/.test(segment) && !RESERVED_SEGMENT.test(segment));
}

type Fields = Readonly<Record<string, unknown>>;

function checkHead(value: unknown, release: string | null): Head & { fields: Fields } {
  if (typeof value !== 'object' || value === null) fail('shape', 'not a manifest');
  const fields = value as Fields;
  const { channel, version, shell } = fields;
  if (channel !== GAME_CHANNEL) fail('channel', `channel ${channel} - this shell reads ${GAME_CHANNEL}`);
  if (typeof version !== 'string' || !parseVersion(version)) fail('version', `no version: ${version}`);
  if (release !== null && version !== release) fail('version', `it is v${version}, the release v${release}`);
  if (!isDigest(shell)) fail('shell', 'no shell');
  return { channel: GAME_CHANNEL, version, shell, fields };
}

/** Checks the file list that manifest and seed share. `more` checks and adds further fields. */
function checkFiles<T extends GameFile>(
  files: unknown,
  entryFile: string,
  more: (file: GameFile, entry: Fields) => T,
): T[] {
  if (!Array.isArray(files) || files.length === 0 || files.length > MAX_FILES) fail('files', 'no file list');
  // Names that differ only in letter case are the same file on some systems.
  const seen = new Set<string>();
  const read = files.map((value: unknown) => {
    const entry = (typeof value === 'object' && value !== null ? value : {}) as Fields;
    const { path, size, sha256: digest } = entry;
    if (!isSafeGamePath(path)) fail('path', `an unsafe path: ${String(path).slice(0, 80)}`);
    const folded = path.toLowerCase();
    if (seen.has(folded)) fail('path', `a path named twice: ${path}`);
    seen.add(folded);
    if (!isCount(size) || !isDigest(digest)) fail('file', `a file without its size and sha256: ${path}`);
    return more({ path, size, sha256: digest }, entry);
  });
  if (!seen.has(entryFile.toLowerCase())) fail('files', `no ${entryFile}`);
  return read;
}

function placed(file: GameFile, entry: Fields, packSize: number): PackedFile {
  const { path } = file;
  const { offset, length } = entry;
  const encoding = ENCODINGS.find((one) => one === entry['encoding']);
  if (!encoding || !isCount(offset) || !isCount(length)) {
    fail('file', `a file without its place in the pack: ${path}`);
  }
  if (offset + length > packSize) fail('file', `a file past the pack's end: ${path}`);
  if (encoding === 'raw' && length !== file.size) fail('file', `a raw file of the wrong length: ${path}`);
  return { ...file, encoding, offset, length };
}

export interface ManifestOptions {
  /** The version that the release itself states. */
  readonly version?: string | null;
  readonly names?: PackNames;
}

export function readManifest(
  value: unknown,
  id: string,
  { version = null, names = GAME_PACK }: ManifestOptions = {},
): Manifest {
  const { fields, ...head } = checkHead(value, version);
  const pack = (fields['pack'] ?? {}) as Fields;
  const size = pack['size'];
  if (pack['file'] !== names.pack || !isCount(size)) fail('pack', 'no pack');
  const { update } = fields;
  return {
    ...head,
    id,
    update: typeof update === 'string' && /^\d+\.\d+\.\d+$/.test(update) ? update : null,
    pack: { file: names.pack, size },
    files: checkFiles(fields['files'], names.entry, (file, entry) => placed(file, entry, size)),
  };
}

export function readSeed(value: unknown): Seed {
  const { fields, ...head } = checkHead(value, null);
  return { ...head, files: checkFiles(fields['files'], GAME_ENTRY, (file) => file) };
}

/** Reads a downloaded manifest. */
export function parseManifestFile(bytes: Uint8Array, options?: ManifestOptions): Manifest {
  let value: unknown;
  try {
    value = JSON.parse(gunzipSync(bytes, { maxOutputLength: MAX_MANIFEST }).toString('utf8'));
  } catch {
    fail('shape', 'the manifest does not read');
  }
  return readManifest(value, sha256(bytes), options);
}

/** Compresses a file for the pack. */
export function encodeFile(
  path: string,
  bytes: Uint8Array,
): { encoding: PackedFile['encoding']; data: Uint8Array } {
  const data = brotliCompressSync(bytes, {
    params: {
      [constants.BROTLI_PARAM_QUALITY]: TEXT_FILE_RE.test(path) ? TEXT_QUALITY : MEDIA_QUALITY,
      [constants.BROTLI_PARAM_SIZE_HINT]: bytes.length,
    },
  });
  return data.length < bytes.length ? { encoding: 'br', data } : { encoding: 'raw', data: bytes.slice() };
}

/** Unpacks a file. Throws unless it matches the manifest. */
export function decodeFile(entry: PackedFile, packed: Uint8Array): Uint8Array {
  const { path, size, length } = entry;
  if (packed.length !== length) {
    fail('hash', `${path}: ${packed.length} bytes where the pack holds ${length}`);
  }
  let bytes = packed;
  if (entry.encoding === 'br') {
    try {
      bytes = brotliDecompressSync(packed, { maxOutputLength: size });
    } catch {
      fail('hash', `${path} does not decode`);
    }
  }
  if (bytes.length !== size || sha256(bytes) !== entry.sha256) {
    fail('hash', `${path} is not the file the manifest names`);
  }
  return bytes;
}
