/** Symbols and names on the world map: hills, woods, buildings. */

import { CLIMATE } from '../../core/codes/places';
import { WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import type { Atlas } from './atlas';
import type { PlaceKind } from './mapPlaces';

type Pen = CanvasRenderingContext2D;

const INK = 'rgb(74 48 28 / 0.85)';
const SOFT_INK = 'rgb(74 48 28 / 0.5)';
const PAPER = '#ecdebc';

/**
 * Replaces the pen's current path and strokes with the colour and line width that are set, so
 * callers choose these first.
 */
function strokePath(pen: Pen, points: readonly (readonly [number, number])[]): void {
  pen.beginPath();
  for (const [index, [x, y]] of points.entries()) {
    if (index === 0) pen.moveTo(x, y);
    else pen.lineTo(x, y);
  }
  pen.stroke();
}

// --- Hills and woods

function mountain(pen: Pen, x: number, y: number, size: number, lean: number): void {
  // `lean` runs from -0.5 to 0.5, so the peak moves at most 0.15 of `size` to either side.
  const peak = x + lean * size * 0.3;
  pen.beginPath();
  pen.moveTo(x - size, y);
  pen.lineTo(peak, y - size * 1.35);
  pen.lineTo(x + size, y);
  pen.closePath();
  // Opaque, so that a mountain hides the symbols behind it: drawLandscape goes from north to
  // south.
  pen.fillStyle = 'rgb(232 220 194)';
  pen.fill();
  pen.beginPath();
  pen.moveTo(peak, y - size * 1.35);
  pen.lineTo(x + size, y);
  pen.lineTo(x + size * 0.2, y);
  pen.lineTo(peak - size * 0.1, y - size * 0.7);
  pen.closePath();
  pen.fillStyle = 'rgb(120 92 62 / 0.42)';
  pen.fill();
  pen.strokeStyle = INK;
  // Strokes only the two slopes; the foot stays open to the land.
  strokePath(pen, [
    [x - size, y],
    [peak, y - size * 1.35],
    [x + size, y],
  ]);
}

function hill(pen: Pen, x: number, y: number, size: number): void {
  pen.strokeStyle = SOFT_INK;
  pen.beginPath();
  // Angles grow clockwise from the east, so this is the top of a circle around (x, y), cut off a
  // little before its sides.
  pen.arc(x, y, size * 0.8, Math.PI * 1.12, Math.PI * 1.88);
  pen.stroke();
}

function tree(pen: Pen, x: number, y: number, size: number, isFir: boolean): void {
  pen.strokeStyle = SOFT_INK;
  pen.fillStyle = isFir ? 'rgb(112 128 84 / 0.85)' : 'rgb(138 154 86 / 0.85)';
  strokePath(pen, [
    [x, y],
    [x, y - size * 0.5],
  ]);
  // strokePath leaves the trunk as the current path; without a new one it would be stroked again
  // with the crown.
  pen.beginPath();
  if (isFir) {
    pen.moveTo(x - size * 0.42, y - size * 0.3);
    pen.lineTo(x, y - size * 1.5);
    pen.lineTo(x + size * 0.42, y - size * 0.3);
    pen.closePath();
  } else pen.arc(x, y - size * 0.85, size * 0.48, 0, Math.PI * 2);
  pen.fill();
  pen.stroke();
}

function reeds(pen: Pen, x: number, y: number, size: number): void {
  pen.strokeStyle = SOFT_INK;
  for (const lean of [-0.5, 0, 0.5]) {
    strokePath(pen, [
      [x + lean * size * 0.5, y],
      [x + lean * size, y - size * 0.8],
    ]);
  }
}

function dune(pen: Pen, x: number, y: number, size: number): void {
  pen.strokeStyle = SOFT_INK;
  pen.beginPath();
  // Ends soon after the top at 1.5 π, which gives a long western slope and a short eastern one.
  pen.arc(x, y, size * 0.7, Math.PI * 1.2, Math.PI * 1.7);
  pen.stroke();
}

/** A pseudo-random number from 0 to 1 that is always the same for a place and `salt`. */
function chanceAt(x: number, y: number, salt: number): number {
  // Math.imul keeps the low 32 bits of the product, as a signed number.
  const mixed = Math.imul(x * 374761393 + y * 668265263 + salt * 1442695041, 1274126177);
  // The shift mixes high bits into the low ones, and `>>> 0` removes the sign, so the result can
  // be 0 but stays below 1.
  return ((mixed ^ (mixed >>> 15)) >>> 0) / 0x100000000;
}

const FIRS: readonly number[] = [CLIMATE.Mountains, CLIMATE.Highlands, CLIMATE.Moor];
/**
 * A tree can grow where the grove value is above 1 minus this number: above 0.38 in woodlands. A
 * climate that is not listed counts as 0, and no grove value gets above 1.
 */
const WOODED: Readonly<Partial<Record<number, number>>> = {
  [CLIMATE.Woodlands]: 0.62,
  [CLIMATE.Jungle]: 0.75,
  [CLIMATE.Highlands]: 0.45,
  [CLIMATE.Mountains]: 0.3,
  [CLIMATE.Moor]: 0.16,
  [CLIMATE.Steppe]: 0.1,
};
/** Size in map pixels of areas that are mostly wooded or mostly open. */
const GROVE_SIZE = 5;
const MOUNTAIN_HEIGHT = 92;
const HILL_HEIGHT = 48;
/** Minimum distance between two symbols in screen pixels. */
const SYMBOL_SPACING_PX = 19;

/** Converts map pixels to the screen. */
export interface Projection {
  /**
   * Screen pixels for each map pixel.
   */
  readonly scale: number;
  at(x: number, y: number): readonly [x: number, y: number];
  /**
   * The edges of the view are in map pixels.
   */
  readonly west: number;
  readonly east: number;
  readonly north: number;
  readonly south: number;
}

/** Device pixels for each pixel of a symbol or letter: they grow with the screen and the player's text size. */
export const symbolScale = (): number =>
  (devicePixelRatio * Number.parseFloat(getComputedStyle(document.documentElement).fontSize)) / 16;

/**
 * Fills the land with small symbols. They keep their places when the map is panned, and are fewer when zoomed
 * out.
 */
export function drawLandscape(pen: Pen, atlas: Atlas, view: Projection, pixel: number): void {
  // Rounds the spacing to a power of two in map pixels, so the grid stays the same over a range of
  // zoom and symbols do not shift with each small change. With `pixel` 1 and a scale of 4, 19 / 4
  // = 4.75 becomes 4 map pixels, or 16 on the screen.
  const step = 2 ** Math.round(Math.log2((SYMBOL_SPACING_PX * pixel) / view.scale));
  const size = 7.5 * pixel;
  pen.lineWidth = 1.1 * pixel;
  pen.lineJoin = 'round';
  for (let gy = Math.floor(view.north / step); gy * step < view.south + step; gy++) {
    for (let gx = Math.floor(view.west / step); gx * step < view.east + step; gx++) {
      // A symbol stays within the middle 60% of its cell, so those of neighbouring cells keep a
      // distance. Its position depends on the cell and not on the view.
      const x = (gx + 0.2 + chanceAt(gx, gy, 1) * 0.6) * step;
      const y = (gy + 0.2 + chanceAt(gx, gy, 2) * 0.6) * step;
      const [column, row] = [Math.floor(x), Math.floor(y)];
      // Must come before the lookups: a column outside the world would read from a neighbouring
      // row.
      if (column < 0 || row < 0 || column >= WORLD_WIDTH || row >= WORLD_HEIGHT) continue;
      const place = row * WORLD_WIDTH + column;
      // Not near the shore, and not on a road.
      if (atlas.shore[place]! * view.scale < size || atlas.roads[place]! > 0) continue;
      const climate = atlas.climates[place]!;
      const height = atlas.heights[place]!;
      const chance = chanceAt(gx, gy, 3);
      // Groups trees into woods with open land between them.
      const grove =
        chanceAt(Math.floor(x / GROVE_SIZE), Math.floor(y / GROVE_SIZE), 4) * 0.65 + chance * 0.35;
      const [px, py] = view.at(x, y);
      // The first match wins, so high ground comes before climate. Land of hill height that fails
      // the chance can still get a tree or another symbol. At height 130 a mountain is 0.75 + 0.5
      // = 1.25 times `size`.
      if (height > MOUNTAIN_HEIGHT) mountain(pen, px, py, size * (0.75 + height / 260), chance - 0.5);
      else if (height > HILL_HEIGHT && chance < 0.4) hill(pen, px, py, size);
      else if (grove > 1 - (WOODED[climate] ?? 0)) tree(pen, px, py, size * 0.85, FIRS.includes(climate));
      else if (climate === CLIMATE.Marsh && chance < 0.4) reeds(pen, px, py, size * 0.8);
      else if ((climate === CLIMATE.Desert || climate === CLIMATE.Badlands) && chance < 0.3)
        dune(pen, px, py, size);
    }
  }
}

// --- Places

function house(pen: Pen, x: number, y: number, width: number, height: number, roof: string): void {
  // (x, y) is the middle of the foot. The outline uses the stroke colour and width that drawPlace
  // has set.
  pen.fillStyle = PAPER;
  pen.fillRect(x - width / 2, y - height, width, height);
  pen.strokeRect(x - width / 2, y - height, width, height);
  pen.beginPath();
  pen.moveTo(x - width * 0.68, y - height);
  pen.lineTo(x, y - height - width * 0.62);
  pen.lineTo(x + width * 0.68, y - height);
  pen.closePath();
  pen.fillStyle = roof;
  pen.fill();
  pen.stroke();
}

const ROOF = '#a3402c';
const SLATE = '#4d6388';

/** A place's symbol; `rank` is 1 for a village, 3 for a city. */
export function drawPlace(pen: Pen, kind: PlaceKind, rank: number, x: number, y: number, size: number): void {
  pen.strokeStyle = INK;
  pen.lineWidth = size / 9;
  // 0.86 of `size` for rank 1, and 1.14 for rank 3.
  const s = size * (0.72 + rank * 0.14);
  switch (kind) {
    case 'towns':
      if (rank >= 3) {
        // The outer houses come first, so that the roof of the middle one overlaps them.
        house(pen, x - s * 0.62, y, s * 0.42, s * 0.95, SLATE);
        house(pen, x + s * 0.62, y, s * 0.42, s * 0.95, SLATE);
        house(pen, x, y, s * 0.78, s * 0.62, ROOF);
      } else if (rank === 2) {
        house(pen, x - s * 0.34, y, s * 0.6, s * 0.45, ROOF);
        house(pen, x + s * 0.36, y, s * 0.5, s * 0.62, ROOF);
      } else house(pen, x, y, s * 0.72, s * 0.45, ROOF);
      return;
    case 'temples':
      house(pen, x, y, s * 0.55, s * 0.85, SLATE);
      // The roof ends at 0.85 + 0.55 * 0.62, about 1.19, so this line starts at its tip.
      strokePath(pen, [
        [x, y - s * 1.2],
        [x, y - s * 1.6],
      ]);
      return;
    case 'homes':
      house(pen, x, y, s * 0.5, s * 0.32, '#8d7659');
      return;
    case 'dungeons':
      pen.beginPath();
      pen.arc(x, y - s * 0.35, s * 0.42, Math.PI, 0);
      pen.lineTo(x + s * 0.42, y);
      pen.lineTo(x - s * 0.42, y);
      pen.closePath();
      pen.fillStyle = '#2a1c14';
      pen.fill();
      pen.stroke();
      return;
    case 'mates':
      pen.beginPath();
      pen.arc(x, y - s * 0.35, s * 0.3, 0, Math.PI * 2);
      pen.fillStyle = '#2f8f88';
      pen.fill();
      pen.stroke();
      return;
    case 'spots':
      // The cross replaces the colour and width set above, and is centred on (x, y) instead of
      // standing on it.
      pen.strokeStyle = '#8f2a1c';
      pen.lineWidth = size / 5;
      strokePath(pen, [
        [x - s * 0.4, y - s * 0.4],
        [x + s * 0.4, y + s * 0.4],
      ]);
      strokePath(pen, [
        [x + s * 0.4, y - s * 0.4],
        [x - s * 0.4, y + s * 0.4],
      ]);
  }
}

// --- Names

type Box = readonly [left: number, top: number, right: number, bottom: number];

/**
 * Both sides are limited to 0, since two negative ones would multiply to a positive area for boxes
 * that are apart. Boxes that only touch share 0.
 */
const sharedArea = (one: Box, other: Box): number =>
  Math.max(0, Math.min(one[2], other[2]) - Math.max(one[0], other[0])) *
  Math.max(0, Math.min(one[3], other[3]) - Math.max(one[1], other[1]));

/** Writes names without overlaps. Earlier names get the better places, so write the most important first. */
export class Lettering {
  /**
   * Areas of written names and of keepFree. Nothing is removed from it, so a new drawing needs a
   * new Lettering.
   */
  readonly #taken: Box[] = [];

  constructor(
    private readonly pen: Pen,
    private readonly pixel: number,
  ) {}

  /** Keeps names off an area. */
  keepFree(x: number, y: number, size: number): void {
    // `size` is half the side: 500, 300, 28 covers 472 to 528 across and 272 to 328 down. Only
    // names written later avoid it.
    this.#taken.push([x - size, y - size, x + size, y + size]);
  }

  /**
   * Writes a name beside its place where it is free, and not cut by the picture's edge. If there is no such position, the
   * name is omitted, or with `always` written where it covers least.
   */
  write(name: string, x: number, y: number, size: number, colour: string, always = false): void {
    const { pen, pixel } = this;
    // Must be set before measureText, which measures with the current font.
    pen.font = `600 ${size}px Cormorant, Georgia, serif`;
    const width = pen.measureText(name).width;
    const gap = 9 * pixel;
    // In order of preference: right, left, below, above. Each pair is the left end and the
    // baseline of the text.
    const boxes = [
      [x + gap, y],
      [x - gap - width, y],
      [x - width / 2, y + size + gap * 0.4],
      [x - width / 2, y - gap * 2],
    ].map(
      ([left = 0, base = 0]) => [left - 2, base - size * 0.75, left + width + 2, base + size * 0.25] as const,
    );
    const whole = boxes.filter(([left, , right]) => left >= 0 && right <= pen.canvas.width);
    const isFree = (box: Box) => this.#taken.every((other) => sharedArea(box, other) === 0);
    const covered = (box: Box) => this.#taken.reduce((sum, other) => sum + sharedArea(box, other), 0);
    // If no position fits the width, all four compete. The sort keeps the order of equal ones, so
    // the preferred position wins a tie.
    const leastCovering = () =>
      (whole.length > 0 ? whole : boxes).toSorted((one, other) => covered(one) - covered(other))[0];
    const box = whole.find(isFree) ?? (always ? leastCovering() : undefined);
    if (!box) return;
    // Also recorded when it covers something, so that later names keep away from it too.
    this.#taken.push(box);
    // Takes the margins off the box again to get the start and baseline of the text.
    const [left, base] = [box[0] + 2, box[3] - size * 0.25];
    pen.textAlign = 'left';
    pen.lineWidth = 3.2 * pixel;
    pen.lineJoin = 'round';
    pen.strokeStyle = 'rgb(240 228 196 / 0.85)';
    // The pale outline goes first, as it would otherwise cover the letters.
    pen.strokeText(name, left, base);
    pen.fillStyle = colour;
    pen.fillText(name, left, base);
  }
}
