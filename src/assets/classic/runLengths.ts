/**
 * Run-length encoding of images and map planes. After a control byte below 128 follow control + 1 literal bytes; after
 * any other, one byte that repeats control - 125 times.
 */

import { ByteWriter, DataFileError } from './bytes';

const LONGEST_LITERAL = 128;
const SHORTEST_RUN = 3;
const LONGEST_RUN = 130;
/** Up to this length a loop is faster than `fill`. */
const SHORT = 24;

export function packRuns(source: Uint8Array): Uint8Array<ArrayBuffer> {
  const to = new ByteWriter();
  let literalStart = 0;
  const flush = (end: number) => {
    for (let at = literalStart; at < end; at += LONGEST_LITERAL) {
      const part = source.subarray(at, Math.min(end, at + LONGEST_LITERAL));
      to.u8(part.length - 1);
      to.bytes(part);
    }
  };
  let at = 0;
  while (at < source.length) {
    let run = 1;
    while (run < LONGEST_RUN && at + run < source.length && source[at + run] === source[at]) run++;
    if (run >= SHORTEST_RUN) {
      flush(at);
      to.u8(run + 128 - SHORTEST_RUN);
      to.u8(source[at] ?? 0);
      literalStart = at + run;
    }
    at += run;
  }
  flush(at);
  return to.finish();
}

/** Returns exactly `length` bytes, or throws if the runs do not fit. Checks the length before allocating memory. */
export function unpackRuns(packed: Uint8Array, length: number): Uint8Array<ArrayBuffer> {
  if (length > (packed.length / 2) * LONGEST_RUN) throw new DataFileError('has too few runs for its size');
  const out = new Uint8Array(length);
  let from = 0;
  let to = 0;
  while (from < packed.length) {
    const control = packed[from++] ?? 0;
    if (control < 128) {
      const count = control + 1;
      if (from + count > packed.length || to + count > length) break;
      // A loop: most literals have only a few bytes, for which creating a view would be slower.
      for (const end = to + count; to < end; ) out[to++] = packed[from++] ?? 0;
    } else {
      const count = control - 128 + SHORTEST_RUN;
      if (from >= packed.length || to + count > length) break;
      const value = packed[from++] ?? 0;
      if (count > SHORT) out.fill(value, to, to + count);
      else for (let at = to; at < to + count; at++) out[at] = value;
      to += count;
    }
  }
  if (to !== length || from !== packed.length) throw new DataFileError('has runs that do not fit its size');
  return out;
}
