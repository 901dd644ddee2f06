/** What a harbour has for boats: it sells and lends them, mends them, and finds sailors who look for a berth. */

import { MINUTES_PER_DAY } from '../../../core/clock';
import { type MapPixel, mapPixelOrigin, metresFromUnits } from '../../../core/units';
import { asBuilt, type Condition, damageState, hullShare, spiritsOf } from '../../../life/sea/condition';
import { handsAmong, takeAnotherHand, wagesFor } from '../../../life/sea/crew';
import { GOODS, piecesIn, stow } from '../../../life/sea/goods';
import { HULLS, type Hull, hasDeed } from '../../../life/sea/hulls';
import { pay } from '../../../rules/shops/services';
import { t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import type { Deal } from '../../../ui/trade/counter';
import { onQuay } from '../../landings';
import type { Uses } from '../../uses';
import type { WorldRuntime } from '../../worldRuntime';
import { findBerth } from '../berths';
import type { Boat } from '../boat';
import { hullName } from '../boatNames';
import type { Fleet } from '../fleet';

/** Metres from the buyer within which a boat finds a place. */
const BERTHS = 110;
/** Gold for a hand and the mates who come along. */
const HAND_PRICE = 150;
/** Repairs and a buyer's offer, as shares of a hull's price; ships that nobody sells are mended as if they cost so much. */
const [REPAIRS_SHARE, SOLD_FOR, REPAIRS_AS] = [0.12, 0.6, 50_000];
/** A round of grog for each sailor, how much it cheers them, and from where on they have had enough. */
const [GROG_PRICE, GROG_CHEER, GROG_CHEERS_TO] = [2, 18, 85];
const PAID_CHEER = 10;
/** Balls for each gun that come with a boat. */
const FIRST_SHOT = 20;
/** Share of its price that a cargo brings when it goes with a boat. */
const SOLD_ALONG = 0.6;
/** Ships lie out in the roads, where they have room: so many metres off the quay, or as many around that as need be. */
const [OFF_QUAY, ROADS, ROADS_STEP] = [120, 260, 7];

/** Everything that a harbour does for boats, and for whoever wants one. */
export function yardDeals(world: WorldRuntime, fleet: Fleet): readonly Deal[] {
  const here = fleet.boats.filter((boat) => !boat.expected && fleet.distanceTo(boat) < ROADS);
  return [
    ...here.flatMap((boat) => careFor(world, fleet, boat)),
    ...HULLS.flatMap((hull) => offersOf(world, fleet, hull)),
  ];
}

const gold = (amount: number): string => t('trade.price', { gold: amount });

function offersOf(world: Uses<'clock' | 'player'>, fleet: Fleet, hull: Hull): readonly Deal[] {
  const boat = hullName(hull);
  const section = t('sea.yard.boats');
  const sell = (price: number, due: number | null) => () => {
    const berth = findBerth(fleet, hull, BERTHS);
    if (!berth) return t('sea.noWater');
    if (fleet.refusal) return fleet.refusal;
    if (!pay(world.player, price)) return t('trade.refuse.tooPoor');
    const { hold } = fleet.add(hull, berth, due);
    // Guns come with their first shot.
    if (hull.guns > 0) stow(hold, 'Round shot', hull.guns * FIRST_SHOT);
    return t('sea.bought', { boat });
  };
  const { hire, price, seller } = hull;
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
  }
  return offers;
}

/** What one has done for a boat that lies here: sailors, wages, carpenters, a round of grog, and a buyer. */
function careFor(world: Uses<'clock' | 'player'>, fleet: Fleet, boat: Boat): readonly Deal[] {
  const { hull, condition, crew } = boat;
  const name = hullName(hull);
  const section = t('sea.yours', { boat: name });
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
      note,
      value: gold(HAND_PRICE),
      deal: paid(HAND_PRICE, hire),
    });
  }
  const owed = wagesOwed(boat, world.clock.ownMinutes);
  if (owed > 0) {
    const settle = () => settleWages(boat, world.clock.ownMinutes);
    deals.push({ section, label: t('sea.wages'), value: gold(owed), deal: paid(owed, settle) });
  }
  const worn = 1 - hullShare(hull, condition) + (1 - condition.sails) * 0.3;
  if (worn > 0.01) {
    const price = Math.ceil(worn * (hull.price ?? REPAIRS_AS) * REPAIRS_SHARE);
    const mend = () => {
      Object.assign(condition, { ...asBuilt(hull), morale: condition.morale });
      return t('sea.repair.done');
    };
    const note = t(`sea.state.${damageState(hull, condition)}`);
    deals.push({ section, label: t('sea.repair'), note, value: gold(price), deal: paid(price, mend) });
  }
  if (crew > 0 && condition.morale < GROG_CHEERS_TO) {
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
    const worth = Math.floor((hull.price ?? 0) * SOLD_FOR * hullShare(hull, condition));
    const price = worth + cargoWorth(fleet, boat);
    const sell = () => {
      fleet.remove(boat);
      world.player.gold += price;
      return t('sea.sold', { boat: name, gold: price });
    };
    const sure = () => t('sea.sell.sure', { boat: name, gold: price });
    const label = t('sea.sell', { boat: name });
    deals.push({ section, label, value: gold(price), sure, deal: sell, ...whileEntrusted(fleet, boat) });
  }
  return deals;
}

