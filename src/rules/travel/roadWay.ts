/** Finds ways over land between two map pixels. */

import { CLIMATE, type Climate } from '../../core/codes/places';
import { RoadDirectionBits } from '../../core/codes/roads';
import { MinHeap } from '../../core/minHeap';
import { isOnMap, type MapPixel, WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';

export interface WayLand {
  climateAt(x: number, y: number): Climate;
  /** Bits of the directions in which roads and tracks leave a map pixel. */
  roadsAt(x: number, y: number): number;
}

/** Cost of a step off the roads: a road up to this many times longer is preferred to open land. */
const OPEN_LAND_COST = 2.2;
/** The same beside the sea: bays reach into such map pixels, and only roads avoid them. */
const SHORE_COST = 8;
/** Maximum number of map pixels that a search visits. */
const MAX_SEARCHED = 60_000;

const placeOf = ({ x, y }: MapPixel) => y * WORLD_WIDTH + x;

/**
 * The cheapest way over land, including both ends: by road where there is one, and around water. Null if there
 * is none, for example to an island.
 */
export function roadWay(from: MapPixel, to: MapPixel, land: WayLand): readonly MapPixel[] | null {
  if (!isOnMap(from.x, from.y) || !isOnMap(to.x, to.y)) return null;
  const start = placeOf(from);
  const goal = placeOf(to);
  const spent = new Float64Array(WORLD_WIDTH * WORLD_HEIGHT).fill(Infinity);
  const next = new Int32Array(spent.length);
  const open = new MinHeap();
  // Searched backwards: if the destination is on an island, the search ends at its shore.
  spent[goal] = 0;
  next[goal] = -1;
  open.push(goal, 0);
  for (let searched = 0; searched < MAX_SEARCHED; searched++) {
    const place = open.pop();
    if (place < 0) return null;
    if (place === start) return wayFrom(start, next);
    const x = place % WORLD_WIDTH;
    const y = Math.floor(place / WORLD_WIDTH);
    const roads = land.roadsAt(x, y);
    for (const { bit, dx, dy } of RoadDirectionBits) {
      if (!isOnMap(x + dx, y + dy)) continue;
      const before = place + dx + dy * WORLD_WIDTH;
      const isRoad = (roads & bit) !== 0;
      const length = dx !== 0 && dy !== 0 ? Math.SQRT2 : 1;
      const isOpen = !isRoad && before !== start;
      if (isOpen && land.climateAt(x + dx, y + dy) === CLIMATE.Sea) continue;
      const perPixel = isRoad ? 1 : isOpen && isOnShore(x + dx, y + dy, land) ? SHORE_COST : OPEN_LAND_COST;
      const cost = spent[place]! + length * perPixel;
      if (cost >= spent[before]!) continue;
      spent[before] = cost;
      next[before] = place;
      open.push(before, cost + Math.hypot(x + dx - from.x, y + dy - from.y));
    }
  }
  return null;
}

const isOnShore = (x: number, y: number, { climateAt }: WayLand): boolean =>
  [climateAt(x + 1, y), climateAt(x - 1, y), climateAt(x, y + 1), climateAt(x, y - 1)].includes(CLIMATE.Sea);

function wayFrom(start: number, next: Int32Array): readonly MapPixel[] {
  const way: MapPixel[] = [];
  for (let at = start; at >= 0; at = next[at]!)
    way.push({ x: at % WORLD_WIDTH, y: Math.floor(at / WORLD_WIDTH) });
  return way;
}

type Length = (to: MapPixel) => number | null;

/** Lengths of the shortest ways from a map pixel to all others, in map pixels. Null if there is none. */
function lengthsFrom(
  from: MapPixel,
  isOpen: (x: number, y: number, step: (typeof RoadDirectionBits)[number]) => boolean,
): Length {
  const lengths = new Int32Array(WORLD_WIDTH * WORLD_HEIGHT).fill(-1);
  const reached = [placeOf(from)];
  lengths[placeOf(from)] = 0;
  // The loop appends to this array.
  for (const place of reached) {
    const x = place % WORLD_WIDTH;
    const y = Math.floor(place / WORLD_WIDTH);
    for (const step of RoadDirectionBits) {
      const next = placeOf({ x: x + step.dx, y: y + step.dy });
      if (!isOnMap(x + step.dx, y + step.dy) || lengths[next] !== -1 || !isOpen(x, y, step)) continue;
      lengths[next] = lengths[place]! + 1;
      reached.push(next);
    }
  }
  return (to) => {
    const length = lengths[placeOf(to)] ?? -1;
    return length < 0 ? null : length;
  };
}

export const lengthsOverLand = (from: MapPixel, { climateAt, roadsAt }: WayLand): Length =>
  lengthsFrom(
    from,
    (x, y, { bit, dx, dy }) => climateAt(x + dx, y + dy) !== CLIMATE.Sea || (roadsAt(x, y) & bit) !== 0,
  );

/**
 * Lengths of the shortest ways by sea from a port. They end at the shore and do not cross land. Ports of islands are west
 * of the map, where `x` is negative, with open sea up to its edge.
 */
export function lengthsBySea({ x, y }: MapPixel, { climateAt }: Pick<WayLand, 'climateAt'>): Length {
  const start = { x: Math.max(0, x), y };
  const lengthTo = lengthsFrom(
    start,
    (px, py) => climateAt(px, py) === CLIMATE.Sea || (px === start.x && py === y),
  );
  return (to) => {
    const length = lengthTo(to);
    return length === null ? null : start.x - x + length;
  };
}

type Step = { readonly dx: number; readonly dy: number };
/** Maximum length in map pixels. */
const MAX_LENGTH = 40;

/**
 * The way along the road in the view direction, up to the next place, crossing or end. Null if there is no
 * road.
 */
export function roadAhead(
  from: MapPixel,
  yaw: number,
  land: Pick<WayLand, 'roadsAt'> & { isPlace(x: number, y: number): boolean },
): readonly MapPixel[] | null {
  const waysOn = ({ x, y }: MapPixel): readonly Step[] =>
    RoadDirectionBits.filter(({ bit }) => land.roadsAt(x, y) & bit);
  const ahead = ({ dx, dy }: Step) => (dx * Math.sin(yaw) - dy * Math.cos(yaw)) / Math.hypot(dx, dy);
  let [step] = [...waysOn(from)].sort((a, b) => ahead(b) - ahead(a));
  if (!step) return null;
  const way = [from];
  let at = from;
  while (step && way.length < MAX_LENGTH) {
    const { dx, dy }: Step = step;
    at = { x: at.x + dx, y: at.y + dy };
    way.push(at);
    const onwards: readonly Step[] = waysOn(at).filter((next) => next.dx !== -dx || next.dy !== -dy);
    step = onwards.length === 1 && !land.isPlace(at.x, at.y) ? onwards[0] : undefined;
  }
  return way;
}
