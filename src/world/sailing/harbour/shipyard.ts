/** What a harbour offers for boats: sale, hire, repairs, sailors and wages. */

import { MINUTES_PER_DAY } from '../../../core/clock';
import { type MapPixel, mapPixelOrigin, metresFromUnits } from '../../../core/units';
import { asBuilt, type Condition, damageState, hullShare, spiritsOf } from '../../../life/sea/condition';
import { handsAmong, takeAnotherHand, wagesFor } from '../../../life/sea/crew';
import { GOODS, type Good, piecesIn } from '../../../life/sea/goods';
import { HULLS, type Hull, hasDeed } from '../../../life/sea/hulls';
import { makeByName } from '../../../rules/items/makeItem';
import { receive } from '../../../rules/items/pack';
import { pay } from '../../../rules/shops/services';
import { isActive } from '../../../systems/settings/modSettings';
import { t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import type { Deal } from '../../../ui/trade/counter';
import { onQuay } from '../../landings';
import type { Uses } from '../../uses';
import type { WorldRuntime } from '../../worldRuntime';
import { findBerth } from '../berths';
import type { Boat } from '../boat';
import { boatLabel, hullName } from '../boatNames';
import type { Fleet } from '../fleet';
import { PARTS } from '../packing';
import { MOD } from '../seaMod';

/** Metres from the buyer within which a new boat gets a berth. */
const BERTH_RANGE = 110;
/** Gold to hire the next group of sailors. */
const HAND_PRICE = 150;
/**
 * Cost of full repairs and the price at resale, as fractions of the hull's price. Hulls without a price are
 * repaired as if they cost DEFAULT_HULL_PRICE.
 */
const [REPAIR_FRACTION, RESALE_FRACTION, DEFAULT_HULL_PRICE] = [0.12, 0.6, 50_000];
/** The price at resale of ships taken at sea, which have no deed. */
const PRIZE_FRACTION = 0.2;
/** Gold per sailor for grog, the morale it gives, and the morale from which it is no longer offered. */
const [GROG_PRICE, GROG_MORALE, GROG_MAX_MORALE] = [2, 18, 85];
const WAGES_MORALE = 10;
/** Days without pay after which a crew asks for it, and after which it leaves. */
const [ASKS_AFTER_DAYS, LEAVES_AFTER_DAYS] = [[14, 25], 30] as const;
/**
 * Fraction of its price paid for cargo that is sold together with a boat. Islands ask little for their own goods: nobody
 * should buy them there to sell them with a hired boat. Shot is not paid for, as it comes with the guns.
 */
const CARGO_FRACTIONS: Readonly<Record<Good['kind'], number>> = {
  shot: 0,
  stores: 0.6,
  cargo: 0.6,
  island: 0.35,
};
/**
 * Ships bought at a bank are moored off the quay: metres from the quay, radius of the search for a free berth
 * around that point, and its step.
 */
const [OFF_QUAY, ROADS_RADIUS, ROADS_STEP] = [120, 260, 7];

/** Everything that a harbour offers for boats: care for those that are here, and new ones. */
export function yardDeals(world: WorldRuntime, fleet: Fleet): readonly Deal[] {
  const isHere = (boat: Boat) => !boat.expected && fleet.distanceTo(boat) < ROADS_RADIUS;
  const away = fleet.boats.filter((boat) => !isHere(boat));
  return [
    ...fleet.boats.filter(isHere).flatMap((boat) => careFor(world, fleet, boat)),
    // Crews elsewhere are paid by letter.
    ...away.flatMap((boat) => wagesDeal(world, boat, boatLabel(boat, fleet.boats))),
    ...HULLS.flatMap((hull) => offersOf(world, fleet, hull)),
  ];
}

const gold = (amount: number): string => t('trade.price', { gold: amount });

function offersOf(world: Uses<'clock' | 'player'>, fleet: Fleet, hull: Hull): readonly Deal[] {
  const boat = hullName(hull);
  const section = t('sea.yard.boats');
  const sell = (price: number, due: number | null) => () => {
    const berth = findBerth(fleet, hull, BERTH_RANGE);
    if (!berth) return t('sea.noWater');
    if (fleet.refusal) return fleet.refusal;
    if (!pay(world.player, price)) return t('trade.refuse.tooPoor');
    fleet.add(hull, berth, due);
    return t('sea.bought', { boat });
  };
  const { hire, price, seller } = hull;
  const carry = () => {
    if (!pay(world.player, price ?? 0)) return t('trade.refuse.tooPoor');
    receive(world.player, makeByName(PARTS));
    return t('sea.parts.done');
  };
  const offers: Deal[] = [];
  if (hire !== null) {
    const due = world.clock.ownMinutes + MINUTES_PER_DAY;
    const label = t('sea.hire', { boat });
    offers.push({ section, label, note: t('sea.hire.note'), value: gold(hire), deal: sell(hire, due) });
  }
  if (seller === 'harbour' && price !== null) {
    const note = t('sea.buy.note', {
      length: Math.round(hull.length),
      weight: hull.capacity,
      crew: hull.crew,
    });
    const label = t('sea.buy', { boat });
    const sure = () => t('sea.buy.sure', { boat, gold: price });
    offers.push({ section, label, note, value: gold(price), sure, deal: sell(price, null) });
    // The parts are always those of the smallest boat.
    if (hull === fleet.smallest) {
      const parts = t('sea.parts', { boat });
      offers.push({
        section,
        label: parts,
        note: t('sea.parts.note'),
        value: gold(price),
        sure,
        deal: carry,
      });
    }
  }
  return offers;
}

/** Pays the crew, or one that has left. */
function wagesDeal(world: Uses<'clock' | 'player'>, boat: Boat, section: string): readonly Deal[] {
  const now = world.clock.ownMinutes;
  const owed = wagesOwed(boat, now);
  if (owed === 0) return [];
  const deal = () => (pay(world.player, owed) ? settleWages(boat, now) : t('trade.refuse.tooPoor'));
  const label = t(boat.crew > 0 ? 'sea.wages' : 'sea.wages.gone');
  return [{ section, label, value: gold(owed), deal }];
}

/** Services for a boat that is here: sailors, wages, repairs, grog, and her sale. */
function careFor(world: Uses<'clock' | 'player'>, fleet: Fleet, boat: Boat): readonly Deal[] {
  const { hull, condition, crew } = boat;
  const name = hullName(hull);
  const section = boatLabel(boat, fleet.boats);
  const paid = (price: number, done: () => string) => () =>
    pay(world.player, price) ? done() : t('trade.refuse.tooPoor');
  const deals: Deal[] = [];
  const hand = takeAnotherHand({ crew, maxCrew: hull.crew, hands: handsAmong(crew) });
  if (hand.ok) {
    const hire = () => {
      if (crew === 0) boat.paid = world.clock.ownMinutes;
      boat.crew = hand.crew;
      return t('sea.hands.done', { raise: hand.raise });
    };
    const note = t(hull.needs > 0 ? 'sea.hands.note' : 'sea.hands.help', { aboard: crew, most: hull.crew });
    deals.push({
      section,
      label: t('sea.hands'),
      ...(boat.owed > 0 ? { note: t('sea.hands.unpaid'), disabled: true } : { note }),
      value: gold(HAND_PRICE),
      deal: paid(HAND_PRICE, hire),
    });
  }
  deals.push(...wagesDeal(world, boat, section));
  const owed = wagesOwed(boat, world.clock.ownMinutes);
  if (crew > 0) {
    const dismiss = () => {
      settleWages(boat, world.clock.ownMinutes);
      boat.crew = 0;
      return t('sea.hands.home');
    };
    const note = t('sea.dismiss.note');
    deals.push({ section, label: t('sea.dismiss'), note, value: gold(owed), deal: paid(owed, dismiss) });
  }
  const worn = 1 - hullShare(hull, condition) + (1 - condition.sails) * 0.3;
  if (worn > 0.01) {
    const price = Math.ceil(worn * (hull.price ?? DEFAULT_HULL_PRICE) * REPAIR_FRACTION);
    const mend = () => {
      Object.assign(condition, { ...asBuilt(hull), morale: condition.morale });
      return t('sea.repair.done');
    };
    const note = t(`sea.state.${damageState(hull, condition)}`);
    deals.push({ section, label: t('sea.repair'), note, value: gold(price), deal: paid(price, mend) });
  }
  if (crew > 0 && condition.morale < GROG_MAX_MORALE) {
    const price = crew * GROG_PRICE;
    deals.push({
      section,
      label: t('sea.grog'),
      note: t('sea.grog.note'),
      value: gold(price),
      deal: paid(price, () => drinkGrog(condition)),
    });
  }
  if (
    boat.due === null &&
    (boat.prize || !hasDeed(hull)) &&
    boat !== fleet.steered &&
    boat !== fleet.underfoot()
  ) {
    const whole = boat.crossed ? 0 : (hull.price ?? 0) * (boat.prize ? PRIZE_FRACTION : RESALE_FRACTION);
    const worth = Math.floor(whole * hullShare(hull, condition));
    // Her crew is paid from the price.
    const price = Math.max(0, worth + cargoWorth(fleet, boat) - owed);
    const sell = () => {
      fleet.remove(boat);
      world.player.gold += price;
      return t('sea.sold', { boat: name, gold: price });
    };
    const sure = () => t('sea.sell.sure', { boat: name, gold: price });
    const label = t('sea.sell', { boat: name });
    deals.push({ section, label, value: gold(price), sure, deal: sell, ...saleTerms(fleet, boat) });
  }
  return deals;
}

const daysUnpaid = ({ crew, paid }: Boat, now: number): number =>
  paid === 0 || crew === 0 ? 0 : Math.floor((now - paid) / MINUTES_PER_DAY);

/** Gold owed to her crew, or to one that has left. */
export const wagesOwed = (boat: Boat, now: number): number =>
  boat.owed + wagesFor(boat.crew, Math.min(LEAVES_AFTER_DAYS, daysUnpaid(boat, now)));

/**
 * Crews without pay ask for it twice, and then leave. Returns the game minute up to which they have asked. While the
 * mod is off, no harbour takes their pay, so they do not count the days.
 */
export function askForWages(
  world: Uses<'clock' | 'player'>,
  fleet: Pick<Fleet, 'boats' | 'hasPlayer'>,
  since: number | null,
): number {
  const now = world.clock.ownMinutes;
  const isPayable = isActive(MOD);
  for (const boat of fleet.boats) {
    if (!isPayable) {
      if (boat.paid > 0) boat.paid += now - (since ?? now);
      continue;
    }
    const days = daysUnpaid(boat, now);
    const names = { boat: hullName(boat.hull), days, gold: wagesOwed(boat, now) };
    if (days >= LEAVES_AFTER_DAYS && !fleet.hasPlayer(boat)) {
      boat.owed = names.gold;
      boat.crew = 0;
      hudText(t('sea.crew.leaves', names));
    } else if (since !== null) {
      const before = daysUnpaid(boat, since);
      if (ASKS_AFTER_DAYS.some((day) => before < day && days >= day)) hudText(t('sea.crew.asks', names));
    }
  }
  return now;
}

/** Marks the crew as paid, for a price that the caller takes. Returns the crew's reply. */
export function settleWages(boat: Boat, now: number): string {
  boat.paid = now;
  boat.owed = 0;
  boat.condition.morale = Math.min(100, boat.condition.morale + WAGES_MORALE);
  return t('sea.wages.done');
}

/** Raises morale. Returns a text about the crew's mood. */
export function drinkGrog(condition: Condition): string {
  condition.morale = Math.min(100, condition.morale + GROG_MORALE);
  return t('naval.yard.grogDrunk', { spirits: spiritsOf(condition) });
}

/** Whether her hold has cargo of other owners. */
const isEntrusted = ({ ownPieces }: Fleet, boat: Boat): boolean =>
  GOODS.some(({ name }) => Math.floor(piecesIn(boat.hold, name)) > ownPieces(boat, name));

/** Disables the sale of a boat with such cargo aboard, and says why another brings nothing. */
export function saleTerms(fleet: Fleet, boat: Boat): Pick<Deal, 'disabled' | 'note'> {
  if (isEntrusted(fleet, boat)) return { disabled: true, note: t('sea.sell.entrusted') };
  return boat.crossed ? { note: t('sea.sell.crossed') } : {};
}

/** Gold for the player's cargo when a boat is sold. */
export function cargoWorth(fleet: Fleet, boat: Boat): number {
  const worthOf = ({ name, kind, price }: Good) =>
    price * CARGO_FRACTIONS[kind] * fleet.ownPieces(boat, name);
  return Math.floor(GOODS.reduce((sum, good) => sum + worthOf(good), 0));
}

/**
 * Takes back hired boats whose time is over and that the player is not aboard. The player's cargo is sold for
 * them. A boat with a cargo to deliver is lent day by day until the contract ends.
 */
export function returnHired(world: Uses<'clock' | 'player'>, fleet: Fleet): void {
  const isOver = (boat: Boat) => boat.due !== null && world.clock.ownMinutes > boat.due;
  for (const boat of fleet.boats.filter(isOver)) {
    if (fleet.hasPlayer(boat)) continue;
    if (isEntrusted(fleet, boat)) {
      boat.due = world.clock.ownMinutes + MINUTES_PER_DAY;
      hudText(t('sea.hire.longer', { boat: hullName(boat.hull) }));
      continue;
    }
    const gold = cargoWorth(fleet, boat);
    fleet.remove(boat);
    world.player.gold += gold;
    hudText(t(gold > 0 ? 'sea.returned.sold' : 'sea.returned', { boat: hullName(boat.hull), gold }));
  }
}

/** Harbours without a free berth, by the streamer's current pixel object: the next visit tries again. */
const fullHarbours = new WeakSet<MapPixel>();

/** Moors boats that were sent to this harbour. Ships lie off the quay, where rowing boats reach them. */
export function moorExpected(world: Uses<'controller' | 'data' | 'streamer'>, fleet: Fleet): void {
  const { current, here } = world.streamer;
  if (world.controller.mode !== 'exterior' || !here?.town?.isWhole || fullHarbours.has(current)) return;
  for (const boat of fleet.boats) {
    const { x, y } = fleet.pixelOf(boat);
    if (!boat.expected || x !== current.x || y !== current.y) continue;
    const { outside, yaw } = onQuay(world.data, current);
    const corner = mapPixelOrigin(x, y);
    const off = hasDeed(boat.hull) ? OFF_QUAY : 0;
    const place = [
      metresFromUnits(corner.x) + outside[0] - Math.sin(yaw) * off,
      metresFromUnits(corner.z) + outside[2] - Math.cos(yaw) * off,
    ] as const;
    const berth = findBerth(fleet, boat.hull, ROADS_RADIUS, off > 0 ? ROADS_STEP : undefined, place);
    if (berth) fleet.moorAt(boat, berth);
    else fullHarbours.add(current);
  }
}
