/**
 * Rivers and streams from the shape of the land: every map pixel drains into the neighbour from which a rising sea
 * would reach it first. With enough land upstream it has a stream, then a river. Water avoids places and the
 * mountains of the wilderness, which the height file does not have.
 */

import { CoarseHeights } from '../../assets/classic/woodsFile';
import { CLIMATE } from '../../core/codes/places';
import { RoadDirectionBits } from '../../core/codes/roads';
import type { Steps } from '../../core/steps';
import { WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import { type LandMap, WildSites } from '../wilderness/sites';

/** Number of map pixels upstream from which there is a stream, and a river. */
const MIN_STREAM_PIXELS = 45;
const MIN_RIVER_PIXELS = 260;
const PIXELS = WORLD_WIDTH * WORLD_HEIGHT;
/** Each step of the height file is split into this many random ones, so that streams on level land are not straight. */
const HOLLOWS = 6;
const LEVELS = 256 * HOLLOWS + HOLLOWS;
/** Map pixels processed per step. */
const PIXELS_PER_STEP = 20_000;

/** A mask of RoadDirectionBits for every map pixel, rows southwards. */
export interface Waterways {
  readonly rivers: Uint8Array;
  readonly streams: Uint8Array;
}

/** The land as an input; all values are by map pixel number. */
export interface RainedLand {
  readonly heights: Uint8Array;
  isSea(place: number): boolean;
  /** Water avoids these map pixels. */
  isBarred(place: number): boolean;
}

export type RainedMap = LandMap & Pick<RainedLand, 'heights'>;

/** Takes the land from its map. */
export function rainedLand(map: RainedMap): RainedLand {
  const { heights, climates, places } = map;
  const mountains = new WildSites(new CoarseHeights(heights), map).mountainLand();
  return {
    heights,
    isSea: (place) => climates[place] === CLIMATE.Sea,
    isBarred: (place) => places[place] !== 0 || mountains[place] !== 0,
  };
}

/** Water leaves a map pixel through its sides, never through its corners. Opposite sides are two apart in this list. */
const SIDES = [
  [0, 1],
  [1, 0],
  [0, -1],
  [-1, 0],
].map(([x, y]) => RoadDirectionBits.find(({ dx, dy }) => dx === x && dy === y)!);
const STEPS = SIDES.map(({ dx, dy }) => dy * WORLD_WIDTH + dx);
const opposite = (side: number) => (side + 2) % 4;
const NOWHERE = 255;

export function* layWaterways(land: RainedLand): Steps<Waterways> {
  const { order, count, outlets } = yield* flood(land);
  const gathered = new Uint16Array(PIXELS).fill(1);
  const [rivers, streams] = [new Uint8Array(PIXELS), new Uint8Array(PIXELS)];
  // From the springs down: the map pixel that the sea reached last passes its water on first.
  for (let at = count - 1; at >= 0; at--) {
    if (at % PIXELS_PER_STEP === 0) yield;
    const place = order[at]!;
    const side = outlets[place]!;
    if (side === NOWHERE) continue;
    const water = gathered[place]!;
    const next = place + STEPS[side]!;
    gathered[next] = Math.min(0xffff, gathered[next]! + water);
    if (water < MIN_STREAM_PIXELS) continue;
    const plane = water >= MIN_RIVER_PIXELS ? rivers : streams;
    plane[place]! |= SIDES[side]!.bit;
    plane[next]! |= SIDES[opposite(side)]!.bit;
  }
  return { rivers, streams };
}

/**
 * Lets the sea rise over the land, and records the order in which it reaches the map pixels and the side through which
 * it enters each.
 */
function* flood({ heights, isSea, isBarred }: RainedLand) {
  const outlets = new Uint8Array(PIXELS).fill(NOWHERE);
  const isKnown = new Uint8Array(PIXELS);
  const order = new Uint32Array(PIXELS);
  let count = 0;
  // The shore at each level, as a linked list of map pixels.
  const first = new Int32Array(LEVELS).fill(-1);
  const last = new Int32Array(LEVELS).fill(-1);
  const after = new Int32Array(PIXELS).fill(-1);
  const reach = (place: number, level: number) => {
    isKnown[place] = 1;
    if (last[level]! < 0) first[level] = place;
    else after[last[level]!] = place;
    last[level] = place;
  };
  for (let place = 0; place < PIXELS; place++) if (isSea(place)) reach(place, 0);
  for (let level = 0; level < LEVELS; level++) {
    // The list grows during this loop.
    for (let place = first[level]!; place >= 0; place = after[place]!) {
      if (count % PIXELS_PER_STEP === 0) yield;
      order[count++] = place;
      const x = place % WORLD_WIDTH;
      for (let side = 0; side < 4; side++) {
        const next = place + STEPS[side]!;
        const isOff = (side === 1 && x === WORLD_WIDTH - 1) || (side === 3 && x === 0);
        if (isOff || next < 0 || next >= PIXELS || isKnown[next] || isBarred(next)) continue;
        outlets[next] = opposite(side);
        const hollow = (Math.imul(next, 0x9e3779b1) >>> 16) % HOLLOWS;
        reach(next, Math.max(level, heights[next]! * HOLLOWS + hollow));
      }
    }
  }
  return { order, count, outlets };
}
