/*
 * Steps a vampire through game time under a clear daytime sky until the sun first costs health,
 * and checks the minute at which that happens. Curses is driven only through the `played` emitter
 * and the mutable clock that the test shares with it.
 */
import { expect, it } from 'vitest';
import { Emitter } from '../../core/emitter';
import { createVampirism } from '../../rules/magic/vampirism';
import { testCharacter } from '../../rules/testCharacter';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { Curses } from './curses';

it.each([
  { where: 'alone', sharesLand: false, hurtAfter: 1 },
  { where: 'who have just come to the shared world', sharesLand: true, hurtAfter: 31 },
])('the sun burns vampires $where after minute $hurtAfter', ({ sharesLand, hurtAfter }) => {
  const player = testCharacter();
  createVampirism(player, 0);
  const clock = { ownMinutes: 0, worldMinutes: 720 };
  const played = new Emitter<[number]>();
  const world = testWorld({
    player,
    clock,
    played,
    playedFrame: new Emitter(),
    sharesLand,
    daylight: () => 1,
    sky: { environment: { air: { cloudCover: 0 } } },
    body: { eye: [0, 0, 0] },
    controller: {
      mode: 'exterior',
      entered: new Emitter(),
      scene: { stage: { collider: { raycast: () => Infinity } } },
    },
  });
  const curses = new Curses(world, { playerStruck: () => {} } as unknown as Fights);
  // The first update only records the clock, since no time has passed yet. On shared land it also
  // spares the player up to minute 0 + 30, so minute 31 is the first that hurts.
  played.emit(0.1);
  // The limit of 100 ends the loop if the sun never does harm.
  while (player.health === player.maxHealth && clock.ownMinutes < 100) {
    clock.ownMinutes++;
    played.emit(5);
  }
  expect(clock.ownMinutes).toBe(hurtAfter);
  curses.end();
});
