/*
 * Checks what passing time and movement do to a player: hunger, levitation, skills, pace, falls
 * and load. `walker` builds a player in the open, the test creates a PlayerLife on that world,
 * then emits `played`, `jumped` or `landed` and reads the player or `body`. PlayerLife has to
 * exist before the first emit, or it would miss it. The journey test plays no frames: it moves the
 * clock and calls `catchUp`.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { MINUTES_PER_DAY, WorldClock } from '../../core/clock';
import { Emitter } from '../../core/emitter';
import type { Vec3 } from '../../core/units';
import { addEffect } from '../../rules/magic/activeEffects';
import { createLycanthropyCurse } from '../../rules/magic/lycanthropy';
import { testCharacter } from '../../rules/testCharacter';
import { input } from '../../systems/input/input';
import * as notify from '../../ui/notify';
import type { Fights } from '../fights/fights';
import { testWorld } from '../testWorld';
import { PlayerLife } from './playerLife';

// The spies sit on the shared `input` and `notify` modules. Without this, a key held in one test
// would still be held in the next.
afterEach(() => vi.restoreAllMocks());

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
  // The first `catchUp` comes before the clock moves, so that the second has the whole journey to
  // account for.
  const life = new PlayerLife(world, {} as Fights);
  life.catchUp();
  clock.advance((day - 0.5) * MINUTES_PER_DAY);
  life.catchUp({ atInns: true });
  expect(player.health === player.maxHealth).toBe(isWell);
  life.end();
});

/**
 * `crouching` and `velocity` go straight into the body; the other fields become answers to the
 * world's questions.
 */
interface Walker {
  readonly crouching?: boolean;
  readonly velocity?: Vec3;
  readonly isDown?: boolean;
  readonly isWalking?: boolean;
  readonly rides?: boolean;
}

/** A player in the open. Each `played` is some seconds of play. */
function walker({ isDown = false, isWalking = false, rides = false, ...body }: Walker) {
  // The given body fields are spread after the resting defaults and so replace them, while the two
  // emitters come last and are always new.
  const player = testCharacter();
  const played = new Emitter<[number]>();
  const still = { pos: [0, 0, 0], eye: [0, 0, 0], velocity: [0, 0, 0], levitating: false, pace: 1 } as const;
  const world = testWorld({
    player,
    played,
    body: { ...still, grounded: true, ...body, jumped: new Emitter(), landed: new Emitter() },
    clock: new WorldClock(0),
    control: { climber: {}, wantsToRun: true },
    controller: { scene: { waterAt: () => null } },
  });
  world.mount.pace.answer('riding', () => 1);
  world.mount.rides.answer('riding', () => rides);
  world.combat.isPlayerDown.answer('fights', () => isDown);
  world.journeys.isWalking.answer('journey', () => isWalking);
  return { player, played, world };
}

// `levitating` starts as false, so the first row proves that the frame sets it. The other two have
// the same effect active and must not fly.
it.each([
  { where: 'on foot', flies: true },
  { where: 'on a journey by road', isWalking: true, flies: false },
  { where: 'after their death', isDown: true, flies: false },
])('levitating players fly $where: $flies', ({ flies, ...how }) => {
  const { player, played, world } = walker(how);
  addEffect(player, { kind: 'levitate', source: 'spell', name: '', magnitude: 0, minutesLeft: 9 });
  const life = new PlayerLife(world, { weapon: { arm: {} } } as Fights);
  played.emit(0.1);
  expect(world.body.levitating).toBe(flies);
  life.end();
});

// Thirty frames of one second each must give three uses of Stealth, whether by crouching or by the
// key. `skillUses` may have no entry yet, hence the `?? 0`.
it.each([
  ['crouched', true, false, 3],
  ['with the key for walking unheard', false, true, 3],
  ['upright', false, false, 0],
])('half a minute of walking past a foe %s', (_, crouching, key, learnt) => {
  vi.spyOn(input, 'held').mockImplementation((action) => key && action === 'sneak');
  const { player, played, world } = walker({ crouching, velocity: [1, 0, 0] });
  const foe = { feet: [5, 0, 0], detected: false, ourSide: false };
  const fights = { stage: { fighters: [foe] }, weapon: { arm: {} } };
  const life = new PlayerLife(world, fights as unknown as Fights);
  for (let second = 0; second < 30; second++) played.emit(1);
  expect(player.skillUses.Stealth ?? 0).toBe(learnt);
  life.end();
});

// The pace is measured once rested and again after three frames without fatigue. For the rider the
// test asks only that it has not dropped.
it.each([
  ['runs slowly', false, true],
  ['rides as fast as ever', true, false],
])('an exhausted player %s', (_, rides, isSlower) => {
  const { player, played, world } = walker({ rides, velocity: [5, 0, 0] });
  const life = new PlayerLife(world, { weapon: { arm: {} } } as Fights);
  played.emit(0.1);
  const rested = world.body.pace;
  player.fatigue = 0;
  for (let step = 0; step < 3; step++) played.emit(0.1);
  expect(world.body.pace < rested).toBe(isSlower);
  life.end();
});

// The order of the two calls matters. The first landing follows a first frame in the air, as after
// loading, and must cost nothing; the second follows a frame on the ground, and the same fall of 9
// must hurt.
it('a game saved while flying over a building site loads without fall damage, and later falls hurt', () => {
  const { player, played, world } = walker({});
  const playerStruck = vi.fn();
  const life = new PlayerLife(world, { weapon: { arm: {} }, playerStruck } as unknown as Fights);
  const lostByFall = (grounded: boolean) => {
    const { health } = player;
    world.body.grounded = grounded;
    played.emit(0.1);
    world.body.landed.emit({ fallen: 9, intoWater: false });
    return health - player.health;
  };
  expect([lostByFall(false), lostByFall(true) > 0]).toEqual([0, true]);
  life.end();
});

// Fatigue is read after the frames, so only the jump of 5 metres is judged: it may neither tire
// the rider nor count as a use of Jumping.
it("neither the pace nor the jumps of a horse are the rider's own", () => {
  const { player, played, world } = walker({ rides: true, velocity: [5, 0, 0] });
  const life = new PlayerLife(world, { weapon: { arm: {} } } as Fights);
  played.emit(0.1);
  const untrained = world.body.pace;
  player.skills.Running = 100;
  played.emit(0.2);
  expect(world.body.pace).toBe(untrained);
  const { fatigue } = player;
  world.body.jumped.emit();
  world.body.pos[0] += 5;
  world.body.landed.emit({ fallen: 0, intoWater: false });
  expect([player.fatigue, player.skillUses.Jumping ?? 0]).toEqual([fatigue, 0]);
  life.end();
});

// `move` reports a wish to walk, since the message is about a step that the player tries to take.
// The count is exact: one frame gives one message on foot and none at the helm.
it.each([
  ['cannot take a step, and is told so', false, 1],
  ['can still steer a boat', true, 0],
])('a player with too much gold %s', (_, steers, told) => {
  vi.spyOn(input, 'move').mockReturnValue({ x: 1, y: 0 });
  const hud = vi.spyOn(notify, 'hudText').mockImplementation(() => {});
  const { player, played, world } = walker({});
  player.gold = 1e6;
  world.sea.steers.answer('helm', () => steers);
  const life = new PlayerLife(world, { weapon: { arm: {} } } as Fights);
  played.emit(0.1);
  expect(hud).toHaveBeenCalledTimes(told);
  life.end();
});
