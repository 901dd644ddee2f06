import { expect, onTestFinished, test, vi } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { MutableVec3, Vec3 } from '../../core/units';
import { HULLS } from '../../life/sea/hulls';
import type { RareziSessionClient } from '../../net/relay/sessionClient';
import type { Body } from '../../rules/online/messages';
import { type Boat, launch } from '../sailing/boat';
import { boatState } from '../sailing/peerBoats';
import type { Sailing } from '../sailing/sailing';
import { testWorld } from '../testWorld';
import { SharedSea } from './sharedSea';

const hull = HULLS.find(({ name }) => name === 'Small Ship')!;
const cidsBoat = boatState(launch(1, hull, { x: 0, z: 0, yaw: 0 }));

/** A player beside Cid's boat. `tell` sends what the player's game says of its boats. */
function startGame(id: string, tell: (from: string, body: Body<'boats'>) => void) {
  const body = { guide: null, pos: [0, 0, 0] as MutableVec3 };
  let receive = (_from: string, _body: Body<'boats'>) => {};
  let board = () => {};
  const fleet = {
    boats: [],
    heldStill: new Set<Boat>(),
    freeUid: (from: number) => from,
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
  const ships = { ships: [], guns: { broadsides: new Emitter() } };
  const client = {
    id,
    peers: new Map(['ann', 'ben', 'cid'].map((name) => [name, { id: name, name }])),
    on: (kind: string, take: typeof receive) => {
      if (kind === 'boats') receive = take;
    },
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
  const sailing = { fleet, ships, helm: { boat: null }, boarding: { on: false, decks: null } };
  const sea = new SharedSea(world, sailing as unknown as Sailing, client as unknown as RareziSessionClient);
  receive('cid', { boats: [cidsBoat], ships: [], rider: null });
  return { sea, board: () => board(), receive: (from: string, told: Body<'boats'>) => receive(from, told) };
}

test('two friends who board a boat at the same moment do not stay in the same seat', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const seats = new Map<string, number | undefined>();
  const games = ['ann', 'ben'].map((id) =>
    startGame(id, (from, told) => {
      seats.set(from, told.rider?.seat);
      for (const [at, game] of games.entries()) if (['ann', 'ben'][at] !== from) game.receive(from, told);
    }),
  );
  for (const { board } of games) board();
  for (let frame = 0; frame < 20; frame++) {
    vi.advanceTimersByTime(100);
    for (const { sea } of games) sea.update(0.1);
  }
  expect([...seats]).toEqual([
    ['ann', 0],
    ['ben', 1],
  ]);
});
