/*
 * Checks the arithmetic behind the renderer by calling its modules and comparing numbers, with no
 * graphics context. The tests go from the camera and culling over sky and light to the index and
 * vertex data of ground and models. Where a constructor wants a `gl`, it gets a proxy that answers
 * every call with an empty object. The batch tests share `sheets` and `placeOf`, which invent a
 * place for a texture from its key, and `runToEnd` drives the builder to its result. Random input
 * comes from a fixed seed, so a failure can be repeated.
 */
import { expect, test } from 'vitest';
import { seededRandom } from '../core/random';
import { runToEnd } from '../core/steps';
import type { MutableVec3, Vec3 } from '../core/units';
import { airOf } from '../land/weather/weather';
import { CullableObject, CullingSet } from './cullingSet';
import { figureSide } from './figures/figures';
import { FrameUniforms } from './frameBlock';
import { powChainGlsl } from './lights/enhancedLighting';
import { FrameLight } from './lights/frameLight';
import { buildBatch, MODEL_VERTICES, pairKeyRemap } from './models/staticBatch';
import { Nearest } from './nearest';
import { Daylight } from './outdoors/daylight';
import { type CloudState, meteorTimes, smoothCloudState } from './outdoors/enhancedSky';
import { groundNumbers } from './outdoors/groundGlsl';
import { buildGroundIndices, type IndexRange } from './outdoors/groundMesh';
import type { SheetPlace } from './textures/sheets';
import { chaseEye, quantise } from './travelView';
import { View } from './view';

test('a camera that looks north has the east on its right, and sees only what is ahead', () => {
  const view = new View();
  view.set({ position: [10, 2, 10], yaw: 0, pitch: 0, roll: 0, fieldOfView: 1 }, 1.6, 1000);
  // Multiplies the column-major matrix by (x, y, z, 1). Rows 0, 1 and 3 give x, y and w; the depth
  // in row 2 is not needed. Dividing by w gives the place on the screen.
  const onScreen = (x: number, y: number, z: number) => {
    const m = view.matrix;
    const clip = [0, 1, 3].map((row) => m[row]! * x + m[4 + row]! * y + m[8 + row]! * z + m[12 + row]!);
    return [clip[0]! / clip[2]!, clip[1]! / clip[2]!];
  };
  // The matrix takes points relative to the camera: one to the east, one up, ten ahead. As a place
  // in the world, (1, 1, 10) would lie to the west of the camera and below it.
  const [x, y] = onScreen(1, 1, 10);
  expect(x).toBeGreaterThan(0);
  expect(y).toBeGreaterThan(0);
  const sees = (x: number, z: number) => view.seesBox(Float32Array.of(0, 0, 0, 1, 3, 1), [x, 0, z]);
  // In order: 20 ahead, 40 behind, 50 to the side but just 2 ahead, and 1990 ahead, which is past
  // the 1000 given to `set`.
  expect([sees(10, 30), sees(10, -30), sees(60, 12), sees(10, 2000)]).toEqual([true, false, false, false]);
});

/**
 * The least that a `CullableObject` needs to exist: there is nothing to release.
 */
class Post extends CullableObject {
  release(): void {}
}

test('a frame finds what is in view, nearest first, also after things were removed, hidden or moved with the origin', () => {
  const view = new View();
  view.set({ position: [0, 2, 0], yaw: 0, pitch: 0, roll: 0, fieldOfView: 1 }, 1.6, 1000);
  // They stand at z = 200, 190 and so on down to -190, added farthest first, so the order of
  // adding cannot pass for the sorted one. Index 3 is at 170, index 4 at 160, index 10 at 100.
  const things = Array.from({ length: 40 }, (_, index) => new Post([0, 0, 200 - index * 10]));
  const standings = new CullingSet(true);
  for (const thing of things) standings.add(thing, [0, 0, 0, 1, 3, 1]);
  // Hidden before the first search, while index 4 is hidden after one, so both cases are covered.
  things[3]!.visible = false;
  const found = () => {
    standings.find(view);
    const { inSight } = standings;
    return Array.from({ length: inSight.count }, (_, place) => inSight.at(place).origin[2]);
  };
  // The expected places from 0 to `last` in steps of ten. What stands at negative z is behind the
  // camera and must not be found.
  const upTo = (last: number, ...without: number[]) =>
    Array.from({ length: last / 10 + 1 }, (_, index) => index * 10).filter((z) => !without.includes(z));
  expect(found()).toEqual(upTo(200, 170));
  things[4]!.visible = false;
  expect(found()).toEqual(upTo(200, 160, 170));
  // The second deletion of the same thing reports false and must do no harm.
  expect([standings.delete(things[10]!), standings.delete(things[10]!)]).toEqual([true, false]);
  expect(found()).toEqual(upTo(200, 100, 160, 170));
  // Everything moves by -95, so 200 becomes 105 and 110 becomes 15. The thing at 100 would now be
  // at 5, but was deleted; 65 and 75 are the two hidden ones.
  standings.offsetOrigin(0, -95);
  expect(found()).toEqual([15, 25, 35, 45, 55, 85, 95, 105]);
});

