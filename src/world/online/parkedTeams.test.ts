/*
 * Runs ParkedTeams against a hand-made world and client, with no network or renderer. Messages
 * from the peer go in through the `told` emitter, `update` turns them into horses and wagons, and
 * the results are read from the `seen` set, the `sent` list and the heights of drawn meshes. The
 * first test is one long story in which each step starts from the state that the step before it
 * left.
 */
import { expect, it, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import { unitsFromMetres } from '../../core/units';
import type { Body } from '../../rules/online/messages';
import type { Creature } from '../../scenes/people/creatures';
import { writeSetting } from '../../systems/settings/settings';
import { testWorld } from '../testWorld';
import { ParkedTeams } from './parkedTeams';

it('the horse of another player is seen where it waits and as the player wishes, until they ride away', async () => {
  const seen = new Set<Creature>();
  const told = new Emitter<[string, Body<'team'>]>();
  const sent: unknown[] = [];
  const [entered, left] = [new Emitter(), new Emitter()];
  const creatures = { add: (one: Creature) => seen.add(one), remove: (one: Creature) => seen.delete(one) };
  const art = {
    showArchives: async () => {},
    renderer: { createFigure: () => ({ release() {} }) },
    data: { mesh: () => ({ indices: [] }) },
  };
  const world = testWorld({
    controller: {
      mode: 'exterior',
      left,
      entered,
      scene: { waterAt: () => 0, stage: { art, creatures } },
    },
    departing: new Emitter(),
    streamer: {
      // World units become local metres: 103 m are 4120 units, and 4120 / 40 - 100 = 3. With the
      // ground height of 7, the horse told at (103, 4) has its feet at [3, 7, 4].
      localFromWorld: (x: number, z: number) => [x / 40 - 100, z / 40],
      isReadyAt: () => true,
    },
    groundHeight: () => 7,
    wardrobe: { createHorse: async () => null },
  } as never);
  let own: { readonly x: number; readonly z: number; readonly yaw: number } | null = null;
  // The closure reads `own` at each call, so assigning the variable later is enough to park or
  // remove the player's horse.
  world.mount.parked.answer('riding', () => ({ horse: own, wagon: null }));
  const client = {
    on: (_: string, listener: (from: string, body: Body<'team'>) => void) => told.on(listener),
    send: (_: string, body: unknown) => sent.push(body),
    peers: new Map([['ada', {}]]),
  };
  const teams = new ParkedTeams(world, client as never);
  const show = () => {
    teams.update(0.1);
    // `update` starts loading the horse but does not wait for it. The timer fires after the
    // pending promises, so the horse has been added by then.
    return new Promise((done) => setTimeout(done));
  };
  told.emit('ada', { horse: { x: 103, z: 4, yaw: 2 }, wagon: null });
  await show();
  expect([...seen].map(({ feet, yaw }) => [feet, yaw])).toEqual([[[3, 7, 4], 2]]);
  const [round] = seen;
  // The new look alone replaces nothing. The next message finds the horse outdated and removes it,
  // and the following update loads another.
  writeSetting('Video', 'BillboardLook', true);
  told.emit('ada', { horse: { x: 103, z: 4, yaw: 2 }, wagon: null });
  await show();
  expect([seen.size, seen.has(round!)]).toEqual([1, false]);
  const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now());
  const passMinute = () => {
    // A minute is longer than the 4 seconds between messages and much shorter than the 10 minutes
    // after which a silent team is dropped.
    clock.mockReturnValue(performance.now() + 60_000);
    teams.update(0.1);
  };
  // Ada is at an inn.
  passMinute();
  expect(seen.size).toBe(1);
  // The player joins her there, and leaves first.
  for (const [mode, horses] of [
    ['interior', 0],
    ['exterior', 1],
  ] as const) {
    // Leaving a scene removes the horse but keeps what Ada told, so it comes back outdoors without
    // a new message.
    left.emit();
    Object.assign(world.controller, { mode });
    await show();
    expect(seen.size).toBe(horses);
  }
  told.emit('ada', { horse: null, wagon: null });
  expect(seen.size).toBe(0);
  own = { x: unitsFromMetres(5), z: 0, yaw: 1 };
  passMinute();
  own = null;
  // The player comes out of a house: their horse is not shown yet.
  clock.mockReturnValue(performance.now() + 60_000);
  // Entering restarts the send interval, so the update at the same instant sends nothing and
  // `sent` keeps its single entry.
  entered.emit();
  teams.update(0.1);
  expect(sent).toHaveLength(1);
  passMinute();
  passMinute();
  const gone = { horse: null, wagon: null };
  // The empty message repeats while the last parking is under 10 minutes old. Here it is 2 and
  // then 3 minutes old.
  expect(sent).toEqual([{ horse: { x: 5, z: 0, yaw: 1 }, wagon: null }, gone, gone]);
  clock.mockRestore();
});

it('a wagon that another player has parked far away stands on the ground when the player comes there', async () => {
  const told = new Emitter<[string, Body<'team'>]>();
  const heights: number[] = [];
  const art = {
    data: { mesh: () => ({ indices: [0] }) },
    prepareModels: async () => {},
    gpuMesh: () => 'wheel',
    renderer: {
      createMesh: () => ({ release() {} }),
      // Wheels are skipped. Element 13 of a column-major matrix is the vertical translation.
      drawMesh: (mesh: unknown, matrix: Float32Array) => mesh === 'wheel' || heights.push(matrix[13]!),
    },
  };
  let isLoaded = false;
  const world = testWorld({
    controller: {
      mode: 'exterior',
      left: new Emitter(),
      entered: new Emitter(),
      scene: { waterAt: () => null, stage: { art } },
    },
    departing: new Emitter(),
    origin: { register: () => () => {} },
    streamer: { localFromWorld: () => [3, 4], isReadyAt: () => isLoaded },
    // Land that is not loaded reports 0, so a wagon placed too early would leave a 0 in `heights`.
    groundHeight: () => (isLoaded ? 60 : 0),
  } as never);
  // With no peers nothing is sent, so the client needs no `send`.
  const client = { on: (_: string, listener: never) => told.on(listener), peers: new Map() };
  const teams = new ParkedTeams(world, client as never);
  told.emit('ada', { horse: null, wagon: { x: 3, z: 4, yaw: 0 } });
  for (const loaded of [false, false, true, true, true]) {
    isLoaded = loaded;
    teams.update(0.1);
    await Promise.resolve();
  }
  // An empty set fails too, so the wagon must really have been drawn.
  expect(new Set(heights)).toEqual(new Set([60]));
});
