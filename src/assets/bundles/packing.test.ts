/*
 * Checks the LZ4 and LZMA decoders against small blocks written by hand, a round trip and fixed
 * packed data. Strings stand for bytes here: `bytes` and `text` turn letters into codes and back,
 * which works for character codes up to 255. Each refused LZ4 block breaks a rule of the decoder
 * and must fail with the message for it.
 */
import { expect, it } from 'vitest';
import { decodeLz4Block } from './lz4';
import { decodeLzma } from './lzma';
import { packLz4 } from './testing/writeBundle';

const bytes = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0));
const text = (from: Uint8Array) => String.fromCharCode(...from);

// In the second block, 0x14 means one literal and a match of 4 + 4 bytes, so `a` is written and
// repeated 8 times before 0x10 adds `b`.
it.each([
  ['only new bytes', [0x30, 97, 98, 99], 3, 'abc'],
  ['a match that repeats its last byte', [0x14, 97, 1, 0, 0x10, 98], 10, 'aaaaaaaaab'],
] as const)('unpacks LZ4 with %s', (_, block, size, unpacked) => {
  expect(text(decodeLz4Block(Uint8Array.from(block), size))).toBe(unpacked);
});

it('unpacks long literals and matches', () => {
  const long = `${'0123456789'.repeat(90)}${Array.from({ length: 400 }, (_, at) => (at * at) % 977).join()}`;
  expect(text(decodeLz4Block(packLz4(bytes(long)), long.length))).toBe(long);
});

it.each([
  [[0xf0], 9, 'literal length runs past the block'],
  [[0x30, 97], 9, 'literals run past a buffer'],
  [[0x30, 97, 98, 99], 2, 'literals run past a buffer'],
  [[0x10, 97, 1], 9, 'truncated match offset'],
  [[0x10, 97, 0, 0], 9, 'match offset outside the output written so far'],
  [[0x10, 97, 2, 0], 9, 'match offset outside the output written so far'],
  [[0x1f, 97, 1, 0], 99, 'match length runs past the block'],
  [[0x10, 97, 1, 0], 4, 'match runs past the output'],
  [[0x30, 97, 98, 99], 4, 'block filled 3 of 4 bytes'],
] as const)('refuses the LZ4 block %j of %i bytes: %s', (block, size, fault) => {
  expect(() => decodeLz4Block(Uint8Array.from(block), size)).toThrow(`lz4: ${fault}`);
});

it('unpacks data written by the LZMA tool', () => {
  const packed = Uint8Array.from(
    '5d00008000003a1a08ce76fd7cd0a55febcc5819c25b47c4275b5e58329d80adf73b4b1f76affffff7d34000'.match(/../g)!,
    (pair) => Number.parseInt(pair, 16),
  );
  const wanted = 'the wall, the gate, the wall again; '.repeat(3);
  expect(text(decodeLzma(packed, wanted.length))).toBe(wanted);
  // Twenty bytes are enough for the checks at the start, so the error comes from the bit reader
  // running dry.
  expect(() => decodeLzma(packed.subarray(0, 20), wanted.length)).toThrow('lzma: the data ends too early');
});
