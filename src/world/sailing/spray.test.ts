/*
 * Sails a rowboat for three simulated seconds and measures how far each visible drop trails her
 * bow. A fake renderer keeps the arrays that Spray fills on draw, so the test reads drop positions
 * without a screen.
 */
import { expect, it } from 'vitest';
import { seededRandom } from '../../core/random';
import type { Vec3 } from '../../core/units';
import { HULLS } from '../../life/sea/hulls';
import { instantiateReplacement, SceneNode } from '../../render/models/prefabs';
import type { Renderer } from '../../render/renderer';
import { BOAT_MODELS } from './boatModels';
import { Spray } from './spray';

it('spray of a fast rowboat does not fall behind the bow', () => {
  const context = {
    models: BOAT_MODELS,
    particleRandom: seededRandom(1),
    player: () => ({ position: [0, 0, 0] as Vec3, rotation: [0, 0, 0, 1] }),
  };
  const boat = instantiateReplacement(context, 'Rowboat', new SceneNode({ name: 'sea' }))!;
  let drops: { positions: Vec3[]; each: { size: number }[] } | null = null;
  const renderer = {
    // The batch shares its arrays with drops, so what later draws write into it shows up here.
    createBillboardBatch: (...[, , , places]: Parameters<Renderer['createBillboardBatch']>) => {
      const each = places.map(() => ({ size: 0, frame: 0 }));
      drops = { positions: places.map((place): Vec3 => [...place]), each };
      return { ...drops, release: () => {} };
    },
  };
  const spray = new Spray(renderer as unknown as Renderer, boat);
  const [speed, step] = [5, 1 / 60];
  const bow = HULLS.find(({ name }) => name === 'Rowboat')!.length / 2;
  const behind: number[] = [];
  // Needed before the loop: update returns at once until a draw has marked the boat as seen.
  spray.draw(true);
  for (let at = 0; at < 3; at += step) {
    boat.position[2] += speed * step;
    spray.update(1, 0, speed, step);
    spray.draw(true);
    const { positions = [], each = [] } = drops ?? {};
    // Unused sprites have size 0 and are skipped.
    for (const [drop, { size }] of each.entries())
      if (size > 0) behind.push(boat.position[2] + bow - positions[drop]![2]);
  }
  expect(behind.length).toBeGreaterThan(100);
  expect(Math.max(...behind)).toBeLessThan(0.3);
});
