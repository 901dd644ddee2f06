/*
 * Checks the water from its parts up to the whole world: distance fields, the bed, baked map
 * pixels, the split between the map and the waters outside it, and the islands. The baking tests
 * give `bakeWaterTile` a fresh mask and then question that mask, as baking leaves the fine water
 * plane in it. Their height sources return the same value everywhere, so differences within a map
 * pixel can only come from the plane.
 */
import { expect, test } from 'vitest';
import { CLIMATE } from '../../core/codes/places';
import { bakeWaterTile, type WaterBakeJob } from './bakeWaterTile';
import { chamferDistanceField } from './chamfer';
import { DEEP_WATERS, islandForCell } from './islands';
import { FLOOR_POINTS, FLOOR_QUADS, waterFloorHeightAt } from './waterFloor';
import { WaterMask } from './waterMask';
import { WaterMaskComposite } from './waterMaskComposite';

test('distances increase from the clear cells, and are 0 if no cell is clear', () => {
  const ring = [1, 1, 1, 1, 0, 1, 1, 1, 1];
  // A diagonal step costs 4/3 of a straight one; the field holds 32-bit floats, so the expected
  // value is rounded likewise.
  const corner = Math.fround(4 / 3);
  expect([...chamferDistanceField(ring, 3, 3)]).toEqual([corner, 1, corner, 1, 0, 1, corner, 1, corner]);
  expect([...chamferDistanceField([1, 1, 1, 1], 2, 2)]).toEqual([0, 0, 0, 0]);
  // The end of a row is not next to the beginning of the following one.
  expect([...chamferDistanceField([1, 1, 0, 1, 1, 1], 3, 2)]).toEqual([
    2,
    1,
    0,
    Math.fround(7 / 3),
    corner,
    1,
  ]);
});

test('the bed is interpolated on the right triangle of each quad, and only under water', () => {
  const vertexLocalY = new Float32Array(FLOOR_POINTS * FLOOR_POINTS);
  vertexLocalY[1] = -8;
  const floorQuadWater = new Uint8Array(FLOOR_QUADS * FLOOR_QUADS);
  floorQuadWater[0] = 1;
  const floor = { vertexLocalY, floorQuadWater };
  // Quads are 12.8 m wide; the second point eastwards is deep.
  expect(waterFloorHeightAt(floor, 12.79, 0)).toBeCloseTo(-8, 1);
  // Here a = 0.25 and b = 0.75, so the north-west triangle counts and the deep south-east corner
  // does not; bilinear interpolation would give -0.5.
  expect(waterFloorHeightAt(floor, 3.2, 9.6)).toBeCloseTo(0);
  expect(waterFloorHeightAt(floor, 13, 1)).toBeNull();
  expect(waterFloorHeightAt(floor, -1, 0)).toBeNull();
  expect(waterFloorHeightAt({ vertexLocalY: null }, 1, 1)).toBeNull();
});

const job = (samples: Float32Array): WaterBakeJob => ({
  px: 10,
  py: 10,
  samples,
  tilemap: new Uint8Array(16384),
  tilemapBytes: new Uint8Array(16384),
  climates: [1, 2, 3, 4, CLIMATE.Sea, 6, 7, 8, 9],
  waterDepth: 6,
  spawnSurfaces: false,
});
/** Heights column by column; the western half is under water. */
const halfWet = Float32Array.from({ length: 129 * 129 }, (_, index) => (index < 64 * 129 ? -2 : 2));

