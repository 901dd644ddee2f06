import { expect, it } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { OwnBearing } from './ownBearing';

const standing = {
  health: 20,
  speed: 0,
  rises: 0,
  grounded: true,
  swims: false,
  crouches: false,
  rides: false,
  sits: false,
  phase: 'sheathed',
};

function moveOf(more: Partial<typeof standing>): string {
  const now = { ...standing, ...more };
  const world = testWorld({
    player: { health: now.health },
    body: {
      velocity: [0, now.rises, now.speed],
      height: 1.8,
      grounded: now.grounded,
      crouching: now.crouches,
      levitating: false,
      isPlayerSwimming: now.swims,
    },
    control: {
      camera: { yaw: 0, pitch: 0 },
      climber: { grip: null, move: null },
      sitter: { seatPose: () => (now.sits ? {} : null) },
    },
  });
  const arm = { weapon: null, phase: now.phase, share: 0.5 };
  const fights = { struck: new Emitter(), weapon: { arm, guarding: false, rig: { lamp: { held: null } } } };
  world.mount.rides.answer('riding', () => now.rides);
  const bearing = new OwnBearing(world, fights as unknown as Fights);
  bearing.update(0.1);
  return bearing.move;
}

it.each([
  ['stand', {}],
  ['walk', { speed: 3 }],
  ['sneak', { speed: 1, crouches: true }],
  ['strike', { speed: 3, phase: 'striking' }],
  ['cast', { phase: 'casting' }],
  ['jump', { grounded: false, rises: 3 }],
  ['swim', { grounded: false, swims: true }],
  ['strike', { grounded: false, swims: true, phase: 'lifting' }],
  ['sit', { sits: true }],
  ['stand', { rides: true }],
  ['walk', { rides: true, speed: 9 }],
  ['strike', { rides: true, speed: 9, phase: 'returning' }],
  ['dead', { health: 0, speed: 2, phase: 'striking' }],
] as const)('others see that one does this: %s %o', (move, now) => {
  expect(moveOf(now)).toBe(move);
});
