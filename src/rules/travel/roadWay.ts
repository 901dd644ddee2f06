/** Finds a way by road between two map pixels, or in a straight line if there is no road. */

import { CLIMATE, type Climate } from '../../core/codes/places';
import { RoadDirectionBits } from '../../core/codes/roads';
import { isOnMap, type MapPixel, WORLD_WIDTH } from '../../core/units';

export interface WayLand {
  climateAt(x: number, y: number): Climate;
  /** Bits of the directions in which roads and tracks leave a map pixel. */
  roadsAt(x: number, y: number): number;
}

/** Maximum number of map pixels that a search visits. */
const MAX_SEARCHED = 60_000;
/** A road this many times longer than the direct way is not used. */
const MAX_DETOUR_FACTOR = 2.2;

function byRoad(from: MapPixel, to: MapPixel, land: WayLand): readonly MapPixel[] | null {
  const place = ({ x, y }: MapPixel) => y * WORLD_WIDTH + x;
  const cameFrom = new Map<number, number>([[place(from), -1]]);
  let front = [from];
  while (front.length > 0 && cameFrom.size < MAX_SEARCHED) {
    const next: MapPixel[] = [];
    for (const at of front) {
      if (at.x === to.x && at.y === to.y) return wayBack(place(to), cameFrom);
      const mask = land.roadsAt(at.x, at.y);
      for (const { bit, dx, dy } of RoadDirectionBits) {
        const step = { x: at.x + dx, y: at.y + dy };
        if (!(mask & bit) || cameFrom.has(place(step))) continue;
        cameFrom.set(place(step), place(at));
        next.push(step);
      }
    }
    front = next;
  }
  return null;
}

function wayBack(end: number, cameFrom: ReadonlyMap<number, number>): readonly MapPixel[] {
  const way: MapPixel[] = [];
  for (let at = end; at >= 0; at = cameFrom.get(at) ?? -1)
    way.push({ x: at % WORLD_WIDTH, y: Math.floor(at / WORLD_WIDTH) });
  return way.reverse();
}

/** Maximum distance to a road in map pixels; farther away the whole way is direct. */
const MAX_ROAD_DISTANCE = 3;

function nearestRoad({ x, y }: MapPixel, land: WayLand): MapPixel | null {
  for (let ring = 0; ring <= MAX_ROAD_DISTANCE; ring++) {
    for (let dy = -ring; dy <= ring; dy++) {
      for (let dx = -ring; dx <= ring; dx++) {
        const isOnRing = Math.max(Math.abs(dx), Math.abs(dy)) === ring;
        if (isOnRing && land.roadsAt(x + dx, y + dy) !== 0) return { x: x + dx, y: y + dy };
      }
    }
  }
  return null;
}

function straight(from: MapPixel, to: MapPixel): readonly MapPixel[] {
  const steps = Math.max(Math.abs(to.x - from.x), Math.abs(to.y - from.y));
  return Array.from({ length: steps + 1 }, (_, step) => ({
    x: Math.round(from.x + ((to.x - from.x) * step) / Math.max(1, steps)),
    y: Math.round(from.y + ((to.y - from.y) * step) / Math.max(1, steps)),
  }));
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

/** The map pixels of the way, including both ends; null if the sea is in between. */
export function roadWay(from: MapPixel, to: MapPixel, land: WayLand): readonly MapPixel[] | null {
  if (!isOnMap(to.x, to.y)) return null;
  const isDry = (way: readonly MapPixel[]) => way.every(({ x, y }) => land.climateAt(x, y) !== CLIMATE.Sea);
  const direct = straight(from, to);
  const [on, off] = [nearestRoad(from, land), nearestRoad(to, land)];
  const road = on && off && byRoad(on, off, land);
  if (road) {
    const [there, onwards] = [straight(from, on).slice(0, -1), straight(off, to).slice(1)];
    const way = [...there, ...road, ...onwards];
    const isBest = !isDry(direct) || way.length < direct.length * MAX_DETOUR_FACTOR;
    if (isBest && isDry(there) && isDry(onwards)) return way;
  }
  return isDry(direct) ? direct : null;
}
