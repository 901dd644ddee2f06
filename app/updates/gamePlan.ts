/**
 * Plans an update: which files can be reused, which ranges of the pack to download, and whether the installer
 * has to do it instead.
 */

import { fail, GAME_CHANNEL, type Manifest, type PackedFile, type Seed } from './gameFormat';

/**
 * Gaps between files that are smaller than this are downloaded too, which is cheaper than another request.
 */
export const RANGE_GAP = 65_536;
export const RANGE_MAX = 4_194_304;

/** Digests by path. */
export type Digests = ReadonlyMap<string, string>;

export interface CarriedFile extends PackedFile {
  /** `own`: from the folder of the running version, otherwise from the installed pages. */
  readonly from: { readonly own: boolean; readonly path: string };
}

export interface UpdatePlan {
  /** Used from the installed pages. */
  readonly seed: readonly PackedFile[];
  /** Copied from a file with the same content. */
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

/** A range of the pack for one request. `end` is exclusive. */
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

/** The file is missing, or shorter than the range's start. */
export const UNFINISHED_STATUSES: readonly number[] = [404, 416];

/** A file that is being uploaded while it is requested: missing, or with another length than announced. */
export class UnfinishedUpload extends Error {}

/**
 * Returns the bytes if the response is exactly the requested range. A response with the whole pack is
 * rejected.
 */
export function checkRangeAnswer(
  { status, contentRange, bytes }: RangeAnswer,
  { start, end, size }: { readonly start: number; readonly end: number; readonly size: number },
): Uint8Array {
  if (UNFINISHED_STATUSES.includes(status)) throw new UnfinishedUpload(`the pack answered ${status}`);
  if (status !== 206) fail('range', `the pack answered ${status} to a range`);
  const total = /^bytes .*\/(\d+)$/.exec(contentRange ?? '')?.[1];
  if (total !== undefined && Number(total) !== size)
    throw new UnfinishedUpload(`the pack has ${total} of ${size} bytes`);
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
  /** Manifests, by their `id`. */
  readonly failed?: readonly string[];
}): Route {
  const installer = (why: string): Route => ({ route: 'installer', why });
  if (!seed) return installer('this copy carries no game index');
  if (manifest.channel !== GAME_CHANNEL) return installer(`channel ${manifest.channel}`);
  if (manifest.shell !== seed.shell) return installer('the release changes the app itself');
  if (failed.includes(manifest.id)) return installer(`the channel failed on v${manifest.version} here`);
  return { route: 'game', why: '' };
}

/** The download size for a player with the previous release. */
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
