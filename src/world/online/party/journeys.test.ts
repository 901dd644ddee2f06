import { expect, test } from 'vitest';
import { Emitter } from '../../../core/emitter';
import type { MapPlace } from '../../../ui/map/mapPlaces';
import { onHudText } from '../../../ui/notify';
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
  const party = { line, self: 'ann', leads: true, state: { leader: 'ann', members }, isMate: () => false };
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
    agree: () => heard.get('journeyAnswered')!('ben', true),
  };
}

test.each([
  ['sets out with friends who agree', true],
  ['keeps them here if the leader has gone indoors meanwhile', false],
])('a party %s', async (_, mayTravel) => {
  const { sent, call, agree } = withFriend(mayTravel);
  const hasGone = call('Oak');
  agree();
  expect(await hasGone).toBe(mayTravel);
  expect(sent).toEqual(['journeyCalled', mayTravel]);
});

test('a leader who chooses another place meanwhile reads where the party is going', async () => {
  const { call, agree } = withFriend(true);
  const told: string[] = [];
  const stop = onHudText((line) => told.push(line));
  const hasGone = call('Oak');
  expect(await call('Elm')).toBe(false);
  stop();
  expect(told).toHaveLength(2);
  expect(told[1]).toContain('Oak');
  agree();
  expect(await hasGone).toBe(true);
});