test.each([
  { name: 'between the camera and the player', feet: [0.1, 0, 1.2], fades: true },
  { name: 'beside the line between them', feet: [1.4, 0, 1.2], fades: false },
  { name: 'beside the player', feet: [0.5, 0, 2.8], fades: false },
  { name: 'beyond the player', feet: [0, 0, 5], fades: false },
  { name: 'far below the camera', feet: [0, -4, 1.2], fades: false },
] as const)('in third person, somebody $name fades: $fades', ({ feet, fades }) => {
  const view = new View();
  const camera = { position: [0, 1.8, 0] as MutableVec3, yaw: 0, pitch: 0, roll: 0, fieldOfView: 1 };
  view.set({ ...camera, subject: [0, 1.7, 3] }, 1.6, 1000);
  expect(view.opacityAt(feet, 0.8, 1.8) < 0.5).toBe(fades);
  // The same view without a subject: nobody may fade, so the subject of the last `set` must not
  // linger.
  view.set(camera, 1.6, 1000);
  expect(view.opacityAt(feet, 0.8, 1.8)).toBe(1);
});

// A view keeps its `version` through small movements, and results found with its `wide` volume
// stay in use meanwhile. So whatever an exact view from the new place sees must already lie within
// `wide` of the old one.
test('cached visibility results contain everything that the camera sees', () => {
  const chance = seededRandom(7);
  const within = (reach: number) => (chance() * 2 - 1) * reach;
  const [before, now] = [new View(), new View()];
  // A box without size is a point, the strictest case: no extent helps it to touch the volume.
  const point = Float32Array.of(0, 0, 0, 0, 0, 0);
  let [held, seen] = [0, 0];
  for (let round = 0; round < 300; round++) {
    const camera = {
      position: [0, 2, 0] as MutableVec3,
      yaw: within(3),
      pitch: within(1.2),
      roll: 0,
      fieldOfView: 1.1,
    };
    before.set(camera, 1.7, 1000);
    const { version } = before;
    // Small enough that the version often survives, as the count of `held` at the end demands.
    camera.yaw += within(0.08);
    camera.pitch += within(0.05);
    camera.position[0] += within(0.45);
    before.set(camera, 1.7, 1000);
    // With a new version the cached results would be found again, so there is nothing to compare.
    if (before.version !== version) continue;
    held++;
    now.set(camera, 1.7, 1000);
    for (let thing = 0; thing < 200; thing++) {
      const at: Vec3 = [within(40), within(30), within(40)];
      if (!now.seesBox(point, at)) continue;
      seen++;
      expect(before.wide.seesBox(point, at)).toBe(true);
    }
  }
  // Without these two limits the test would pass without a single comparison if the version
  // changed every time or nothing came into view.
  expect(held).toBeGreaterThan(50);
  expect(seen).toBeGreaterThan(500);
});

// The rows fit one rule: take `towardsEye - yaw` in eighths of a turn, round it and wrap it to
// 0..7. In the third row, (-0.14 - 3) / 0.785 is about -4, which wraps to 4. In the last, ten
// whole turns fall away and -1 wraps to 7.
test.each([
  { name: 'it faces the eye', yaw: 0, towardsEye: 0, side: 0 },
  { name: 'it turns to its own left', yaw: -Math.PI / 2, towardsEye: 0, side: 2 },
  { name: 'its back is seen', yaw: 3, towardsEye: -0.14, side: 4 },
  { name: 'yaws run on past a whole turn', yaw: 20 * Math.PI, towardsEye: -Math.PI / 4, side: 7 },
])('a figure shows side $side if $name', ({ yaw, towardsEye, side }) => {
  expect(figureSide(yaw, towardsEye)).toBe(side);
});

