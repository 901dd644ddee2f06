import { expect, test } from 'vitest';
import { GROUND } from '../../core/codes/ground';
import { CLIMATE } from '../../core/codes/places';
import { groundHeightAt, heightIndex, TILE_COUNT, tileIndex } from '../../core/groundGrid';
import { MAP_PIXEL_METRES, TILE_METRES, WORLD_HEIGHT } from '../../core/units';
import type { RoadPlanes } from '../roads/roadMasks';
import { roadMasksAt } from '../roads/roadMasks';
import { SeaBed } from '../water/seaBed';
import { carveDepth } from './carveDepth';
import { DeformationRings } from './deformationRings';
import { baseElevation } from './elevation';
import { buildFarLand, FAR_CLIMATES_SIDE, FAR_LAND_VERTICES } from './farLand';
import { flattenLocationRect } from './flatten';
import { flattenTowardRegions } from './flattenRegions';
import { buildGround, type GroundRequest, RIVERS_FROM_M, SURFACE_MASK, SURFACE_SIDE, UNLAID } from './ground';
import { RangedHeights } from './heightSource';
import { hillyHeight, naturalHeights, RING_SIDE } from './heights';
import { blendOuterGround } from './outerGround';
import { RITE_DISTANCE_M } from './scorch';
import { TRANSITIONS, tileCodeTable, tileSurfaces } from './tileCodes';

/** Each map pixel differs from its neighbours, and differently in each direction. */
class Slope extends RangedHeights {
  getHeightMapValue(x: number, y: number): number {
    return 20 + ((x * 7 + y * 13) % 60);
  }
  getLargeMapData(x: number, y: number): number[][] {
    return Array.from({ length: 5 }, (_, c) =>
      Array.from({ length: 5 }, (_, r) => 100 + ((x + c * 5 + y * 3 + r) % 50)),
    );
  }
}
const land = new Slope();
const seaBed = new SeaBed(land);
const wild = (px: number, py: number, rest: Partial<GroundRequest> = {}) =>
  buildGround(land, seaBed, {
    px,
    py,
    climates: new Array<number>(9).fill(CLIMATE.Woodlands),
    place: null,
    roads: null,
    ...rest,
  });

/** Rises from the sea in the south to hills in the north. */
class Coast extends Slope {
  override getHeightMapValue(x: number, y: number): number {
    return Math.max(0, 30 - (y - 60) * 3 + ((x * 7) % 5));
  }
}

test.each([
  { what: 'in the hills', reader: land, columns: [40], rows: [60] },
  {
    what: 'from the sea up',
    reader: new Coast(),
    columns: [40, 42, 44, 46],
    rows: [58, 61, 63, 65, 67, 68, 70],
  },
])(
  'neighbouring map pixels have equal heights along their common edge $what',
  ({ reader, columns, rows }) => {
    const pixels = columns.flatMap((px) => rows.map((py) => [px, py] as const));
    const heightsOf = (px: number, py: number) =>
      naturalHeights(reader, px, py, new Float32Array(RING_SIDE ** 2));
    const at = (column: number, row: number) => (column + 1) * RING_SIDE + row + 1;
    for (const [px, py] of pixels) {
      const here = heightsOf(px, py);
      const east = heightsOf(px + 1, py);
      const north = heightsOf(px, py - 1);
      for (let step = 0; step <= 128; step++) {
        expect(east[at(0, step)], `${px},${py}`).toBeCloseTo(here[at(128, step)]!, 3);
        expect(north[at(step, 0)], `${px},${py}`).toBeCloseTo(here[at(step, 128)]!, 3);
      }
    }
  },
);

test('the sea bed is lowered to the given depth, and the land beside it is not', () => {
  const bed = new SeaBed(new Coast());
  const lowered = (py: number, deepest?: number) => {
    // The western half is land; the height file has 30 m of water everywhere.
    const ringed = new Float32Array(RING_SIDE ** 2).fill(-30);
    const shore = (RING_SIDE * (RING_SIDE - 1)) / 2;
    ringed.fill(6, 0, shore);
    bed.lower(ringed, 40, py, deepest);
    const sea = ringed.subarray(shore);
    return { land: new Set(ringed.subarray(0, shore)), least: Math.max(...sea), most: Math.min(...sea) };
  };
  const [near, far, shallow] = [lowered(74), lowered(110), lowered(110, 60)];
  expect([near.land, far.land]).toEqual([new Set([6]), new Set([6])]);
  expect(far.most).toBeLessThan(near.most);
  expect([far.most >= -200, far.most < -120, far.least <= -30, shallow.most]).toEqual([
    true,
    true,
    true,
    -60,
  ]);
});

