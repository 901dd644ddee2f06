/** Seeded noise that joins at the edges of its square, for surfaces that repeat. */

import { mix } from '../../../src/core/maths/scalar';

/** A number from 0 up to 1 that belongs to a whole-numbered place. */
export function hash(x: number, y: number, seed: number): number {
  let h = Math.imul(x, 0x27d4eb2d) ^ Math.imul(y, 0x165667b1) ^ Math.imul(seed + 1, 0x9e3779b1);
  h = Math.imul(h ^ (h >>> 15), 0x85ebca6b);
  h = Math.imul(h ^ (h >>> 13), 0xc2b2ae35);
  return ((h ^ (h >>> 16)) >>> 0) / 4294967296;
}

export function wrap(value: number, period: number): number {
  const rest = value % period;
  return rest < 0 ? rest + period : rest;
}

/**
 * Smooth noise from -1 to 1 over the unit square, with `across` by `down` waves that join at the edges.
 */
export function noise(u: number, v: number, across: number, down: number, seed: number): number {
  const x = u * across;
  const y = v * down;
  const x0 = Math.floor(x);
  const y0 = Math.floor(y);
  const fx = x - x0;
  const fy = y - y0;
  const left = wrap(x0, across);
  const right = wrap(x0 + 1, across);
  const top = wrap(y0, down);
  const bottom = wrap(y0 + 1, down);
  const sx = fx * fx * fx * (fx * (fx * 6 - 15) + 10);
  const sy = fy * fy * fy * (fy * (fy * 6 - 15) + 10);
  const a = slope(left, top, fx, fy, seed);
  const b = slope(right, top, fx - 1, fy, seed);
  const c = slope(left, bottom, fx, fy - 1, seed);
  const d = slope(right, bottom, fx - 1, fy - 1, seed);
  return 1.5 * mix(mix(a, b, sx), mix(c, d, sx), sy);
}

const SLOPES_KEPT = 4096;
/** For each slope that was asked lately its number and the two parts of its direction: neighbours ask for the same. */
const slopes = new Float64Array(SLOPES_KEPT * 3).fill(-1);

function slope(x: number, y: number, dx: number, dy: number, seed: number): number {
  const turn = hash(x, y, seed);
  const at = Math.floor(turn * SLOPES_KEPT) * 3;
  if (slopes[at] !== turn) {
    const angle = turn * Math.PI * 2;
    slopes[at] = turn;
    slopes[at + 1] = Math.cos(angle);
    slopes[at + 2] = Math.sin(angle);
  }
  return slopes[at + 1]! * dx + slopes[at + 2]! * dy;
}

/** Several layers of noise, each twice as fine and half as strong as the last; about -1 to 1. */
export function fractal(u: number, v: number, waves: number, layers: number, seed: number): number {
  let sum = 0;
  let strength = 0.6;
  for (let layer = 0; layer < layers; layer++) {
    sum += strength * noise(u, v, waves << layer, waves << layer, seed + layer * 17);
    strength /= 2;
  }
  return sum;
}

/** The stone, leaf or tuft of a scatter that a place belongs to. */
export interface Cell {
  /** A number from 0 to 1 that is the cell's own. */
  id: number;
  /** Distance to the border with the nearest neighbour, in cells: 0 on the border, about 0.5 in the middle. */
  border: number;
  /** From the cell's middle, in cells. */
  dx: number;
  dy: number;
}

const cell: Cell = { id: 0, border: 0, dx: 0, dy: 0 };

/**
 * The nearest of `across` by `down` points strewn over the unit square, each off its grid place by up to `jitter`.
 * The answer is one object used again at every call.
 */
export function cells(
  u: number,
  v: number,
  across: number,
  down: number,
  jitter: number,
  seed: number,
): Cell {
  const x = u * across;
  const y = v * down;
  const x0 = Math.floor(x);
  const y0 = Math.floor(y);
  let nearest = 9;
  let nearX = 0;
  let nearY = 0;
  for (let j = -1; j <= 1; j++) {
    for (let i = -1; i <= 1; i++) {
      const cx = wrap(x0 + i, across);
      const cy = wrap(y0 + j, down);
      const px = x0 + i + 0.5 + (hash(cx, cy, seed) - 0.5) * jitter - x;
      const py = y0 + j + 0.5 + (hash(cx, cy, seed + 31) - 0.5) * jitter - y;
      const distance = px * px + py * py;
      if (distance < nearest) {
        nearest = distance;
        nearX = px;
        nearY = py;
        cell.id = hash(cx, cy, seed + 67);
      }
    }
  }
  let border = 9;
  for (let j = -2; j <= 2; j++) {
    for (let i = -2; i <= 2; i++) {
      const cx = wrap(x0 + i, across);
      const cy = wrap(y0 + j, down);
      const px = x0 + i + 0.5 + (hash(cx, cy, seed) - 0.5) * jitter - x;
      const py = y0 + j + 0.5 + (hash(cx, cy, seed + 31) - 0.5) * jitter - y;
      const ox = px - nearX;
      const oy = py - nearY;
      const apart = ox * ox + oy * oy;
      if (apart < 1e-6) continue;
      // Distance to the line half way between the two points.
      const toLine = ((px + nearX) * ox + (py + nearY) * oy) / (2 * Math.sqrt(apart));
      if (toLine < border) border = toLine;
    }
  }
  cell.border = border;
  cell.dx = -nearX;
  cell.dy = -nearY;
  return cell;
}
