/** Converts a pixel font to a TrueType font for the page: every run of ink becomes a rectangle. */

import type { Glyph, PixelFont } from '../records';

/** Font units per pixel. */
const PIXEL = 64;

/**
 * Edges in pixels from the upper left; `right` and `bottom` are exclusive. Only `bottom` can
 * change, as a box grows downwards row by row.
 */
interface Box {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  bottom: number;
}

/** Rectangles that cover the ink of a glyph; equal runs of adjacent rows are merged. */
function boxesOf({ width, ink }: Glyph, height: number): readonly Box[] {
  const boxes: Box[] = [];
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (!ink[y * width + x]) continue;
      const left = x;
      // Stops at a blank pixel or the edge, so the step of the outer loop skips nothing that has
      // ink.
      while (x < width && ink[y * width + x]) x++;
      // Only a box that ends right at this row and has the same two edges can grow. Rows ###, #.#,
      // #.# give three boxes: 0 to 3 in the first row, then 0 to 1 and 2 to 3, each two rows high.
      const above = boxes.find((box) => box.bottom === y && box.left === left && box.right === x);
      if (above) above.bottom++;
      else boxes.push({ left, top: y, right: x, bottom: y + 1 });
    }
  }
  return boxes;
}

/** Builds a table of big-endian numbers. */
class Table {
  readonly bytes: number[] = [];
  u8(...values: readonly number[]): this {
    // Keeping the low byte also stores negative numbers in two's complement: u16(-64) becomes 255,
    // 192.
    this.bytes.push(...values.map((value) => value & 255));
    return this;
  }
  u16(...values: readonly number[]): this {
    for (const value of values) this.u8(value >> 8, value);
    return this;
  }
  u32(...values: readonly number[]): this {
    for (const value of values) this.u16(value >>> 16, value & 0xffff);
    return this;
  }
  text(text: string): this {
    return this.u8(...Array.from(text, (sign) => sign.charCodeAt(0)));
  }
  align(): this {
    while (this.bytes.length % 4 !== 0) this.bytes.push(0);
    return this;
  }
}

/**
 * The flag has no bits for short or repeated coordinates, so each coordinate must be a full 16-bit
 * difference.
 */
const ON_CURVE = 1;

function outline(glyph: Glyph, { height, baseline }: PixelFont): Table {
  const table = new Table();
  const boxes = boxesOf(glyph, height);
  // An empty outline has no bytes at all: its two offsets in `loca` are then equal, which means a
  // glyph without ink.
  if (boxes.length === 0) return table;
  // Rows count downwards but font units upwards from the baseline. With baseline 2, row 0 is at
  // 128 and row 3 at -64.
  const up = (row: number) => (baseline - row) * PIXEL;
  const extreme = (pick: (...values: number[]) => number, of: (box: Box) => number) => pick(...boxes.map(of));
  // Number of contours, then least x, least y, greatest x and greatest y. The least y comes from
  // the greatest `bottom`, because the axis is turned over.
  table.u16(
    boxes.length,
    extreme(Math.min, ({ left }) => left) * PIXEL,
    up(extreme(Math.max, ({ bottom }) => bottom)),
    extreme(Math.max, ({ right }) => right) * PIXEL,
    up(extreme(Math.min, ({ top }) => top)),
  );
  // Index of the last point of each contour (3, 7, 11 and so on), then a length of 0 for the
  // instructions.
  table.u16(...boxes.map((_, index) => index * 4 + 3), 0);
  // Clockwise from the upper left, each point relative to the one before.
  const points = boxes.flatMap(({ left, top, right, bottom }) => [
    [left * PIXEL, up(top)] as const,
    [right * PIXEL, up(top)] as const,
    [right * PIXEL, up(bottom)] as const,
    [left * PIXEL, up(bottom)] as const,
  ]);
  table.u8(...points.map(() => ON_CURVE));
  for (const axis of [0, 1] as const) {
    // All x differences come before all y differences. Each axis starts from 0 and goes on across
    // contours without a reset.
    let before = 0;
    for (const point of points) {
      table.u16(point[axis] - before);
      before = point[axis];
    }
  }
  return table.align();
}

/** Maps code points to glyphs: one segment for each run of consecutive code points. */
function characterMap(codes: readonly number[]): Table {
  // Needs ascending codes without duplicates. Glyph 0 is for missing characters, hence index + 1:
  // codes 0x20, 0x41, 0x42 give a segment from glyph 1 and one from glyph 2.
  const segments: { first: number; last: number; glyph: number }[] = [];
  for (const [index, code] of codes.entries()) {
    const last = segments.at(-1);
    if (last && last.last === code - 1) last.last = code;
    else segments.push({ first: code, last: code, glyph: index + 1 });
  }
  // The format demands a closing segment for 0xffff; its delta of 1 wraps around to glyph 0.
  const count = segments.length + 1;
  // Search hints for readers: 3 segments give a power of 2, so the fields are 4, 1 and 2.
  const power = 2 ** Math.floor(Math.log2(count));
  return new Table()
    .u16(0, 1, 3, 1)
    .u32(12)
    .u16(4, 16 + count * 8, 0, count * 2, power * 2, Math.log2(power), (count - power) * 2)
    .u16(...segments.map(({ last }) => last), 0xffff, 0)
    .u16(...segments.map(({ first }) => first), 0xffff)
    .u16(...segments.map(({ first, glyph }) => glyph - first), 1)
    .u16(...segments.map(() => 0), 0);
}

