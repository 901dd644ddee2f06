import { expect, it } from 'vitest';
import { MINUTES_PER_DAY, WorldClock } from '../../core/clock';
import { Emitter } from '../../core/emitter';
import { addEffect } from '../../rules/magic/activeEffects';
import { createLycanthropyCurse } from '../../rules/magic/lycanthropy';
import { testCharacter } from '../../rules/testCharacter';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { PlayerLife } from './playerLife';

it.each([
  ['with a full moon does not starve a lycanthrope', 30, true],
  ['without one does', 23, false],
])('a journey %s: until day %i', (_, day, isWell) => {
  const player = testCharacter();
  const clock = new WorldClock(MINUTES_PER_DAY / 2);
  createLycanthropyCurse(player, 'werewolf', 0);
  const world = testWorld({
    player,
    clock,
    body: { jumped: new Emitter(), landed: new Emitter() },
    played: new Emitter(),
  });
  const life = new PlayerLife(world, {} as Fights);
  life.catchUp();
  clock.advance((day - 0.5) * MINUTES_PER_DAY);
  life.catchUp({ atInns: true });
  expect(player.health === player.maxHealth).toBe(isWell);
  life.end();
});

it.each([
  { where: 'on foot', flies: true },
  { where: 'on a journey by road', isWalking: true, flies: false },
  { where: 'after their death', isDown: true, flies: false },
])('levitating players fly $where: $flies', ({ isWalking = false, isDown = false, flies }) => {
  const player = testCharacter();
  addEffect(player, { kind: 'levitate', source: 'spell', name: '', magnitude: 0, minutesLeft: 9 });
  const played = new Emitter<[number]>();
  const body = {
    pos: [0, 0, 0],
    eye: [0, 0, 0],
    velocity: [0, 0, 0],
    levitating: false,
    grounded: true,
  } as const;
  const world = testWorld({
    player,
    played,
    body: { ...body, jumped: new Emitter(), landed: new Emitter() },
    clock: new WorldClock(0),
    control: { climber: {} },
    controller: { scene: { waterAt: () => null } },
  });
  world.combat.isPlayerDown.answer('fights', () => isDown);
  world.journeys.isWalking.answer('journey', () => isWalking);
  world.mount.pace.answer('riding', () => 1);
  world.mount.rides.answer('riding', () => false);
  const life = new PlayerLife(world, { weapon: { arm: {} } } as Fights);
  played.emit(0.1);
  expect(world.body.levitating).toBe(flies);
  life.end();
});
