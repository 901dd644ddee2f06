/**
 * Notices when a player moves faster than one can walk or ride. Journeys, teleports and ships in fast time do that, but so
 * does a changed game that wants to be beside everybody at once. So nobody fights while travelling, and a player who is
 * suddenly somewhere else reaches nobody nearby for a moment.
 */

import type { Pose } from '../../src/rules/online/frames';

interface Pace {
  /** Metres per second that the fastest player covers. */
  readonly speed: number;
  /** Metres that may be covered at once: poses arrive together after an interruption. */
  readonly leap: number;
}
/** `travels`: on roads and at sea, time may run faster for the player. `fights`: a gallop. */
const OUTDOORS = {
  travels: { speed: 250, leap: 300 },
  fights: { speed: 35, leap: 150 },
} as const satisfies Record<string, Pace>;
const INSIDE: Pace = { speed: 20, leap: 100 };
const ARRIVAL_MS = 1500;

/** How far a player can have moved by now. */
class Allowance {
  #metres = 0;
  #exceededAt = Number.NEGATIVE_INFINITY;

  /** `metres` is null in another place, where the coordinates are others. */
  move(metres: number | null, seconds: number, { speed, leap }: Pace, now: number): void {
    if (metres === null) {
      this.#metres = leap;
      return;
    }
    const left = Math.min(leap, this.#metres + seconds * speed) - metres;
    if (left < 0) this.#exceededAt = now;
    this.#metres = Math.max(0, left);
  }

  isExceeded(now: number): boolean {
    return now - this.#exceededAt < ARRIVAL_MS;
  }
}

/** The movement of one connection, also from room to room. */
export class Arrivals {
  /** Rooms with the same origin of coordinates have the same one. */
  #map = '';
  #x = 0;
  #z = 0;
  #movedAt = 0;
  readonly #travels = new Allowance();
  readonly #fights = new Allowance();

  /** `room` is the name of a place inside, and null outdoors. */
  move(room: string | null, { x, z }: Pick<Pose, 'x' | 'z'>, now: number): void {
    const map = room ?? 'outdoors';
    const metres = map === this.#map ? Math.hypot(x - this.#x, z - this.#z) : null;
    const seconds = Math.max(0, now - this.#movedAt) / 1000;
    this.#travels.move(metres, seconds, room === null ? OUTDOORS.travels : INSIDE, now);
    this.#fights.move(metres, seconds, room === null ? OUTDOORS.fights : INSIDE, now);
    this.#map = map;
    this.#x = x;
    this.#z = z;
    this.#movedAt = now;
  }

  /** Whether the player can send messages of this kind to players nearby. */
  allows(isOnTheMove: boolean, now: number): boolean {
    return !(isOnTheMove ? this.#travels : this.#fights).isExceeded(now);
  }
}
