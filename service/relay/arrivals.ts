/**
 * Notices when a player is suddenly somewhere else. Travel and teleports do that, but so does a changed game that wants
 * to be beside everybody at once. So a player who has just arrived reaches nobody nearby for a moment.
 */

import type { Pose } from '../../src/rules/online/frames';

interface Pace {
  /** Metres per second that the fastest player covers. */
  readonly speed: number;
  /** Metres that may be covered at once: poses arrive together after an interruption. */
  readonly leap: number;
}
/** Outdoors a ship may sail at twelve times the normal speed. */
const [OUTDOORS, INSIDE]: readonly [Pace, Pace] = [
  { speed: 250, leap: 300 },
  { speed: 20, leap: 100 },
];
const ARRIVAL_MS = 1500;

/** The movement of one connection, also from room to room. */
export class Arrivals {
  /** Rooms with the same origin of coordinates have the same one. */
  #map = '';
  #x = 0;
  #z = 0;
  #movedAt = 0;
  /** Metres that the player can have covered by now. */
  #metres = 0;
  #arrivedAt = Number.NEGATIVE_INFINITY;

  /** `room` is the name of a place inside, and null outdoors. */
  move(room: string | null, { x, z }: Pick<Pose, 'x' | 'z'>, now: number): void {
    const { speed, leap } = room === null ? OUTDOORS : INSIDE;
    const map = room ?? 'outdoors';
    if (map === this.#map) {
      const seconds = Math.max(0, now - this.#movedAt) / 1000;
      this.#metres = Math.min(leap, this.#metres + seconds * speed) - Math.hypot(x - this.#x, z - this.#z);
      if (this.#metres < 0) this.#arrivedAt = now;
    } else this.#metres = leap;
    this.#metres = Math.max(0, this.#metres);
    this.#map = map;
    this.#x = x;
    this.#z = z;
    this.#movedAt = now;
  }

  hasJustArrived(now: number): boolean {
    return now - this.#arrivedAt < ARRIVAL_MS;
  }
}
