/*
 * Checks which object `Things.aimedAt` picks for an eye, a look direction and a collider whose ray
 * hit is faked. The cases cover walls that hide or only just back an object, a seated person in
 * front of the boat that carries them, and a sleeper who overlaps a bed.
 */
import { describe, expect, it } from 'vitest';
import type { Vec3 } from '../core/units';
import type { ColliderQueries } from '../physics/collider';
import { type Thing, type ThingKind, Things } from './things';

/** A single wall at this distance in every direction. */
const wallAt = (dist: number) => ({ raycastHit: () => ({ dist, key: null }) }) as unknown as ColliderQueries;

const thing = (kind: ThingKind, position: Vec3, radius: number, height: number): Thing => ({
  kind,
  position: [...position],
  radius,
  height,
  solid: null,
  reach: 3,
  name: () => kind,
  use: () => {},
});

describe('the object that the player is aiming at', () => {
  const EYE: Vec3 = [0, 1.7, 0];
  const towards = (x: number, y: number, z: number): Vec3 => {
    const length = Math.hypot(x, y, z);
    return [x / length, y / length, z / length];
  };

  // Columns are the object, the look direction, the distance of the wall hit and whether the
  // object is found. In the first row the ray needs about 1.59 m to climb from 1.7 to the bed's 3,
  // but the ceiling stops it at 1.35. The sign and the person both begin at 2.9, just past the
  // wall at 2.8, yet only the sign may be seen.
  it.each([
    // A bed on the floor above, with 20 cm of planks between.
    ['a bed through the ceiling', thing('bed', [0, 3, 1], 0.8, 1), towards(0, 1, 0.7), 1.35, false],
    ['a bed in the room', thing('bed', [0, 0, 2], 0.8, 1), towards(0, -0.6, 1), 2.9, true],
    // In a wide doorway, facing the hall with the door behind.
    ['a door behind the player', thing('portal', [0, 0, -0.9], 1.5, 3), towards(0, 0, 1), 9, false],
    ['a door after turning around', thing('portal', [0, 0, -0.9], 1.5, 3), towards(0, 0, -1), 0.9, true],
    ['a sign on a wall', thing('sign', [0, 0, 3], 0.1, 2), towards(0, 0, 1), 2.8, true],
    ['a person behind a wall', thing('person', [0, 0, 3.2], 0.3, 1.8), towards(0, 0, 1), 2.8, false],
    ["a heap at the player's feet", thing('loot', [0, 0, 0.1], 0.45, 0.6), towards(0, -1, 0.1), 1.7, true],
  ] as const)('%s', (_, what, look, wall, isSeen) => {
    const things = new Things();
    things.add(what);
    expect(things.aimedAt(EYE, look, 8, wallAt(wall))?.thing ?? null).toBe(isSeen ? what : null);
  });

  it.each([
    ['the boat behind a friend who sits in it', true, 2.5, 'thing'],
    ['a friend who stands in front of the boat', false, 2.5, 'person'],
    ['a friend who sits in a boat, with something out of reach behind them', true, 7, 'person'],
  ] as const)('%s', (_, aboard, away, seen) => {
    const things = new Things();
    // `solid` equals the key that the faked ray hit reports, which ties the hit to this boat. The
    // hit at 2.5 is within the reach of 3, the one at 7 is not.
    things.add({ ...thing('thing', [0, 0, 3], 1, 2), solid: 'boat' });
    things.add({ ...thing('person', [0, 0, 1.5], 0.4, 1.8), aboard });
    const hull = { raycastHit: () => ({ dist: away, key: 'boat' }) } as unknown as ColliderQueries;
    expect(things.aimedAt(EYE, towards(0, -0.2, 1), 8, hull)?.thing.kind).toBe(seen);
  });

  it.each([2, 2.9])('a sleeper in a bed, and the bed beside them, at %f m', (away) => {
    const [bed, sleeper] = [thing('bed', [0, 0, 2], 0.8, 1), thing('sleeper', [0.4, 0.4, away], 0.4, 0.6)];
    // Both orders are tried, so the result cannot depend on which object was added first.
    for (const order of [
      [bed, sleeper],
      [sleeper, bed],
    ]) {
      const things = new Things();
      for (const one of order) things.add(one);
      // Aims at height 0.6 (1.7 - 1.1), at the sleeper's distance. The sleeper spans x from 0 to
      // 0.8, so 0.4 meets their middle and -0.4 only the bed.
      const seen = (x: number) => things.aimedAt(EYE, towards(x, -1.1, away), 8, wallAt(3))?.thing;
      expect([seen(0.4), seen(-0.4)]).toEqual([sleeper, bed]);
    }
  });
});
