/*
 * Makes tiny fonts from rows of signs, converts them and reads single numbers back from the
 * resulting bytes. The offset of a table comes from the directory in the file, so fixed positions
 * are used only within a table. DataView reads big-endian by default, as the font is written, and
 * lengths are divided by the 64 units of a pixel.
 */
import { expect, it } from 'vitest';
import { pixelFace } from './pixelFace';

/**
 * All rows must be as long as the first, which sets the width.
 */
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

/** The file, and where its tables begin. */
function written(face: Parameters<typeof pixelFace>[0]) {
  const file = new DataView(pixelFace(face).buffer);
  const tables = new Map<string, number>();
  for (let index = 0; index < file.getUint16(4); index++) {
    const at = 12 + index * 16;
    const name = [0, 1, 2, 3].map((byte) => String.fromCharCode(file.getUint8(at + byte))).join('');
    tables.set(name, file.getUint32(at + 8));
  }
  return { file, tables };
}

it('writes each glyph with few rectangles under its code point', () => {
  const { file, tables } = written(font);
  expect([...tables.keys()]).toEqual([...tables.keys()].sort());
  const [glyf, loca, hmtx, cmap] = ['glyf', 'loca', 'hmtx', 'cmap'].map((name) => tables.get(name)!);
  // Glyphs are in the order of their code points, after the one for missing characters.
  const boxes = [2, 3].map((letter) => file.getUint16(glyf! + file.getUint32(loca! + letter * 4)));
  // The A has a bar and two legs that span two rows; the B is one block.
  expect(boxes).toEqual([3, 1]);
  expect([1, 2, 3].map((letter) => file.getUint16(hmtx! + letter * 4) / 64)).toEqual([2, 4, 3]);
  const segments = cmap! + 12;
  // The space, the run from A to B, and the closing segment.
  expect(file.getUint16(segments + 6) / 2).toBe(3);
});

it('says how high its capitals are, so that letters of other fonts can be as large', () => {
  const glyphs = new Map([[0x48, glyph(4, '...', '#.#', '...')]]);
  const { file, tables } = written({ ...font, glyphs });
  const capitals = file.getUint16(tables.get('OS/2')! + 88);
  expect(capitals / 64).toBe(1);
});