/**
 * A TrueType file of a pixel font. `rows` is the number of font pixels in one em: at a font size of `rows` screen
 * pixels, each font pixel is one screen pixel.
 */
export function pixelFace(font: PixelFont, rows = font.height): Uint8Array<ArrayBuffer> {
  const { height, baseline } = font;
  // 0xffff is taken by the closing segment of the character map, and greater codes do not fit its
  // 16 bits. Glyph numbers follow from this order, so every table below must use it.
  const letters = [...font.glyphs].filter(([code]) => code > 0 && code < 0xffff).sort(([a], [b]) => a - b);
  const glyphs = letters.map(([, glyph]) => glyph);
  const outlines = [new Table(), ...glyphs.map((glyph) => outline(glyph, font))];
  const widest = Math.max(...glyphs.map(({ advance }) => advance)) * PIXEL;
  const mostBoxes = Math.max(...glyphs.map((glyph) => boxesOf(glyph, height).length));
  const [ascent, descent] = [baseline * PIXEL, (height - baseline) * PIXEL];
  // The top row of the H gives the height of capitals; without an H, or if it is blank, the ascent
  // is used.
  const capital = font.glyphs.get('H'.charCodeAt(0));
  // Browsers fit the letters of other fonts to this height.
  const capitals = ascent - (capital ? (boxesOf(capital, height)[0]?.top ?? 0) : 0) * PIXEL;
  // One offset more than there are glyphs, since a glyph ends where the next one begins.
  const offsets = [0];
  for (const { bytes } of outlines) offsets.push(offsets.at(-1)! + bytes.length);
  const all = new Table();
  for (const { bytes } of outlines) for (const byte of bytes) all.bytes.push(byte);

  // `maxp`, `hhea`, `hmtx` and `loca` must agree on the number of glyphs, including glyph 0.
  // `loca` has 32-bit offsets because `head` announces that format with its 1 near the end.
  const tables: Readonly<Record<string, Table>> = {
    'OS/2': new Table()
      .u16(4, widest >> 1, 400, 5, 0)
      .u16(0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0)
      .u8(0, 0, 0, 0, 0, 0, 0, 0, 0, 0)
      .u32(1, 0, 0, 0)
      .text('CORV')
      .u16(0x40, letters[0]?.[0] ?? 0, letters.at(-1)?.[0] ?? 0, ascent, -descent, 0, ascent, descent)
      .u32(1, 0)
      .u16(ascent >> 1, capitals, 0, 0x20, 1),
    cmap: characterMap(letters.map(([code]) => code)),
    glyf: all,
    head: new Table()
      .u32(0x10000, 0x10000, 0, 0x5f0f3cf5)
      .u16(3, rows * PIXEL)
      .u32(0, 0, 0, 0)
      .u16(0, -descent, widest, ascent, 0, 6, 2, 1, 0),
    hhea: new Table()
      .u32(0x10000)
      .u16(ascent, -descent, 0, widest, 0, 0, widest, 1, 0, 0, 0, 0, 0, 0, 0, glyphs.length + 1),
    hmtx: new Table().u16(0, 0, ...glyphs.flatMap(({ advance }) => [advance * PIXEL, 0])),
    loca: new Table().u32(...offsets),
    maxp: new Table()
      .u32(0x10000)
      .u16(glyphs.length + 1, mostBoxes * 4, mostBoxes, 0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0),
    name: new Table().u16(0, 0, 6),
    post: new Table().u32(0x30000, 0).u16(0, 0).u32(0, 0, 0, 0, 0),
  };
  // The directory must be sorted by name. Both loops below use this order, so that the offsets
  // match the data.
  const names = Object.keys(tables).sort();
  const power = 2 ** Math.floor(Math.log2(names.length));
  const file = new Table()
    .u32(0x10000)
    .u16(names.length, power * 16, Math.log2(power), (names.length - power) * 16);
  let at = 12 + names.length * 16;
  for (const name of names) {
    const { bytes } = tables[name]!;
    // Browsers ignore the checksums.
    file.text(name).u32(0, at, bytes.length);
    // Counts the padding that `align` adds below, while the directory keeps the bare length: the 6
    // bytes of `name` take up 8.
    at += Math.ceil(bytes.length / 4) * 4;
  }
  for (const name of names) {
    for (const byte of tables[name]!.bytes) file.bytes.push(byte);
    file.align();
  }
  return Uint8Array.from(file.bytes);
}
