/** A boat as a save keeps her. */

import { boundedOf, isNumber, isRecord, recordOf, textOf, wholeUpTo } from '../../core/loose';
import type { Json } from '../../core/saveSection';
import { isBeyondMap, isOnMap, mapPixelAt, unitsFromMetres } from '../../core/units';
import { asBuilt, type Condition } from '../../life/sea/condition';
import { GOODS, type Hold } from '../../life/sea/goods';
import { HULLS, type Hull } from '../../life/sea/hulls';
import { loadItems } from '../../rules/items/readItem';
import { readHouse } from '../../rules/property/furnishings';
import { type Boat, launch } from './boat';

/** Where boats keep moments of the player's own time. */
export const BOAT_MOMENTS = [
  ...['due', 'paid'].map((when) => `boats.*.${when}`),
  ...['chest.*', 'deck.pieces.*.item', 'deck.pieces.*.holds.*'].map(
    (thing) => `boats.*.${thing}.timeEffectsLastRerolled`,
  ),
];

const MOST_PIECES = 1e5;
/** Metres that a wave lifts her, or that she has gone down, at most. */
const HIGHEST = 10;

export function writeBoat(boat: Boat): { readonly [key: string]: Json } {
  const { uid, hull, x, z, motion, lit, due, expected, prize, crew, paid, condition, hold, chest, deck } =
    boat;
  const { heave, sunk, within } = boat;
  return {
    uid,
    hull: HULLS.indexOf(hull),
    within,
    x,
    z,
    yaw: motion.yaw,
    heave,
    sunk,
    lit,
    due,
    expected,
    prize,
    crew,
    paid,
    condition: { ...condition },
    hold: { ...hold },
    chest: JSON.parse(JSON.stringify(chest)) as Json,
    ...(deck.pieces.length > 0 ? { deck: JSON.parse(JSON.stringify(deck)) as Json } : {}),
  };
}

/** Null for what is no boat, or lies where no sea is. */
export function readBoat(raw: Json): Boat | null {
  if (!isRecord(raw)) return null;
  const { uid, hull, x, z, yaw, lit, due, expected, prize, crew, paid, condition, hold, chest } = raw;
  const kind = typeof hull === 'number' ? HULLS[hull] : undefined;
  if (!kind || typeof uid !== 'number' || !Number.isSafeInteger(uid) || uid < 1) return null;
  if (!isNumber(x) || !isNumber(z)) return null;
  const at = mapPixelAt(unitsFromMetres(x), unitsFromMetres(z));
  if (!isOnMap(at.x, at.y) && !isBeyondMap(at.x, at.y)) return null;
  return {
    ...launch(uid, kind, { x, z, yaw: isNumber(yaw) ? yaw : 0 }),
    // Older saves have a ship that a bank sold in the bank's rooms.
    within: expected === true ? '' : textOf(raw['within']),
    // Whoever stood on her deck finds it at the same height.
    heave: boundedOf(raw['heave'], -HIGHEST, HIGHEST, 0),
    sunk: boundedOf(raw['sunk'], 0, HIGHEST, 0),
    lit: lit === true,
    due: isNumber(due) ? due : null,
    expected: expected === true,
    prize: prize === true,
    crew: wholeUpTo(crew, kind.crew) ?? 0,
    paid: isNumber(paid) ? paid : 0,
    condition: readCondition(condition, kind),
    hold: readHold(hold),
    chest: loadItems(chest),
    deck: readHouse(raw['deck']),
  };
}

/** Boats of older saves are as good as new. */
function readCondition(raw: unknown, hull: Hull): Condition {
  const built = asBuilt(hull);
  const { hull: points, sails, fire, morale } = recordOf(raw);
  return {
    hull: boundedOf(points, 0, hull.strength, built.hull),
    sails: boundedOf(sails, 0, 1, built.sails),
    fire: boundedOf(fire, 0, 1, 0),
    morale: boundedOf(morale, 0, 100, built.morale),
  };
}

function readHold(raw: unknown): Hold {
  const saved = recordOf(raw);
  const known = GOODS.map(({ name }) => [name, boundedOf(saved[name], 0, MOST_PIECES, 0)] as const);
  return Object.fromEntries(known.filter(([, pieces]) => pieces > 0));
}
