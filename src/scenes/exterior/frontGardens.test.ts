/*
 * Checks where `withGarden` puts plants around one door, using tiny meshes given as bare vertices.
 * `plantsAt` builds the house and turns the results back into distances out from the door and
 * along its wall, so the tests can compare them with the mesh coordinates.
 */
import { expect, test } from 'vitest';
import type { ScenePart } from '../../assets/records';
import { withGarden } from './frontGardens';

const MODELS = {
  /** The foot of a wall, 2 m to one side of the door and 3 m to the other. */
  wall: [-2, 0, 0, 3, 0, 0, 3, 3, 0],
  portico: [-4, 0.2, 2, 4, 0.2, 2, 4, 0.2, 0],
};

function plantsAt(...models: (keyof typeof MODELS)[]) {
  const house: ScenePart = {
    models: models.map((_, modelId) => ({ modelId, position: [10, 0, 20], yaw: Math.PI / 2 })),
    portals: [{ to: 'interior', position: [10, 0.3, 20], yaw: Math.PI / 2, width: 1, height: 2 }],
    flats: [],
    doors: [],
    lights: [],
    markers: [],
    actions: [],
  };
  // A model's id is its index in `models`, which leads back to its mesh here.
  const { flats } = withGarden(house, 'any', (id) => ({ positions: Float32Array.from(MODELS[models[id]!]) }));
  return flats.map(({ position: [x, , z] }) => [x - 10, 20 - z]);
}

// The first plant stands 0.5 + 0.75 = 1.25 m from the door's middle, plus up to 0.2 m at random,
// so both ends have room for at least one.
test('flowers grow on both sides of a door, but not past the ends of its wall', () => {
  const plants = plantsAt('wall');
  const along = plants.map(([, at]) => at!);
  expect(plants.every(([out]) => out! > 0.3 && out! < 0.7)).toBe(true);
  expect(Math.min(...along)).toBeGreaterThan(-2);
  expect(Math.min(...along)).toBeLessThan(-1);
  expect(Math.max(...along)).toBeLessThan(3);
  expect(Math.max(...along)).toBeGreaterThan(2);
});

// The portico has a low vertex 2 m out and 4 m along, beyond the 0.5 m and 1.25 m limits, which
// empties the whole row.
test('no flowers grow through the floor of a portico', () => {
  expect(plantsAt('wall', 'portico')).toEqual([]);
});
