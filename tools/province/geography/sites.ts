/** Finds sites for places and levels the ground there. */

import { NO_REGION } from '../../../src/assets/classic/mapsFile';
import { CLIMATE } from '../../../src/core/codes/places';
import type { RandomSource } from '../../../src/core/random';
import { type MapPixel, WORLD_HEIGHT, WORLD_WIDTH } from '../../../src/core/units';
import type { Side } from '../parts';
import { type Borders, cornerHeights } from './borders';
import { perPixel, type Relief } from './relief';

export interface SiteWish {
  readonly region: number;
  /** On the coast. */
  readonly port: boolean;
  /** How much level ground matters, 0 to 1. */
  readonly level: number;
}

/** Random sites to compare for each place. */
const SITES_COMPARED = 60;
/**
 * Largest distance from an inn or farm to a road in map pixels, how much its ground is levelled, and the steepest site
 * for it in metres.
 */
const MAX_ROAD_DISTANCE = 7;
const HOUSE_LEVELLING = 0.8;
const MAX_SLOPE_M = 60;
/** Lower ground would be flooded in a storm. */
const MIN_HEIGHT_M = 1.5;

export class Sites {
  /** Reduction of the detailed heights, per pixel. */
  readonly calm: Float32Array;
  readonly #relief: Relief;
  readonly #borders: Borders;
  readonly #random: RandomSource;
  readonly #taken: Uint8Array;
  readonly #land = new Map<number, number[]>();

  constructor(relief: Relief, borders: Borders, random: RandomSource) {
    this.#relief = relief;
    this.#borders = borders;
    this.#random = random;
    this.#taken = new Uint8Array(relief.length);
    this.calm = perPixel((pixel) => (borders.climates[pixel] === CLIMATE.Sea ? 1 : 0));
    for (const [pixel, region] of borders.regions.entries()) {
      if (region === NO_REGION || borders.climates[pixel] === CLIMATE.Sea) continue;
      const land = this.#land.get(region);
      if (land) land.push(pixel);
      else this.#land.set(region, [pixel]);
    }
  }

  /** Number of land pixels in a region. */
  areaOf(region: number): number {
    return this.#land.get(region)?.length ?? 0;
  }

  /** Whether the region has a free site for a port. */
  hasHarbour(region: number): boolean {
    const wish = { region, port: true, level: 1 };
    return (this.#land.get(region) ?? []).some(
      (pixel) =>
        this.#cost(pixel % WORLD_WIDTH, Math.floor(pixel / WORLD_WIDTH), wish) < Number.POSITIVE_INFINITY,
    );
  }

