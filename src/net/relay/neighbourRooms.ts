/**
 * The halo: a line to each neighbouring room, over which one is seen across the border. It carries one's poses, and
 * brings what those on the other side say.
 */

import type { UnknownRecord } from '../../core/loose';
import type { Pose } from '../../rules/online/frames';
import { isMessageKind, messageOf } from '../../rules/online/messages';
import { type OpenSocket, RelayLine, readFrame } from './socket';

interface HaloRecord {
  readonly x: number;
  readonly z: number;
  readonly mv: number;
  readonly at: number;
}

export interface HaloDeps {
  readonly open: OpenSocket;
  /** The frame that asks to be let into a room; null as long as nobody plays. */
  readonly joinFrame: (room: string) => object | null;
  readonly now: () => number;
  /** The time stamp of a pose. */
  readonly stamp: () => number;
  /** A pose was sent. */
  readonly sent: () => void;
  /** Somebody beyond the border speaks. */
  readonly heard: (kind: string, frame: UnknownRecord) => void;
}

/** Where others are is told by their own halo; what befalls a whole room stays there. */
const isSpoken = (kind: string): boolean =>
  kind === 'chat' || kind === 'roll' || (isMessageKind(kind) && messageOf(kind).reach !== 'room');

export class NeighbourRooms {
  readonly #lines = new Map<string, RelayLine>();
  readonly #posed = new Map<RelayLine, HaloRecord>();

  constructor(private readonly deps: HaloDeps) {}

  /** Reaches into these rooms from now on, by this relay unless it names another. */
  spread(rooms: readonly string[], relay: string): void {
    for (const [room, line] of this.#lines) {
      if (rooms.includes(room)) continue;
      this.#forget(room, line);
      line.drop();
    }
    for (const room of rooms) if (!this.#lines.has(room)) this.#reach(room, relay);
  }

  #reach(room: string, relay: string): void {
    try {
      const line = new RelayLine(relay, this.deps.open, {
        opened: (opened) => {
          const frame = this.deps.joinFrame(room);
          if (frame) opened.join(frame);
        },
        heard: (from, text) => this.#hear(room, from, text),
        failed: () => {},
        closed: (closed) => this.#forget(room, closed),
      });
      this.#lines.set(room, line);
    } catch {
      // The main line says what is wrong with the address.
    }
  }

  #hear(room: string, line: RelayLine, text: string): void {
    const frame = readFrame(text);
    if (!frame) return;
    const { kind, body } = frame;
    if (kind === 'welcome') line.welcome();
    else if (isSpoken(kind)) this.deps.heard(kind, body);
    else if (kind === 'moved' && typeof body['relay'] === 'string') {
      this.#forget(room, line);
      line.drop();
      this.#reach(room, body['relay']);
    }
  }

  #forget(room: string, line: RelayLine): void {
    this.#posed.delete(line);
    if (this.#lines.get(room) === line) this.#lines.delete(room);
  }

  /** Tells every neighbouring room where one is, unless it knows. */
  pose(pose: Pose): void {
    for (const line of this.#lines.values()) this.#poseTo(line, pose);
  }

  #poseTo(line: RelayLine, pose: Pose): void {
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
