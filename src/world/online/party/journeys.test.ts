import { expect, onTestFinished, test, vi } from 'vitest';
import { Emitter } from '../../../core/emitter';
import type { MapPlace } from '../../../ui/map/mapPlaces';
import { type MessageBoxRequest, onHudText, registerPresenter } from '../../../ui/notify';
import { testWorld } from '../../testWorld';
import type { PlayerMaps } from '../../travel/playerMaps';
import { Journeys } from './journeys';

type Deps = ConstructorParameters<typeof Journeys>;

/** A leader with a friend beside them. */
function withFriend(mayTravel: boolean) {
  const heard = new Map<string, (from: string, body: unknown) => void>();
  const sent: unknown[] = [];
  const line = {
    on: (kind: string, hear: (from: string, body: unknown) => void) => heard.set(kind, hear),
    send: (kind: string, body: unknown) => sent.push(kind === 'journeyBegins' ? body : kind) > 0,
    peerLeft: new Emitter(),
  };
  const members = [{ id: 'ann' }, { id: 'ben' }];
  const party = {
    line,
    self: 'ann',
    leads: true,
    state: { leader: 'ann', members },
    isMate: () => false,
    nameOf: () => 'Ben',
  };
  const journeys = new Journeys(
    testWorld({ streamer: { current: { x: 0, y: 0 } } }),
    party as unknown as Deps[1],
    { around: () => ['ben'], isDown: () => false, newsOf: () => null } as unknown as Deps[2],
    { expected: [] } as unknown as Deps[3],
    { owner: null },
    { mayTravel: () => mayTravel } as PlayerMaps,
    {} as Deps[6],
    () => '',
  );
  return {
    sent,
    call: (name: string) => journeys.call({ name, pixel: { x: 1, y: 1 } } as MapPlace, false),
    answer: (comes: boolean) => heard.get('journeyAnswered')!('ben', comes),
  };
}

test.each([
  ['sets out with friends who agree', true],
  ['keeps them here if the leader has gone indoors meanwhile', false],
])('a party %s', async (_, mayTravel) => {
  const { sent, call, answer } = withFriend(mayTravel);
  const hasGone = call('Oak');
  answer(true);
  expect(await hasGone).toBe(mayTravel);
  expect(sent).toEqual(['journeyCalled', mayTravel]);
});

test('a leader who chooses another place meanwhile reads where the party is going', async () => {
  const { call, answer } = withFriend(true);
  const told: string[] = [];
  const stop = onHudText((line) => told.push(line));
  const hasGone = call('Oak');
  expect(await call('Elm')).toBe(false);
  stop();
  expect(told).toHaveLength(2);
  expect(told[1]).toContain('Oak');
  answer(true);
  expect(await hasGone).toBe(true);
});

test('a leader is asked once about a friend who does not answer', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const boxes: MessageBoxRequest[] = [];
  onTestFinished(registerPresenter((box) => boxes.push(box) > 0));
  const { sent, call, answer } = withFriend(true);
  const hasGone = call('Oak');
  await vi.advanceTimersByTimeAsync(20_000);
  // The question has lapsed there, too.
  answer(false);
  expect(boxes).toHaveLength(1);
  boxes[0]!.answer(1);
  expect(await hasGone).toBe(true);
  expect(sent).toEqual(['journeyCalled', true]);
});
