/** Seeded noise that tiles seamlessly. */

import { mix } from '../../../src/core/maths/scalar';

/** A hash of integer coordinates, from 0 up to 1. */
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

/** Smooth tileable noise from -1 to 1 over the unit square, with `across` by `down` waves. */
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
/** Cache of gradients: the hash, and the x and y of its direction. Neighbouring points need the same ones. */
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

/** Several octaves of noise, each twice as fine and half as strong; about -1 to 1. */
export function fractal(u: number, v: number, waves: number, layers: number, seed: number): number {
  let sum = 0;
  let strength = 0.6;
  for (let layer = 0; layer < layers; layer++) {
    sum += strength * noise(u, v, waves << layer, waves << layer, seed + layer * 17);
    strength /= 2;
  }
  return sum;
}

/** A cell of a Voronoi pattern, such as a stone or a leaf. */
export interface Cell {
  /** A random number per cell, 0 to 1. */
  id: number;
  /**
   * Distance to the border with the nearest neighbour, relative to the cell's size: 0 on the border, about 0.5 in the
   * centre.
   */
  border: number;
  /** Offset from the cell's centre, relative to the cell's size. */
  dx: number;
  dy: number;
}

const cell: Cell = { id: 0, border: 0, dx: 0, dy: 0 };

/**
 * The Voronoi cell of a point, with `across` by `down` cells in the unit square. `jitter` moves their centres off the
 * grid.
 * Returns the same object at every call.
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
      // Distance to the line halfway between the two centres.
      const toLine = ((px + nearX) * ox + (py + nearY) * oy) / (2 * Math.sqrt(apart));
      if (toLine < border) border = toLine;
    }
  }
  cell.border = border;
  cell.dx = -nearX;
  cell.dy = -nearY;
  return cell;
}
