/** A ship of others: her boat, her crew, and her dealings with the player. */

import * as v from 'valibot';
import type { Written } from '../../../core/saveSection';
import { flag, moment, text, type Value } from '../../../core/schema';
import { CROWNS } from '../../../life/sea/crowns';
import { SEA_SHIPS, type ShipRecord } from '../../../life/sea/ships';
import type { Boat } from '../boat';
import { boatOf, SAVED_BOAT, writeBoat } from '../savedBoat';

/** `struck`: surrendered, waiting for the player's decision. `done`: ignores everybody from now on. */
const MOODS = ['free', 'struck', 'done'] as const;

export interface SeaShip {
  readonly boat: Boat;
  readonly record: ShipRecord;
  /** The crown under whose flag she sails; empty for pirates. */
  readonly flag: string;
  /** Name of the port that she sails to, told when she is identified. */
  readonly bound: string;
  heading: number;
  sinceLook: number;
  isIdentified: boolean;
  /** Game minute at which the player last harmed her. */
  provokedAt: number | null;
  mood: (typeof MOODS)[number];
  /** The boat that hit her last. */
  lastHitBy: Boat | null;
  /** She came for the cargo of the player's contract. */
  waylays: boolean;
  /** She is chasing the player. */
  chases: boolean;
  /** Smallest distance to the player in this chase, and seconds since it last shrank. */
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
    isIdentified: false,
    provokedAt: null,
    mood: 'free',
    lastHitBy: null,
    waylays: false,
    chases: false,
    nearest: Infinity,
    sinceNearer: 0,
  };
}

export const SAVED_SHIP = v.object({
  boat: SAVED_BOAT,
  name: v.picklist(SEA_SHIPS.map(({ name }) => name)),
  /** Empty for pirates. */
  flag: v.optional(v.picklist(['', ...CROWNS.map(({ name }) => name)]), ''),
  bound: v.optional(text(60), ''),
  heading: v.exactOptional(v.number()),
  /** In m/s. */
  speed: v.optional(v.number(), 0),
  provokedAt: v.nullable(moment('minutes')),
  mood: v.optional(v.picklist(MOODS), 'free'),
  waylays: flag(),
  /** Uid of the boat that hit her last. */
  hitBy: v.nullable(v.number()),
});

export const writeShip = ({
  boat,
  record,
  flag,
  bound,
  heading,
  provokedAt,
  mood,
  waylays,
  lastHitBy,
}: SeaShip): Written<Value<typeof SAVED_SHIP>> => ({
  boat: writeBoat(boat),
  name: record.name,
  flag,
  bound,
  heading,
  speed: boat.motion.speed,
  provokedAt,
  mood,
  waylays,
  hitBy: lastHitBy?.uid ?? null,
});

export function shipOf(
  { boat: saved, name, flag, bound, speed, hitBy, ...rest }: Value<typeof SAVED_SHIP>,
  own: readonly Boat[],
): SeaShip {
  const record = SEA_SHIPS.find((ship) => ship.name === name)!;
  const lastHitBy = own.find(({ uid }) => uid === hitBy) ?? null;
  const boat = boatOf(saved);
  const set = Number(speed > 0);
  Object.assign(boat.motion, { speed, set, headsail: set });
  return { ...meetShip(boat, record, flag, bound), ...rest, lastHitBy };
}
