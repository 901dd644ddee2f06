/*
 * Checks which single move other players see for a given state of the body, arms and hands. Each
 * case is laid over a standing player, turned into a stub world and fights, and read back through
 * OwnBearing after one update. The last test compares the table with the list of moves.
 */
import { expect, it } from 'vitest';
import { Emitter } from '../../core/emitter';
import { MOVES } from '../../rules/online/frames';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { OwnBearing } from './ownBearing';

/**
 * A healthy, idle player on the ground, so each case names only the fields that make its move
 * differ.
 */
const standing = {
  health: 20,
  speed: 0,
  rises: 0,
  grounded: true,
  swims: false,
  crouches: false,
  rides: false,
  sits: false,
  climbs: false,
  guards: false,
  works: false,
  lost: 0,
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
      climber: { grip: now.climbs ? {} : null, move: null },
      sitter: { seatPose: () => (now.sits ? {} : null) },
    },
  });
  const arm = { weapon: null, phase: now.phase, share: 0.5 };
  const struck = new Emitter<[number]>();
  const fights = { struck, weapon: { arm, guarding: now.guards, rig: { lamp: { held: null } } } };
  world.mount.rides.answer('riding', () => now.rides);
  world.hands.atWork.answer('gathering', () => now.works);
  // Must be created before the emit below, because its constructor subscribes to struck.
  const bearing = new OwnBearing(world, fights as unknown as Fights);
  struck.emit(now.lost);
  // 0.1 seconds is less than the 0.4 for which a hit is shown, so 'hurt' is still visible. A loss
  // of 0 does not count as a hit.
  bearing.update(0.1);
  return bearing.move;
}

const CASES = [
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
  ['climb', { climbs: true, phase: 'striking' }],
  ['block', { guards: true, phase: 'ready' }],
  ['hurt', { lost: 3 }],
  ['gather', { works: true }],
] as const;

it.each(CASES)('other players see the move %s for %o', (move, now) => {
  expect(moveOf(now)).toBe(move);
});

// A move added to MOVES without a case in the table makes this fail.
it('each move that other players can see occurs in the table above', () => {
  const done = new Set<string>(CASES.map(([move]) => move));
  expect(MOVES.filter((move) => !done.has(move))).toEqual([]);
});
