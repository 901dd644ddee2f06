/*
 * Builds wilderness sites from the game's own layouts and checks where foes, loot, fires and
 * ladders end up. `standing` runs a `WildStage` to completion with a real collider and a real list
 * of things, but with a fake renderer that records what it is given. The tests then read the posts
 * and cast rays through the collider. Only models listed in `MODELS` have a shape, so no other
 * model can block a ray.
 */
import { expect, test } from 'vitest';
import { SIGHT_RADIUS } from '../../combat/foes/enemySenses';
import { LOOT_ARCHIVE } from '../../core/codes/textures';
import type { Vec3 } from '../../core/units';
import { WILDERNESS_LAYOUT_NAMES, wildernessLayout } from '../../land/wilderness/catalogue';
import { SolidWorld } from '../../physics/solidWorld';
import type { FlatPlacement } from '../../render/types';
import { FOES } from '../../rules/foes/foeTable';
import { rollLoot } from '../../rules/loot/lootTables';
import { boxMesh } from '../foes/testFights';
import type { Stage } from '../stage';
import { Things } from '../things';
import { WILD_FLATS, WildStage } from './wildStage';

test('the table has all flats of the layouts, and only existing foes and loot', () => {
  const named = new Set(
    WILDERNESS_LAYOUT_NAMES.flatMap((name) => wildernessLayout(name).objects)
      .filter(({ type }) => type === 1)
      .map(({ name }) => name),
  );
  // Comparing lists instead of a count makes a failure show the names that the table lacks.
  expect([...named].filter((name) => !WILD_FLATS.has(name))).toEqual([]);
  for (const { kind, who } of WILD_FLATS.values()) {
    if (kind === 'foe') expect(who.every((id) => FOES.some((foe) => foe.id === Number(id)))).toBe(true);
    // The roll itself is the check: a row passes if rolling for it does not throw.
    if (kind === 'loot') for (const row of who) expect(() => rollLoot(row, { level: 3 })).not.toThrow();
  }
});

/** A ridge tent that is open to the east. Its cloth can be seen from both sides. */
const TENT = {
  positions: [
    [-2.2, 0, -1.7],
    [2.2, 0, -1.7],
    [2.2, 2.3, 0],
    [-2.2, 2.3, 0],
    [-2.2, 0, 1.7],
    [2.2, 0, 1.7],
  ].flat(),
  indices: [
    [0, 1, 2],
    [0, 2, 3],
    [4, 5, 2],
    [4, 2, 3],
    [0, 4, 3],
  ].flatMap(([a, b, c]) => [a!, b!, c!, a!, c!, b!]),
  uvs: [],
  subMeshes: [],
};
/**
 * Without triangles a model adds nothing that a ray or sphere could hit.
 */
const NOTHING = { positions: [], indices: [], uvs: [], subMeshes: [] };
/**
 * Makes a box between two corners. Reversing the whole index list also reverses the corners within
 * each triangle, and so turns its face around: 0, 1, 2 becomes 2, 1, 0.
 */
function block(low: Vec3, high: Vec3) {
  const { positions, indices } = boxMesh(low, high);
  // Its faces are visible from outside.
  return { positions, indices: indices.toReversed(), uvs: [], subMeshes: [] };
}
/** Models by number. All others are empty. */
const MODELS: Record<number, unknown> = {
  41734: TENT,
  // The wall of a ruin.
  41722: block([-1.5, -0.4, -0.75], [1.5, 4.2, 0.75]),
  // A seat beside a campfire, and a boulder.
  41106: block([-0.9, -0.28, -0.225], [0.9, 0.28, 0.225]),
  60610: block([-0.5, -0.5, -0.5], [0.5, 0.5, 0.5]),
  // The platform of a fort's tower, and a piece of the ladder beside it.
  853: block([-5, 12.5, -4.4], [5.9, 12.95, 7.6]),
  41409: block([-0.34, -1.55, -0.05], [0.34, 1.55, 0.05]),
};

/** A site on level ground. `climbTo` has the ends of ladders that the player has climbed to. */
function standing(layoutName: string) {
  const collider = new SolidWorld();
  const shown: FlatPlacement[] = [];
  // Stands in for both static meshes and flats, so `shown` mixes the two and readers must filter
  // it. It yields once before it returns its handle, as a creation in steps does.
  const create = function* (placed: readonly FlatPlacement[]) {
    shown.push(...placed);
    yield;
    return { release: () => {} };
  };
  const renderer = { createStatics: create, createFlats: create, createLight: () => ({ release: () => {} }) };
  const data = { mesh: (id: number) => MODELS[id] ?? NOTHING };
  const climbedTo: Vec3[] = [];
  const stage = {
    collider,
    art: { data, renderer },
    things: new Things(),
    body: { pos: [0, 0, 0] },
    services: { climbLadder: (end: Vec3) => void climbedTo.push(end) },
  };
  const site = new WildStage(
    stage as unknown as Stage,
    'wild:1,1',
    { layoutName, position: [0, 0, 0], drapes: false },
    { plants: 504, ground: 302 },
    [0, 0, 0],
    () => 0,
  );
  // The empty loop drives the generator to its end. Without it, no step of `putUp` would run.
  for (const _ of site.putUp());
  const postsOf = (kind: 'foe' | 'loot') =>
    site.posts.filter((post) => post.kind === kind).map(({ position }) => position);
  return { site, stage, collider, climbedTo, postsOf, shown };
}

