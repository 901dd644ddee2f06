/*
 * Plays a party's journeys from the leader's side, and one player's trip to a friend, against a
 * stubbed party line. The stub keeps the handlers that `Journeys` registers and the messages it
 * sends, so a test speaks for the friend by calling a handler. A call is started without awaiting
 * it, then answered, and awaited last, because its promise settles only after an answer or the
 * timeout.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { BUILDING } from '../../../core/codes/places';
import { Emitter } from '../../../core/emitter';
import { MAP_PIXEL_METRES, TOWN_BLOCK_METRES } from '../../../core/units';
import { buildingKey } from '../../../land/places/buildingKey';
import type { MapPlace } from '../../../ui/map/mapPlaces';
import { type MessageBoxRequest, onHudText, registerPresenter } from '../../../ui/notify';
import type { Landing } from '../../landings';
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
    // `push` returns the new length, so the result is true and counts as delivered. The body is
    // kept for `journeyBegins` alone, since it says whether the party goes.
    send: (kind: string, body: unknown) => sent.push(kind === 'journeyBegins' ? body : kind) > 0,
    peerLeft: new Emitter(),
  };
  const members = [{ id: 'ann' }, { id: 'ben' }];
  const party = {
    line,
    self: 'ann',
    leads: true,
    state: { leader: 'ann', members },
    // With no mates in sight, nobody counts as too far away, so `call` asks the friend without a
    // message box first.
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
  // Without a question to await, `call` runs straight through to the waiting state before it
  // returns, so the answer on the next line finds a call to settle.
  const hasGone = call('Oak');
  answer(true);
  expect(await hasGone).toBe(mayTravel ? 'together' : null);
  // Ben's yes leaves nobody behind, so `mayTravel` alone decides the second entry. False is sent
  // as well, or Ben would go on waiting.
  expect(sent).toEqual(['journeyCalled', mayTravel]);
});

test('a leader who chooses another place meanwhile reads where the party is going', async () => {
  const { call, answer } = withFriend(true);
  const told: string[] = [];
  const stop = onHudText((line) => told.push(line));
  const hasGone = call('Oak');
  expect(await call('Elm')).toBeNull();
  stop();
  // One line for the first call, and one for the refused second call, which repeats the first
  // destination.
  expect(told).toHaveLength(2);
  expect(told[1]).toContain('Oak');
  answer(true);
  expect(await hasGone).toBe('together');
});

test('a leader is asked once about a friend who does not answer', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const boxes: MessageBoxRequest[] = [];
  onTestFinished(registerPresenter((box) => boxes.push(box) > 0));
  const { sent, call, answer } = withFriend(true);
  const hasGone = call('Oak');
  // The timeout finds Ben still unanswered and opens the question about leaving him. His late
  // refusal then empties the waiting list and tries to set out again, which must not open a second
  // box.
  await vi.advanceTimersByTimeAsync(20_000);
  // The question has lapsed there, too.
  answer(false);
  expect(boxes).toHaveLength(1);
  // Button 1 leaves him. One of one asked member stays, so the result is 'alone', yet the start is
  // still announced.
  boxes[0]!.answer(1);
  expect(await hasGone).toBe('alone');
  expect(sent).toEqual(['journeyCalled', true]);
});

test("a journey to a friend in an inn leads out at the inn's door, not outside the town", async () => {
  const house = (buildingType: number, x: number) => ({
    position: [x, 0, 40],
    yaw: 0,
    data: { buildingType, factionId: 0 },
    exterior: { portals: [{ to: 'interior', position: [0, 0, 5], yaw: 0 }] },
  });
  const block = {
    buildings: [house(BUILDING.House1, 20), house(BUILDING.Tavern, 60)],
    scenery: { doors: [] },
    fldHeader: { groundData: new Uint8Array(), autoMapData: new Uint8Array() },
  };
  const town = { exterior: { exteriorData: { width: 1, height: 1, blockNames: ['INN'] } } };
  const moveTo = vi.fn(async (_landing: Landing) => {});
  const world = testWorld({
    moveTo,
    streamer: { current: { x: 0, y: 0 } },
    controller: { mode: 'dungeon', scene: { location: { mapTableData: { mapId: 7 } } } },
    data: { maps: { placeOn: () => town as never }, blocksOf: () => () => block as never },
    mayLeave: () => true,
  });
  world.combat.inBattle = () => false;
  // Index 1 is the tavern. Map 7 is also the map of the player's dungeon, so the trip counts as a
  // change behind the same door and calls `moveTo` without a confirmation.
  const spot = { p: `house.7.${buildingKey(0, 0, 1)}`, c: [10, 0, 10] };
  const journeys = new Journeys(
    world,
    { line: { on: () => {}, peerLeft: new Emitter() }, nameOf: () => 'Ben' } as unknown as Deps[1],
    { around: () => [], newsOf: () => ({ spot, place: '' }) } as unknown as Deps[2],
    {} as Deps[3],
    { owner: null },
    {} as PlayerMaps,
    {} as Deps[6],
    () => 'dungeon.7',
  );
  await journeys.travelToMate('ben');
  const [x, , z] = moveTo.mock.lastCall![0].outside;
  // The single block lies in the middle of the map pixel. The tavern stands at 60, 40 in it with
  // its door 5 further north, hence 60 and 45 below.
  const corner = (MAP_PIXEL_METRES - TOWN_BLOCK_METRES) / 2;
  expect(Math.hypot(x - corner - 60, z - corner - 45)).toBeLessThan(2);
});
