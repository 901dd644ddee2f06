/** A ship that one meets: her boat, who sails her, and what she has been through with the player. */

import * as v from 'valibot';
import type { Written } from '../../../core/saveSection';
import { flag, moment, text, type Value } from '../../../core/schema';
import { CROWNS } from '../../../life/sea/crowns';
import { SEA_SHIPS, type ShipRecord } from '../../../life/sea/ships';
import type { Boat } from '../boat';
import { boatOf, SAVED_BOAT, writeBoat } from '../savedBoat';

/** `struck`: she has given up, and waits for what the player makes of her. `done`: she wants no more of anybody. */
const MOODS = ['free', 'struck', 'done'] as const;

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
  mood: (typeof MOODS)[number];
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

export const SAVED_SHIP = v.object({
  boat: SAVED_BOAT,
  name: v.picklist(SEA_SHIPS.map(({ name }) => name)),
  /** Empty for pirates. */
  flag: v.optional(v.picklist(['', ...CROWNS.map(({ name }) => name)]), ''),
  bound: v.optional(text(60), ''),
  heading: v.exactOptional(v.number()),
  provokedAt: v.nullable(moment('minutes')),
  mood: v.optional(v.picklist(MOODS), 'free'),
  waylays: flag(),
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
}: SeaShip): Written<Value<typeof SAVED_SHIP>> => ({
  boat: writeBoat(boat),
  name: record.name,
  flag,
  bound,
  heading,
  provokedAt,
  mood,
  waylays,
});

export function shipOf({ boat, name, flag, bound, ...rest }: Value<typeof SAVED_SHIP>): SeaShip {
  const record = SEA_SHIPS.find((ship) => ship.name === name)!;
  return { ...meetShip(boatOf(boat), record, flag, bound), ...rest };
}
