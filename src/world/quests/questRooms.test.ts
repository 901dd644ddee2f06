/*
 * Checks how `furnish` chooses a spot and places things, in rooms built from plain boxes so that
 * the walls are at known distances. `room` turns pairs of corners into collision meshes, and `at`
 * makes a spot at the origin with a yaw. Positions relative to such a spot are therefore also
 * positions in the room.
 */
import { expect, test } from 'vitest';
import type { Vec3 } from '../../core/units';
import { SolidWorld } from '../../physics/solidWorld';
import { thingsAround } from '../../quests/roomThings';
import { boxMesh } from '../../scenes/foes/testFights';
import { furnish } from './questRooms';

const AT_ORIGIN = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];

/** A room of 8 by 8 metres around the origin, with boxes in it. */
function room(...boxes: readonly (readonly [Vec3, Vec3])[]): SolidWorld {
  const solid = new SolidWorld();
  const add = (low: Vec3, high: Vec3) => {
    const { positions, indices } = boxMesh(low, high);
    solid.addMesh('room', positions, indices, AT_ORIGIN, [0, 0, 0]);
  };
  add([-5, -1, -5], [5, 0, 5]);
  for (const side of [-1, 1]) {
    // For side -1 this spans -5 to -4, for side 1 it spans 4 to 5, so the inner faces are 4 m from
    // the middle.
    add([Math.min(side * 4, side * 5), 0, -5], [Math.max(side * 4, side * 5), 3, 5]);
    add([-5, 0, Math.min(side * 4, side * 5)], [5, 3, Math.max(side * 4, side * 5)]);
  }
  for (const [low, high] of boxes) add(low, high);
  return solid;
}

const NULFAGA = thingsAround(['individual:303']);
const at = (yaw: number) => ({ position: [0, 0, 0] as const, yaw });

test('a person sits among all their things, and a door is at the wall', () => {
  const found = furnish(NULFAGA, room(), [at(0)])!;
  expect(found.pieces).toHaveLength(NULFAGA.length);
  expect(found.seat).toBeCloseTo(0.46);
  expect(found.pieces.find(({ key }) => key === 'barredDoor')!.position[0]).toBeCloseTo(4);
});

test('they turn to where their things fit, and otherwise leave out what is in the way', () => {
  // Where the kettle would stand if they looked to the north.
  const crate = [
    [-1.9, 0, 0.3],
    [-1.1, 1, 1.1],
  ] as const;
  const { spot } = furnish(NULFAGA, room(crate), [at(0), at(Math.PI / 2)])!;
  expect(spot.yaw).toBe(Math.PI / 2);
  // With a single spot the incomplete room is returned, not null.
  const keys = furnish(NULFAGA, room(crate), [at(0)])!.pieces.map(({ key }) => key);
  expect(keys).not.toContain('kettle');
  expect(keys).toContain('cradle');
});

test.each(['individual:365', 'S0000015:_woodborne', 'S0000500:_kavar'])(
  'curtains and doors at a side wall face the room: %s',
  (who) => {
    const { pieces } = furnish(thingsAround([who]), room(), [at(0)])!;
    const aside = pieces.filter(({ position: [x] }) => Math.abs(x) > 3.9);
    // Without this count, the loop below would pass on an empty list.
    expect(aside).toHaveLength(1);
    // At x = 4 the sine must be -1, at x = -4 it must be 1; whole turns in the yaw make no
    // difference.
    for (const { position, yaw } of aside) expect(Math.sin(yaw)).toBeCloseTo(-Math.sign(position[0]));
  },
);

test('nothing stands in a doorway', () => {
  const things = thingsAround(['L0B60Y10:_F.03']);
  const spots = [at(0), at(Math.PI)];
  expect(furnish(things, room(), spots)!.spot.yaw).toBe(0);
  const { position } = furnish(things, room(), spots)!.pieces[0]!;
  // The door is exactly where the first piece stood: a distance of 0 is under the 1.5 m kept free,
  // so yaw 0 loses that piece and the second spot wins.
  const moved = furnish(things, room(), spots, [{ kind: 'door', position }])!;
  expect(moved.spot.yaw).toBe(Math.PI);
  expect(moved.pieces).toHaveLength(things.length);
});
