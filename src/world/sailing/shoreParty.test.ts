/*
 * Runs one sailor through call and update against a stub company that records the list last handed
 * to keep. The crew then ends in one of two ways, and the next update must hand over an empty
 * list.
 */
import { expect, test } from 'vitest';
import { Emitter } from '../../core/emitter';
import { HULLS } from '../../life/sea/hulls';
import type { Fellow } from '../company/companion';
import { testWorld } from '../testWorld';
import { launch } from './boat';
import { ShoreParty } from './shoreParty';

const ship = () => Object.assign(launch(1, HULLS[2]!, { x: 0, z: 0, yaw: 0 }), { crew: 12 });

test.each([
  ['is dismissed', (boats: ReturnType<typeof ship>[]) => Object.assign(boats[0]!, { crew: 0 })],
  ['loses its ship', (boats: ReturnType<typeof ship>[]) => boats.splice(0)],
])('sailors leave the player when their crew %s', (_, end) => {
  const boats = [ship()];
  let along: readonly Fellow[] = [];
  const company = {
    lost: new Emitter<[who: Fellow]>(),
    keep: (_feature: string, fellows: readonly Fellow[]) => {
      along = fellows;
    },
  };
  // The stub byUid ignores the uid and looks at the array at each call, so emptying it makes the
  // ship null.
  const party = new ShoreParty(testWorld({ clock: { ownMinutes: 0 } }), company, {
    byUid: () => boats[0] ?? null,
  });
  party.call(boats[0]!);
  party.update();
  expect(along).toHaveLength(1);
  end(boats);
  party.update();
  expect(along).toEqual([]);
});