/** Gold that her sailors wait for. */
export const wagesOwed = ({ crew, paid }: Boat, now: number): number =>
  paid === 0 ? 0 : wagesFor(crew, Math.floor((now - paid) / MINUTES_PER_DAY));

/** The crew has its pay; answers what they say. */
export function settleWages(boat: Boat, now: number): string {
  boat.paid = now;
  boat.condition.morale = Math.min(100, boat.condition.morale + PAID_CHEER);
  return t('sea.wages.done');
}

/** A round for everybody; answers how they feel after it. */
export function drinkGrog(condition: Condition): string {
  condition.morale = Math.min(100, condition.morale + GROG_CHEER);
  return t('naval.yard.grogDrunk', { spirits: spiritsOf(condition) });
}

/** Whether somebody else's goods lie in her hold, for which the player has to answer. */
const isEntrusted = ({ ownPieces }: Fleet, boat: Boat): boolean =>
  GOODS.some(({ name }) => Math.floor(piecesIn(boat.hold, name)) > ownPieces(boat, name));

/** Nobody sells a boat with such goods aboard. */
export const whileEntrusted = (fleet: Fleet, boat: Boat): Pick<Deal, 'disabled' | 'note'> =>
  isEntrusted(fleet, boat) ? { disabled: true, note: t('sea.sell.entrusted') } : {};

/** Gold that the player's cargo brings when she goes to somebody else; the balls come with her guns. */
export function cargoWorth(fleet: Fleet, boat: Boat): number {
  const cargo = GOODS.filter(({ kind }) => kind !== 'shot');
  const worth = cargo.reduce((sum, { name, price }) => sum + price * fleet.ownPieces(boat, name), 0);
  return Math.floor(worth * SOLD_ALONG);
}

/**
 * Owners come for what was lent, as soon as nobody is aboard. What lies in her chest is the player's, and what they have
 * in her hold is sold for them. With a cargo to deliver they keep her from day to day: its term ends that.
 */
export function returnHired(world: Uses<'clock' | 'player'>, fleet: Fleet): void {
  const isOver = (boat: Boat) => boat.due !== null && world.clock.ownMinutes > boat.due;
  for (const boat of fleet.boats.filter(isOver)) {
    if (boat === fleet.steered || boat === fleet.underfoot()) continue;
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

/** Visits to harbours without room: one looks again at the next. */
const fullHarbours = new WeakSet<MapPixel>();

/** A ship that a bank has sent to a harbour is moored there as soon as the player comes. */
export function moorExpected(world: Uses<'controller' | 'data' | 'streamer'>, fleet: Fleet): void {
  const { current, here } = world.streamer;
  if (world.controller.mode !== 'exterior' || !here?.town?.isWhole || fullHarbours.has(current)) return;
  for (const boat of fleet.boats) {
    const { x, y } = fleet.pixelOf(boat);
    if (!boat.expected || x !== current.x || y !== current.y) continue;
    const { outside, yaw } = onQuay(world.data, current);
    const corner = mapPixelOrigin(x, y);
    const roads = [
      metresFromUnits(corner.x) + outside[0] - Math.sin(yaw) * OFF_QUAY,
      metresFromUnits(corner.z) + outside[2] - Math.cos(yaw) * OFF_QUAY,
    ] as const;
    const berth = findBerth(fleet, boat.hull, ROADS, ROADS_STEP, roads);
    if (berth) fleet.lieAt(boat, berth);
    else fullHarbours.add(current);
  }
}
