/** Lays roads between cities, and tracks from villages to them, along easy terrain. */

import { LOCATION } from '../../../src/core/codes/places';
import { RoadDirectionBits } from '../../../src/core/codes/roads';
import { type MapPixel, WORLD_HEIGHT, WORLD_WIDTH } from '../../../src/core/units';
import { cornerHeights } from './borders';
import { noise } from './noise';
import { perPixel, type Relief } from './relief';

export interface RoadPlanes {
  readonly roads: Uint8Array;
  readonly tracks: Uint8Array;
}

/** The fields of a place that roads need. */
export interface RoadGoal {
  readonly mapPixel: MapPixel;
  readonly mapTableData: { readonly locationType: number };
}

/** Every city gets roads to this many of its nearest neighbours. */
const NEIGHBOURS = 2;
/** Routes that cost more than this are not built. */
const MAX_ROAD_COST = 240;
const MAX_TRACK_COST = 60;
/** Climb in metres that doubles the cost of a step. */
const CLIMB_DOUBLING_COST_M = 25;

export function layRoads(relief: Relief, places: readonly RoadGoal[]): RoadPlanes {
  const planes = { roads: new Uint8Array(relief.length), tracks: new Uint8Array(relief.length) };
  const walk = new RouteFinder(relief, planes);
  const at = ({ mapPixel }: RoadGoal) => mapPixel;
  const ofType = (...types: readonly number[]) =>
    places.filter(({ mapTableData }) => types.includes(mapTableData.locationType)).map(at);

  const cities = ofType(LOCATION.City);
  for (const city of cities) {
    const others = cities.filter((other) => other !== city).sort((a, b) => gap(city, a) - gap(city, b));
    for (const other of others.slice(0, NEIGHBOURS)) {
      const goal = pixelOf(other);
      mark(
        planes.roads,
        walk.find(city, (pixel) => pixel === goal, MAX_ROAD_COST),
      );
    }
  }
  for (const village of ofType(LOCATION.Hamlet, LOCATION.Village, LOCATION.Tavern, LOCATION.Farm)) {
    const isWay = (pixel: number) => (planes.roads[pixel] ?? 0) + (planes.tracks[pixel] ?? 0) > 0;
    mark(planes.tracks, walk.find(village, isWay, MAX_TRACK_COST));
  }
  // A track is redundant where there is a road.
  for (const [pixel, roads] of planes.roads.entries()) {
    planes.tracks[pixel] = (planes.tracks[pixel] ?? 0) & ~roads;
  }
  return planes;
}

function gap(a: MapPixel, b: MapPixel): number {
  return Math.hypot(a.x - b.x, a.y - b.y);
}

function pixelOf({ x, y }: MapPixel): number {
  return y * WORLD_WIDTH + x;
}

/** Marks a route in both pixels of each step. */
function mark(plane: Uint8Array, way: readonly number[]): void {
  for (const [index, pixel] of way.entries()) {
    const next = way[index + 1];
    if (next === undefined) return;
    for (const { bit, dx, dy } of RoadDirectionBits) {
      const step = dy * WORLD_WIDTH + dx;
      if (pixel + step === next) plane[pixel] = (plane[pixel] ?? 0) | bit;
      if (next + step === pixel) plane[next] = (plane[next] ?? 0) | bit;
    }
  }
}

/** Dijkstra's algorithm on map pixels. Existing roads and tracks cost half. */
class RouteFinder {
  readonly #planes: RoadPlanes;
  /** Mean height of each pixel; negative for water. */
  readonly #height: Float32Array;
  readonly #cost: Float32Array;
  readonly #from: Int32Array;
  /** Random additional costs, so that roads bend. */
  readonly #rough: Float32Array;
  /** Pixels by cost in quarters of a step: a bucket queue, which needs no sorting and is exact enough. */
  readonly #buckets: number[][] = Array.from({ length: MAX_ROAD_COST * 4 }, () => []);
  /** Number of the search that last reached a pixel, so that the arrays need no clearing. */
  readonly #search: Int32Array;
  #searches = 0;

  constructor(relief: Relief, planes: RoadPlanes) {
    this.#planes = planes;
    this.#cost = new Float32Array(relief.length);
    this.#from = new Int32Array(relief.length);
    this.#search = new Int32Array(relief.length);
    this.#rough = perPixel(
      (pixel) => 1.6 + noise((pixel % WORLD_WIDTH) / 2.3, Math.floor(pixel / WORLD_WIDTH) / 2.3, 51),
    );
    this.#height = perPixel((pixel) => {
      const corners = cornerHeights(relief, pixel % WORLD_WIDTH, Math.floor(pixel / WORLD_WIDTH));
      return Math.min(...corners) < 0.5 ? -1 : corners.reduce((sum, corner) => sum + corner, 0) / 4;
    });
  }

  /** The pixels of the cheapest route, including both ends. Empty if it costs more than `dearest`. */
  find(start: MapPixel, isGoal: (pixel: number) => boolean, dearest: number): readonly number[] {
    const search = ++this.#searches;
    const first = pixelOf(start);
    this.#cost[first] = 0;
    this.#search[first] = search;
    this.#from[first] = -1;
    for (const bucket of this.#buckets) bucket.length = 0;
    this.#buckets[0]?.push(first);
    for (const [index, bucket] of this.#buckets.entries()) {
      for (const pixel of bucket) {
        const cost = this.#cost[pixel] ?? 0;
        if (Math.floor(cost * 4) !== index) continue;
        if (isGoal(pixel)) return this.#wayTo(pixel);
        const x = pixel % WORLD_WIDTH;
        const y = Math.floor(pixel / WORLD_WIDTH);
        for (const { dx, dy } of RoadDirectionBits) {
          if (x + dx < 0 || x + dx >= WORLD_WIDTH || y + dy < 0 || y + dy >= WORLD_HEIGHT) continue;
          const next = pixel + dy * WORLD_WIDTH + dx;
          const reached = cost + this.#stepCost(pixel, next, dx !== 0 && dy !== 0 ? Math.SQRT2 : 1);
          if (this.#search[next] === search && reached >= (this.#cost[next] ?? 0)) continue;
          if (reached >= dearest) continue;
          this.#search[next] = search;
          this.#cost[next] = reached;
          this.#from[next] = pixel;
          this.#buckets[Math.floor(reached * 4)]?.push(next);
        }
      }
    }
    return [];
  }

  #stepCost(pixel: number, next: number, length: number): number {
    const from = this.#height[pixel] ?? -1;
    const to = this.#height[next] ?? -1;
    if (to < 0) return Number.POSITIVE_INFINITY;
    const climb = Math.abs(to - from) / CLIMB_DOUBLING_COST_M;
    const walked = (this.#planes.roads[next] ?? 0) + (this.#planes.tracks[next] ?? 0) > 0;
    return length * ((this.#rough[next] ?? 1) + climb * climb) * (walked ? 0.5 : 1);
  }

  #wayTo(goal: number): number[] {
    const way: number[] = [];
    for (let pixel = goal; pixel >= 0; pixel = this.#from[pixel] ?? -1) way.push(pixel);
    return way;
  }
}
