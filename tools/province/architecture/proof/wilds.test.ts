/*
 * Builds wilderness sites without a real renderer and checks that the result makes sense to a
 * player. Each test calls `standing`, which runs a `WildStage` against a stub stage and hands back
 * the collision world, the recorded flats and meshes, and the ends of the ladders. The tests then
 * cast rays into the collision world, filter the recorded placements, or let a `Walk` explore from
 * outside the site. Nothing is shared between tests except the model store, which is filled once
 * before they run.
 */
import { expect, it } from 'vitest';
import { ANIMALS_ARCHIVE } from '../../../../src/core/codes/textures';
import type { Vec3 } from '../../../../src/core/units';
import { WILDERNESS_LAYOUT_NAMES } from '../../../../src/land/wilderness/catalogue';
import { HeightField } from '../../../../src/physics/heightField';
import { SolidWorld } from '../../../../src/physics/solidWorld';
import { EYE_BELOW_TOP, STAND_HEIGHT } from '../../../../src/player/bodySizes';
import type { FlatPlacement, PlacedMesh } from '../../../../src/render/types';
import { WildStage } from '../../../../src/scenes/exterior/wildStage';
import type { Stage } from '../../../../src/scenes/stage';
import { Things } from '../../../../src/scenes/things';
import { ModelStore } from '../stage';
import { addWildModels } from '../wilds';
import { findFloating } from './support';
import { Walk } from './walk';

const store = new ModelStore();
addWildModels(store);

/** A site on level ground. */
function standing(layoutName: string, groundAt = (_x: number, _z: number) => 0) {
  const solid = new SolidWorld();
  // The stub renderer returns an empty iterator for whatever it is asked to create, so a site
  // receives nothing to show, while the arguments are kept for the tests.
  const shown = () => [].values();
  const flats: FlatPlacement[] = [];
  const createFlats = (placed: readonly FlatPlacement[]) => {
    flats.push(...placed);
    return shown();
  };
  const statics: PlacedMesh[] = [];
  const createStatics = (placed: readonly PlacedMesh[]) => {
    statics.push(...placed);
    return shown();
  };
  const renderer = { createStatics, createFlats, createLight: shown };
  const climbedTo: Vec3[] = [];
  const stage = {
    collider: solid,
    art: { renderer, data: { mesh: (id: number) => store.models.get(id) } },
    things: new Things(),
    body: { pos: [0, 0, 0] },
    services: { climbLadder: (end: Vec3) => void climbedTo.push(end) },
  };
  const site = new WildStage(
    stage as unknown as Stage,
    'site',
    { layoutName, position: [0, 0, 0], drapes: false },
    { plants: 504, ground: 302 },
    [0, 0, 0],
    groundAt,
  );
  // The site is put up in steps, so the loop has to run to its end; its values are not needed.
  for (const _ of site.putUp());
  // Using each thing makes the ladders report their upper or lower ends through `climbLadder`,
  // which fills `climbedTo`.
  for (const { use } of stage.things) use();
  return { site, solid, climbedTo, flats, statics };
}

it('the candles, fires and chests of a shrine stand on its bowls, not inside or beside them', () => {
  const { solid, flats } = standing('WOX_Shrine_Dibella_01');
  const wrong = flats.filter(({ position: [x, y, z] }) => {
    // A ray upwards that meets the back of a face started inside a solid. The start is 2 cm above
    // the flat's base, so that the surface below it is not hit.
    const isInside = solid.raycastHit([x, y + 0.02, z], [0, 1, 0], 1).back;
    return isInside || solid.raycastHit([x, y + 0.02, z], [0, -1, 0], 0.1).normal[1] < 0.99;
  });
  // The count is compared too, because an empty list of flats would otherwise pass.
  expect([flats.length, wrong]).toEqual([29, []]);
});

it('the jetty of docks reaches from the quay to its end without a gap', () => {
  const { solid } = standing('WOX_Poor_Docks_North_00', (_x, z) => (z < -6 ? 3.7 : -6));
  const gaps: number[] = [];
  for (let z = -30; z < 106; z++) {
    // A ray from 4.6 that is 0.6 long finds a deck only between heights 4.0 and 4.6; a miss gives
    // Infinity.
    if (solid.raycast([7.3, 4.6, z], [0, -1, 0], 0.6) === Infinity) gaps.push(z);
  }
  expect(gaps).toEqual([]);
});

it('the player sees the sea on both sides of a jetty', () => {
  const { solid } = standing('WOX_Poor_Docks_North_00', (_x, z) => (z < -6 ? 3.7 : -6));
  const deck = 4.6 - solid.raycast([7.3, 4.6, 50], [0, -1, 0], 2);
  // The ray starts at eye height and sinks about 2 m over its 100 m, so a rail or rock at that
  // level would stop it.
  const seen = [-1, 1].map((side) =>
    solid.raycast([7.3, deck + STAND_HEIGHT - EYE_BELOW_TOP, 50], [side, -0.02, 0], 100),
  );
  expect(seen).toEqual([Infinity, Infinity]);
});

