/*
 * Checks who may move a shared door, and when the host's list overrules what happened here, with a
 * real action registry and a stubbed connection. The first test feeds in rows as if from a guest,
 * a neighbour and the host. The second sets the clock by hand, because a row of the host's list
 * counts only if the thing has not just been moved here.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import { ACTION_FLAG, ActionRegistry, isAtEnd, TRIGGER_FLAG } from '../../../scenes/actions/actionRegistry';
import { testWorld } from '../../testWorld';
import { SharedDoors } from './sharedDoors';

afterEach(() => {
  vi.useRealTimers();
});

test('only the host moves doors that are out of reach, unless a lever in reach opens them', () => {
  const registry = new ActionRegistry();
  const lever = registry.addRelay('cave', '0', { nextObject: 'act:cave:1', triggerFlag: TRIGGER_FLAG.Use });
  const gear = registry.addRelay('cave', '1', { actionFlag: ACTION_FLAG.OpenDoor });
  const [gate, vault] = [registry.addDoor('cave', 'gate', 0), registry.addDoor('cave', 'vault', 50)];
  // With the corner at 100, the guest stands at 100 and the neighbour at 195. The reach is 32 m:
  // the guest is 10 m from the lever but 100 m from both doors, and only the gate hangs on the
  // lever, through the gear.
  lever.position = [110, 0, 0];
  gate.position = vault.position = [200, 0, 0];
  gate.movedBy = gear.key;
  const doors = new SharedDoors(
    registry,
    {
      host: 'host',
      // From the corner of the building, which lies at 100.
      recordOf: (id: string) => ({ pose: { x: id === 'guest' ? 0 : 95, y: 0, z: 0 } }),
    } as unknown as RareziSessionClient,
    testWorld({ controller: { inner: { toScene: () => [100, 0, 0] } } }),
  );
  const opens = (from: string, key: string) =>
    doors.receive(from, [{ key, state: 'end', currentLockValue: 0 }]);
  for (const door of [gate, vault]) opens('guest', door.key);
  expect([gate.state, vault.state, vault.currentLockValue]).toEqual(['forwards', 'start', 50]);
  opens('neighbour', vault.key);
  expect([vault.state, vault.currentLockValue]).toEqual(['forwards', 0]);
  doors.receive('host', [{ key: vault.key, state: 'start', currentLockValue: 20 }]);
  expect([vault.state, vault.currentLockValue]).toEqual(['backwards', 20]);
  // Nobody can lock others in: such a lock can still be picked.
  doors.receive('guest', [{ key: gate.key, state: 'start', currentLockValue: 9999 }]);
  // The lock is clamped to the larger of the door's first lock, here 0, and the highest that can
  // be picked.
  expect(gate.currentLockValue).toBe(20);
});

test('who comes to a host finds the doors as they are there, and may move them at once', () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  const registry = new ActionRegistry();
  const [gate, vault, hatch] = ['gate', 'vault', 'hatch'].map((place) => registry.addDoor('cave', place, 30));
  // From an earlier visit.
  registry.restore([gate!, vault!].map(({ key }) => ({ key, state: 'end', currentLockValue: 0 })));
  // The earlier visit is restored before SharedDoors listens, so it leaves no time of movement
  // that could hold off the host's list.
  const client = { send: vi.fn() } as unknown as RareziSessionClient;
  const doors = new SharedDoors(registry, client, testWorld({}));
  const hosts = [{ key: vault!.key, state: 'end' as const, currentLockValue: 0 }];
  doors.applyWhole(hosts);
  const states = () => [gate, vault, hatch].map((door) => [isAtEnd(door!), door!.currentLockValue]);
  const asThere = [
    [false, 30],
    [true, 0],
    [false, 30],
  ];
  expect(states()).toEqual(asThere);
  expect(client.send).not.toHaveBeenCalled();
  vi.advanceTimersByTime(4000);
  // The host does not know yet.
  registry.toggle(hatch!);
  registry.toggle(vault!);
  // Hatch and vault were moved 0 ms ago, within the 2000 ms allowed for the host's delay, so their
  // rows are dropped.
  doors.applyWhole(hosts);
  expect(states().map(([isOpen]) => isOpen)).toEqual([false, false, true]);
  // It never will: both changes were lost.
  vi.advanceTimersByTime(4000);
  doors.applyWhole(hosts);
  expect(states()).toEqual(asThere);
});
