/*
 * Checks the places in the wild from the player's side: the marks they put on the map, and the
 * shrine that can be aimed at in the scene. The map tests load found places straight into the save
 * section and read the marks back, while the shrine test runs a tick and then casts aims at the
 * resulting things.
 */
import { expect, test } from 'vitest';
import { Emitter } from '../../core/emitter';
import { mapIdOf } from '../../core/units';
import { SolidWorld } from '../../physics/solidWorld';
import type { WildStage } from '../../scenes/exterior/wildStage';
import { boxMesh } from '../../scenes/foes/testFights';
import { Things } from '../../scenes/things';
import { writeModSetting } from '../../systems/settings/modSettings';
import { testWorld } from '../testWorld';
import { WildPlaces } from './wildPlaces';

/** The map marks of a player who has found these places. */
function marksOf(found: Record<number, string>) {
  const maps = { getRegionIndex: () => 1, getRegion: () => ({ index: 1, name: 'Vale' }) };
  const world = testWorld({ played: new Emitter(), data: { maps: maps as never } });
  new WildPlaces(world).section.load(found);
  return world.hud.mapMarks.all().flat();
}

test('the map marks places in the wild that were found, while they exist', () => {
  const found = { [mapIdOf({ x: 5, y: 6 })]: 'shrine' };
  expect(marksOf(found)).toMatchObject([{ pixel: { x: 5, y: 6 } }]);
  writeModSetting('worldOfCorvelline', 'Enabled', false);
  expect(marksOf(found)).toEqual([]);
  // The setting outlives this test, so it is put back for those that follow.
  writeModSetting('worldOfCorvelline', 'Enabled', undefined);
});

test('a dozen ruins of one region can be told apart by their names', () => {
  // Gives twelve different pixels: x rises by 3 while y cycles from 6 to 9, so entry 5 is at x =
  // 20, y = 7.
  const ruins = Array.from({ length: 12 }, (_, at) => [mapIdOf({ x: 5 + at * 3, y: 6 + (at % 4) }), 'ruin']);
  const names = marksOf(Object.fromEntries(ruins)).map(({ name }) => name);
  // Allows at most one repeated name among the twelve.
  expect(new Set(names).size).toBeGreaterThan(10);
});

test('the player can pray at a shrine from every side of its statue', () => {
  const played = new Emitter<[number]>();
  const things = new Things();
  const collider = new SolidWorld();
  const { positions, indices } = boxMesh([-4, 0, -4], [4, 3, 4]);
  // The identity matrix leaves the box where it was built, 8 m wide around the origin.
  collider.addMesh('wild:5,6', positions, indices, [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1]);
  const shrine = {
    key: 'wild:5,6',
    isWhole: true,
    site: { layoutName: 'WOX_Shrine_Dibella_01' },
    middle: [0, 0, 4],
    toScene: ([x, y, z]: number[]) => [x, y, z],
  } as unknown as WildStage;
  const places = new WildPlaces(
    testWorld({
      played,
      body: { pos: [0, 0, 90] },
      controller: { mode: 'exterior', scene: { stage: { things } } },
      streamer: { loaded: new Map([['5,6', { px: 5, py: 6, wild: shrine }]]) as never },
    }),
  );
  played.emit(2);
  const sides = [0, 1, 2, 3].map((quarter) => {
    // Rounding removes the tiny remainders of sine and cosine, so the sides are exactly (0, 1),
    // (1, 0), (0, -1) and (-1, 0).
    const [x, z] = [
      Math.round(Math.sin((quarter * Math.PI) / 2)),
      Math.round(Math.cos((quarter * Math.PI) / 2)),
    ];
    // The eye is 6 m from the centre, thus 2 m from the box's face, and looks inwards. The
    // collider takes part, so the solid statue can block the aim.
    const aim = things.aimedAt([x * 6, 1.7, z * 6], [-x, 0, -z], 10, collider);
    return aim !== null && aim.distance <= aim.thing.reach;
  });
  expect(sides).toEqual([true, true, true, true]);
  places.end();
});