test('the distant terrain has nearly the heights of the detailed terrain', () => {
  const { vertices } = buildFarLand(land, {
    px: 40,
    py: 60,
    climates: new Uint8Array(FAR_CLIMATES_SIDE ** 2).fill(CLIMATE.Woodlands),
  });
  const points = new Float32Array(vertices);
  const heights = wild(40, 60).heights;
  let compared = 0;
  for (let at = 0; at < points.length; at += FAR_LAND_VERTICES.bytes / 4) {
    const [height, east, north] = [points[at]!, points[at + 1]!, points[at + 2]!];
    if (Math.min(east, north) < 0 || Math.max(east, north) > MAP_PIXEL_METRES) continue;
    compared++;
    const own = heights[heightIndex(Math.round(east / TILE_METRES), Math.round(north / TILE_METRES))]!;
    expect(Math.abs(own - height)).toBeLessThan(60);
  }
  expect(compared).toBeGreaterThan(20);
});

test('a valley under water is known to be low before its ground is built', () => {
  class Lowlands extends Slope {
    override getHeightMapValue(): number {
      return 14;
    }
  }
  const reader = new Lowlands();
  const lakes = Array.from({ length: 400 }, (_, px) => px).flatMap((px) => {
    const middle = naturalHeights(reader, px, 60)[65 * RING_SIDE + 65]!;
    return middle < 0 ? [hillyHeight(baseElevation(14), (px + 0.5) * 128, (WORLD_HEIGHT - 60.5) * 128)] : [];
  });
  expect(lakes.length).toBeGreaterThan(5);
  expect(Math.max(...lakes)).toBeLessThan(12);
});

test('no pool of a marsh is in a breach', () => {
  const climates = new Array<number>(9).fill(CLIMATE.Marsh);
  const isWet = (px: number, burnt: boolean) => {
    const { tiles } = wild(px, 60, { climates, burnt });
    return Array.from({ length: 15 }, (_, row) => tiles[tileIndex(64, 57 + row)]).includes(GROUND.Water);
  };
  const flooded = Array.from({ length: 12 }, (_, at) => 40 + at).filter((px) => isWet(px, false));
  expect(flooded.length).toBeGreaterThan(0);
  expect(flooded.filter((px) => isWet(px, true))).toEqual([]);
});

test('no burnt tree or crack is in the camp of the cultists at a breach', () => {
  const pieces = Array.from({ length: 20 }, (_, px) => wild(px + 30, 60, { burnt: true }).wayside).flat();
  const middle = MAP_PIXEL_METRES / 2;
  const inCamp = pieces.filter(
    ({ position: [x, , z] }) => Math.hypot(x - middle, z - middle + RITE_DISTANCE_M) < 11,
  );
  expect(new Set(inCamp.map(({ kind }) => kind))).toEqual(new Set(['tent']));
});

test("a place is level, the pixel's edge stays, and the ground between them has an even slope", () => {
  const samples = Float32Array.from({ length: 129 * 129 }, (_, index) => Math.floor(index / 129));
  flattenLocationRect(samples, 10, { xMin: 32, xMax: 96, yMin: 16, yMax: 64 });
  const at = (column: number, row: number) => samples[heightIndex(column, row)];
  expect([at(32, 16), at(96, 64), at(0, 40), at(50, 0), at(16, 40), at(16, 8), at(112, 96)]).toEqual([
    10, 10, 0, 50, 13, 14.5, 86.5,
  ]);
});

test('each tile between two surfaces shows the second one at the right corners', () => {
  const codes = tileCodeTable();
  const surfaces = tileSurfaces();
  for (const [pair, [base, next]] of [
    [GROUND.Water, GROUND.Earth],
    [GROUND.Earth, GROUND.Grass],
    [GROUND.Grass, GROUND.Stone],
  ].entries()) {
    for (let corners = 0; corners < 16; corners++) {
      const code = codes[pair * 16 + corners]!;
      const shown = [0, 1, 2, 3].map((corner) => surfaces[code * 4 + corner]);
      expect(shown).toEqual([1, 2, 4, 8].map((bit) => (corners & bit ? next : base)));
    }
  }
  expect(TRANSITIONS).toHaveLength(3);
});

