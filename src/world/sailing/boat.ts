/** The record of one boat, and how she answers whoever looks at her or uses her. */

import { asBuilt, type Condition } from '../../life/sea/condition';
import type { Hold } from '../../life/sea/goods';
import { atRest, type Motion } from '../../life/sea/handling';
import type { Hull } from '../../life/sea/hulls';
import type { ItemRecord } from '../../rules/items/item';
import { emptyHouse, type FurnishedHouse } from '../../rules/property/furnishings';

/** Where a boat can lie: metres of the world, and her heading. */
export interface Berth {
  readonly x: number;
  readonly z: number;
  readonly yaw: number;
}

export interface Boat {
  readonly uid: number;
  readonly hull: Hull;
  /** The rooms that she floats in, by their scene's key; empty on the open sea. */
  within: string;
  /** Metres of the world, or of those rooms, eastwards and northwards. */
  x: number;
  z: number;
  readonly motion: Motion;
  /** The lantern at the helm burns. */
  lit: boolean;
  /** The minute at which a hired boat goes back; null for one's own. */
  due: number | null;
  /** Her harbour finds her a berth as soon as the player comes there; until then she is only in its books. */
  expected: boolean;
  /** She was taken at sea: no bank has a deed for her. */
  prize: boolean;
  /** Sailors aboard. */
  crew: number;
  /** The minute up to which they are paid. */
  paid: number;
  readonly condition: Condition;
  readonly hold: Hold;
  /** What lies in the chest of her cabin. */
  readonly chest: ItemRecord[];
  /** What her owner has put on deck, in metres of the hull. */
  readonly deck: FurnishedHouse;
  /** Metres that the sea lifts her over its level, and how she lies on it. */
  heave: number;
  pitch: number;
  /** Metres that she lies too deep: leaks, or the bottom that she is on her way to. */
  sunk: number;
}

/** A sound and empty boat, with nobody aboard. */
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
  crew: 0,
  paid: 0,
  condition: asBuilt(hull),
  hold: {},
  chest: [],
  deck: emptyHouse(),
  heave: 0,
  pitch: 0,
  sunk: 0,
});

/** Parts of a boat that one can put a hand on. */
export type BoatVerb = 'helm' | 'chest';

/** What a boat says of herself, and does when a part of her is used. */
export interface Manners {
  /** null for a part that is nobody's business. */
  name(verb: BoatVerb): string | null;
  use(verb: BoatVerb): void;
}
