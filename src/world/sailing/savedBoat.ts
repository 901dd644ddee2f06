import * as v from 'valibot';
import type { Written } from '../../core/saveSection';
import {
  amount,
  book,
  count,
  flag,
  moment,
  partly,
  retired,
  text,
  type Value,
  whole,
  within,
} from '../../core/schema';
import { MAP_PIXEL_METRES, SEA_BEYOND, WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import { asBuilt } from '../../life/sea/condition';
import { GOODS } from '../../life/sea/goods';
import { HULLS } from '../../life/sea/hulls';
import { MAX_HELD } from '../../rules/items/pack';
import { savedItems } from '../../rules/items/readItem';
import { emptyHouse, houseOf, SAVED_HOUSE } from '../../rules/property/furnishings';
import { type Boat, launch } from './boat';

/** Range of a coordinate: the map and the sea around it, in metres. */
const metres = (pixels: number) =>
  within(-SEA_BEYOND * MAP_PIXEL_METRES, (pixels + SEA_BEYOND) * MAP_PIXEL_METRES);
/** Metres by which a wave lifts her or by which she has sunk. */
const HEIGHT_OFFSET = v.optional(within(-10, 10), 0);

export const SAVED_BOAT = v.object({
  uid: whole(1, Number.MAX_SAFE_INTEGER),
  hull: whole(0, HULLS.length - 1),
  within: v.optional(text(40), ''),
  x: metres(WORLD_WIDTH),
  z: metres(WORLD_HEIGHT),
  yaw: v.optional(v.number(), 0),
  heave: HEIGHT_OFFSET,
  sunk: HEIGHT_OFFSET,
  lit: flag(),
  due: v.nullable(moment('minutes')),
  expected: flag(),
  prize: flag(),
  crossed: flag(),
  crew: v.optional(count(500), 0),
  paid: v.optional(moment('minutes'), 0),
  owed: v.optional(amount(1e7), 0),
  condition: v.optional(partly(['hull', 'sails', 'fire', 'morale'], amount(100_000)), {}),
  hold: book(amount(100_000), GOODS.length, (good) => GOODS.some(({ name }) => name === good)),
  chest: savedItems(MAX_HELD),
  /** Omitted while the deck is empty. */
  deck: v.exactOptional(SAVED_HOUSE),
  banked: retired,
  hands: retired,
});
type SavedBoat = Value<typeof SAVED_BOAT>;

export function writeBoat({ hull, motion, deck, pitch: _, ...boat }: Boat): Written<SavedBoat> {
  return {
    ...boat,
    hull: HULLS.indexOf(hull),
    yaw: motion.yaw,
    ...(deck.pieces.length > 0 ? { deck } : {}),
  };
}

export function boatOf({ uid, hull, x, z, yaw, condition, deck, ...saved }: SavedBoat): Boat {
  const kind = HULLS[hull]!;
  return {
    ...launch(uid, kind, { x, z, yaw }),
    ...saved,
    // Older saves have ships bought at a bank inside the bank.
    within: saved.expected ? '' : saved.within,
    // Older saves have no `condition`: those boats are undamaged.
    condition: { ...asBuilt(kind), ...condition },
    deck: deck ? houseOf(deck) : emptyHouse(),
  };
}
