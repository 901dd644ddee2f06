/**
 * The game channel brings a newer version of the game's pages to an installed copy file by file. A release carries them
 * all in one pack, each compressed by itself, and a manifest that says where each lies and what it must be. Pure: no
 * disk, no network; the first broken rule refuses the whole manifest.
 */

import { createHash } from 'node:crypto';
import { brotliCompressSync, brotliDecompressSync, constants, gunzipSync } from 'node:zlib';
import { releaseAssetSize, releaseAssetUrl } from './downloads';
import { parseVersion, type ReleaseService } from './updateCheck';

export { versionOfTag } from './updateCheck';

/** Raised only when a release must not reach the copies already in use. */
export const GAME_CHANNEL = 1;
export const GAME_FILES = Object.freeze({
  manifest: 'CVO-Zuvuvu-game.json.gz',
  pack: 'CVO-Zuvuvu-game.pack',
});
export const GAME_ENTRY = 'play/index.html';
export const ENCODINGS = Object.freeze(['br', 'raw'] as const);
export const TEXT_FILE_RE = /\.(?:js|mjs|cjs|json|html|css|svg|txt|xml|map|glsl)$/i;
export const TEXT_QUALITY = 11;
/** Pictures and sounds hardly get smaller, whatever the effort. */
export const MEDIA_QUALITY = 5;
/** Fewer bytes than this between two files cost less than another request. */
export const RANGE_GAP = 65_536;
export const RANGE_MAX = 4_194_304;

const MAX_FILES = 200_000;
const MAX_PATH = 512;
/** As long as a manifest can get within the other limits. */
const MAX_MANIFEST = MAX_FILES * (MAX_PATH + 256);
const HEX64 = /^[0-9a-f]{64}$/;
/** Names of devices, which Windows holds as no plain file. */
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

function fail(code: GameChannelCode, message: string): never {
  throw new GameChannelError(code, message);
}

export interface GameFile {
  /** Below the root of the game's pages, with `/` between its folders. */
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
  /** Names the build of the shell that the game was made for. */
  readonly shell: string;
}

/** The index of the pages that an installed copy carries itself. */
export interface Seed extends Head {
  readonly files: readonly GameFile[];
}

export interface Manifest extends Head {
  /** The number under which players know the update. */
  readonly update: string | null;
  readonly pack: { readonly file: string; readonly size: number };
  readonly files: readonly PackedFile[];
}

export function sha256(bytes: Uint8Array): string {
  return createHash('sha256').update(bytes).digest('hex');
}

function isCount(value: unknown): value is number {
  return Number.isSafeInteger(value) && (value as number) >= 0;
}

function isDigest(value: unknown): value is string {
  return typeof value === 'string' && HEX64.test(value);
}

/** A path that names a plain file below its root on every system the game runs on. */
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

/** The list that manifest and seed share; `more` takes what else an entry must hold. */
function checkFiles<T extends GameFile>(files: unknown, more: (file: GameFile, entry: Fields) => T): T[] {
  if (!Array.isArray(files) || files.length === 0 || files.length > MAX_FILES) fail('files', 'no file list');
  // Two names that differ in the case of a letter are one file on some systems.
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
  if (!seen.has(GAME_ENTRY)) fail('files', `no ${GAME_ENTRY}`);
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
  /** The version that the release itself names. */
  readonly version?: string | null;
}

export function readManifest(value: unknown, { version = null }: ManifestOptions = {}): Manifest {
  const { fields, ...head } = checkHead(value, version);
  const pack = (fields['pack'] ?? {}) as Fields;
  const size = pack['size'];
  if (pack['file'] !== GAME_FILES.pack || !isCount(size)) fail('pack', 'no pack');
  const { update } = fields;
  return {
    ...head,
    update: typeof update === 'string' && /^\d+\.\d+\.\d+$/.test(update) ? update : null,
    pack: { file: GAME_FILES.pack, size },
    files: checkFiles(fields['files'], (file, entry) => placed(file, entry, size)),
  };
}

export function readSeed(value: unknown): Seed {
  const { fields, ...head } = checkHead(value, null);
  return { ...head, files: checkFiles(fields['files'], (file) => file) };
}

/** Reads the manifest as it is downloaded. */
export function parseManifestFile(bytes: Uint8Array, options?: ManifestOptions): Manifest {
  let value: unknown;
  try {
    value = JSON.parse(gunzipSync(bytes, { maxOutputLength: MAX_MANIFEST }).toString('utf8'));
  } catch {
    fail('shape', 'the manifest does not read');
  }
  return readManifest(value, options);
}

/** A file as the pack holds it. */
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

/** The file that the manifest names, or nothing at all. */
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

/** Digests by path. */
export type Digests = ReadonlyMap<string, string>;

export interface CarriedFile extends PackedFile {
  /** `own`: from the folder of the version in use, else from the installed pages. */
  readonly from: { readonly own: boolean; readonly path: string };
}

