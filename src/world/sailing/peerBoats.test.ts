/*
 * Passes boats through `boatState` and `applyOwner`, as a report between two games would, and
 * checks the copies against the originals. The fleet is a stub that only takes what `PeerBoats`
 * hands it.
 */
import { expect, it } from 'vitest';
import { HULLS } from '../../life/sea/hulls';
import { SEA_SHIPS } from '../../life/sea/ships';
import { type Boat, launch } from './boat';
import type { Fleet } from './fleet';
import { boatState, PeerBoats } from './peerBoats';

it('another player sees a boat with the same sails and movement as her owner', () => {
  const hull = HULLS.find(({ name }) => name === 'Small Ship')!;
  const own = launch(7, hull, { x: 10, z: 20, yaw: 1 });
  // Two decimals at most, so the rounding in `boatState` loses nothing and the copy can be
  // compared exactly.
  Object.assign(own.motion, { speed: 4, set: 0.5, trim: 0.2, headsail: 1, sheet: -0.6 });
  const seen: Boat[] = [];
  const fleet = { freeUid: (from: number) => from, addStranger: (boat: Boat) => seen.push(boat) };
  const boats = new PeerBoats(fleet as unknown as Fleet, () => {});
  boats.applyOwner('ann', [boatState(own)], 'Ann', 0);
  expect(seen.map(({ x, z, motion }) => ({ x, z, motion }))).toEqual([{ x: 10, z: 20, motion: own.motion }]);
  // The copy has a local uid from 2,000,000 up, yet the owner's uid 7 is what comes back.
  expect(boats.ownerOf(seen[0]!)).toEqual({ owner: 'ann', uid: 7 });
});

it('a ship that boards a friend is there for the passengers, and lies as still as in the friend’s game', () => {
  const [{ name, hull } = SEA_SHIPS[0]!] = SEA_SHIPS;
  const pirate = launch(1_000_001, hull, { x: 10, z: 20, yaw: 1 });
  pirate.heave = 0.4;
  const heldStill = new Set<Boat>();
  const fleet = { freeUid: (from: number) => from, addStranger: () => {}, heldStill };
  const boats = new PeerBoats(fleet as unknown as Fleet, () => {});
  const tell = (fight: 'here' | null) => {
    boats.applyOwner('ann', [{ ...boatState(pirate, fight), name }], 'Ann', 0);
    // The reported height and the hold take effect here, not in `applyOwner`.
    boats.update(0.1, 0);
    const seen = boats.boatByUid('ann', pirate.uid)!;
    return [boats.foughtDeckOf('ann') === seen, heldStill.has(seen), seen.heave];
  };
  expect(tell('here')).toEqual([true, true, 0.4]);
  expect([...boats.shipNames()]).toEqual([name]);
  // Without a fight she is released, but her height stays until something else moves her.
  expect(tell(null)).toEqual([false, false, 0.4]);
});
