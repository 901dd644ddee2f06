/**
 * Pixel fonts. One set of letters is drawn by hand in letters.txt. Accents are added, letters that look the same in
 * several alphabets are shared, and the larger fonts are scaled from the small one with smoothed corners.
 */

import type { Glyph, PixelFont } from '../../../../src/assets/records';
import lettersSource from './letters.txt?raw';
import { MARKS_ABOVE, MARKS_BELOW } from './marks';

/** A letter as rows of equal length. */
type Drawing = readonly string[];

const DRAWN_ROWS = 9;
/** Space for accents above capitals. */
const ROWS_ABOVE = 3;
const BASELINE = ROWS_ABOVE + 7;
const HEIGHT = ROWS_ABOVE + DRAWN_ROWS;
/** Row at which lower-case letters begin. */
const SMALL_TOP = 2;

/** Letters of other alphabets that look like Latin ones. */
const SHARED: Readonly<Record<string, string>> = {
  ΑАA: 'A',
  ΒВB: 'B',
  ЕΕE: 'E',
  ΖZ: 'Z',
  ΗНH: 'H',
  ΙІI: 'I',
  ЈJ: 'J',
  ΚКK: 'K',
  ΜМM: 'M',
  ΝN: 'N',
  ΟОO: 'O',
  ΡРP: 'P',
  ЅS: 'S',
  ΤТT: 'T',
  ΥY: 'Y',
  ΧХX: 'X',
  СC: 'C',
  а: 'a',
  е: 'e',
  і: 'i',
  ј: 'j',
  оο: 'o',
  р: 'p',
  с: 'c',
  у: 'y',
  х: 'x',
  ѕ: 's',
  Г: 'Γ',
  П: 'Π',
  Ф: 'Φ',
  ф: 'φ',
};

function readLetters(source: string): Map<string, Drawing> {
  const drawings = new Map<string, Drawing>();
  for (const block of source.trim().split('\n\n')) {
    const [names = '', ...rows] = block.split('\n');
    const letters = names.trim().split(/\s+/);
    const cells = rows.map((row) => row.trim().split(/\s+/));
    for (const [place, letter] of letters.entries()) {
      const drawing = cells.map((row) => row[place] ?? '');
      const width = drawing[0]!.length;
      if (drawing.length !== DRAWN_ROWS || drawing.some((row) => row.length !== width)) {
        throw new Error(`[letters] ${letter} is not ${DRAWN_ROWS} rows of one length`);
      }
      drawings.set(letter, drawing);
    }
  }
  for (const [same, letter] of Object.entries(SHARED))
    for (const other of same) drawings.set(other, drawings.get(letter)!);
  return drawings;
}

const empty = (width: number): string => '.'.repeat(width);

/** Places a mark centred over a letter, `top` rows from the top. */
function marked(letter: Drawing, mark: Drawing, top: number): string[] {
  const width = Math.max(letter[0]!.length, mark[0]!.length);
  const centred = (row: string): string => {
    const left = Math.floor((width - row.length) / 2);
    return empty(left) + row + empty(width - row.length - left);
  };
  return letter.map((row, at) => {
    const under = centred(row);
    const over = mark[at - top];
    if (over === undefined) return under;
    const ink = centred(over);
    return [...under].map((pixel, x) => (pixel === '#' || ink[x] === '#' ? '#' : '.')).join('');
  });
}

function drawLetter(character: string, drawings: ReadonlyMap<string, Drawing>): Drawing | undefined {
  const [base = '', ...marks] = character.normalize('NFD');
  const above = marks.some((mark) => MARKS_ABOVE[mark]);
  const drawn = drawings.get(character) ?? drawings.get(above && base === 'i' ? 'ı' : base);
  if (!drawn) return undefined;
  const padded = [...Array.from({ length: ROWS_ABOVE }, () => empty(drawn[0]!.length)), ...drawn];
  if (drawings.has(character)) return padded;
  const small = drawn.slice(0, SMALL_TOP).every((row) => !row.includes('#'));
  let top = small ? ROWS_ABOVE - 1 : 0;
  return marks.reduce<Drawing | undefined>((letter, mark) => {
    const over = MARKS_ABOVE[mark];
    const below = MARKS_BELOW[mark];
    if (!letter || !over) return letter && below ? marked(letter, below, BASELINE) : undefined;
    const laid = marked(letter, over, top);
    // A second accent is placed above the first.
    top = Math.max(0, top - 2);
    return laid;
  }, padded);
}

