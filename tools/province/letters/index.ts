/** Three of the data folder's pixel fonts, from one hand-drawn font. They replace those of `art/letters`. */

import type { Glyph, PixelFont } from '../../../src/assets/records';
import { GLYPHS, MARKS } from './glyphs';

/** Rows for accents, for capitals and for descenders. */
const MARK_ROWS = 3;
const CAPITAL_ROWS = 7;
const HEIGHT = MARK_ROWS + CAPITAL_ROWS + 2;

/** Accented Latin letters of European languages. */
const FIRST_MARKED = 0xc0;
const LAST_MARKED = 0x17e;

type Rows = readonly string[];

function rowsOf(drawing: string): Rows {
  return drawing.split(' ').map((row) => (row === '-' ? '' : row));
}

function emptyInk(width: number): boolean[][] {
  return Array.from({ length: HEIGHT }, () => Array<boolean>(width).fill(false));
}

function stamp(ink: boolean[][], rows: Rows, left: number, top: number): void {
  for (const [y, row] of rows.entries()) {
    for (const [x, dot] of [...row].entries()) {
      const line = ink[top + y];
      if (dot === '#' && line && left + x >= 0 && left + x < line.length) line[left + x] = true;
    }
  }
}

function draw(letter: string): boolean[][] | null {
  const [base = '', ...marks] = letter.normalize('NFD');
  // An accent replaces the dot.
  const drawing = GLYPHS[marks.length > 0 && base === 'i' ? 'ı' : base];
  if (drawing === undefined) return null;
  const rows = rowsOf(drawing);
  const width = Math.max(...rows.map((row) => row.length));
  const ink = emptyInk(marks.length > 0 ? Math.max(3, width) : width);
  const room = ink[0]?.length ?? 0;
  stamp(ink, rows, Math.floor((room - width) / 2), MARK_ROWS);
  const highest = MARK_ROWS + rows.findIndex((row) => row.includes('#'));
  for (const mark of marks) {
    const known = MARKS[mark];
    if (!known) return null;
    const markRows = rowsOf(known.rows);
    const markWidth = Math.max(...markRows.map((row) => row.length));
    const top = known.below ? MARK_ROWS + CAPITAL_ROWS : highest - (highest > MARK_ROWS ? 2 : 3);
    stamp(ink, markRows, Math.floor((room - markWidth) / 2), top);
  }
  return ink;
}

function face(change: (ink: boolean[][]) => boolean[][], scale: number): PixelFont {
  const glyphs = new Map<number, Glyph>();
  const letters = Object.keys(GLYPHS);
  for (let code = FIRST_MARKED; code <= LAST_MARKED; code++) letters.push(String.fromCodePoint(code));
  for (const letter of letters) {
    const drawn = draw(letter);
    if (!drawn) continue;
    const ink = change(drawn);
    const width = ink[0]?.length ?? 0;
    glyphs.set(letter.codePointAt(0) ?? 0, {
      advance: width + scale,
      width,
      ink: Uint8Array.from(ink.flat(), (dot) => (dot ? 1 : 0)),
    });
  }
  return { height: HEIGHT * scale, baseline: (MARK_ROWS + CAPITAL_ROWS) * scale, glyphs };
}

/** Makes every stroke one pixel wider. */
function bold(ink: boolean[][]): boolean[][] {
  return ink.map((row) => [...row, false].map((dot, x) => dot || (x > 0 && row[x - 1] === true)));
}

/**
 * Doubles the size and smooths diagonals: each quarter pixel takes the colour of its two neighbours if they are equal.
 */
function double(ink: boolean[][]): boolean[][] {
  const at = (x: number, y: number) => ink[y]?.[x] ?? false;
  return ink.flatMap((row, y) =>
    [-1, 1].map((up) =>
      row.flatMap((dot, x) =>
        [-1, 1].map((side) => {
          const [beside, above] = [at(x + side, y), at(x, y + up)];
          const corner = beside === above && beside !== at(x - side, y) && above !== at(x, y - up);
          return corner ? beside : dot;
        }),
      ),
    ),
  );
}

/** Small for lists and labels, bold for headings, large for titles. */
export const FONTS: Readonly<Record<string, PixelFont>> = {
  'FONT0004.FNT': face((ink) => ink, 1),
  'FONT0003.FNT': face(bold, 1),
  'FONT0002.FNT': face(double, 2),
};
