/*
 * Checks wilderness layouts from their documents to the finished ground. The first tests read
 * layouts and write them back, to show that reading loses nothing. The next place a site by hand
 * on simple made-up land, build the ground of one or more map pixels through `groundWith`, and
 * look at its heights, tiles and plants. The last two let `WildSites` choose the sites from planes
 * with one byte for each map pixel of the world. Several tests first make sure that there is
 * something to compare, since a loop over nothing would pass.
 */
import { expect, test } from 'vitest';
import { GROUND } from '../../core/codes/ground';
import { CLIMATE } from '../../core/codes/places';
import { groundHeightAt, heightIndex, tileIndex } from '../../core/groundGrid';
import { MAP_PIXEL_METRES, TILE_METRES, TILES_PER_PIXEL, WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import { buildFarLand, FAR_CLIMATES_SIDE, FAR_LAND_VERTICES } from '../ground/farLand';
import { buildGround, type GroundRequest } from '../ground/ground';
import { RangedHeights } from '../ground/heightSource';
import { SeaBed } from '../water/seaBed';
import {
  isRockOrMountainLayout,
  WILDERNESS_LAYOUT_NAMES,
  wildernessLayout,
  wildernessLayoutText,
} from './catalogue';
import { type LayoutObject, readWildernessLayout } from './layout';
import { pressedRocks } from './press';
import { type WildSite, WildSites } from './sites';

/**
 * The order of the keys matters: `document` and the round trip below write the tags in this order,
 * which has to be that of the real documents.
 */
const FIELDS = {
  type: '1',
  objectID: '0',
  name: '216.10',
  posX: '-6.694596E-05',
  posY: '-82932.24',
  posZ: '0',
  scaleX: '1171118',
  scaleY: '1',
  scaleZ: '1',
  rotW: '0',
  rotX: '0',
  rotY: '0',
  rotZ: '0',
};
function document(changed: Partial<typeof FIELDS> = {}, end = '\n'): string {
  const fields = Object.entries({ ...FIELDS, ...changed }).map(
    ([tag, value]) => `\t\t<${tag}>${value}</${tag}>`,
  );
  const lines = ['<locationPrefab>', '\t<height>3</height>', '\t<width>2</width>', '\t<object>', ...fields];
  return [...lines, '\t</object>', '</locationPrefab>', ''].join(end);
}

test('a layout is read with any line ends', () => {
  const layout = readWildernessLayout('X', document());
  expect(readWildernessLayout('X', document({}, '\r\n'))).toEqual(layout);
  expect(layout).toMatchObject({ layoutName: 'X', height: 3, width: 2 });
  expect(layout.objects).toHaveLength(1);
  expect(layout.objects[0]).toMatchObject({
    name: '216.10',
    flat: { archive: 216, record: 10 },
    posX: Math.fround(-0.00006694596),
    posY: Math.fround(-82932.24),
    scaleX: 1171118,
  });
});

test.each([
  ['a model named like a flat', document({ type: '0' }), 'line 18: "216.10" is of the other type'],
  ['a number with a comma', document({ posZ: '1,5' }), 'line 10: posZ cannot be "1,5"'],
  [
    'an end that is missing',
    document().replace('</locationPrefab>', ''),
    '</locationPrefab> should stand here',
  ],
  [
    'no objects',
    '<locationPrefab><height>1</height><width>1</width></locationPrefab>',
    '<object> should stand',
  ],
])('refuses %s, with its position', (_, text, fault) => {
  expect(() => readWildernessLayout('X', text)).toThrow(fault);
});

/** As the documents write numbers: at most seven digits, small ones with an exponent. */
function written(value: number): string {
  if (value === 0) return '0';
  // `Number` drops the zeros that `toPrecision` adds: 3 gives `3.000000`, then `3`. The seven
  // digits also hide single-precision noise: -82932.2421875 becomes -82932.24.
  if (Math.abs(value) >= 1e-4) return String(Number(value.toPrecision(7)));
  // The exponent gets two digits and a capital: -6.694596e-5 becomes -6.694596E-05. The last
  // replacement is for exponents that have two digits already.
  return value
    .toExponential(6)
    .replace(/e-(\d)$/, 'E-0$1')
    .replace('e', 'E');
}

test('all layouts can be written back without a change', () => {
  const objects: LayoutObject[] = [];
  for (const name of WILDERNESS_LAYOUT_NAMES) {
    const layout = wildernessLayout(name);
    // Names that end in r and a digit belong to documents with plain line feeds, the others to
    // documents with carriage returns too. The exact text is compared, so this must match.
    const end = /r\d$/.test(name) ? '\n' : '\r\n';
    const lines = [
      '<locationPrefab>',
      `\t<height>${layout.height}</height>`,
      `\t<width>${layout.width}</width>`,
    ];
    for (const object of layout.objects) {
      lines.push('\t<object>');
      for (const field of Object.keys(FIELDS) as (keyof typeof FIELDS)[]) {
        const value = object[field];
        lines.push(`\t\t<${field}>${typeof value === 'number' ? written(value) : value}</${field}>`);
      }
      lines.push('\t</object>');
    }
    expect([...lines, '</locationPrefab>', ''].join(end)).toBe(wildernessLayoutText(name));
    if (isRockOrMountainLayout(name)) expect(layout.objects.every(({ type }) => type === 0)).toBe(true);
    objects.push(...layout.objects);
  }
  const names = (type: number) =>
    new Set(objects.filter((object) => object.type === type).map(({ name }) => name));
  expect([WILDERNESS_LAYOUT_NAMES.length, objects.length, names(0).size, names(1).size]).toEqual([
    65, 1739, 118, 62,
  ]);
  expect(WILDERNESS_LAYOUT_NAMES.filter(isRockOrMountainLayout)).toHaveLength(42);
});

test('a variant is its rock field with each rock turned in place', () => {
  for (const name of WILDERNESS_LAYOUT_NAMES.filter((one) => /Rocks.*r\d$/.test(one))) {
    const base = wildernessLayout(name.replace(/r\d$/, '')).objects;
    const { objects } = wildernessLayout(name);
    expect(objects).toHaveLength(base.length);
    for (const [index, object] of objects.entries()) {
      const { rotW, rotX, rotY, rotZ, ...rest } = object;
      expect(base[index]).toMatchObject(rest);
      // The inclination does not change.
      const lean = ({ rotX: x, rotZ: z }: Pick<LayoutObject, 'rotX' | 'rotZ'>) => x * x + z * z;
      // For a unit quaternion, x² + z² depends only on how far the upright axis leans, so a turn
      // about the vertical leaves it unchanged. The check of the length below makes this reading
      // valid.
      expect(lean({ rotX, rotZ })).toBeCloseTo(lean(base[index]!), 4);
      expect(Math.hypot(rotW, rotX, rotY, rotZ)).toBeCloseTo(1, 5);
    }
  }
});

class Plain extends RangedHeights {
  getHeightMapValue(): number {
    return 60;
  }
  getLargeMapData(): number[][] {
    return Array.from({ length: 5 }, () => new Array<number>(5).fill(128));
  }
}
const plain = new Plain();
/**
 * Builds one map pixel with woodlands all round and neither place nor roads. `more` is spread
 * last, so it overrides these defaults.
 */
const groundWith = (
  px: number,
  py: number,
  wilds: readonly WildSite[],
  land: RangedHeights = plain,
  more: Partial<GroundRequest> = {},
) =>
  buildGround(land, new SeaBed(land), {
    px,
    py,
    climates: new Array<number>(9).fill(CLIMATE.Woodlands),
    place: null,
    roads: null,
    wilds,
    ...more,
  });

test('a mountain reaches over the map pixels around it, with equal heights at their edges', () => {
  const middle = MAP_PIXEL_METRES / 2;
  const site = { layoutName: 'WOX_Mountain_01r1', px: 40, py: 60, x: middle, z: middle };
  const west = groundWith(39, 60, [site]);
  const here = groundWith(40, 60, [site]);
  const bare = groundWith(39, 60, []);
  // Column 128 of the western map pixel and column 0 of this one are the same line on the ground.
  // 128 tiles have 129 corners, hence `<=`. A difference here would be a crack in the land.
  for (let row = 0; row <= 128; row++) {
    expect(west.heights[heightIndex(128, row)]).toBeCloseTo(here.heights[heightIndex(0, row)]!, 2);
  }
  expect(Math.max(...west.heights) - Math.max(...bare.heights)).toBeGreaterThan(400);
});

test.each(['WOX_Mountain_01r1', 'WOX_Mountain_02r1', 'WOX_Rocks_Large_03'])(
  '%s slopes down to the land without vertical walls',
  (layoutName) => {
    const middle = MAP_PIXEL_METRES / 2;
    const site = { layoutName, px: 44, py: 60, x: middle, z: middle };
    let highest = 0;
    for (const px of [43, 44]) {
      const { heights } = groundWith(px, 60, [site]);
      for (let column = 0; column < TILES_PER_PIXEL; column++) {
        for (let row = 0; row <= TILES_PER_PIXEL; row++) {
          // Compares neighbours from west to east only. The limit, 8 metres up for each metre
          // along, is a slope of about 83 degrees.
          const step = heights[heightIndex(column + 1, row)]! - heights[heightIndex(column, row)]!;
          highest = Math.max(highest, Math.abs(step));
        }
      }
    }
    expect(highest).toBeLessThan(8 * TILE_METRES);
  },
);

test('no distant terrain covers the detailed cliffs of a mountain', () => {
  const middle = MAP_PIXEL_METRES / 2;
  const site = { layoutName: 'WOX_Mountain_01r1', px: 40, py: 60, x: middle, z: middle };
  const climates = new Uint8Array(FAR_CLIMATES_SIDE ** 2).fill(CLIMATE.Woodlands);
  const far = buildFarLand(plain, { px: 40, py: 60, climates }, pressedRocks(site));
  const floats = new Float32Array(far.vertices);
  const { heights } = groundWith(40, 60, [site]);
  let compared = 0;
  for (let at = 0; at < far.indices.length; at += 3) {
    const corners = [...far.indices.subarray(at, at + 3)].map((vertex) => {
      // `bytes` is the size of a vertex, so dividing by 4 turns its offset into an index of 32-bit
      // floats. Of the four floats taken, the first is skipped below; the others are east, north
      // and height.
      const first = (vertex * FAR_LAND_VERTICES.bytes) / 4;
      return floats.subarray(first, first + 4);
    });
    const [, east, north, below] = [0, 1, 2, 3].map(
      (axis) => corners.reduce((sum, corner) => sum + corner[axis]!, 0) / 3,
    );
    if (Math.min(east!, north!) < 0 || Math.max(east!, north!) > MAP_PIXEL_METRES) continue;
    compared++;
    expect(below).toBeLessThan(groundHeightAt(heights, east!, north!));
  }
  expect(compared).toBeGreaterThan(20);
});

test('a camp is on level ground without trees', () => {
  const site = { layoutName: 'WOX_BanditCamp_07', px: 40, py: 60, x: 60 * TILE_METRES, z: 60 * TILE_METRES };
  const { heights, wild, plants } = groundWith(40, 60, [site]);
  const level = wild!.position[1];
  for (const tile of [60, 64, 68]) expect(heights[heightIndex(tile, 68)]).toBeCloseTo(level, 3);
  // Each plant takes seven numbers; the first and third are its metres east and north. With tiles
  // of 6.4 metres, 384 is the camp's corner at tile 60, and 435 is just short of tile 68.
  for (let at = 0; at < plants.length; at += 7) {
    const among = [plants[at]!, plants[at + 2]!].every((metres) => metres > 384 && metres < 435);
    expect(among).toBe(false);
  }
});

test('no camp interrupts a river', () => {
  const site = { layoutName: 'WOX_BanditCamp_07', px: 40, py: 60, x: 88 * TILE_METRES, z: 60 * TILE_METRES };
  const [north, south] = [8, 128];
  // The two bits make 136, a river between the north and south edges, so it has to cross each of
  // the 128 rows.
  const waters = { rivers: north | south, streams: 0 };
  const { tiles, wild } = groundWith(40, 60, [site], plain, { waters });
  // A camp that was left out would also spare the river, so it has to be there. The river may bend
  // around it: a row only needs water somewhere.
  expect(wild).not.toBeNull();
  for (let row = 0; row < 128; row++) {
    const columns = Array.from({ length: 128 }, (_, column) => tiles[tileIndex(column, row)]);
    expect(columns, `row ${row}`).toContain(GROUND.Water);
  }
});

test('no trees and bushes grow through the boulders of a rock field', () => {
  const layoutName = 'WOX_Rocks_Medium_00';
  const boulders = wildernessLayout(layoutName).objects.filter(
    ({ name, scaleX, scaleZ }) => name === '60610' && Math.max(scaleX, scaleZ) < 17,
  );
  /** Plants in the boulders' places, on many map pixels. */
  const growing = (hasRocks: boolean) => {
    let count = 0;
    for (let px = 40; px < 48; px++) {
      const site = { layoutName, px, py: 60, x: 400, z: 400 };
      const { plants } = groundWith(px, 60, hasRocks ? [site] : []);
      for (let at = 0; at < plants.length; at += 7) {
        // Counts only plants in the inner part of a boulder: with scales 10 and 14 the radius is 4
        // metres. Positions in a layout are relative to its site.
        const isInside = boulders.some(
          ({ posX, posZ, scaleX, scaleZ }) =>
            Math.hypot(plants[at]! - site.x - posX, plants[at + 2]! - site.z - posZ) <
            0.4 * Math.min(scaleX, scaleZ),
        );
        if (isInside) count++;
      }
    }
    return count;
  };
  // Something must grow in these places without the rocks, or the zero with them would prove
  // nothing.
  expect([growing(false) > 0, growing(true)]).toEqual([true, 0]);
});

/** Land in the south, and the sea north of it. */
class Shore extends Plain {
  override getHeightMapValue(_x?: number, y = 0): number {
    return y < 60 ? 0 : 20;
  }
}

test.each(['WOX_Poor_Docks_North_00', 'WOX_Betony_Docks_North_00'])(
  '%s has level ground under its quay, and water around its jetty',
  (layoutName) => {
    const middle = MAP_PIXEL_METRES / 2;
    const site = { layoutName, px: 40, py: 60, x: middle, z: middle };
    const { heights, tiles, wild } = groundWith(40, 60, [site], new Shore());
    const [x, , z] = wild!.position;
    const tileOf = ({ posX, posZ }: LayoutObject) =>
      [Math.floor((x + posX) / TILE_METRES), Math.floor((z + posZ) / TILE_METRES)] as const;
    const under = (object: LayoutObject) => heights[heightIndex(...tileOf(object))]!;
    const { objects } = wildernessLayout(layoutName);
    const planks = objects.filter(({ name, posY }) => name === '58041' && posY > 0);
    const jetty = objects.filter(({ name }) => name === '6804');
    expect([planks.length, jetty.length]).toEqual([11, 6]);
    for (const plank of planks) {
      expect(under(plank)).toBeCloseTo(3.7, 3);
      // Nothing grows through the planks.
      expect(tiles[tileIndex(...tileOf(plank))]).toBe(GROUND.Track);
    }
    for (const piece of jetty) expect(under(piece)).toBeLessThan(0);
    const strip = objects.filter(({ name }) => name === '61027');
    // From the piece with the lowest z, the landward end, points 0, 9 and 15 metres further on
    // must be track or water, with no other ground between the two.
    const begin = strip.reduce((first, piece) => (piece.posZ < first.posZ ? piece : first));
    for (const metres of [0, 9, 15]) {
      const tile = tiles[tileIndex(...tileOf({ ...begin, posZ: begin.posZ + metres }))];
      expect([GROUND.Track, GROUND.Water]).toContain(tile);
    }
  },
);

const plane = () => new Uint8Array(WORLD_WIDTH * WORLD_HEIGHT);
/**
 * Makes new planes on each call, because a test writes roads and places into them. Byte `y *
 * WORLD_WIDTH + x` belongs to map pixel x, y, so `ambush` is the pixel 300, 140.
 */
const woodlands = () => ({
  climates: plane().fill(CLIMATE.Woodlands),
  regions: plane(),
  roads: plane(),
  tracks: plane(),
  places: plane(),
  ambush: 140 * WORLD_WIDTH + 300,
});

test('no camp is on an island of its own in a lake', () => {
  class Lakes extends Plain {
    override getHeightMapValue(): number {
      return 11;
    }
  }
  const lakes = new Lakes();
  const sites = new WildSites(lakes, woodlands());
  const camps = Array.from({ length: 500 }, (_, x) => sites.siteOn(x + 100, 130))
    .filter((site) => site !== null)
    .filter(({ layoutName }) => layoutName.includes('Camp'));
  expect(camps.length).toBeGreaterThan(5);
  for (const { layoutName, px, py, x, z } of camps) {
    // Built without the camp, since a camp levels its own ground and would hide the lake under it.
    const { heights } = groundWith(px, py, [], lakes);
    const { width, height } = wildernessLayout(layoutName);
    const middle = [x / TILE_METRES + width / 2, z / TILE_METRES + height / 2].map(Math.round);
    expect(heights[heightIndex(middle[0]!, middle[1]!)]).toBeGreaterThan(-1);
  }
});

test('sites avoid places and roads, and are the same on every machine', () => {
  const map = woodlands();
  for (let x = 0; x < WORLD_WIDTH; x++) {
    // Bits 32 and 2 along the whole row make a road from west to east through the middle of its
    // map pixels, so the distance to it is a matter of z alone.
    map.roads[100 * WORLD_WIDTH + x] = 32 | 2;
    map.places[110 * WORLD_WIDTH + x] = 1;
  }
  const sites = new WildSites(plain, map);
  const row = (y: number) =>
    Array.from({ length: 600 }, (_, x) => sites.siteOn(x + 100, y)).filter((site) => site !== null);
  expect(row(110)).toEqual([]);
  expect(row(100).some(({ layoutName }) => isRockOrMountainLayout(layoutName))).toBe(false);
  expect(row(100).every(({ z }) => Math.abs(z - MAP_PIXEL_METRES / 2) > 100)).toBe(true);
  expect(row(130).length).toBeGreaterThan(100);
  expect(sites.siteOn(300, 140)?.layoutName).toBe('WOX_BanditCamp_02');
  // A second `WildSites` that was not asked for other sites must agree, so the answer cannot
  // depend on earlier questions.
  expect(new WildSites(plain, map).siteOn(300, 130)).toEqual(sites.siteOn(300, 130));
});
