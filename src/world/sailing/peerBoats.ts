/** Boats of other players, and the ships that their games sail, placed as those games report. */

import { yawBetween } from '../../core/maths/scalar';
import { HULLS } from '../../life/sea/hulls';
import { SEA_SHIPS, type ShipRecord } from '../../life/sea/ships';
import { type Body, MAX_BOATS, MAX_SHIPS } from '../../rules/online/messages';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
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
type ShipState = Body<'boats'>['ships'][number];

interface ReportedBoat {
  readonly boat: Boat;
  readonly to: { x: number; z: number; yaw: number };
  at: number;
  /** Name of a ship of others; null for the player's own boats. */
  readonly ship: string | null;
  /** Her height while she lies still for a fight, and whether the fight is on her deck. */
  still: number | null;
  isFought: boolean;
}

/** The part of a boat's state that is sent to other players. `fight`: her deck, or that beside her, is fought on. */
export const boatState = (boat: Boat, fight: 'here' | 'beside' | null = null): BoatState => {
  const { uid, hull, x, z, lit, motion, condition, heave } = boat;
  const round = (value: number) => Math.round(value * 100) / 100;
  const { yaw, speed, turning, heel, set, trim, stroke, headsail, sheet } = motion;
  const moved = [yaw, speed, turning, heel, set, trim, stroke, headsail, sheet].map(round);
  return {
    ...{ uid, hull: hull.name, x: round(x), z: round(z), lit, moved },
    condition: {
      hull: round(condition.hull),
      sails: round(condition.sails),
      fire: round(condition.fire),
    },
    ...(fight ? { still: round(heave), fought: fight === 'here' } : {}),
  };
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

  /** Names of the ships that other players' games sail. */
  *shipNames(): Generator<string> {
    for (const own of this.#boats.values()) for (const { ship } of own.values()) if (ship) yield ship;
  }

  /** The deck on which this player fights, if any. */
  foughtDeckOf(peer: string): Boat | null {
    for (const { boat, isFought } of this.#boats.get(peer)?.values() ?? []) if (isFought) return boat;
    return null;
  }

  /** The player whose boat she is, and her uid in their game. Null for other boats, also for ships that games sail. */
  ownerOf(boat: Boat): { readonly owner: string; readonly uid: number } | null {
    for (const [owner, own] of this.#boats)
      for (const [uid, one] of own) if (one.boat === boat && one.ship === null) return { owner, uid };
    return null;
  }

  /** Applies a report of a player's boats, or of the ships around them; `name` is that player's name. */
  applyOwner(
    peer: string,
    states: readonly (BoatState & Partial<Pick<ShipState, 'name'>>)[],
    name: string,
    now: number,
  ): void {
    const own = this.#boats.get(peer) ?? new Map<number, ReportedBoat>();
    this.#boats.set(peer, own);
    for (const state of states) {
      const { uid, hull: type, x, z, lit, moved, condition, still = null, fought = false } = state;
      const hull = HULLS.find(({ name: known }) => known === type);
      if (!hull || (own.size >= MAX_BOATS + MAX_SHIPS && !own.has(uid))) continue;
      const record = SEA_SHIPS.find((ship) => ship.name === state.name) ?? null;
      const [yaw = 0, speed = 0, turning = 0, heel = 0, set = 0, trim = 0, stroke = 0] = moved;
      const [headsail = 0, sheet = 0] = moved.slice(7);
      const to = { x, z, yaw };
      let heard = own.get(uid);
      if (heard?.boat.hull !== hull) {
        if (heard) this.fleet.removeStranger(heard.boat);
        const boat = this.#add(peer, uid, hull, to, name, record);
        heard = { boat, to, at: now, ship: record?.name ?? null, still, isFought: fought };
        own.set(uid, heard);
      }
      Object.assign(heard.to, to);
      Object.assign(heard.boat.motion, { speed, turning, heel, set, trim, stroke, headsail, sheet });
      heard.boat.lit = lit;
      Object.assign(heard.boat.condition, condition);
      heard.still = still;
      heard.isFought = fought;
      heard.at = now;
    }
  }

  #add(
    peer: string,
    uid: number,
    hull: Boat['hull'],
    { x, z, yaw }: ReportedBoat['to'],
    name: string,
    ship: ShipRecord | null,
  ): Boat {
    const boat = launch(this.fleet.freeUid(2_000_000), hull, { x, z, yaw });
    const words = () =>
      ship
        ? t(`sea.ship.${ship.faction}`, { name: ship.name })
        : t('sea.peerBoat', { name, boat: hullName(hull) });
    const use = () => {
      if (ship) hudText(t('sea.ship.hail', { name: ship.name, captain: ship.captain }));
      else this.board(peer, uid, boat);
    };
    this.fleet.addStranger(boat, { name: helmOnly(words), use });
    return boat;
  }

  /** The peer's game no longer sails this ship. Returns her, or null if she is unknown here. */
  release(peer: string, uid: number): Pick<ReportedBoat, 'boat' | 'ship'> | null {
    const own = this.#boats.get(peer);
    const reported = own?.get(uid);
    if (!reported?.ship) return null;
    own!.delete(uid);
    this.fleet.heldStill.delete(reported.boat);
    return reported;
  }

  /** Call once per frame. */
  update(seconds: number, now: number): void {
    const share = 1 - Math.exp(-FOLLOW_RATE * seconds);
    for (const own of this.#boats.values()) {
      for (const [uid, { boat, to, at, still }] of own) {
        if (now - at > TIMEOUT_MS) {
          this.fleet.heldStill.delete(boat);
          this.fleet.removeStranger(boat);
          own.delete(uid);
          continue;
        }
        if (still === null) this.fleet.heldStill.delete(boat);
        else {
          // As high as in her owner's game, or the fighters there would hang in the air here.
          boat.heave = still;
          this.fleet.heldStill.add(boat);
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