test.each([
  { name: 'the sea beside it', sea: true, ocean: true, fallback: false },
  { name: 'a pond of its own', sea: false, ocean: false, fallback: true },
])('a map pixel that is half under water, with $name', ({ sea, ocean, fallback }) => {
  // On the coarse map 0 counts as sea and 50 as land.
  const heights = { getHeightMapValue: () => (sea ? 0 : 50), getLargeMapData: () => [] };
  const mask = new WaterMask(heights);
  const result = bakeWaterTile(job(halfWet), mask);
  expect(result).toMatchObject({ ocean, fallback, biomeClimateIndex: 1 });
  expect(result.floor !== null).toBe(ocean);
  expect(result.cap.hide).toBe(false);
  expect(result.cap.tilemap?.[0]).toBe(ocean ? 255 : undefined);
  expect(result.planes).toHaveLength(1);
  expect([mask.isWaterAt(10, 10, 100, 400), mask.isWaterAt(10, 10, 700, 400)]).toEqual([true, false]);
  // The ground rises out of the water between columns 63 and 64, at 403 to 410 m, so the shore is
  // about 20 m away.
  expect(mask.sampleDistanceMeters(10, 10, 390, 400)).toBeLessThan(30);
});

test('the open sea has room for creatures and no shore near by', () => {
  const sea = new WaterMask({ getHeightMapValue: () => 0 });
  const deep = new Float32Array(129 * 129).fill(-30);
  const { surface } = bakeWaterTile({ ...job(deep), spawnSurfaces: true }, sea);
  expect(surface?.spots.length).toBeGreaterThan(0);
  // The map pixel's own edge is only 400 m away, so a larger distance shows that it does not count
  // as a shore.
  expect(sea.sampleLocalEdgeDistanceMeters(10, 10, 400, 400)).toBeGreaterThan(500);
});

test('a shore on the next map pixel counts for the distance', () => {
  const sea = new WaterMask({ getHeightMapValue: () => 0 });
  const [deep, beach] = [-30, 3].map((height) => new Float32Array(129 * 129).fill(height));
  // Land to the north.
  const neighbours = Array.from({ length: 9 }, (_, place) => (place === 7 ? beach! : null));
  bakeWaterTile({ ...job(deep!), neighbours }, sea);
  // Below a quarter of a map pixel the fine distance is returned as it is; further out the coarse
  // map, which is all sea here, raises it to ten map pixels.
  const away = (z: number) => sea.sampleDistanceMeters(10, 10, 400, z);
  expect(away(800)).toBeLessThan(40);
  expect(away(400)).toBeGreaterThan(350);
});

test('each frame of the world has its own water', () => {
  const dry = { getHeightMapValue: () => 50, getLargeMapData: () => [] };
  const composite = new WaterMaskComposite(new WaterMask(dry), new WaterMask(dry));
  const plane = { px: 3, py: 3, cells: new Uint8Array(4096).fill(1), distance: new Float32Array(4096) };
  // The plane without `f` goes to the mask of the map. `f` and position must agree, as planes are
  // stored by `f` but looked up by position.
  composite.adoptPlanes([plane, { ...plane, f: 'ether', px: -5 }]);
  expect(composite.mapPixelHasWaterCells(3, 3)).toBe(true);
  expect(composite.mapPixelHasWaterCells(-5, 3)).toBe(true);
  expect(composite.bay.mapPixelHasWaterCells(-5, 3)).toBe(false);
});

test('the haven is always at the same place; no island reaches out of its cell or shares its name', () => {
  const cells = Array.from({ length: DEEP_WATERS.columns * DEEP_WATERS.rows }, (_, index) =>
    islandForCell(index % DEEP_WATERS.columns, Math.floor(index / DEEP_WATERS.columns), `${index}`),
  );
  const islands = cells.filter((island) => island !== null);
  expect(islands.length).toBeGreaterThan(100);
  expect(new Set(islands.map(({ name }) => name)).size).toBe(islands.length);
  // Matching a list also checks its length: there is exactly one haven.
  expect(islands.filter(({ haven }) => haven)).toMatchObject([
    { name: 'Vuredodid', kind: 'port', r: 1, peak: 12, good: null },
  ]);
  for (const { cx, px, r, kind, good } of islands) {
    // Cells are 10 map pixels wide; this is the island's middle, counted from the west side of its
    // own cell.
    const inCell = px - DEEP_WATERS.x0 - cx * 10;
    expect(inCell - r).toBeGreaterThanOrEqual(0);
    expect(inCell + r).toBeLessThan(10);
    expect(good !== null).toBe(kind === 'wild');
  }
  expect(islandForCell(-1, 0, '')).toBeNull();
});