test('shooting stars fall at the same times for all players, however the night is divided', () => {
  const night = meteorTimes('x', 20, 28);
  // Two empty lists would also be equal, so there have to be some first.
  expect(night.length).toBeGreaterThan(10);
  // Cutting the night at 23.4 must neither lose a star nor show one twice, and the times run on
  // past 24.
  expect([...meteorTimes('x', 20, 23.4), ...meteorTimes('x', 23.4, 28)]).toEqual(night);
  expect(meteorTimes('x', 28, 20)).toEqual([]);
});

test('clouds blend from their last state to the target', () => {
  const clouds = (value: number): CloudState => ({
    cover: value,
    soft: value,
    grey: value,
    wind: [value, value],
    lit: [value, value, value],
    shade: [value, value, value],
  });
  expect(smoothCloudState(clouds(1), clouds(3), 0)).toEqual(clouds(1));
  // With a time constant of 0 the target is reached at once.
  expect(smoothCloudState(clouds(1), clouds(3), 5, 0)).toEqual(clouds(3));
  // After one time constant, 1/e of the difference is left: 3 - 2 / 2.718 is about 2.26.
  expect(smoothCloudState(clouds(1), clouds(3), 12, 12).wind[1]).toBeCloseTo(3 - 2 / Math.E);
});

test('after sleeping from noon until midnight, clouds are not lit as at noon', () => {
  // Every property is a function that returns an empty object, which is enough to construct the
  // uniforms.
  const gl = new Proxy({}, { get: () => () => ({}) });
  // Both hours go through the same `FrameLight`, with a step of 1/60 second. Blending by that step
  // alone would leave the clouds almost as they were at noon, so the jump of the clock has to be
  // noticed.
  const light = new FrameLight(new FrameUniforms({ gl } as never));
  const view = new View();
  const litAt = (hour: number) => {
    const surroundings = { kind: 'outdoors' } as const;
    const air = airOf('cloudy');
    const now = {
      minutes: hour * 60,
      seconds: 0,
      season: 'summer',
      air,
      surroundings,
      submerged: false,
    } as const;
    light.write(view, now, { seconds: 0, step: 1 / 60, landDistance: 3, haze: 1, waterSight: 9 });
    return light.clouds!.lit[1];
  };
  const noon = litAt(12);
  expect(litAt(24)).toBeLessThan(noon / 2);
});

test('light outdoors changes smoothly over the whole day, and is never black', () => {
  const light = new Daylight();
  let last = Number.NaN;
  // Runs up to and including 1440, so the step into midnight is checked as well. `last` starts as
  // NaN and is not compared at minute 0.
  for (let minute = 0; minute <= 1440; minute++) {
    light.set(minute, airOf('cloudy'));
    const sum = light.fromAbove[1] + light.sunlight[1];
    expect(sum).toBeGreaterThan(0.04);
    if (minute > 0) expect(Math.abs(sum - last)).toBeLessThan(0.06);
    last = sum;
  }
});

test('powChainGlsl refuses an exponent that is not an integer', () => {
  expect(() => powChainGlsl('p', 2.5)).toThrow(
    'powChainGlsl: the exponent must be a positive integer, got 2.5',
  );
});

test('the camera of a journey is behind and above the traveller', () => {
  // Rounded, the eye is 8 west of the traveller, who looks east, and 8 above. So 8 is the distance
  // along the ground, and 45 degrees adds as much in height. Were it the length of the line to the
  // eye, both would be 5.7.
  const eye = chaseEye([10, 5, 20], Math.PI / 2, Math.PI / 4, 8);
  expect(eye.map((value) => Math.round(value))).toEqual([2, 13, 20]);
  expect([quantise(4, 0.5), quantise(1, 3)]).toEqual([0.25, 4]);
});

