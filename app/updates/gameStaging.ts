/** Writes the files of a new version of the game into a folder of its own: copied from here, or fetched and checked. */

import { readFileSync } from 'node:fs';
import path from 'node:path';
import { writeAtomic } from '../lib/atomicFile';
import { decodeFile, type Manifest, type PackedFile, sha256 } from './gameFormat';
import {
  type CarriedFile,
  checkRangeAnswer,
  planRanges,
  type RangeAnswer,
  type UpdatePlan,
} from './gamePlan';

/** Pack ranges that are asked for at once. */
export const FETCH_CONCURRENCY = 4;

export interface StageOptions {
  /** Asks for the bytes of the release's pack from `start` up to, not including, `end`; tells how many have come. */
  readonly fetchRange: (start: number, end: number, onBytes: (count: number) => void) => Promise<RangeAnswer>;
  readonly onProgress?: (progress: { transferred: number; total: number }) => void;
  readonly concurrency?: number;
}

/** Pages and saves are served between two files, not after all of them. */
function yieldToEventLoop(): Promise<void> {
  return new Promise((resolve) => setImmediate(resolve));
}

/** The content to carry over, or null where the file on the disk is no longer the one that was indexed. */
function carriedBytes(file: CarriedFile, source: string): Uint8Array | null {
  try {
    const bytes = readFileSync(source);
    return bytes.length === file.size && sha256(bytes) === file.sha256 ? bytes : null;
  } catch {
    return null;
  }
}

/** Answers the bytes fetched, and the paths of the files written. The first failure stops it. */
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
  // Each has to have let go of the folder before anyone clears it away.
  const ends = await Promise.allSettled(workers);
  const failure = ends.find((end) => end.status === 'rejected');
  if (failure) throw failure.reason;
  // An empty file has no bytes in the pack.
  for (const file of fetch) if (!own.has(file.path)) await write(file, decodeFile(file, new Uint8Array()));
  return { bytes: total, own };
}
