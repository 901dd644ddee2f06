/*
 * Seats a `Passenger` in a stub boat, turns the boat, and checks that the player's figure takes
 * her heading at once, without easing over the 0.1 seconds.
 */
import { expect, it } from 'vitest';
import { Emitter } from '../../core/emitter';
import { nextYaw } from '../character/ownFigure';
import { testWorld } from '../testWorld';
import type { Fleet } from './fleet';
import { type Passage, Passenger } from './passenger';

it('the figure of a passenger turns with the boat', () => {
  const world = testWorld({
    body: { guide: null, velocity: [0, 0, 0] },
    control: { climber: { grip: null } },
    played: new Emitter(),
    departing: new Emitter(),
    controller: { left: new Emitter() },
  });
  // `board` calls both of these before it takes the seat.
  world.sea.leaveHelm.answer('helm', () => false);
  world.mount.dismount.answer('riding', () => {});
  const boat = { motion: { yaw: 0 } };
  new Passenger(world, {} as Fleet, () => {}).board({ boat } as unknown as Passage);
  // Changed in place, because the heading is read from this same object when asked.
  boat.motion.yaw = 2;
  expect(nextYaw(0, world, { strikes: false, walks: false }, 0.1)).toBe(2);
});
