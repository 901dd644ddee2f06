/*
 * Checks when the water becomes a usable thing, by running time steps in a small faked world. The
 * water surface is at 0 and the player at -1.4, deep enough to wade, so only diving or a boat
 * within reach can prevent casting.
 */
import { expect, it } from 'vitest';
import { Emitter } from '../../core/emitter';
import { makeByName } from '../../rules/items/makeItem';
import { testCharacter } from '../../rules/testCharacter';
import { type Thing, Things } from '../../scenes/things';
import { testWorld } from '../testWorld';
import { Fishing } from './fishing';
import type { Work } from './work';

it.each<[who: string, submerged: boolean, boatAt: number | null, mayCast: boolean]>([
  ['a swimmer', false, null, true],
  ['a diver', true, null, false],
  ['a swimmer who looks at a boat behind the water', false, 3, false],
  ['a swimmer who looks at a boat out of reach', false, 9, true],
])('whether %s may cast a net', (_, submerged, boatAt, mayCast) => {
  const things = new Things();
  const boat = { reach: 3 } as Thing;
  const played = new Emitter<[number]>();
  const world = testWorld({
    player: testCharacter({ items: [makeByName('Fishing-Net')] }),
    body: { pos: [0, -1.4, 0], isPlayerSwimming: true },
    control: { camera: { yaw: 0 } },
    controller: {
      mode: 'interior',
      left: new Emitter(),
      scene: { waterAt: () => 0, stage: { things } },
    },
    departing: new Emitter(),
    hands: { atWork: () => false, keysTaken: false },
    sky: { environment: { submerged } },
    lookedAt: () => (boatAt === null ? null : { thing: boat, distance: boatAt }),
    played,
  });
  new Fishing(world, { registerToolUse: () => {} } as unknown as Work);
  // Each step of 1 s exceeds the 0.3 s check interval, so both run a full check. The second must
  // take the old thing away before adding it again, or the count would be 2.
  played.emit(1);
  played.emit(1);
  expect([...things].length).toBe(Number(mayCast));
});
