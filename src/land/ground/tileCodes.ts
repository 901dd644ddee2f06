/**
 * Codes of ground tiles where two surfaces meet. A code is the tile's index in the low six bits and two flags that turn
 * the tile. The corners with the second surface are a mask of four bits: south-west 1, south-east 2, north-west 4,
 * north-east 8.
 */

import { GROUND } from '../../core/codes/ground';

const FIRST_FLAG = 0x40;
const SECOND_FLAG = 0x80;

export function tileCode(index: number, first: boolean, second: boolean): number {
  return (index & 0x3f) | (first ? FIRST_FLAG : 0) | (second ? SECOND_FLAG : 0);
}

/** Rotation of a tile by its flags, from 0 to 3. */
export function tileOrientation(code: number): number {
  return code >> 6;
}

type Part = 'corner' | 'half' | 'three' | 'single';
const OFFSET: Readonly<Record<Exclude<Part, 'single'>, number>> = { corner: 0, half: 1, three: 2 };

/** For each corner mask from 1 to 14: the tile and its two flags, then the same with the surfaces swapped. */
const CORNERS: readonly (readonly [Part, string, Part, string])[] = [
  ['corner', 'A', 'three', 'AB'],
  ['corner', 'B', 'three', ''],
  ['half', 'A', 'half', 'AB'],
  ['corner', '', 'three', 'B'],
  ['half', '', 'half', 'B'],
  ['single', '', 'single', 'A'],
  ['three', 'A', 'corner', 'AB'],
  ['corner', 'AB', 'three', 'A'],
  ['single', 'A', 'single', ''],
  ['half', 'B', 'half', ''],
  ['three', 'B', 'corner', ''],
  ['half', 'AB', 'half', 'A'],
  ['three', '', 'corner', 'B'],
  ['three', 'AB', 'corner', 'A'],
];

/** Writes the 16 codes of a pair of surfaces, one for every corner mask. */
export function fillTileCodeRange(
  table: Uint8Array,
  base: number,
  next: number,
  rangeStart: number,
  single: number,
  reverse: boolean,
  offset: number,
): void {
  table[offset] = tileCode(base, false, false);
  for (const [index, [part, flags, swappedPart, swappedFlags]] of CORNERS.entries()) {
    const tile = reverse ? swappedPart : part;
    const turn = reverse ? swappedFlags : flags;
    table[offset + 1 + index] = tileCode(
      tile === 'single' ? single : rangeStart + OFFSET[tile],
      turn.includes('A'),
      turn.includes('B'),
    );
  }
  table[offset + 15] = tileCode(next, false, false);
}

/**
 * The four tiles between each two neighbouring base surfaces: one corner, half, three corners, two opposite corners.
 */
export const TRANSITIONS: readonly (readonly number[])[] = [
  [4, 5, 6, 7],
  [8, 9, 10, 11],
  [12, 13, 14, 15],
];
const BASES = [GROUND.Water, GROUND.Earth, GROUND.Grass, GROUND.Stone] as const;

/** 16 codes for water and earth, 16 for earth and grass, 16 for grass and stone. */
export function tileCodeTable(): Uint8Array {
  const table = new Uint8Array(TRANSITIONS.length * 16);
  for (const [pair, tiles] of TRANSITIONS.entries()) {
    fillTileCodeRange(table, BASES[pair]!, BASES[pair + 1]!, tiles[0]!, tiles[3]!, false, pair * 16);
  }
  return table;
}

/** Tiles with the same surface everywhere. */
const SOLID_TILES = [GROUND.Water, GROUND.Earth, GROUND.Grass, GROUND.Stone];
/** Tiles laid by people. They count as solid where nothing may grow or flow on them. */
const LAID_TILES = [GROUND.Cobbles, GROUND.Track, GROUND.Planks, GROUND.Field];

/**
 * Mask of the corners with the base surface, by tile index * 4 + rotation; 15 is all four. The extended table has
 * LAID_TILES, too.
 */
export function tileCornerMasks(extended = false): Uint8Array {
  const masks = new Uint8Array(256);
  masks.fill(15, 0, 4);
  const table = tileCodeTable();
  const firstRow = TRANSITIONS[0]!;
  for (let corners = 0; corners < 16; corners++) {
    const code = table[corners]!;
    const column = firstRow.indexOf(code & 0x3f);
    if (column < 0) continue;
    for (const row of TRANSITIONS) masks[row[column]! * 4 + tileOrientation(code)] = 15 - corners;
  }
  for (const tile of SOLID_TILES) masks.fill(15, tile * 4, tile * 4 + 4);
  if (!extended) return masks;
  for (const tile of LAID_TILES) masks.fill(15, tile * 4, tile * 4 + 4);
  // Two opposite corners look the same after half a turn.
  for (const row of TRANSITIONS) {
    masks[row[3]! * 4 + 2] = masks[row[3]! * 4]!;
    masks[row[3]! * 4 + 3] = masks[row[3]! * 4 + 1]!;
  }
  return masks;
}

/** The surface at each corner of every code: code * 4 + corner, with corners in the order of their bits. */
export function tileSurfaces(): Uint8Array {
  const surfaces = new Uint8Array(1024);
  const masks = tileCornerMasks(true);
  for (let code = 0; code < 256; code++) {
    const index = code & 0x3f;
    const pair = TRANSITIONS.findIndex((row) => row.includes(index));
    const onBase = masks[index * 4 + tileOrientation(code)]!;
    for (let corner = 0; corner < 4; corner++) {
      surfaces[code * 4 + corner] =
        pair < 0 ? index : onBase & (1 << corner) ? BASES[pair]! : BASES[pair + 1]!;
    }
  }
  return surfaces;
}
