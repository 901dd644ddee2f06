/** Boats of other players, placed as their owners' games report. */

import { yawBetween } from '../../core/maths/scalar';
import { HULLS } from '../../life/sea/hulls';
import { type Body, MAX_BOATS } from '../../rules/online/messages';
import { t } from '../../text/textManager';
import { type Boat, launch } from './boat';
import { helmOnly, hullName } from './boatNames';
import type { Fleet } from './fleet';

/** Milliseconds without a report after which a boat is removed. */
const TIMEOUT_MS = 12_000;
/**
 * Rate per second at which a boat approaches her reported position, and the distance in metres beyond which
 * she jumps there.
 */
const [FOLLOW_RATE, JUMP_DISTANCE] = [5, 30];

type BoatState = Body<'boats'>['boats'][number];

interface ReportedBoat {
  readonly boat: Boat;
  readonly to: { x: number; z: number; yaw: number };
  at: number;
}

/** The part of a boat's state that is sent to other players. */
export const boatState = ({ uid, hull, x, z, lit, motion }: Boat): BoatState => {
  const round = (value: number) => Math.round(value * 100) / 100;
  const { yaw, speed, turning, heel, set, trim, stroke, headsail, sheet } = motion;
  const moved = [yaw, speed, turning, heel, set, trim, stroke, headsail, sheet].map(round);
  return { uid, hull: hull.name, x: round(x), z: round(z), lit, moved };
};

export class PeerBoats {
  readonly #boats = new Map<string, Map<number, ReportedBoat>>();

  constructor(
    private readonly fleet: Fleet,
    /** Called when the player uses another player's boat. */
    private readonly board: (owner: string, uid: number, boat: Boat) => void,
  ) {}

  boatByUid(peer: string, uid: number): Boat | null {
    return this.#boats.get(peer)?.get(uid)?.boat ?? null;
  }

  /** Applies a report of a player's boats; `name` is that player's name. */
  applyOwner(peer: string, states: readonly BoatState[], name: string, now: number): void {
    const own = this.#boats.get(peer) ?? new Map<number, ReportedBoat>();
    this.#boats.set(peer, own);
    for (const { uid, hull: type, x, z, lit, moved } of states) {
      const hull = HULLS.find(({ name: known }) => known === type);
      if (!hull || (own.size >= MAX_BOATS && !own.has(uid))) continue;
      const [yaw = 0, speed = 0, turning = 0, heel = 0, set = 0, trim = 0, stroke = 0] = moved;
      const [headsail = 0, sheet = 0] = moved.slice(7);
      const to = { x, z, yaw };
      let heard = own.get(uid);
      if (heard?.boat.hull !== hull) {
        if (heard) this.fleet.removeStranger(heard.boat);
        heard = { boat: this.#add(peer, uid, hull, to, name), to, at: now };
        own.set(uid, heard);
      }
      Object.assign(heard.to, to);
      Object.assign(heard.boat.motion, { speed, turning, heel, set, trim, stroke, headsail, sheet });
      heard.boat.lit = lit;
      heard.at = now;
    }
  }

  #add(peer: string, uid: number, hull: Boat['hull'], { x, z, yaw }: ReportedBoat['to'], name: string): Boat {
    const boat = launch(this.fleet.freeUid(2_000_000), hull, { x, z, yaw });
    const words = () => t('sea.peerBoat', { name, boat: hullName(hull) });
    this.fleet.addStranger(boat, { name: helmOnly(words), use: () => this.board(peer, uid, boat) });
    return boat;
  }

  /** Call once per frame. */
  update(seconds: number, now: number): void {
    const share = 1 - Math.exp(-FOLLOW_RATE * seconds);
    for (const own of this.#boats.values()) {
      for (const [uid, { boat, to, at }] of own) {
        if (now - at > TIMEOUT_MS) {
          this.fleet.removeStranger(boat);
          own.delete(uid);
          continue;
        }
        const leaps = Math.hypot(to.x - boat.x, to.z - boat.z) > JUMP_DISTANCE;
        const part = leaps ? 1 : share;
        boat.x += (to.x - boat.x) * part;
        boat.z += (to.z - boat.z) * part;
        boat.motion.yaw += yawBetween(boat.motion.yaw, to.yaw) * part;
      }
    }
  }

  forget(peer: string): void {
    for (const { boat } of this.#boats.get(peer)?.values() ?? []) this.fleet.removeStranger(boat);
    this.#boats.delete(peer);
  }

  end(): void {
    for (const peer of [...this.#boats.keys()]) this.forget(peer);
  }
}
