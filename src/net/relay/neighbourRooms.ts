/**
 * Connections to the neighbouring rooms, over which players see each other across borders. They send the player's
 * poses, and receive what players on the other side say.
 */

import type { UnknownRecord } from '../../core/loose';
import type { Pose } from '../../rules/online/frames';
import type { PeerLook } from '../../rules/online/looks';
import { isMessageKind, messageOf } from '../../rules/online/messages';
import { type OpenSocket, RelayConnection, readFrame } from './socket';

interface SentPose {
  readonly x: number;
  readonly z: number;
  readonly mv: number;
  readonly at: number;
}

export interface NeighbourDeps {
  readonly open: OpenSocket;
  /** The frame that joins a room; null while nobody is signed in. */
  readonly joinFrame: (room: string) => object | null;
  readonly now: () => number;
  /** The time stamp for a pose. */
  readonly stamp: () => number;
  /** Called after a pose was sent. */
  readonly sent: () => void;
  /** Called with frames from players beyond the border. */
  readonly heard: (kind: string, frame: UnknownRecord) => void;
}

/** Poses of others come over their own connections to this room. Messages for a whole room stay there. */
function reachesNeighbours(kind: string): boolean {
  if (!isMessageKind(kind)) return kind === 'chat' || kind === 'roll';
  const { to, reach } = messageOf(kind);
  return to === 'one' || reach !== 'room';
}

export class NeighbourRooms {
  readonly #lines = new Map<string, RelayConnection>();
  readonly #posed = new Map<RelayConnection, SentPose>();

  constructor(private readonly deps: NeighbourDeps) {}

  /** Connects to exactly these rooms. `relay` is used unless it names another one. */
  connectTo(rooms: readonly string[], relay: string): void {
    for (const [room, line] of this.#lines) {
      if (rooms.includes(room)) continue;
      this.#forget(room, line);
      line.drop();
    }
    for (const room of rooms) if (!this.#lines.has(room)) this.#connect(room, relay);
  }

  #connect(room: string, relay: string): void {
    try {
      const line = new RelayConnection(relay, this.deps.open, {
        opened: (opened) => {
          const frame = this.deps.joinFrame(room);
          if (frame) opened.join(frame);
        },
        received: (from, text) => this.#hear(room, from, text),
        failed: () => {},
        closed: (closed) => this.#forget(room, closed),
      });
      this.#lines.set(room, line);
    } catch {
      // The main connection reports a wrong address.
    }
  }

  #hear(room: string, line: RelayConnection, text: string): void {
    const frame = readFrame(text);
    if (!frame) return;
    const { kind, body } = frame;
    if (kind === 'welcome') line.welcome();
    else if (reachesNeighbours(kind)) this.deps.heard(kind, body);
    else if (kind === 'moved' && typeof body['relay'] === 'string') {
      this.#forget(room, line);
      line.drop();
      this.#connect(room, body['relay']);
    }
  }

  #forget(room: string, line: RelayConnection): void {
    this.#posed.delete(line);
    if (this.#lines.get(room) === line) this.#lines.delete(room);
  }

  /** Players there see the new look at once. */
  sendLook(look: PeerLook): void {
    for (const line of this.#lines.values()) if (line.welcomed) line.send({ t: 'look', data: look });
  }

  /** Sends the pose to every neighbouring room that does not have it yet. */
  sendPose(pose: Pose): void {
    for (const line of this.#lines.values()) this.#poseTo(line, pose);
  }

  #poseTo(line: RelayConnection, pose: Pose): void {
    if (!line.welcomed) return;
    const { x, z } = pose;
    const mv = pose.mv | 0;
    const before = this.#posed.get(line);
    if (before && before.x === x && before.z === z && before.mv === mv) return;
    if (!line.send({ t: 'pose', data: { ...pose, ts: this.deps.stamp() } })) return;
    this.#posed.set(line, { x, z, mv, at: this.deps.now() });
    this.deps.sent();
  }
}