test('the list of things in view is sorted by distance, and keeps nothing of the last frame', () => {
  const nearest = new Nearest<number>();
  // 71 is prime, so the first list has 70 different distances in mixed order. The second is
  // shorter and has 5 twice: leftovers of the first would show in it, and equal distances must
  // both survive.
  for (const distances of [Array.from({ length: 70 }, (_, i) => (i * 37) % 71), [5, 0, 5, 3]]) {
    nearest.clear();
    // Each item is its own distance, so one sorted list checks both `at` and `distanceAt`.
    for (const distance of distances) nearest.add(distance, distance);
    const found = Array.from({ length: nearest.count }, (_, place) => nearest.at(place));
    expect(found).toEqual(distances.toSorted((a, b) => a - b));
    expect(found.map((_, place) => nearest.distanceAt(place))).toEqual(found);
  }
});

test('every level of detail covers the whole map pixel with triangles that face up', () => {
  const { indices: packed, levels } = buildGroundIndices();
  // Keeps the low 16 bits, the vertex number. The last grid vertex is 129 * 129 - 1 = 16640, so it
  // fits.
  const indices = packed.map((index) => index & 0xffff);
  const areaOf = ({ first, count }: IndexRange, step: number) => {
    let area = 0;
    for (let at = first; at < first + count; at += 3) {
      const corners = [0, 1, 2].map((corner) => indices[at + corner]!);
      // Skirts have vertices after the grid.
      if (corners.some((index) => index >= 129 * 129)) continue;
      // Vertices are numbered along z first: 130 is x = 1, z = 1.
      const [a, b, c] = corners.map((index) => ({ x: Math.floor(index / 129), z: index % 129 }));
      // Twice the signed area, from the cross product. A triangle that is turned over gives a
      // negative number, so the comparison below checks size and direction together.
      const twice = (b!.x - a!.x) * (c!.z - a!.z) - (c!.x - a!.x) * (b!.z - a!.z);
      if (twice !== step * step) throw new Error(`triangle ${at} is ${twice} large`);
      area += twice / 2;
    }
    return area;
  };
  for (const { whole, square, step } of levels) {
    // 129 vertices along a side enclose 128 cells. Together with the check of each triangle, the
    // right sum means that none is missing or surplus.
    expect(areaOf(whole, step)).toBe(128 * 128);
    expect(areaOf(square, step)).toBe(32 * 32);
    // The sea uses the same range without the skirt.
    for (const { first, surface, count } of [whole, square]) {
      // The first index of a skirt must come exactly after `surface` indices, so that drawing just
      // that many leaves the skirt out.
      const hangs = Array.from(indices.subarray(first, first + count), (index) => index >= 129 * 129);
      expect(hangs.indexOf(true)).toBe(surface);
    }
  }
});

const sheets = [0, 1].map((index) => ({
  index,
  width: 64,
  height: 64,
  texture: {},
  room: 1,
  most: 1,
  layers: [],
}));
/**
 * Even records go to sheet 0 and odd ones to sheet 1, the layer is the record, and record 0 alone
 * has holes: `20_9` gives sheet 1, layer 9.
 */
const placeOf = (key: string): SheetPlace => {
  const record = Number(key.split('_')[1]);
  return {
    sheet: sheets[record % 2]!,
    layer: record,
    frames: 1,
    framesPerSecond: 0,
    glows: false,
    holes: record === 0,
  };
};

