/** What one furnishes a house with: the catalogue, and what stands where in each house. */

import * as v from 'valibot';
import furnishingsSource from '../../../data/tables/furnishings.csv?raw';
import type { RandomSource } from '../../core/random';
import { amount, flag, list, part, partly, text, type Value } from '../../core/schema';
import { number, oneOf, optional, readTable, whole, text as words } from '../../core/table';
import type { Vec3 } from '../../core/units';
import type { FlatRef } from '../items/decorItems';
import type { ItemRecord } from '../items/item';
import { MAX_HELD } from '../items/pack';
import { savedItem, savedItems } from '../items/readItem';
import type { Style } from './retextureSets';

export const PIECE_TYPES = [
  'seats',
  'beds',
  'tables',
  'storage',
  'cloths',
  'lights',
  'ornaments',
  'workshop',
] as const;
export const STANDS = ['floor', 'top', 'wall', 'ceiling'] as const;
/** Where a piece goes; `top` is a floor or whatever has a flat top. */
export type Stand = (typeof STANDS)[number];

const flatRef = (cell: string): FlatRef => {
  const [archive, record] = cell.split('.').map(whole);
  if (archive === undefined || record === undefined) throw new Error(`"${cell}" is no archive and record`);
  return [archive, record];
};

const USES = ['light', 'storage', 'seat', 'bed', 'station'] as const;
/** What a piece is good for: a light's reach in metres, a seat's height in centimetres. */
const use = (cell: string) => {
  const [kind = '', amount = '0'] = cell.split(':');
  return { kind: oneOf(USES)(kind), amount: number(amount) };
};

export const FURNISHINGS = readTable('furnishings', furnishingsSource, {
  key: words,
  type: oneOf(PIECE_TYPES),
  stands: oneOf(STANDS),
  model: optional(whole),
  picture: optional(flatRef),
  price: number,
  gives: optional(use),
});
export type Furnishing = (typeof FURNISHINGS)[number];

const byKey = new Map(FURNISHINGS.map((row) => [row.key, row]));
const models = new Set(FURNISHINGS.map(({ model }) => model));

export const furnishingOf = (key: string): Furnishing | undefined => byKey.get(key);
/** Whether a model is a piece that can be carried out of a house. */
export const isFurniture = (modelId: number): boolean => models.has(modelId);

/** One thing in a room: a piece of the catalogue, or a thing of the player's own that is laid out. */
export interface PlacedPiece {
  /** Its number in the house. */
  readonly id: number;
  /** In the catalogue; empty for a thing. */
  readonly key: string;
  readonly item: ItemRecord | null;
  /** In the rooms' own frame, where its foot is, or what it hangs by. */
  position: Vec3;
  yaw: number;
  /** Out of the wall that it hangs on; upright for whatever stands. */
  normal: Vec3;
  /** What lies in it. */
  readonly holds: ItemRecord[];
  /** In places that one has made oneself pieces may be smaller or larger than they were built: 1 by default. */
  readonly size?: number;
}

export interface FurnishedHouse {
  pieces: PlacedPiece[];
  style: Style;
  /** What the house came with was carried out. */
  bare: boolean;
  /** Gold a day for which a room is let, and what the lodger has left on the table; 0 lets none. */
  rent: number;
  rentHeld: number;
}

export const emptyHouse = (): FurnishedHouse => ({
  pieces: [],
  style: {},
  bare: false,
  rent: 0,
  rentHeld: 0,
});

/** A better shop has dearer pieces, and more of them. */
const SHOP_PIECES = 9;
const DEAREST_A_QUALITY = 45;

/** What a furniture store has this week. */
export function furnitureOnSale(quality: number, random: RandomSource): readonly Furnishing[] {
  const afforded = FURNISHINGS.filter(({ price }) => price <= 60 + quality * DEAREST_A_QUALITY);
  return afforded.filter(() => random() < (SHOP_PIECES + quality) / afforded.length);
}

/** A number that no piece of the house has. */
export const nextPieceId = ({ pieces }: FurnishedHouse): number =>
  1 + pieces.reduce((most, { id }) => Math.max(most, id), 0);

const SOLD_FOR = 0.5;

export interface Clearance {
  /** What was the player's own comes back. */
  readonly items: readonly ItemRecord[];
  /** Pieces of the catalogue go with the house, and are paid for. */
  readonly sold: number;
  readonly gold: number;
}

/** What becomes of everything in a house that changes hands. */
export function clearHouse({ pieces, rentHeld }: FurnishedHouse): Clearance {
  const own = pieces.filter(({ item }) => item !== null);
  const bought = pieces.filter(({ item }) => item === null);
  const worth = bought.reduce((sum, { key }) => sum + (furnishingOf(key)?.price ?? 0) * SOLD_FOR, 0);
  return {
    items: [...own.map(({ item }) => item!), ...pieces.flatMap(({ holds }) => holds)],
    sold: bought.length,
    gold: Math.floor(worth) + rentHeld,
  };
}

// --- Rooms to let

/** Chance that a lodger takes the room for a night: nobody pays a lord's price for a hovel's bed. */
export const lodgerChance = (rent: number, comfort: number): number =>
  rent <= 0 ? 0 : Math.max(0.05, Math.min(0.9, (comfort / 40 + 4) / rent - 0.1));

/** What makes a room worth its price: all that stands in it, the dearest things no more than their share. */
export const comfortOf = ({ pieces }: FurnishedHouse): number =>
  pieces.reduce((sum, { key, item }) => sum + Math.min(200, furnishingOf(key)?.price ?? item?.value ?? 0), 0);

// --- Saves

const point = (x: number, y: number, z: number) =>
  v.optional(v.tuple([v.number(), v.number(), v.number()]), () => [x, y, z] as const);

/** In one house or yard, or on one deck. */
export const MAX_PIECES = 150;

const PIECE = v.object({
  id: v.optional(v.number(), 0),
  key: v.optional(text(40), ''),
  item: v.nullable(savedItem),
  position: point(0, 0, 0),
  yaw: v.optional(v.number(), 0),
  normal: point(0, 1, 0),
  size: v.exactOptional(v.number()),
  holds: savedItems(MAX_HELD),
});

export const SAVED_HOUSE = v.object({
  pieces: list(PIECE, MAX_PIECES),
  style: part(partly(['o', 'w', 'f', 'c'], text(40)).entries),
  bare: flag(),
  rent: v.optional(amount(10_000), 0),
  rentHeld: v.optional(amount(1e7), 0),
});

/** Numbers the pieces anew: one that an earlier version could not read may have the number of a later one. */
export const houseOf = (saved: Value<typeof SAVED_HOUSE>): FurnishedHouse => ({
  ...saved,
  pieces: saved.pieces.map((piece, at) => ({ ...piece, id: at + 1 })),
});