  /** Takes the best free site of several candidates. Returns null if the region is full. */
  find(wish: SiteWish): MapPixel | null {
    const land = this.#land.get(wish.region) ?? [];
    let best: MapPixel | null = null;
    let lowest = Number.POSITIVE_INFINITY;
    // Ports check all pixels, because few are suitable.
    const tries = wish.port ? land.length : SITES_COMPARED;
    for (let i = 0; i < tries; i++) {
      const pixel = land[wish.port ? i : Math.floor(this.#random() * land.length)] ?? 0;
      const x = pixel % WORLD_WIDTH;
      const y = Math.floor(pixel / WORLD_WIDTH);
      const cost = this.#cost(x, y, wish);
      if (cost >= lowest) continue;
      lowest = cost;
      best = { x, y };
    }
    if (best) this.reserve(best, wish.level);
    return best;
  }

  /** Takes the nearest free site on a road. Returns null if there is none nearby. */
  findOn(roads: Uint8Array, { x, y }: MapPixel, region: number): MapPixel | null {
    const wish = { region, port: false, level: HOUSE_LEVELLING };
    for (let ring = 0; ring <= MAX_ROAD_DISTANCE; ring++) {
      for (let j = y - ring; j <= y + ring; j++) {
        for (let i = x - ring; i <= x + ring; i++) {
          const isOnRing = Math.max(Math.abs(i - x), Math.abs(j - y)) === ring;
          if (!isOnRing || !roads[j * WORLD_WIDTH + i] || this.#cost(i, j, wish) > MAX_SLOPE_M) continue;
          this.reserve({ x: i, y: j }, HOUSE_LEVELLING);
          return { x: i, y: j };
        }
      }
    }
    return null;
  }

  /** Two free neighbouring pixels on level ground, with hills behind the western one. */
  findPair(region: number): readonly [MapPixel, MapPixel] {
    let best: MapPixel = { x: 0, y: 0 };
    let lowest = Number.POSITIVE_INFINITY;
    for (const pixel of this.#land.get(region) ?? []) {
      const x = pixel % WORLD_WIDTH;
      const y = Math.floor(pixel / WORLD_WIDTH);
      const wish = { region, port: false, level: 1 };
      const cost = this.#cost(x, y, wish) + this.#cost(x + 1, y, wish) - this.#view(x, y) / 2;
      if (cost >= lowest) continue;
      lowest = cost;
      best = { x, y };
    }
    const right = { x: best.x + 1, y: best.y };
    this.reserve(best, 1);
    this.reserve(right, 1);
    return [best, right];
  }

  /** Reserves the site and its surroundings, and levels its ground. */
  reserve({ x, y }: MapPixel, level: number): void {
    const height = Math.max(MIN_HEIGHT_M + 1, average(cornerHeights(this.#relief, x, y)));
    for (let j = y - 1; j <= y + 1; j++) {
      for (let i = x - 1; i <= x + 1; i++) {
        if (i < 0 || j < 0 || i >= WORLD_WIDTH || j >= WORLD_HEIGHT) continue;
        const pixel = j * WORLD_WIDTH + i;
        this.#taken[pixel] = 1;
        // Only the pixel's own corners. The surrounding ones stay as they are and form the slopes.
        if (i > x || j > y) continue;
        this.calm[pixel] = Math.max(this.calm[pixel] ?? 0, level);
        const old = this.#relief[pixel] ?? 0;
        if (old > 0) this.#relief[pixel] = Math.max(old + (height - old) * level, MIN_HEIGHT_M);
      }
    }
  }

  #cost(x: number, y: number, wish: SiteWish): number {
    const pixel = y * WORLD_WIDTH + x;
    const edge = x < 3 || y < 3 || x > WORLD_WIDTH - 4 || y > WORLD_HEIGHT - 4;
    if (edge || this.#taken[pixel] || this.#borders.regions[pixel] !== wish.region)
      return Number.POSITIVE_INFINITY;
    const corners = cornerHeights(this.#relief, x, y);
    const steep = Math.max(...corners) - Math.min(...corners);
    if (wish.port) {
      // Ports need two corners under water: the quay is at the edge.
      const wet = corners.filter((corner) => corner < 0).length;
      return wet === 2 && this.waterSide({ x, y }) !== null ? steep : Number.POSITIVE_INFINITY;
    }
    if (Math.min(...corners) < MIN_HEIGHT_M) return Number.POSITIVE_INFINITY;
    return steep * wish.level + this.#random() * 6;
  }

  /** Steepest view of the hills in the west, in metres of height per map pixel of distance. */
  #view(x: number, y: number): number {
    let steepest = 0;
    for (let i = x - 7; i < x - 1; i++) {
      for (let j = y - 2; j <= y + 2; j++) {
        const rise = (this.#relief[j * WORLD_WIDTH + i] ?? 0) - (this.#relief[y * WORLD_WIDTH + x] ?? 0);
        steepest = Math.max(steepest, rise / Math.hypot(x - i, y - j));
      }
    }
    return steepest;
  }

  /** The only side with open sea, or null. Ponds do not count. */
  waterSide({ x, y }: MapPixel): Side | null {
    const isOpen = (step: number) =>
      [1, 2, 3, 4, 5, 6].every(
        (far) => this.#borders.climates[y * WORLD_WIDTH + x + step * far] === CLIMATE.Sea,
      );
    const open = SIDES.filter(({ step }) => isOpen(step));
    return open.length === 1 ? (open[0]?.side ?? null) : null;
  }
}

const SIDES: readonly { readonly side: Side; readonly step: number }[] = [
  { side: 'north', step: -WORLD_WIDTH },
  { side: 'east', step: 1 },
  { side: 'south', step: WORLD_WIDTH },
  { side: 'west', step: -1 },
];

function average(values: readonly number[]): number {
  return values.reduce((sum, value) => sum + value, 0) / values.length;
}