export interface UpdatePlan {
  /** Played from the installed pages. */
  readonly seed: readonly PackedFile[];
  /** Copied from where this copy holds the same content. */
  readonly carry: readonly CarriedFile[];
  readonly fetch: readonly PackedFile[];
  readonly bytes: number;
}

function firstPaths(digests: Digests): Map<string, string> {
  const paths = new Map<string, string>();
  for (const [path, digest] of digests) if (!paths.has(digest)) paths.set(digest, path);
  return paths;
}

export function planUpdate(
  manifest: Manifest,
  { seed, own = new Map() }: { readonly seed: Digests; readonly own?: Digests },
): UpdatePlan {
  const inOwn = firstPaths(own);
  const inSeed = firstPaths(seed);
  const plan = { seed: [] as PackedFile[], carry: [] as CarriedFile[], fetch: [] as PackedFile[], bytes: 0 };
  for (const file of manifest.files) {
    const held = inOwn.get(file.sha256);
    const path = held ?? inSeed.get(file.sha256);
    if (seed.get(file.path) === file.sha256) plan.seed.push(file);
    else if (path !== undefined) plan.carry.push({ ...file, from: { own: held !== undefined, path } });
    else {
      plan.fetch.push(file);
      plan.bytes += file.length;
    }
  }
  return plan;
}

/** Bytes of the pack that one request asks for; `end` is the first one after them. */
export interface PackRange {
  readonly start: number;
  readonly end: number;
  readonly entries: readonly PackedFile[];
}

export function planRanges(
  files: readonly PackedFile[],
  { gap = RANGE_GAP, max = RANGE_MAX }: { readonly gap?: number; readonly max?: number } = {},
): PackRange[] {
  const ranges: { start: number; end: number; entries: PackedFile[] }[] = [];
  for (const file of files.filter(({ length }) => length > 0).sort((a, b) => a.offset - b.offset)) {
    const range = ranges.at(-1);
    const end = file.offset + file.length;
    if (range && file.offset - range.end <= gap && end - range.start <= max) {
      range.end = Math.max(range.end, end);
      range.entries.push(file);
    } else ranges.push({ start: file.offset, end, entries: [file] });
  }
  return ranges;
}

export interface RangeAnswer {
  readonly status: number;
  readonly contentRange: string | null;
  readonly bytes: Uint8Array;
}

/** Answers the bytes of a range only when the answer is exactly that range: a whole pack is never cut to fit. */
export function checkRangeAnswer(
  { status, contentRange, bytes }: RangeAnswer,
  { start, end, size }: { readonly start: number; readonly end: number; readonly size: number },
): Uint8Array {
  if (status !== 206) fail('range', `the pack answered ${status} to a range`);
  const wanted = `bytes ${start}-${end - 1}/${size}`;
  if (contentRange !== wanted) fail('range', `the pack answered ${contentRange} for ${wanted}`);
  if (bytes.length !== end - start) fail('range', `${bytes.length} bytes for a range of ${end - start}`);
  return bytes;
}

export interface Route {
  readonly route: 'game' | 'installer';
  readonly why: string;
}

export function routeFor({
  seed,
  manifest,
  failed = [],
}: {
  readonly seed: Seed | null;
  readonly manifest: Manifest;
  readonly failed?: readonly string[];
}): Route {
  const installer = (why: string): Route => ({ route: 'installer', why });
  if (!seed) return installer('this copy carries no game index');
  if (manifest.channel !== GAME_CHANNEL) return installer(`channel ${manifest.channel}`);
  if (manifest.shell !== seed.shell) return installer('the release changes the app itself');
  if (failed.includes(manifest.version)) return installer(`the channel failed on v${manifest.version} here`);
  return { route: 'game', why: '' };
}

/** What a player on the previous release fetches. */
export function deltaOf(
  previous: Manifest,
  next: Manifest,
): { files: number; bytes: number; total: number; share: number } {
  const held = new Set(previous.files.map((file) => file.sha256));
  const changed = next.files.filter((file) => !held.has(file.sha256));
  const bytes = changed.reduce((sum, { length }) => sum + length, 0);
  const total = next.pack.size;
  return { files: changed.length, bytes, total, share: total > 0 ? bytes / total : 0 };
}

/** The game in a release's listing. */
export interface GameAssets {
  readonly manifest: string;
  readonly pack: string;
  readonly packSize: number;
}

/** Null when the release carries no game. */
export function gameAssetsOf(service: ReleaseService, release: unknown): GameAssets | null {
  const manifest = releaseAssetUrl(service, release, GAME_FILES.manifest);
  const pack = releaseAssetUrl(service, release, GAME_FILES.pack);
  const packSize = releaseAssetSize(service, release, GAME_FILES.pack);
  return manifest && pack && isCount(packSize) ? { manifest, pack, packSize } : null;
}
