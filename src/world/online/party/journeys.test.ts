import { expect, test } from 'vitest';
import { Emitter } from '../../../core/emitter';
import type { MapPlace } from '../../../ui/map/mapPlaces';
import { testWorld } from '../../testWorld';
import type { PlayerMaps } from '../../travel/playerMaps';
import { Journeys } from './journeys';

type Deps = ConstructorParameters<typeof Journeys>;

test.each([
  ['sets out with friends who agree', true],
  ['keeps them here if the leader has gone indoors meanwhile', false],
])('a party %s', async (_, mayTravel) => {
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
  const hasGone = journeys.call({ name: 'Oak', pixel: { x: 1, y: 1 } } as MapPlace, false);
  heard.get('journeyAnswered')!('ben', true);
  expect(await hasGone).toBe(mayTravel);
  expect(sent).toEqual(['journeyCalled', mayTravel]);
});
