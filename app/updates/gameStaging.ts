/**
 * Writes the files of a new version into its own folder: copied from existing files, or downloaded and
 * checked.
 */

import { readFileSync, statfsSync } from 'node:fs';
import path from 'node:path';
import { writeAtomic } from '../lib/atomicFile';
import { decodeFile, type GameFile, type Manifest, type PackedFile, sha256 } from './gameFormat';
import {
  type CarriedFile,
  checkRangeAnswer,
  planRanges,
  type RangeAnswer,
  type UpdatePlan,
} from './gamePlan';

/** Left free, because the player's saves need room too. */
const SPARE_BYTES = 50_000_000;

/** The disk is full. */
export class NoRoomError extends Error {
  /** Bytes that must be free. */
  readonly needed: number;

  constructor(needed: number) {
    super(`${needed} bytes of free space are needed`);
    this.needed = needed;
  }
}

/** Returns the bytes that must be free for these files. Throws a `NoRoomError` if they are not. */
export function checkRoom(folder: string, files: readonly GameFile[]): number {
  const needed = files.reduce((sum, { size }) => sum + size, SPARE_BYTES);
  const { bavail, bsize } = statfsSync(folder);
  if (files.length > 0 && bavail * bsize < needed) throw new NoRoomError(needed);
  return needed;
}

/** Converts ENOSPC to a `NoRoomError`, as another program may fill the disk meanwhile. Returns other errors unchanged. */
export const asNoRoomError = (error: unknown, needed: number): unknown =>
  (error as NodeJS.ErrnoException | null)?.code === 'ENOSPC' ? new NoRoomError(needed) : error;

/** Parallel requests. */
export const FETCH_CONCURRENCY = 4;

export interface StageOptions {
  /**
   * Requests the bytes from `start` up to `end` (exclusive) of the release's pack. `onBytes` reports the
   * number received.
   */
  readonly fetchRange: (start: number, end: number, onBytes: (count: number) => void) => Promise<RangeAnswer>;
  readonly onProgress?: (progress: { transferred: number; total: number }) => void;
  readonly concurrency?: number;
}

/** Yields after each file, so that requests for pages and saves are not blocked. */
function yieldToEventLoop(): Promise<void> {
  return new Promise((resolve) => setImmediate(resolve));
}

/** The content to copy; null if the file has changed since it was indexed. */
function carriedBytes(file: CarriedFile, source: string): Uint8Array | null {
  try {
    const bytes = readFileSync(source);
    return bytes.length === file.size && sha256(bytes) === file.sha256 ? bytes : null;
  } catch {
    return null;
  }
}

/** Returns the number of downloaded bytes and the paths of the written files. Stops at the first error. */
export async function stageFiles(
  manifest: Manifest,
  plan: UpdatePlan,
  { folder, sourceOf }: { readonly folder: string; readonly sourceOf: (file: CarriedFile) => string },
  { fetchRange, onProgress, concurrency = FETCH_CONCURRENCY }: StageOptions,
): Promise<{ bytes: number; own: ReadonlySet<string> }> {
  const own = new Set<string>();
  const write = async (file: PackedFile, bytes: Uint8Array) => {
    writeAtomic(path.join(folder, file.path), bytes);
    own.add(file.path);
    await yieldToEventLoop();
  };

  const fetch = [...plan.fetch];
  for (const file of plan.carry) {
    const bytes = carriedBytes(file, sourceOf(file));
    if (bytes) await write(file, bytes);
    else fetch.push(file);
  }

  const ranges = planRanges(fetch);
  const total = ranges.reduce((sum, { start, end }) => sum + end - start, 0);
  let transferred = 0;
  let next = 0;
  let stopped = false;
  const arrived = (count: number) => {
    transferred += count;
    onProgress?.({ transferred, total });
  };
  arrived(0);
  const work = async () => {
    for (let range = ranges[next++]; range && !stopped; range = ranges[next++]) {
      const { start, end, entries } = range;
      let told = 0;
      const answer = await fetchRange(start, end, (count) => {
        told += count;
        if (!stopped) arrived(count);
      });
      if (stopped) return;
      const bytes = checkRangeAnswer(answer, { start, end, size: manifest.pack.size });
      for (const file of entries) {
        const from = file.offset - start;
        await write(file, decodeFile(file, bytes.subarray(from, from + file.length)));
        if (stopped) return;
      }
      arrived(end - start - told);
    }
  };
  const workers = Array.from({ length: Math.min(concurrency, ranges.length) }, async () => {
    try {
      await work();
    } catch (error) {
      stopped = true;
      throw error;
    }
  });
  // All workers must have finished before the caller may delete the folder.
  const ends = await Promise.allSettled(workers);
  const failure = ends.find((end) => end.status === 'rejected');
  if (failure) throw failure.reason;
  // Empty files are not in the pack.
  for (const file of fetch) if (!own.has(file.path)) await write(file, decodeFile(file, new Uint8Array()));
  return { bytes: total, own };
}
