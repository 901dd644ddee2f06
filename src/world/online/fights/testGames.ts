/** Two games in the open that play together, for tests. Only the service between them is replaced. */

import { vi } from 'vitest';
import { Emitter } from '../../../core/emitter';
import { readStrict } from '../../../core/schema';
import type { MutableVec3, Vec3 } from '../../../core/units';
import type { PeerRecord } from '../../../net/relay/peer';
import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import { type MessageKind, messageOf } from '../../../rules/online/messages';
import { type TestFight, testFight } from '../../../scenes/foes/testFights';
import type { Fights } from '../../fights/fights';
import { testWorld } from '../../testWorld';
import type { WorldRuntime } from '../../worldRuntime';
import { SharedFights } from './sharedFights';

const FRAME_S = 1 / 60;

interface Line {
  /** Takes a message from the other player. Throws if the relay would refuse it. */
  receive(kind: MessageKind, from: string, body: unknown): void;
}

export interface TestGame extends TestFight, Line {
  readonly world: WorldRuntime;
  readonly fights: Fights;
  readonly shared: SharedFights;
  readonly client: { status: string; readonly welcomed: Emitter };
  /** The other player leaves the room, and comes back. */
  part(): void;
  rejoin(): void;
}

/** The parts of the world that fights in the open use. */
export const outdoorWorld = (pos: Vec3) =>
  testWorld({
    body: { pos },
    controller: {
      mode: 'exterior',
      changing: false,
      inner: { plan: {}, toScene: () => [0, 0, 0] },
      left: new Emitter(),
    },
    departing: new Emitter(),
  });

function startGame(id: string, other: string, line: () => Line): TestGame & { readonly peer: PeerRecord } {
  // The ids differ in length, 3 for ann and 5 for benno, so the two fights are built from
  // different numbers.
  const fight = testFight(id.length);
  const takers = new Map<MessageKind, (from: string, body: never) => void>();
  const peer = {
    id: other,
    name: other,
    look: { level: 5 },
    pose: { x: 0, y: 0, z: 0, a: 0, mv: 0 },
    height: 1.8,
    forward: [0, 0, 1],
    feet: null as MutableVec3 | null,
  } as unknown as PeerRecord;
  const peers = new Map([[other, peer]]);
  const [peerCame, peerLeft] = [new Emitter<[PeerRecord]>(), new Emitter<[PeerRecord]>()];
  const client = {
    id,
    status: 'open',
    peers,
    recordOf: (one: string) => peers.get(one),
    // Both clients say no, so code that asks for a host takes the guest's path in either game.
    isHost: () => false,
    ...{ peerCame, peerLeft },
    welcomed: new Emitter(),
    send: (kind: MessageKind, body: unknown) => {
      // Delivery happens inside `send`, so a refused message throws in the sender's own call. The
      // JSON round trip gives the receiver its own copy and drops undefined fields. After `part`,
      // this game sends nothing, but the other still sends until it parts too.
      if (peers.size > 0) line().receive(kind, id, JSON.parse(JSON.stringify(body)));
      return true;
    },
    on: (kind: MessageKind, take: (from: string, body: never) => void) => {
      // One taker is kept for each kind, so a later registration replaces the earlier one.
      takers.set(kind, take);
      return () => {};
    },
  };
  const world = outdoorWorld(fight.player.feet);
  const fights = { stage: fight.stage, peopled: Promise.resolve() } as unknown as Fights;
  const shared = new SharedFights(world, fights, client as unknown as RareziSessionClient);
  return Object.assign(fight, {
    ...{ id, peer, client, world, fights, shared },
    part() {
      peers.delete(other);
      peerLeft.emit(peer);
    },
    rejoin() {
      peers.set(other, peer);
      peerCame.emit(peer);
    },
    receive(kind: MessageKind, from: string, body: unknown) {
      // The body is checked even if nobody listens for its kind; a valid message without a taker
      // is then dropped.
      const valid = readStrict(messageOf(kind).body, body);
      if (valid === undefined) throw new Error(`${kind} is not valid`);
      takers.get(kind)?.(from, valid as never);
    },
  });
}

/** `pass` advances both games, until a condition holds. Returns whether it did. */
export function twoGames() {
  // Only `performance` is faked, so promises still settle by themselves.
  vi.useFakeTimers({ toFake: ['performance'] });
  // The other game is passed as a function because `ben` does not exist yet while `ann` is being
  // built. A message sent during that construction would fail.
  const ann = startGame('ann', 'benno', () => ben);
  const ben = startGame('benno', 'ann', () => ann);
  const pass = async (seconds: number, until: () => boolean = () => false): Promise<boolean> => {
    // The number of frames is rounded up: 0.04 seconds take three, starting at 0, 0.017 and 0.033.
    for (let passed = 0; passed < seconds; passed += FRAME_S) {
      // Ann's game runs first, so Ben's can react to her messages within the same frame, while she
      // sees his answer in the next.
      for (const [game, other] of [
        [ann, ben],
        [ben, ann],
      ] as const) {
        const { feet } = other.player;
        // The peer shares the player's own array here, whereas the pose gets a copy of x and z
        // before each update.
        game.peer.feet = feet;
        game.peer.pose = { ...game.peer.pose!, x: feet[0], z: feet[2] };
        game.stage.update(FRAME_S);
        game.shared.update(FRAME_S);
      }
      // The clock moves after both updates, so both games read the same time within a frame.
      vi.advanceTimersByTime(FRAME_S * 1000);
      // Foes that have just been received are loading.
      await Promise.resolve();
      // Tested after the frame, so a condition that already holds still costs one frame.
      if (until()) return true;
    }
    return false;
  };
  return { ann, ben, pass };
}