test('a road leaves a map pixel where it enters the next, even when it passes a corner', () => {
  const planes: RoadPlanes = { roads: new Uint8Array(500_000), tracks: new Uint8Array(500_000) };
  const lay = (x: number, y: number, mask: number) => {
    planes.roads[y * 1000 + x] = mask;
  };
  // East from (40, 60), then from (41, 60) to the south-west and past the corner of (41, 61).
  lay(40, 60, 32);
  lay(41, 60, 2 | 1);
  lay(40, 61, 16);
  const ground = (x: number, y: number) => wild(x, y, { roads: roadMasksAt(planes, x, y) });
  // In some parts the road is still paved.
  const isRoad = (x: number, y: number, column: number, row: number) =>
    [GROUND.Track, GROUND.Cobbles].some(
      (way) => way === (ground(x, y).picture.surfaces[row * 256 + column]! & SURFACE_MASK),
    );
  expect(isRoad(40, 60, 255, 128)).toBe(true);
  expect(isRoad(41, 60, 0, 128)).toBe(true);
  expect(isRoad(41, 60, 0, 0)).toBe(true);
  expect(isRoad(40, 61, 255, 255)).toBe(true);
  expect(isRoad(41, 61, 0, 255)).toBe(true);
  expect(isRoad(41, 61, 128, 128)).toBe(false);
});

test.each([
  [40, 65],
  [42, 67],
  [52, 67],
])('a road crosses the edge of map pixel %i,%i without a step, though there is a cliff', (px, py) => {
  const coast = new Coast();
  const steepest = (hasRoad: boolean) => {
    const [below, above] = [8, 128].map((roads, north) =>
      buildGround(coast, new SeaBed(coast), {
        px,
        py: py - north,
        climates: new Array<number>(9).fill(CLIMATE.Woodlands),
        place: null,
        roads: hasRoad ? { roads, roadCorners: 0, paths: 0, pathCorners: 0 } : null,
        smoothRoads: true,
      }),
    );
    const rise = (at: number, { heights } = at < 128 ? below! : above!) =>
      heights[heightIndex(64, (at % 128) + 1)]! - heights[heightIndex(64, at % 128)]!;
    return Math.max(...Array.from({ length: 20 }, (_, step) => Math.abs(rise(118 + step)))) / TILE_METRES;
  };
  expect(steepest(false)).toBeGreaterThan(1.4);
  expect(steepest(true)).toBeLessThan(1);
});

test('a road stays dry through a lake, over a bridge and across the edge of the map pixel', () => {
  class Lake extends Slope {
    override getHeightMapValue(): number {
      return 6;
    }
  }
  const lake = new Lake();
  const roads = { roads: 32 | 2, roadCorners: 0, paths: 0, pathCorners: 0 };
  const [west, east] = [40, 41].map((px) =>
    buildGround(lake, new SeaBed(lake), {
      px,
      py: 60,
      climates: new Array<number>(9).fill(CLIMATE.Woodlands),
      place: null,
      roads,
    }),
  );
  for (let row = 0; row <= 128; row++) {
    expect(east!.heights[heightIndex(0, row)]).toBeCloseTo(west!.heights[heightIndex(128, row)]!, 3);
  }
  expect(west!.heights[heightIndex(128, 64)]).toBeGreaterThan(1);
  expect(west!.heights[heightIndex(128, 20)]).toBeLessThan(-1);
  const spans = west!.wayside.filter(({ kind }) => kind === 'stoneBridge');
  expect(spans.length).toBeGreaterThan(2);
  // The water continues below the deck.
  const [x, , z] = spans[Math.floor(spans.length / 2)]!.position;
  expect(groundHeightAt(west!.heights, x, z)).toBeLessThan(-1);
});

test('tiles laid by a place stay unchanged, and nothing grows on paving and beside houses', () => {
  const tiles = new Uint8Array(TILE_COUNT).fill(UNLAID);
  const built = new Uint8Array(TILE_COUNT);
  for (let column = 32; column < 96; column++) {
    for (let row = 32; row < 96; row++) {
      const hasHouse = row < 64;
      tiles[tileIndex(column, row)] = hasHouse ? GROUND.Grass : GROUND.Cobbles;
      built[tileIndex(column, row)] = Number(hasHouse);
    }
  }
  const rect = { xMin: 32, xMax: 96, yMin: 32, yMax: 96 };
  const {
    plants,
    tiles: result,
    heights,
    placeLevel,
  } = wild(40, 60, { place: { rect, tiles, built, port: false } });
  expect(result[tileIndex(40, 90)]).toBe(GROUND.Cobbles);
  expect(heights[heightIndex(33, 95)]).toBeCloseTo(placeLevel!, 4);
  expect(plants.length).toBeGreaterThan(0);
  for (let at = 0; at < plants.length; at += 7) {
    const inside = [plants[at]!, plants[at + 2]!].every((metres) => metres > 32 * 6.4 && metres < 96 * 6.4);
    expect(inside).toBe(false);
  }
});

