/**
 * Compression by repeated byte sequences. Each step has a control byte: its upper half is the number of new bytes, its
 * lower half the length of the copy that follows them, minus the shortest one. A half of 15 goes on in the next bytes,
 * up to the first that is not 255. A copy begins with the distance back to its source, in two bytes. The last step has
 * no copy.
 */

import { ByteWriter, DataFileError } from './bytes';

const SHORTEST_COPY = 4;
const FARTHEST = 0xffff;
const FULL = 15;
/** Size of the table of known sequences, as a power of two. */
const TABLE_BITS = 13;

export function packMatches(source: Uint8Array): Uint8Array<ArrayBuffer> {
  const to = new ByteWriter();
  const known = new Int32Array(1 << TABLE_BITS).fill(-1);
  const write = (fresh: Uint8Array, copied: number, distance: number) => {
    const rest = copied - SHORTEST_COPY;
    to.u8((Math.min(FULL, fresh.length) << 4) | Math.min(FULL, Math.max(0, rest)));
    writeMore(to, fresh.length);
    to.bytes(fresh);
    if (copied === 0) return;
    to.u8(distance & 255);
    to.u8(distance >> 8);
    writeMore(to, rest);
  };
  let done = 0;
  for (let at = 0; at + SHORTEST_COPY <= source.length; ) {
    const four = source[at]! | (source[at + 1]! << 8) | (source[at + 2]! << 16) | (source[at + 3]! << 24);
    const place = Math.imul(four, 0x9e3779b1) >>> (32 - TABLE_BITS);
    const from = known[place]!;
    known[place] = at;
    let long = 0;
    if (from >= 0 && at - from <= FARTHEST) {
      while (at + long < source.length && source[from + long] === source[at + long]) long++;
    }
    if (long < SHORTEST_COPY) {
      at++;
      continue;
    }
    write(source.subarray(done, at), long, at - from);
    at += long;
    done = at;
  }
  write(source.subarray(done), 0, 0);
  return to.finish();
}

function writeMore(to: ByteWriter, length: number): void {
  let rest = length - FULL;
  if (rest < 0) return;
  for (; rest >= 255; rest -= 255) to.u8(255);
  to.u8(rest);
}

/** Returns up to `most` bytes, or throws if the copies do not fit. */
export function unpackMatches(packed: Uint8Array, most: number): Uint8Array<ArrayBuffer> {
  const out = new Uint8Array(most);
  let from = 0;
  let to = 0;
  const readLength = (half: number): number => {
    let sum = half;
    for (let more = half === FULL ? 255 : 0; more === 255; sum += more) more = packed[from++] ?? 0;
    return sum;
  };
  while (from < packed.length) {
    const control = packed[from++]!;
    const fresh = readLength(control >> 4);
    if (from + fresh > packed.length || to + fresh > most) break;
    for (const end = to + fresh; to < end; ) out[to++] = packed[from++]!;
    if (from === packed.length) return out.subarray(0, to);
    const distance = (packed[from] ?? 0) | ((packed[from + 1] ?? 0) << 8);
    from += 2;
    const copied = readLength(control & FULL) + SHORTEST_COPY;
    if (distance === 0 || distance > to || to + copied > most) break;
    for (const end = to + copied; to < end; to++) out[to] = out[to - distance]!;
  }
  throw new DataFileError('has copies that do not fit its size');
}
