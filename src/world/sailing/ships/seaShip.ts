/** A ship that one meets: her boat, who sails her, and what she has been through with the player. */

import { isNumber, type Loose, numberOf, textOf } from '../../../core/loose';
import type { Json } from '../../../core/saveSection';
import { CROWNS } from '../../../life/sea/crowns';
import { SEA_SHIPS, type ShipRecord } from '../../../life/sea/ships';
import type { Boat } from '../boat';
import { readBoat, writeBoat } from '../savedBoat';

export interface SeaShip {
  readonly boat: Boat;
  readonly record: ShipRecord;
  /** The crown under whose flag she sails; a pirate has none. */
  readonly flag: string;
  /** The port for which she is bound, for whoever asks. */
  readonly bound: string;
  heading: number;
  sinceLook: number;
  madeOut: boolean;
  /** The minute at which the player harmed her. */
  provokedAt: number | null;
  /** `struck`: she has given up, and waits for what the player makes of her. `done`: she wants no more of anybody. */
  mood: 'free' | 'struck' | 'done';
  /** Whoever hit her last. */
  lastHitBy: Boat | null;
  /** She has heard what the player carries, and wants it. */
  waylays: boolean;
  /** She is after the player now. */
  chases: boolean;
  /** The nearest that she has come to them, and the seconds since she last came nearer. */
  nearest: number;
  sinceNearer: number;
}

export function meetShip(boat: Boat, record: ShipRecord, flag: string, bound: string): SeaShip {
  return {
    boat,
    record,
    flag,
    bound,
    heading: boat.motion.yaw,
    sinceLook: 0,
    madeOut: false,
    provokedAt: null,
    mood: 'free',
    lastHitBy: null,
    waylays: false,
    chases: false,
    nearest: Infinity,
    sinceNearer: 0,
  };
}

export const writeShip = ({
  boat,
  record,
  flag,
  bound,
  heading,
  provokedAt,
  mood,
  waylays,
}: SeaShip): Json => ({
  boat: writeBoat(boat),
  name: record.name,
  flag,
  bound,
  heading,
  provokedAt,
  mood,
  waylays,
});

export function readShip(raw: Loose): SeaShip | null {
  const boat = readBoat((raw['boat'] ?? null) as Json);
  const record = SEA_SHIPS.find(({ name }) => name === raw['name']);
  if (!boat || !record) return null;
  const flag = CROWNS.find(({ name }) => name === raw['flag'])?.name ?? '';
  const ship = meetShip(boat, record, flag, textOf(raw['bound']));
  ship.heading = numberOf(raw['heading'], boat.motion.yaw);
  ship.provokedAt = isNumber(raw['provokedAt']) ? raw['provokedAt'] : null;
  ship.mood = raw['mood'] === 'struck' || raw['mood'] === 'done' ? raw['mood'] : 'free';
  ship.waylays = raw['waylays'] === true;
  return ship;
}
