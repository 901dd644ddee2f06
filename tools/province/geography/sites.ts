/** Finds ground for places, and levels it for them. */

import { NO_REGION } from '../../../src/assets/classic/mapsFile';
import { CLIMATE } from '../../../src/core/codes/places';
import type { RandomSource } from '../../../src/core/random';
import { type MapPixel, WORLD_HEIGHT, WORLD_WIDTH } from '../../../src/core/units';
import type { Side } from '../parts';
import { type Borders, cornerHeights } from './borders';
import { perPixel, type Relief } from './relief';

export interface SiteWish {
  readonly region: number;
  /** At the water's edge. */
  readonly port: boolean;
  /** How much level ground matters: 0 a cave is as good on a slope. */
  readonly level: number;
}

/** Sites looked at for one place; the best of them is taken. */
const TRIES = 60;
/** Map pixels within which an inn or a farm goes to a road, how level its ground is made, and how steep it may be. */
const TO_ROAD = 7;
const HOUSE = 0.8;
const STEEPEST = 60;
/** Ground lower than this is awash in the next storm. */
const DRY_METRES = 1.5;

export class Sites {
  /** How much of the fine relief is taken away, by pixel. */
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

  /** Dry pixels of a region. */
  areaOf(region: number): number {
    return this.#land.get(region)?.length ?? 0;
  }

  /** Whether ships could still land somewhere. */
  hasHarbour(region: number): boolean {
    const wish = { region, port: true, level: 1 };
    return (this.#land.get(region) ?? []).some(
      (pixel) =>
        this.#cost(pixel % WORLD_WIDTH, Math.floor(pixel / WORLD_WIDTH), wish) < Number.POSITIVE_INFINITY,
    );
  }

  /** Takes the best free site of some; null when the region is full. */
  find(wish: SiteWish): MapPixel | null {
    const land = this.#land.get(wish.region) ?? [];
    let best: MapPixel | null = null;
    let lowest = Number.POSITIVE_INFINITY;
    // A port looks at every shore: they are few.
    const tries = wish.port ? land.length : TRIES;
    for (let i = 0; i < tries; i++) {
      const pixel = land[wish.port ? i : Math.floor(this.#random() * land.length)] ?? 0;
      const x = pixel % WORLD_WIDTH;
      const y = Math.floor(pixel / WORLD_WIDTH);
      const cost = this.#cost(x, y, wish);
      if (cost >= lowest) continue;
      lowest = cost;
      best = { x, y };
    }
    if (best) this.take(best, wish.level);
    return best;
  }

  /** Takes the nearest free site on a road; null when none leads by. */
  findOn(roads: Uint8Array, { x, y }: MapPixel, region: number): MapPixel | null {
    const wish = { region, port: false, level: HOUSE };
    for (let ring = 0; ring <= TO_ROAD; ring++) {
      for (let j = y - ring; j <= y + ring; j++) {
        for (let i = x - ring; i <= x + ring; i++) {
          const isOnRing = Math.max(Math.abs(i - x), Math.abs(j - y)) === ring;
          if (!isOnRing || !roads[j * WORLD_WIDTH + i] || this.#cost(i, j, wish) > STEEPEST) continue;
          this.take({ x: i, y: j }, HOUSE);
          return { x: i, y: j };
        }
      }
    }
    return null;
  }

  /** Two free pixels side by side with hardly a rise between them, and hills behind the western one. */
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
    this.take(best, 1);
    this.take(right, 1);
    return [best, right];
  }

  /** Marks the site and its surroundings as taken and levels its ground. */
  take({ x, y }: MapPixel, level: number): void {
    const height = Math.max(DRY_METRES + 1, average(cornerHeights(this.#relief, x, y)));
    for (let j = y - 1; j <= y + 1; j++) {
      for (let i = x - 1; i <= x + 1; i++) {
        if (i < 0 || j < 0 || i >= WORLD_WIDTH || j >= WORLD_HEIGHT) continue;
        const pixel = j * WORLD_WIDTH + i;
        this.#taken[pixel] = 1;
        // The pixel's own corners; the ones around them stay as they are and make the slopes.
        if (i > x || j > y) continue;
        this.calm[pixel] = Math.max(this.calm[pixel] ?? 0, level);
        const old = this.#relief[pixel] ?? 0;
        if (old > 0) this.#relief[pixel] = Math.max(old + (height - old) * level, DRY_METRES);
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
      // Half of the ground lies under water: the quays stand at its edge.
      const wet = corners.filter((corner) => corner < 0).length;
      return wet === 2 && this.waterSide({ x, y }) !== null ? steep : Number.POSITIVE_INFINITY;
    }
    if (Math.min(...corners) < DRY_METRES) return Number.POSITIVE_INFINITY;
    return steep * wish.level + this.#random() * 6;
  }

  /** How high the hills in the west stand against the sky, in metres for each map pixel of way. */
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

  /** The one side with room for ships, or null; a pond is none. */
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