/** All characters that the game's texts may use: Latin with its extensions, Greek, Cyrillic and some symbols. */
const RANGES: readonly (readonly [number, number])[] = [
  [0x20, 0x7e],
  [0xa1, 0x17f],
  [0x1a0, 0x1b0],
  [0x218, 0x21b],
  [0x386, 0x3ce],
  [0x401, 0x491],
  [0x1e80, 0x1ef9],
  [0x2013, 0x203a],
  [0x20ac, 0x20ac],
];

/** Doubles the size, and rounds corners between two set pixels so that diagonals look smooth. */
function grown(letter: Drawing): string[] {
  const ink = (x: number, y: number): boolean => letter[y]?.[x] === '#';
  const rows: string[] = [];
  for (let y = 0; y < letter.length * 2; y++) {
    let row = '';
    for (let x = 0; x < letter[0]!.length * 2; x++) {
      const cx = x >> 1;
      const cy = y >> 1;
      const side = x & 1 ? 1 : -1;
      const end = y & 1 ? 1 : -1;
      const beside = ink(cx + side, cy);
      const corner =
        beside === ink(cx, cy + end) && beside !== ink(cx - side, cy) && beside !== ink(cx, cy - end);
      row += (corner ? beside : ink(cx, cy)) ? '#' : '.';
    }
    rows.push(row);
  }
  return rows;
}

/** Makes every stroke one pixel wider. */
function bold(letter: Drawing): string[] {
  return letter.map((row) =>
    [...`${row}.`].map((pixel, x) => (pixel === '#' || row[x - 1] === '#' ? '#' : '.')).join(''),
  );
}

interface Face {
  readonly scale: 1 | 2;
  readonly bold?: boolean;
}

/** Normal and non-breaking spaces. */
const SPACES = [0x20, 0xa0, 0x202f];

/** By their file names, largest first. `province/letters` replaces the last three. */
const FACES: Readonly<Record<string, Face>> = {
  'FONT0000.FNT': { scale: 2, bold: true },
  'FONT0001.FNT': { scale: 2 },
  'FONT0002.FNT': { scale: 1, bold: true },
  'FONT0003.FNT': { scale: 1 },
  'FONT0004.FNT': { scale: 1 },
};

export function listFonts(): readonly string[] {
  return Object.keys(FACES);
}

export function drawFont(name: string): PixelFont {
  const face = FACES[name];
  if (!face) throw new Error(`[letters] nobody draws ${name}`);
  const drawings = readLetters(lettersSource);
  const glyphs = new Map<number, Glyph>(SPACES.map((code) => [code, spaceOf(face)]));
  for (const [first, last] of RANGES) {
    for (let code = first; code <= last; code++) {
      const letter = drawLetter(String.fromCodePoint(code), drawings);
      if (letter) glyphs.set(code, glyphOf(letter, face));
    }
  }
  return { height: HEIGHT * face.scale, baseline: BASELINE * face.scale, glyphs };
}

function glyphOf(letter: Drawing, { scale, bold: heavy }: Face): Glyph {
  const sized = scale === 2 ? grown(letter) : letter;
  const drawing = heavy ? bold(sized) : sized;
  const width = drawing[0]!.length;
  const ink = Uint8Array.from(drawing.join(''), (pixel) => (pixel === '#' ? 1 : 0));
  return { advance: width + scale, width, ink };
}

function spaceOf({ scale, bold: heavy }: Face): Glyph {
  return { advance: 3 * scale + (heavy ? 1 : 0), width: 0, ink: new Uint8Array() };
}
