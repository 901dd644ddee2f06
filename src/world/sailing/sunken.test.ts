/*
 * Lays the chests of one map pixel repeatedly, changing their contents between visits. Each visit
 * clears the old piles and lays the pixel again, so what is seen next comes from the chests Sunken
 * remembers or from a new roll with the same seed. A fresh seaBed stands for another player or a
 * later session.
 */
import { expect, test } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { Json } from '../../core/saveSection';
import type { Vec3 } from '../../core/units';
import { testCharacter } from '../../rules/testCharacter';
import { boxMesh, testFight } from '../../scenes/foes/testFights';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { Sunken } from './sunken';

/** A map pixel with a wreck. */
const [PX, PY] = [433, 190];
const BED: readonly Vec3[] = Array.from({ length: 9 }, (_, spot) => [spot * 4 - 16, -spot, 0]);

function seaBed() {
  const { stage } = testFight();
  const { things, collider } = stage.stage;
  const art = { prepareModels: async () => {}, data: { mesh: () => boxMesh([-4, 0, -9], [4, 3, 9]) } };
  const world = testWorld({
    player: testCharacter({ level: 5 }),
    controller: { scene: { stage: { things, collider, art } } } as never,
    drawing: new Emitter(),
  });
  const sunken = new Sunken(world, { stage } as unknown as Fights);
  const visit = () => {
    sunken.lay(PX, PY, BED);
    return stage.piles.ofOwner('sunken').map(({ items }) => items);
  };
  return { world, sunken, visit };
}

test("a wreck's chests are the same for everybody, and stay as the player left them, also through a save", () => {
  const { sunken, visit } = seaBed();
  const [first, second] = visit();
  // Untouched chests still match the JSON taken when they were laid, so none is saved.
  expect(sunken.section.write()).toEqual({});
  expect(seaBed().visit()[0]).toEqual(first);
  // Both arrays are changed in place. An emptied chest gets no pile on the next visit, so the
  // second chest moves up to index 0.
  first!.length = 0;
  second!.pop();
  const left = visit().map((items) => [...items]);
  expect(left[0]).toEqual(second);
  // Two visits without a change must not fill them again.
  visit();
  const saved = JSON.parse(JSON.stringify(sunken.section.write())) as Json;
  const later = seaBed();
  later.sunken.section.load(saved);
  expect(later.visit()).toEqual(left);
  expect(later.visit()).toEqual(left);
});

test('chests on the sea bed that a friend has emptied are empty for a player who dives there later', () => {
  const { world, visit } = seaBed();
  // The event fires only for newly rolled chests, before the player sees them.
  world.events.laid.on(({ items }) => items.splice(0));
  visit();
  expect(visit()).toEqual([]);
});