test('the bank above a harbour is not drawn as a river', () => {
  const tiles = new Uint8Array(TILE_COUNT).fill(UNLAID);
  for (let column = 32; column < 96; column++) {
    for (let row = 32; row < 96; row++)
      tiles[tileIndex(column, row)] = row < 64 ? GROUND.Water : GROUND.Cobbles;
  }
  const rect = { xMin: 32, xMax: 96, yMin: 32, yMax: 96 };
  const place = { rect, tiles, built: new Uint8Array(TILE_COUNT), port: true };
  const { heights, picture } = wild(40, 60, { place });
  const heightsOfWater = Array.from({ length: 64 }, (_, step) => 64 + step).flatMap((quarterRow) => {
    const surface = picture.surfaces[quarterRow * SURFACE_SIDE + 128]! & SURFACE_MASK;
    return surface === GROUND.Water ? [heights[heightIndex(64, (quarterRow + 1) >> 1)]!] : [];
  });
  expect(heightsOfWater.length).toBeGreaterThan(50);
  expect(Math.max(...heightsOfWater)).toBeLessThan(RIVERS_FROM_M);
});

const SOFT = {
  wildernessMaximumDepth: 1,
  settlementMaximumDepth: 0.5,
  pathMaximumDepth: 0.25,
  roadBermRise: 0.5,
  roadBermsEnabled: true,
  basicRoadsIntegration: true,
};
test.each([
  { name: 'none where there may be none', sample: [-1, 0, 0, 1], options: SOFT, depth: 0 },
  { name: 'deep in the wild', sample: [0, 0, 0, 0], options: SOFT, depth: 0.75 },
  { name: 'shallow on a road', sample: [0, 1, 0, 0], options: SOFT, depth: 0.125 },
  {
    name: 'deeper beside a road, up to the limit',
    sample: [0, 0, 0, 1],
    options: SOFT,
    depth: 1,
  },
  {
    name: 'not deeper without roads',
    sample: [0, 0, 0, 1],
    options: { ...SOFT, basicRoadsIntegration: false },
    depth: 0.75,
  },
] as const)('depth of footprints: $name', ({ sample, options, depth }) => {
  expect(carveDepth(sample, 0.75, 0.25, 0.125, options)).toBe(depth);
});

test('regions pull the land to their level, and leave land out of reach unchanged', () => {
  const out = [0];
  const region = { x0: 10, x1: 20, y0: 10, y1: 20, reach: 5, level: () => 40 };
  expect(flattenTowardRegions([region], 30, 15, 90, out)).toBe(90);
  expect(out[0]).toBe(1);
  expect(flattenTowardRegions([region], 15, 15, 90, out)).toBe(40);
  expect(out[0]).toBe(0);
  // Land at the water's edge is not raised.
  expect(flattenTowardRegions([region], 15, 15, 8, out)).toBe(8);
});

test('heights fade out from the edge of the map into the open sea', () => {
  const outer = blendOuterGround({ getHeightMapValue: () => 100, getLargeMapData: () => [] });
  const heights = [2, 8, 14].map((far) => outer.getHeightMapValue(999 + far, 250));
  expect(heights).toEqual([100, 50, 0]);
});

test('footprints stay in place when the area moves, and are lost beyond its edge', () => {
  const rings = new DeformationRings(16, 1);
  rings.local.press(10, 4, 1, 1);
  const dents = () =>
    [...rings.local.dynamic.entries()].filter(([, level]) => level < 60).map(([at]) => [at % 16, at >> 4]);
  expect(dents()).toEqual([[10, 4]]);
  rings._scrollDynamic(3, -5);
  expect(dents()).toEqual([[7, 9]]);
  rings._scrollDynamic(8, 0);
  expect(rings.local.hasDeformation).toBe(false);
  expect(rings.refillRemainder).toBe(0);
});

test('snow fills old footprints, also while the player leaves new ones', () => {
  const rings = new DeformationRings(16, 16);
  rings.local.press(4, 2, 1, 1);
  rings.mid.press(4, 2, 1, 1);
  for (let step = 0; step < 200; step++) {
    rings.local.press(12, 12, 1, 1);
    rings.refill(50);
  }
  expect([rings.local.dynamic[2 * 16 + 4], rings.mid.hasDeformation]).toEqual([255, false]);
});
