/** Furniture: the catalogue, and the pieces in each house. */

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
/** Where a piece can be placed; `top` is the floor or any flat surface. */
export type Stand = (typeof STANDS)[number];

const flatRef = (cell: string): FlatRef => {
  const [archive, record] = cell.split('.').map(whole);
  if (archive === undefined || record === undefined) throw new Error(`"${cell}" is no archive and record`);
  return [archive, record];
};

const USES = ['light', 'storage', 'seat', 'bed', 'station'] as const;
/** The use of a piece: a light with its radius in metres, a seat with its height in centimetres. */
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
const byModel = new Map(FURNISHINGS.map((row) => [row.model, row]));

export const furnishingOf = (key: string): Furnishing | undefined => byKey.get(key);
export const furnishingOfModel = (modelId: number): Furnishing | undefined => byModel.get(modelId);
/** Whether a piece takes up room on the floor. A rug does not: people and furniture stand on it. */
export function isLarge(key: string): boolean {
  const piece = furnishingOf(key);
  return piece?.stands === 'floor' && piece.type !== 'cloths';
}
/** Whether a model is a piece of furniture that can be removed from a house. */
export const isFurniture = (modelId: number): boolean => byModel.has(modelId);

/** An object in a room: a piece from the catalogue, or one of the player's items. */
export interface PlacedPiece {
  /** Unique within the house. */
  readonly id: number;
  /** Key in the catalogue; empty for an item. */
  readonly key: string;
  readonly item: ItemRecord | null;
  /** Position of its base, or of the point where it hangs, relative to the rooms. */
  position: Vec3;
  yaw: number;
  /** Normal of the wall that it hangs on; upwards for standing pieces. */
  normal: Vec3;
  /** Items inside it. */
  readonly holds: ItemRecord[];
  /** Scale, 1 by default. Only pieces in player-made places can have another one. */
  readonly size?: number;
}

export interface FurnishedHouse {
  pieces: PlacedPiece[];
  style: Style;
  /** The original furniture was removed. */
  bare: boolean;
  /** Daily rent in gold, or 0 if the house is not rented out; and rent that was not collected yet. */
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

/** Better shops have more and more expensive furniture. */
const SHOP_PIECES = 9;
const PRICE_PER_QUALITY = 45;

/** A furniture shop's stock for this week. */
export function furnitureOnSale(quality: number, random: RandomSource): readonly Furnishing[] {
  const afforded = FURNISHINGS.filter(({ price }) => price <= 60 + quality * PRICE_PER_QUALITY);
  return afforded.filter(() => random() < (SHOP_PIECES + quality) / afforded.length);
}

/** An id that no piece of the house has. */
export const nextPieceId = ({ pieces }: FurnishedHouse): number =>
  1 + pieces.reduce((most, { id }) => Math.max(most, id), 0);

const SOLD_FOR = 0.5;

export interface Clearance {
  /** The player's own items, which are returned. */
  readonly items: readonly ItemRecord[];
  /** Number of catalogue pieces sold with the house. */
  readonly sold: number;
  readonly gold: number;
}

/** What the owner gets back when the house is sold. */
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

/** Comfort of a house: the value of its furniture, with a limit for each piece. */
const comfortOf = ({ pieces }: FurnishedHouse): number =>
  pieces.reduce((sum, { key, item }) => sum + Math.min(200, furnishingOf(key)?.price ?? item?.value ?? 0), 0);

const hasBed = ({ bare, pieces }: FurnishedHouse): boolean =>
  !bare || pieces.some(({ key }) => furnishingOf(key)?.gives?.kind === 'bed');

/** Chance that the room is rented for a night: lower the higher the rent is for its comfort. */
export const lodgerChance = (house: FurnishedHouse, rent = house.rent): number =>
  rent <= 0 || !hasBed(house) ? 0 : Math.max(0.05, Math.min(0.9, (comfortOf(house) / 40 + 4) / rent - 0.1));

/** Nights whose rent the room holds. Then lodgers stay away until the owner has collected it. */
const MAX_RENT_NIGHTS = 30;

/** Adds the rent of some nights. */
export function takeRent(house: FurnishedHouse, nights: number, random: RandomSource): void {
  const chance = lodgerChance(house);
  for (let night = 0; night < nights && house.rentHeld < house.rent * MAX_RENT_NIGHTS; night++)
    if (random() < chance) house.rentHeld += house.rent;
}

// --- Saves

const point = (x: number, y: number, z: number) =>
  v.optional(v.tuple([v.number(), v.number(), v.number()]), () => [x, y, z] as const);

/** In one house, yard or deck. */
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

/**
 * Numbers the pieces again, because one that an earlier version could not read may have the same id as a
 * later one.
 */
export const houseOf = (saved: Value<typeof SAVED_HOUSE>): FurnishedHouse => ({
  ...saved,
  pieces: saved.pieces.map((piece, at) => ({ ...piece, id: at + 1 })),
});
