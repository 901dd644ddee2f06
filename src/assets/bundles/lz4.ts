/** Decoder for the LZ4 block format: literals, each run followed by a match, which repeats earlier output. */

import { DataFileError } from '../classic/bytes';

const fault = (what: string) => new DataFileError(`lz4: ${what}`);

/** A length of 15 continues in the next byte. */
const LONGER = 15;
const SHORTEST_MATCH = 4;
/** Maximum compression ratio. */
export const LZ4_MAX_RATIO = 255;

export function decodeLz4Block(source: Uint8Array, size: number): Uint8Array {
  const out = new Uint8Array(size);
  let from = 0;
  let written = 0;
  const lengthOf = (nibble: number, what: string) => {
    let length = nibble;
    for (let more = nibble === LONGER; more; ) {
      const byte = source[from++];
      if (byte === undefined) throw fault(`${what} length runs past the block`);
      length += byte;
      more = byte === 255;
    }
    return length;
  };
  while (from < source.length) {
    const token = source[from++]!;
    const literals = lengthOf(token >> 4, 'literal');
    if (from + literals > source.length || written + literals > size)
      throw fault('literals run past a buffer');
    out.set(source.subarray(from, from + literals), written);
    from += literals;
    written += literals;
    if (from === source.length) break;
    if (from + 2 > source.length) throw fault('truncated match offset');
    const offset = source[from]! | (source[from + 1]! << 8);
    from += 2;
    if (offset === 0 || offset > written) throw fault('match offset outside the output written so far');
    const end = written + lengthOf(token & 15, 'match') + SHORTEST_MATCH;
    if (end > size) throw fault('match runs past the output');
    // A match may overlap its own output, which repeats a pattern.
    if (offset >= end - written) out.copyWithin(written, written - offset, end - offset);
    else for (let at = written; at < end; at++) out[at] = out[at - offset]!;
    written = end;
  }
  if (written !== size) throw fault(`block filled ${written} of ${size} bytes`);
  return out;
}
