import { expect, it } from 'vitest';
import { HULLS } from '../../life/sea/hulls';
import { type Boat, launch } from './boat';
import type { Fleet } from './fleet';
import { boatState, PeerBoats } from './peerBoats';

it('another player sees a boat with the same sails and movement as her owner', () => {
  const hull = HULLS.find(({ name }) => name === 'Small Ship')!;
  const own = launch(7, hull, { x: 10, z: 20, yaw: 1 });
  Object.assign(own.motion, { speed: 4, set: 0.5, trim: 0.2, headsail: 1, sheet: -0.6 });
  const seen: Boat[] = [];
  const fleet = { freeUid: (from: number) => from, addStranger: (boat: Boat) => seen.push(boat) };
  new PeerBoats(fleet as unknown as Fleet, () => {}).applyOwner('Ann', [boatState(own)], 'Ann', 0);
  expect(seen.map(({ x, z, motion }) => ({ x, z, motion }))).toEqual([{ x: 10, z: 20, motion: own.motion }]);
});
