/** The record of one boat, and the interface for looking at her and using her. */

import { asBuilt, type Condition } from '../../life/sea/condition';
import type { Hold } from '../../life/sea/goods';
import { atRest, type Motion } from '../../life/sea/handling';
import type { Hull } from '../../life/sea/hulls';
import type { ItemRecord } from '../../rules/items/item';
import { emptyHouse, type FurnishedHouse } from '../../rules/property/furnishings';

/** A free place for a boat: metres of the world, and her heading. */
export interface Berth {
  readonly x: number;
  readonly z: number;
  readonly yaw: number;
}

export interface Boat {
  readonly uid: number;
  readonly hull: Hull;
  /** Key of the interior scene (a flooded dungeon) that she floats in. Empty on the open sea. */
  within: string;
  /** Metres east and north, in the world or in that interior. */
  x: number;
  z: number;
  readonly motion: Motion;
  /** Whether the lantern at the helm burns. */
  lit: boolean;
  /** Game minute at which a hired boat must be returned; null if the player owns her. */
  due: number | null;
  /** She has no berth yet: her harbour assigns one when the player arrives there. */
  expected: boolean;
  /** Taken at sea, so no bank has a deed for her. */
  prize: boolean;
  /** Came from another world with the player: the ship itself brings no gold. */
  crossed: boolean;
  /** Number of sailors aboard. */
  crew: number;
  /** The crew is paid up to this game minute. */
  paid: number;
  /** Gold still owed to a crew that has left. */
  owed: number;
  readonly condition: Condition;
  readonly hold: Hold;
  /** Items in the chest of her cabin. */
  readonly chest: ItemRecord[];
  /** Furniture on deck, in metres of the hull. */
  readonly deck: FurnishedHouse;
  /** Metres by which the waves lift her above sea level, and her pitch. */
  heave: number;
  pitch: number;
  /** Metres below her normal draught, from leaks or because she is sinking. */
  sunk: number;
}

/** An undamaged, empty boat without crew. */
export const launch = (uid: number, hull: Hull, { x, z, yaw }: Berth): Boat => ({
  uid,
  hull,
  within: '',
  x,
  z,
  motion: atRest(yaw),
  lit: false,
  due: null,
  expected: false,
  prize: false,
  crossed: false,
  crew: 0,
  paid: 0,
  owed: 0,
  condition: asBuilt(hull),
  hold: {},
  chest: [],
  deck: emptyHouse(),
  heave: 0,
  pitch: 0,
  sunk: 0,
});

/** Parts of a boat that the player can use. */
export type BoatVerb = 'helm' | 'chest';

/** Names and actions of a boat's usable parts. */
export interface BoatActions {
  /** Null if the part cannot be used. */
  name(verb: BoatVerb): string | null;
  use(verb: BoatVerb): void;
}
