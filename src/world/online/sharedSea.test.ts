/*
 * Tests SharedSea with a hand-made fleet, ship list and client in place of the sailing game and
 * the relay. Each simulated game first hears of Cid's boat; messages then enter through `receive`,
 * and what the game sends about boats leaves through `tell`, by which the first test joins two
 * games. The second test only feeds in reports and looks at sinkings and bounty.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { MutableVec3, Vec3 } from '../../core/units';
import { HULLS } from '../../life/sea/hulls';
import { SEA_SHIPS } from '../../life/sea/ships';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import type { Body, MessageKind } from '../../rules/online/messages';
import { type Boat, launch } from '../sailing/boat';
import { boatState } from '../sailing/peerBoats';
import type { Sailing } from '../sailing/sailing';
import { testWorld } from '../testWorld';
import { SharedSea } from './sharedSea';

const hull = HULLS.find(({ name }) => name === 'Small Ship')!;
const cidsBoat = boatState(launch(1, hull, { x: 0, z: 0, yaw: 0 }));

/** A player beside Cid's boat. `tell` sends what the player's game says of its boats. */
function startGame(id: string, tell: (from: string, body: Body<'boats'>) => void = () => {}) {
  const body = { guide: null, pos: [0, 0, 0] as MutableVec3 };
  const takers = new Map<string, (from: string, body: never) => void>();
  const receive = <Kind extends MessageKind>(kind: Kind, from: string, body: Body<Kind>) =>
    takers.get(kind)?.(from, body as never);
  let board = () => {};
  const fleet = {
    boats: [],
    heldStill: new Set<Boat>(),
    freeUid: (from: number) => from,
    // Keeps the callback for using the boat, so that a test can board without input. Only the last
    // boat added can be boarded this way.
    addStranger: (_boat: Boat, { use }: { use(): void }) => {
      board = use;
    },
    deckOf: (): Vec3[] => [
      [1, 0, 3],
      [-1, 0, 3],
    ],
    distanceTo: () => 0,
    isInScene: () => true,
    underfoot: () => null,
  };
  const ships = {
    ships: [],
    guns: { broadsides: new Emitter() },
    beaten: new Emitter(),
    wrecks: { sink: vi.fn<(boat: Boat) => void>() },
  };
  const desk = { recordFriendsVictory: vi.fn() };
  const client = {
    id,
    peers: new Map(['ann', 'ben', 'cid'].map((name) => [name, { id: name, name }])),
    on: (kind: string, take: (from: string, body: never) => void) => takers.set(kind, take),
    send: (kind: string, told: Body<'boats'>) => kind === 'boats' && tell(id, told),
  };
  const world = testWorld({
    body,
    controller: { mode: 'exterior', left: new Emitter() },
    departing: new Emitter(),
    mount: { dismount: () => {} },
    played: new Emitter<[number]>(),
  });
  world.sea.leaveHelm.answer('helm', () => false);
  const sailing = { desk, fleet, ships, helm: { boat: null }, boarding: { on: false, decks: null } };
  const sea = new SharedSea(world, sailing as unknown as Sailing, client as unknown as RareziSessionClient);
  // Must come before `board` is called: until a boat is added, boarding does nothing. Cid has to
  // be among the peers, since boats of unknown senders are dropped.
  receive('boats', 'cid', { boats: [cidsBoat], ships: [], rider: null });
  return { sea, desk, ships, board: () => board(), receive };
}

test('two friends who board a boat at the same moment do not stay in the same seat', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const seats = new Map<string, number | undefined>();
  const games = ['ann', 'ben'].map((id) =>
    startGame(id, (from, told) => {
      seats.set(from, told.rider?.seat);
      // `games` is assigned only after both calls of startGame have returned, so nothing may be
      // sent while a game is being set up.
      for (const [at, game] of games.entries())
        if (['ann', 'ben'][at] !== from) game.receive('boats', from, told);
    }),
  );
  // Neither game has heard of the other's rider yet, so both choose seat 0.
  for (const { board } of games) board();
  // Seats are sent when more than 200 ms have passed, so at most every third step. Ben's game then
  // finds Ann in seat 0; since 'ann' sorts before 'ben', he moves to the lowest free seat, 1, and
  // she stays.
  for (let frame = 0; frame < 20; frame++) {
    vi.advanceTimersByTime(100);
    for (const { sea } of games) sea.update(0.1);
  }
  expect([...seats]).toEqual([
    ['ann', 0],
    ['ben', 1],
  ]);
});

test("a pirate that a friend's game sails sinks for the player, too, and brings the bounty once", () => {
  const { desk, receive, ships } = startGame('ben');
  const [{ name, hull }] = SEA_SHIPS as readonly [(typeof SEA_SHIPS)[number]];
  const pirate = { ...boatState(launch(7, hull, { x: 0, z: 0, yaw: 0 })), name };
  receive('boats', 'ann', { boats: [], ships: [pirate], rider: null });
  // The first report releases the pirate; the second finds no ship under uid 7 and returns before
  // the bounty.
  for (let time = 0; time < 2; time++) receive('shipLost', 'ann', { uid: 7, sunk: true, won: true });
  // A message cannot remove a boat that belongs to a player.
  receive('shipLost', 'cid', { uid: cidsBoat.uid, sunk: true, won: true });
  expect(desk.recordFriendsVictory.mock.calls).toEqual([[name]]);
  expect(ships.wrecks.sink.mock.calls.map(([boat]) => boat.hull)).toEqual([hull]);
});
