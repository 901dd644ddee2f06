/** Patterns of masonry and wood: courses of stones, planks, wood grain and panels. */

import { smoothstep } from '../../../src/core/maths/scalar';
import { fractal, hash, noise } from './noise';

/** The brick, slab or tile at a point. */
export interface Course {
  row: number;
  /** A random number per piece, 0 to 1. */
  id: number;
  /** Offset from the piece's centre, relative to its size: -0.5 to 0.5. */
  dx: number;
  dy: number;
  /** Distance to the piece's edge, in pixels of a texture 128 wide. */
  edge: number;
}

const course: Course = { row: 0, id: 0, dx: 0, dy: 0, edge: 0 };
const PIXELS = 128;

/**
 * Pieces in rows, with every second row shifted by `offset` of a piece. `wobble` bends the joints by so many pixels.
 * Returns the same object at every call.
 */
export function courses(
  u: number,
  v: number,
  across: number,
  down: number,
  offset: number,
  seed: number,
  wobble = 0,
): Course {
  const bentU = wobble ? u + (noise(u, v, 8, 8, seed + 5) * wobble) / PIXELS : u;
  const bentV = wobble ? v + (noise(u, v, 8, 8, seed + 6) * wobble) / PIXELS : v;
  const y = bentV * down;
  const row = Math.floor(y);
  const x = bentU * across + (row & 1) * offset;
  const column = Math.floor(x);
  course.row = ((row % down) + down) % down;
  course.id = hash(((column % across) + across) % across, course.row, seed);
  course.dx = x - column - 0.5;
  course.dy = y - row - 0.5;
  course.edge = Math.min(
    ((0.5 - Math.abs(course.dx)) * PIXELS) / across,
    ((0.5 - Math.abs(course.dy)) * PIXELS) / down,
  );
  return course;
}

/** Wood grain from -1 to 1 with its fibres along v: long streaks and some darker lines. */
export function woodGrain(u: number, v: number, seed: number): number {
  const bend = noise(u, v, 4, 2, seed + 3) * 0.012;
  const streaks = noise(u + bend, v, 40, 2, seed) * 0.6 + noise(u + bend, v, 64, 5, seed + 1) * 0.5;
  const lines = smoothstep(0.45, 0.7, noise(u + bend, v, 26, 1, seed + 2));
  return streaks - lines * 0.8;
}

/** Distance inside a rectangle, in pixels of a texture `width` by `height`; negative outside. */
export function inside(
  u: number,
  v: number,
  width: number,
  height: number,
  rectangle: readonly [left: number, top: number, right: number, bottom: number],
): number {
  const x = u * width;
  const y = v * height;
  return Math.min(x - rectangle[0], rectangle[2] - x, y - rectangle[1], rectangle[3] - y);
}

/** A rounded edge: rises from 0 at the border to 1 after `width` pixels. */
export function bevel(edge: number, width: number): number {
  if (edge <= 0) return 0;
  if (edge >= width) return 1;
  const t = 1 - edge / width;
  return Math.sqrt(1 - t * t);
}

/** Stains and wear from -1 to 1, without a direction. */
export function weather(u: number, v: number, seed: number): number {
  return fractal(u, v, 4, 4, seed);
}
