import { expect, it } from 'vitest';
import { pixelFace } from './pixelFace';

const glyph = (advance: number, ...rows: readonly string[]) => ({
  advance,
  width: rows[0]!.length,
  ink: Uint8Array.from(rows.join(''), (sign) => Number(sign === '#')),
});
const font = {
  height: 3,
  baseline: 2,
  glyphs: new Map([
    [0x41, glyph(4, '###', '#.#', '#.#')],
    [0x42, glyph(3, '##', '##', '..')],
    [0x20, glyph(2, '..', '..', '..')],
  ]),
};

it('writes each glyph with few rectangles under its code point', () => {
  const file = new DataView(pixelFace(font).buffer);
  const tables = new Map<string, number>();
  for (let index = 0; index < file.getUint16(4); index++) {
    const at = 12 + index * 16;
    const name = [0, 1, 2, 3].map((byte) => String.fromCharCode(file.getUint8(at + byte))).join('');
    tables.set(name, file.getUint32(at + 8));
  }
  expect([...tables.keys()]).toEqual([...tables.keys()].sort());
  const [glyf, loca, hmtx, cmap] = ['glyf', 'loca', 'hmtx', 'cmap'].map((name) => tables.get(name)!);
  // Glyphs are in the order of their code points, after the one for missing characters.
  const boxes = [2, 3].map((letter) => file.getUint16(glyf! + file.getUint32(loca! + letter * 4)));
  expect(boxes).toEqual([3, 1]);
  expect([1, 2, 3].map((letter) => file.getUint16(hmtx! + letter * 4) / 64)).toEqual([2, 4, 3]);
  const segments = cmap! + 12;
  expect(file.getUint16(segments + 6) / 2).toBe(3);
});
