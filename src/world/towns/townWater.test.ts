/*
 * Runs `TownWater` in a fort built from its layout and checks where the water ends up among the
 * `Things` of the stage. The body stands at the origin of the first trough, and `toScene` moves
 * the fort 100 m along x, so the water 2 m away is within reach. One `played` event makes the
 * check happen.
 */
import { expect, test } from 'vitest';
import { WATER_SURFACE } from '../../core/codes/textures';
import { Emitter } from '../../core/emitter';
import type { Vec3 } from '../../core/units';
import { wildernessLayout } from '../../land/wilderness/catalogue';
import { Things } from '../../scenes/things';
import { testWorld } from '../testWorld';
import { TownWater } from './townWater';

/** A trough whose water is 2 m north of the model's origin. */
const TROUGH = {
  positions: [-1, 0.4, 1.7, 1, 0.4, 1.7, 1, 0.4, 2.3, -1, 0.4, 2.3],
  indices: Uint32Array.of(0, 1, 2, 0, 2, 3),
  subMeshes: [
    {
      textureArchive: WATER_SURFACE.archive,
      textureRecord: WATER_SURFACE.record,
      startIndex: 0,
      primitiveCount: 2,
    },
  ],
};
/**
 * Without sub-meshes there is no water surface, so the other models of the layout add nothing.
 */
const DRY = { ...TROUGH, subMeshes: [] };

test('the player can drink from the troughs of a fort in the wilderness', () => {
  const played = new Emitter<[number]>();
  const things = new Things();
  const troughs = wildernessLayout('WOX_BanditFort_03').objects.filter(({ modelId }) => modelId === 41313);
  const { posX, posY, posZ } = troughs[0]!;
  const wild = {
    site: { layoutName: 'WOX_BanditFort_03' },
    toScene: ([x, y, z]: Vec3) => [x + 100, y, z],
  };
  const data = { mesh: (id: number) => (id === 41313 ? TROUGH : DRY) };
  new TownWater(
    testWorld({
      played,
      departing: new Emitter(),
      body: { pos: [posX + 100, 0, posZ] },
      streamer: { here: { wild } as never },
      controller: {
        mode: 'exterior',
        left: new Emitter(),
        scene: { stage: { things, art: { data: data as never } } },
      },
    }),
  );
  // The countdown starts at 0, so the first tick already runs a check.
  played.emit(2);
  const [water] = things;
  // The trough is turned by 60 degrees.
  const [east, north] = [2 * Math.sin(Math.PI / 3), 2 * Math.cos(Math.PI / 3)];
  expect(water?.position[0]).toBeCloseTo(posX + 100 + east, 2);
  // The water lies at 0.4 m and the thing begins 0.05 m below it.
  expect(water?.position[1]).toBeCloseTo(posY + 0.35, 2);
  expect(water?.position[2]).toBeCloseTo(posZ + north, 2);
});
