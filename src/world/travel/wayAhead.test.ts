/*
 * Walks a player along a short straight road and checks where the route of WayAhead leads. The
 * tests steer as a journey does: they read `heading` and `away`, move `pos` by them, and call
 * `next`. The route reads the same `pos` through the world's body, so it has to be changed in
 * place.
 */
import { expect, test } from 'vitest';
import { RoadDirectionBits } from '../../core/codes/roads';
import { MAP_PIXEL_METRES, type MutableVec3, WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import { testWorld } from '../testWorld';
import { WayAhead } from './wayAhead';

const [FIRST_X, LAST_X, Y] = [10, 15, 100];
/**
 * Rows count from the north but metres from the south, so this is the middle of row Y.
 */
const north = (WORLD_HEIGHT - Y - 0.5) * MAP_PIXEL_METRES;
const pixels = Array.from({ length: LAST_X - FIRST_X + 1 }, (_, at) => ({ x: FIRST_X + at, y: Y }));

/** A road from west to east, with the player at its beginning. */
function onRoad(at: (x: number) => object | null = () => null) {
  const roads = new Uint8Array(WORLD_WIDTH * WORLD_HEIGHT);
  const eastAndWest = RoadDirectionBits.filter(({ dy }) => dy === 0).reduce((mask, { bit }) => mask | bit, 0);
  for (const { x } of pixels) roads[Y * WORLD_WIDTH + x] = eastAndWest;
  const pos: MutableVec3 = [(FIRST_X + 0.2) * MAP_PIXEL_METRES, 0, north];
  const world = testWorld({
    body: { pos },
    data: {
      maps: { planes: { roads, tracks: new Uint8Array(roads.length) }, locationAt: () => null },
    } as never,
    streamer: { at, pixelTranslation: () => [0, 0, 0] } as never,
    townHere: () => null,
  });
  return { way: new WayAhead(world), pos };
}

test('a journey follows the road up to a known camp, walks around it, and returns to the road', () => {
  const { way, pos } = onRoad();
  // The camp lies 30 m beside the road, so its clearance of 130 m removes about 126 m of road on
  // either side. It has to be known before `begin`, which filters the points as it computes them.
  const camp = [(LAST_X - 1) * MAP_PIXEL_METRES, north + 30] as const;
  way.avoidCamp(...camp);
  way.begin(pixels);
  const offRoad: number[] = [];
  for (let step = 0; !way.isLast && step < 1000; step++) {
    const { heading, away } = way;
    pos[0] += Math.sin(heading) * away;
    pos[2] += Math.cos(heading) * away;
    // Slightly less than the clearance of 130 m, as the way around is searched on a grid of tiles.
    expect(Math.hypot(pos[0] - camp[0], pos[2] - camp[1])).toBeGreaterThan(120);
    if (Math.abs(pos[2] - north) > 60) offRoad.push(pos[0]);
    way.next();
  }
  expect(way.isLast).toBe(true);
  expect(offRoad.length).toBeGreaterThan(0);
  expect(offRoad.filter((x) => Math.abs(x - camp[0]) > 200)).toEqual([]);
});

test('a journey to a ruin in the wild ends in front of it, not in the middle of its map pixel', () => {
  const arrival = [(LAST_X + 0.8) * MAP_PIXEL_METRES, 0, north + 200] as const;
  // Only the last map pixel has a site in the wild, and `locationAt` stays null, so the route's
  // last point is replaced by the arrival.
  const { way, pos } = onRoad((x) => (x === LAST_X ? { wild: { arrival } } : null));
  way.begin(pixels);
  for (let step = 0; step < 1000 && !(way.isLast && way.isAtPoint); step++) {
    if (way.isAtPoint) way.next();
    const { heading, away } = way;
    pos[0] += Math.sin(heading) * away;
    pos[2] += Math.cos(heading) * away;
  }
  expect(Math.hypot(pos[0] - arrival[0], pos[2] - arrival[2])).toBeLessThan(5);
});