it.each([
  ['WOX_Poor_Docks_North_00', 0, 0],
  ['WOX_Betony_Docks_North_00', -159.5, -14],
])('no rock covers the quay of %s, or the land beside it', (layoutName, east, north) => {
  const { solid } = standing(layoutName, (_x, z) => (z < north - 6 ? 3.7 : -6));
  // A miss gives 200 - Infinity, so -Infinity means that nothing solid is there.
  const heightAt = (x: number, z: number) => 200 - solid.raycast([x + east, 200, z + north], [0, -1, 0], 300);
  // With 0 digits the tolerance is half a metre: the quay may be anywhere between 3.5 and 4.5.
  expect(heightAt(70, -29)).toBeCloseTo(4, 0);
  for (const [x, z] of [
    [120, -25],
    [-130, -20],
    [-300, -250],
  ] as const)
    expect(heightAt(x, z)).toBe(-Infinity);
});

it('the gulls of docks are not on the sea bed', () => {
  const { flats } = standing('WOX_Betony_Docks_North_00', (_x, z) => (z < -20 ? 3.7 : -6));
  const gulls = flats.filter(({ archive }) => archive === ANIMALS_ARCHIVE);
  expect(gulls.length).toBeGreaterThan(0);
  expect(gulls.filter(({ position }) => position[1] < 0)).toEqual([]);
});

it.each(['WOX_BanditFort_01', 'WOX_BanditFort_02'])('no gap is below the walls of %s', (layoutName) => {
  const { solid } = standing(layoutName);
  expect(solid.raycast([-9, 0.1, 24.8], [1, 0, 0], 16)).toBeLessThan(16);
});

it('the log of a barricade lies across the gateway of its fort', () => {
  const { solid } = standing('WOX_BanditFort_01');
  // The distance is turned into a height: a hit after 1.13 m means a top at 0.87. A miss gives
  // -Infinity and fails.
  const tops = [17.2, 19.9, 22.6].map((x) => 2 - solid.raycast([x, 2, 10], [0, -1, 0], 3));
  for (const top of tops) expect(top).toBeCloseTo(0.87, 1);
});

it('the huts of a camp can be entered', () => {
  const { solid } = standing('WOX_BanditCamp_07');
  // The field has 14 cells of 8 m, so it spans 112 m, from -12 to 100 on both axes. The walk needs
  // it as a floor between the pieces.
  solid.addGround('ground', new HeightField({ cells: 14, cellSize: 8, height: () => 0 }, -12, 0, -12));
  const walk = new Walk(solid, [-9, 0, -9], 0.25, [-10, -10, 61, 61]);
  expect([walk.reaches([34.8, 0, 39.1]), walk.reaches([10.5, 0, 31.1])]).toEqual([true, true]);
});

const SITES = WILDERNESS_LAYOUT_NAMES.filter((name) => /Bandit|Ruins|Nature|Shrine|Cave/.test(name));

it.each(SITES)('no large piece of %s floats', (layoutName) => {
  const { statics } = standing(layoutName);
  const models = statics.map(({ mesh, matrix }, index) => ({ name: String(index), mesh, matrix }));
  // Pieces whose lowest point is under 0.3 count as standing on the ground. Of the rest, only
  // those with a diagonal over 2 m matter: 1.5 by 1.5 by 0.5 m gives about 2.18 and is reported.
  const floating = findFloating(models, ({ low }) => low[1] < 0.3).filter(
    ({ low, high }) => Math.hypot(high[0] - low[0], high[1] - low[1], high[2] - low[2]) > 2,
  );
  expect(floating.map(({ low, high }) => [...low, ...high])).toEqual([]);
});

it.each(SITES)('all people and loot of %s are reachable', (layoutName) => {
  const { site, solid, climbedTo } = standing(layoutName);
  solid.addGround('ground', new HeightField({ cells: 14, cellSize: 8, height: () => 0 }, -12, 0, -12));
  const [east, north] = site.size;
  const walk = new Walk(solid, [-9, 0, -9], 0.25, [-10, -10, east + 10, north + 10]);
  // Places above a ladder may have no other way up, so the walk goes on from every ladder's end
  // before anything is asked of it.
  for (const end of climbedTo) walk.continueFrom(end);
  // What lies on a table is in reach from the floor.
  const lost = site.posts.filter(({ position: [x, y, z] }) => !walk.reaches([x, y < 2.5 ? 0 : y, z], 1.6));
  expect(lost.map(({ kind, position }) => [kind, ...position])).toEqual([]);
});