test('a batch has one run for each texture size, those with holes last, with the textures of its season', () => {
  // A wall, and a nail in it.
  const wall = (textureRecord: number) => ({
    positions: new Float32Array([0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 0, 0.1, 0, 0, 0, 0.1, 0]),
    normals: new Float32Array(18),
    uvs: new Float32Array(12),
    indices: new Uint32Array([0, 1, 2, 3, 4, 5]),
    subMeshes: [{ textureArchive: 20, textureRecord, startIndex: 0, primitiveCount: 2 }],
  });
  const moved = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 5, 6, 7, 1];
  const meshes = [0, 1, 2, 4].map((record) => ({ mesh: wall(record), matrix: moved }));
  // Swaps record 4 for 9, which also moves it from sheet 0 to sheet 1, so a swap made too late
  // would show in the runs.
  const keyOf = pairKeyRemap(new Map([['20_4', '20_9']]));
  const { runs, far, box, vertices } = runToEnd(buildBatch(meshes, placeOf, keyOf));
  // Each wall has 6 indices. Records 1 and 9 share sheet 1, hence 12; record 2 is solid on sheet
  // 0; record 0 has holes and comes last.
  expect(runs.map(({ sheet, firstIndex, count }) => [sheet.index, firstIndex, count])).toEqual([
    [1, 0, 12],
    [0, 12, 6],
    [0, 18, 6],
  ]);
  // The nails are left out of the far version.
  expect(far).toMatchObject({ solid: { firstIndex: 24, count: 9 }, holed: { firstIndex: 33, count: 3 } });
  // The wall is 1 wide, 1 high and flat, moved by (5, 6, 7): lowest corner first, then the
  // highest.
  expect([...box]).toEqual([5, 6, 7, 6, 7, 7]);
  // Vertex 6 is the first of the second wall in the sheet 1 run, the one whose texture was
  // swapped. A vertex takes 28 bytes, and byte 24 holds the layer.
  expect(new Uint8Array(vertices)[6 * 28 + 24]).toBe(9);
  // Each cell can be drawn alone.
  const apart = [0, 60].map((x) => ({
    mesh: wall(2),
    matrix: [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, x, 0, x, 1],
  }));
  const { runs: parts, cells } = runToEnd(buildBatch(apart, placeOf, keyOf));
  // Ten limits for nine cells: cell `c` runs from entry `c` to entry `c + 1`. The wall at (0, 0)
  // fills the first cell, the one at (60, 60) the last, and those between are empty.
  expect(parts[0]!.cells).toEqual([0, 6, 6, 6, 6, 6, 6, 6, 6, 12]);
  // Six numbers for each cell, a box as above: entry 3 is the highest x of the first cell, entry
  // 48 the lowest x of the ninth.
  expect([cells[3], cells[8 * 6]]).toEqual([1, 60]);
});

test('the faces of a large or stretched model are lit from the right side', () => {
  // A roof that rises northwards, four times as high as it was drawn.
  const roof = {
    positions: new Float32Array([0, 0, 0, 0, 1, 1, 1, 0, 0]),
    normals: new Float32Array([0, 0, 0].flatMap(() => [0, Math.SQRT1_2, -Math.SQRT1_2])),
    uvs: new Float32Array(6),
    indices: new Uint32Array([0, 1, 2]),
    subMeshes: [{ textureArchive: 20, textureRecord: 1, startIndex: 0, primitiveCount: 1 }],
  };
  // Normals need the inverse scale: (0, 1, -1) becomes (0, 1/12, -1/3), which points along (0, 1,
  // -4). Multiplied by the matrix itself it would be (0, 12, -3) and point almost straight up.
  const matrix = [3, 0, 0, 0, 0, 12, 0, 0, 0, 0, 3, 0, 0, 0, 0, 1];
  const { vertices } = runToEnd(buildBatch([{ mesh: roof, matrix }], placeOf, pairKeyRemap(new Map())));
  // Normals are stored as signed bytes, with 127 for 1 and fractions cut off: 127 / 4.12 gives 30,
  // and 4 * 127 / 4.12 gives 123.
  const [x, y, z] = new Int8Array(vertices, MODEL_VERTICES.at.normal, 3);
  expect([x, y, z]).toEqual([
    0,
    Math.trunc(127 / Math.hypot(1, 4)),
    -Math.trunc((127 * 4) / Math.hypot(1, 4)),
  ]);
});

test('an island west of the map has its own ground page, and its clouds continue over the border', () => {
  const climates = [9, 8, 7, 6, 5, 4, 3, 2, 1];
  const [own, five, four] = groundNumbers(191, -20, 100, climates);
  expect([own & 255, (own >> 8) & 7, own >> 11]).toEqual([191, 4, 3]);
  // Reads four bits at a time, lowest first. Nine climates are split into five and four: the first
  // number is 0x56789, the second 0x1234.
  const packed = (number: number, count: number) =>
    Array.from({ length: count }, (_, at) => (number >> (at * 4)) & 15);
  expect([...packed(five, 5), ...packed(four, 4)]).toEqual(climates);
});
