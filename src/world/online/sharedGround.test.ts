/*
 * Runs SharedGround against a mocked service and follows both of its requests: the one for proven
 * ground, started by played time, and the harvest report, started by a gathered event.
 */
import { expect, it, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import { mapIdOf } from '../../core/units';
import { testWorld } from '../testWorld';
import { SharedGround } from './sharedGround';

it('in a large world precious ore lies only where players have worked, and harvests count for the account', async () => {
  const [proven, other] = [
    { x: 40, y: 9 },
    { x: 41, y: 9 },
  ];
  const ask = vi.fn(async (name: string, _body: object) =>
    name === 'ground'
      ? { ok: true, proven: [mapIdOf(proven)], today: { hunting: 3 } }
      : { ok: true, today: { hunting: 4, great: 1 } },
  );
  const world = testWorld({ playedFrame: new Emitter<[number]>(), streamer: { current: proven } });
  const changed = vi.fn();
  const counts: unknown[] = [];
  world.events.groundProven.on(changed);
  const ground = new SharedGround(world, { ask } as never, 'ann', (today) => counts.push(today));
  // Without an answer the set is null, so every pixel counts as proven.
  expect(ground.isProven(other)).toBe(true);
  // The countdown starts at 0, so one second makes it -1 and the request goes out at once.
  world.playedFrame.emit(1);
  await vi.waitFor(() => expect(changed).toHaveBeenCalledOnce());
  expect([ground.isProven(proven), ground.isProven(other)]).toEqual([true, false]);
  // The ground in the report comes from the streamer's current pixel, not from the event.
  world.events.gathered.emit({ profession: 'hunting', isGreat: true });
  await vi.waitFor(() => expect(counts).toEqual([{ hunting: 3 }, { hunting: 4, great: 1 }]));
  expect(ask).toHaveBeenLastCalledWith('harvest', {
    character: 'ann',
    ground: mapIdOf(proven),
    profession: 'hunting',
    great: true,
  });
});
