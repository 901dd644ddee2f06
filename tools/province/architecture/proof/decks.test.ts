/*
 * Tests the hull models as solid bodies, one run per hull. The store is filled once with the boat
 * models, and every check then builds its own solid world from it. The first test walks over the
 * deck from its starting point, the second casts rays at the hull just below deck height.
 */
import { expect, it } from 'vitest';
import type { Vec3 } from '../../../../src/core/units';
import { deckPlaces } from '../../../../src/life/sea/deck';
import { HULLS } from '../../../../src/life/sea/hulls';
import { SolidWorld } from '../../../../src/physics/solidWorld';
import { ModelStore } from '../stage';
import { addBoatModels } from '../town/boats';
import { Walk } from './walk';

const IN_PLACE = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];
const store = new ModelStore();
addBoatModels(store);

const EACH_HULL = HULLS.map((hull) => [hull.name, hull] as const);

function solidShip({ model }: (typeof HULLS)[number]): SolidWorld {
  const { positions, indices } = store.models.get(model)!;
  const ship = new SolidWorld();
  ship.addMesh('ship', positions, indices, IN_PLACE);
  return ship;
}

it.each(EACH_HULL)('on a %s the helm, the cabin and everybody on deck are reachable', (_, hull) => {
  const walk = new Walk(solidShip(hull), hull.deck, 0.2);
  const places = deckPlaces(hull, store.models.get(hull.model)!);
  expect(places.length).toBeGreaterThan(1);
  // The cabin is tested at a point 2 m from the hinge towards lower z; a hull without a hinge adds
  // no such point.
  const cabin: readonly Vec3[] = hull.hinge ? [[0, hull.hinge[1], hull.hinge[2] - 2]] : [];
  const lost = [hull.helm, ...cabin, ...places].filter((place) => !walk.reaches(place, 0.7));
  expect(lost).toEqual([]);
  // The player must not be able to walk off the deck.
  const lowest = Math.min(...walk.places.map(([, y]) => y));
  expect(lowest).toBeGreaterThan(hull.deck[1] - 0.2);
});

it.each(EACH_HULL)('nobody can see through the bow of a %s, nor through her sides', (_, hull) => {
  const ship = solidShip(hull);
  const { length, beam, deck } = hull;
  const below = deck[1] - 0.1;
  expect(ship.raycast([0.001, below, length], [0, 0, -1], length)).toBeLessThan(length * 0.6);
  // Each ray starts at twice the beam and must hit before x = 0. With a beam of 6 it starts at x =
  // 12 and has to stop within 12, so the far side, seen through a slit, does not pass for the near
  // one.
  for (let z = -length * 0.35; z < length * 0.35; z += 0.004)
    expect(ship.raycast([beam * 2, below, z], [-1, 0, 0], beam * 4), `at ${z}`).toBeLessThan(beam * 2);
});