test.each([
  ['in their tents', 'WOX_BanditCamp_02', 5],
  ['in or on walls that nobody can climb', 'WOX_BanditCamp_08', 5],
])('bandits do not stand %s', (_, layoutName, count) => {
  const { collider, postsOf } = standing(layoutName);
  const foes = postsOf('foe');
  expect(foes).toHaveLength(count);
  // A post under cloth or inside a wall would have something above it, so a ray from 0.8 m over
  // its foot must meet nothing for 20 m. The height limit rules out the top of a wall, which the
  // ray alone would accept.
  for (const [x, y, z] of [...foes, ...postsOf('loot')]) {
    expect(y).toBeLessThan(1.5);
    expect(collider.raycast([x, y + 0.8, z], [0, 1, 0], 20)).toBe(Infinity);
  }
  // Foes also need room to the side: a sphere of 0.4 m around the body must touch nothing. Loot is
  // exempt.
  for (const [x, y, z] of foes) expect(collider.sphereOverlaps([x, y + 0.8, z], 0.4)).toEqual([]);
});

test('seats stand on the ground, and no boulder hangs from the side of another one', () => {
  const { collider } = standing('WOX_BanditCamp_04');
  const [seat, boulder] = [
    [7.41, 7.95],
    [12.1, 1.9],
  ] as const;
  // The seat is 0.56 m high, from -0.28 to 0.28 around its middle. If it stands on the ground, a
  // ray from 2 m up meets its top after 1.44 m.
  expect(collider.raycast([seat[0], 2, seat[1]], [0, -1, 0], 3)).toBeCloseTo(2 - 0.56);
  // This ray goes from 20 m up to the ground, and `Infinity` means that it met nothing on the way.
  expect(collider.raycast([boulder[0], 20, boulder[1]], [0, -1, 0], 20)).toBe(Infinity);
});

test('nobody in a fort sees travellers arrive, and they face it', () => {
  const { site, postsOf } = standing('WOX_BanditFort_02');
  const [x, , z] = site.arrival!;
  // Height is left out, so a guard on a tower counts as no farther away than one below him.
  const away = postsOf('foe').map((foe) => Math.hypot(foe[0] - x, foe[2] - z));
  expect(Math.min(...away)).toBeGreaterThan(SIGHT_RADIUS);
  expect(postsOf('foe').every((foe) => foe[2] > z)).toBe(true);
});

test('two people live in a den, and have a chest', () => {
  const { postsOf } = standing('WOX_Rocks_Cave_00');
  expect([postsOf('foe').length, postsOf('loot').length]).toEqual([2, 1]);
});

test('a camp shows its chests, but not the heaps that its people carry', () => {
  const { shown, postsOf } = standing('WOX_BanditFort_03');
  const loot = shown.filter(({ archive }) => archive === LOOT_ARCHIVE);
  // All eight places with loot have a post, but only three of them are drawn, each with record 1.
  expect([postsOf('loot').length, loot.map(({ record }) => record)]).toEqual([8, [1, 1, 1]]);
});

test('bandits have a fire beside them in every camp and fort, and do not stand in it', () => {
  for (const name of WILDERNESS_LAYOUT_NAMES.filter((one) => one.includes('_Bandit'))) {
    const { site, postsOf } = standing(name);
    // Only the first fire is measured. A site without one fails here too, because reading its
    // position throws.
    const [fire] = site.fires;
    const nearest = Math.min(...postsOf('foe').map(([x, , z]) => Math.hypot(x - fire![0], z - fire![2])));
    expect(nearest).toBeGreaterThan(0.9);
    expect(nearest).toBeLessThan(6);
  }
});

test('a ladder leads up to the guards and the loot on the tower of a fort, and down again', () => {
  const { site, stage, climbedTo, postsOf } = standing('WOX_BanditFort_01');
  // Tells the platform from the ground, with 0.1 m of tolerance.
  const isUp = ([, y]: Vec3) => Math.abs(y - 12.9) < 0.1;
  expect([postsOf('foe').filter(isUp).length, postsOf('loot').filter(isUp).length]).toEqual([3, 3]);
  const [ladder] = stage.things;
  ladder!.use();
  // The fake `climbLadder` only notes the end of the climb, so the player has to be moved by hand.
  // The second use then starts from the top and must lead down.
  stage.body.pos = [...climbedTo[0]!];
  ladder!.use();
  expect(climbedTo.map(isUp)).toEqual([true, false]);
  // A blow of the guards must not push the player over the platform's edge at once.
  expect(climbedTo[0]![0]).toBeGreaterThan(14.8 + 0.6);
  expect(climbedTo[1]![1]).toBe(0);
  // Releasing the site must also take its ladder out of the list of things.
  site.release();
  expect([...stage.things]).toEqual([]);
});
