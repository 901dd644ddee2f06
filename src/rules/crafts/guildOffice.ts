/**
 * Orders that a high-ranking member posts for a guild: materials, and defenders for a region's towns. The
 * silver comes from the guild's treasury and is held for a week. People of the region fill the orders, and
 * the rest is returned. Officers have a budget; the head of a guild only needs the treasury.
 */

import * as v from 'valibot';
import { lwRoll } from '../../core/maths/seed';
import { book, count, list, moment, text, type Value } from '../../core/schema';
import type { Entity } from '../entity';
import { GUILDS, type GuildRow, membershipIn } from '../guilds/guilds';
import type { Membership } from '../guilds/membership';
import {
  draw,
  heldOn,
  MATERIALS_OF_WORK,
  put,
  SAVED_SHELF,
  type Shelf,
  STORES_CAPACITY,
  shelfOf,
  writeShelf,
} from './stores';

/** Who gets the materials: the guild, or a region's main town for its defence against raiders or robbers. */
export const GOALS = ['stores', 'stockpile', 'camp'] as const;
export type Goal = (typeof GOALS)[number];

const STATES = ['open', 'filled', 'withdrawn', 'expired'] as const;

export interface GuildOrder {
  readonly id: string;
  readonly kind: 'writ' | 'contract';
  readonly region: number;
  readonly goal: Goal;
  /** Template index of the material. */
  readonly index: number;
  /** Number of units, or of defenders. */
  readonly units: number;
  /** Silver for each unit. */
  readonly pay: number;
  /** World day. */
  readonly day: number;
  done: number;
  state: (typeof STATES)[number];
}

/** A guild's treasury, stores and orders. */
export interface Office {
  silver: number;
  /** World day on which the current week began, and silver spent on orders since then. */
  since: number;
  spent: number;
  /** Last day for which deliveries were calculated. */
  known: number;
  readonly stores: Shelf;
  orders: GuildOrder[];
}
export type Offices = Partial<Record<string, Office>>;

const [OFFICER, HEAD] = [6, 9];
export const officeOf = ({ rank }: Pick<Membership, 'rank'>): 'head' | 'officer' | null =>
  rank >= HEAD ? 'head' : rank >= OFFICER ? 'officer' : null;

/** Guilds and temples for which the character can post orders. */
export const officesOf = (who: Entity): readonly GuildRow[] =>
  GUILDS.filter(({ key, kind }) => {
    const membership = membershipIn(who, key);
    return kind !== 'order' && membership !== null && officeOf(membership) !== null;
  });

/** Officers are not paid for their own guild's orders. */
export const isOfficerOf = (who: Entity, guildName: string): boolean =>
  officesOf(who).some(({ name }) => name === guildName);

/** Days until an order expires. */
export const ORDER_DAYS = 7;
export const MAX_ORDERS = { writ: 2, contract: 1 } as const;
/** Maximum of each material in a guild's stores. */
export const GUILD_STORES_CAPACITY = 200;
/** Silver from members per week, and the limit up to which it adds to the treasury. */
const WEEKLY_DUES = 350;
const TREASURY_LIMIT = 3000;
const WEEKLY_BUDGET = 250;
/** Chance that an officer has no budget in a week. */
const NO_BUDGET_CHANCE = 0.12;
/** Maximum pay for a unit as a factor of its value. */
const MAX_PAY_FACTOR = 1.5;

export const maxPay = (index: number): number =>
  Math.ceil((MATERIALS_OF_WORK.get(index)?.worth ?? 1) * MAX_PAY_FACTOR);

/** Silver that an officer can spend in a week; null for the head of a guild. */
export function budgetOf(
  guild: string,
  { rank }: Pick<Membership, 'rank'>,
  { since }: Office,
): number | null {
  if (officeOf({ rank }) === 'head') return null;
  return lwRoll('budget', guild, since) < NO_BUDGET_CHANCE ? 0 : WEEKLY_BUDGET;
}

/** A guild's office, updated to today: dues and deliveries since the last call are added. */
export function openOffice(offices: Offices, guild: string, today: number): Office {
  const office = offices[guild] ?? {
    silver: WEEKLY_DUES * 2,
    since: today,
    spent: 0,
    known: today,
    stores: new Map(),
    orders: [],
  };
  offices[guild] = office;
  const weeks = Math.max(0, Math.floor((today - office.since) / ORDER_DAYS));
  if (weeks > 0) {
    office.silver = Math.max(office.silver, Math.min(TREASURY_LIMIT, office.silver + weeks * WEEKLY_DUES));
    office.since += weeks * ORDER_DAYS;
    office.spent = 0;
  }
  for (let day = office.known + 1; day <= today; day++) {
    for (const order of office.orders) passDay(office, guild, order, day);
  }
  office.known = Math.max(office.known, today);
  office.orders = office.orders.filter(({ state, day }) => state === 'open' || today < day + ORDER_DAYS * 2);
  return office;
}

/**
 * Maximum fraction of a writ's units delivered per day at full pay; and the minimum pay, as a fraction of the
 * value, for any delivery.
 */
const MAX_DAILY_DELIVERY = 0.4;
const MIN_PAY_FACTOR = 0.75;
/** Chance per day that a town of the region is defended. */
const DEFENCE_CHANCE = 0.25;

function passDay(office: Office, guild: string, order: GuildOrder, today: number): void {
  if (order.state !== 'open') return;
  const { id, kind, index, units, pay, day } = order;
  const luck = lwRoll('brought', guild, id, today - day);
  const share = pay / (MATERIALS_OF_WORK.get(index)?.worth ?? pay);
  if (kind === 'contract') bring(office, order, Number(luck < DEFENCE_CHANCE));
  else if (share >= MIN_PAY_FACTOR)
    bring(office, order, Math.ceil(units * MAX_DAILY_DELIVERY * luck * Math.min(1, share ** 2)));
  if (order.done < units && today >= day + ORDER_DAYS) refund(office, order, 'expired');
}

function bring({ stores }: Office, order: GuildOrder, count: number): void {
  const more = Math.min(count, order.units - order.done);
  order.done += more;
  if (order.kind === 'writ' && order.goal === 'stores') put(stores, order.index, { bought: more });
  if (order.done >= order.units) order.state = 'filled';
}

function refund(office: Office, order: GuildOrder, state: 'withdrawn' | 'expired'): void {
  order.state = state;
  office.silver += (order.units - order.done) * order.pay;
}

export type OrderWish = Pick<GuildOrder, 'kind' | 'region' | 'goal' | 'index' | 'units' | 'pay'>;
export type OrderRefusal = 'full' | 'stores' | 'treasury' | 'noBudget' | 'budget';

export function orderRefusal(office: Office, wish: OrderWish, budget: number | null): OrderRefusal | null {
  const { kind, goal, index, units, pay } = wish;
  const standing = office.orders.filter((order) => order.kind === kind && order.state === 'open');
  if (standing.length >= MAX_ORDERS[kind]) return 'full';
  const coming = standing.reduce(
    (sum, order) => sum + (order.index === index ? order.units - order.done : 0),
    0,
  );
  if (
    kind === 'writ' &&
    goal === 'stores' &&
    heldOn(office.stores, index) + coming + units > GUILD_STORES_CAPACITY
  )
    return 'stores';
  if (units * pay > office.silver) return 'treasury';
  if (budget === 0) return 'noBudget';
  return budget !== null && office.spent + units * pay > budget ? 'budget' : null;
}

/** Takes the silver and posts the order. Returns the reason if it is refused, otherwise null. */
export function postOrder(
  office: Office,
  wish: OrderWish,
  budget: number | null,
  today: number,
): OrderRefusal | null {
  const refusal = orderRefusal(office, wish, budget);
  if (refusal) return refusal;
  const held = wish.units * wish.pay;
  office.silver -= held;
  office.spent += held;
  const last = Math.max(0, ...office.orders.map(({ id }) => Number(id.split('.')[1])));
  office.orders.push({ ...wish, id: `${today}.${last + 1}`, day: today, done: 0, state: 'open' });
  return null;
}

/** False if it is no longer open. */
export function withdrawOrder(office: Office, order: GuildOrder): boolean {
  if (order.state !== 'open' || !office.orders.includes(order)) return false;
  refund(office, order, 'withdrawn');
  return true;
}

/** Moves material from the guild's stores to the player's. Returns the number moved. */
export function takeFromGuild(office: Office, stores: Shelf, index: number): number {
  const room = Math.max(0, STORES_CAPACITY - heldOn(stores, index));
  const { bought } = draw(office.stores, index, room);
  if (bought > 0) put(stores, index, { bought });
  return bought;
}

// --- Saves

const SILVER = v.optional(count(1e7), 0);
const DAY = v.optional(moment('worldDays'), 0);

export const SAVED_OFFICES = book(
  v.object({
    silver: SILVER,
    since: DAY,
    spent: SILVER,
    known: DAY,
    stores: SAVED_SHELF,
    orders: list(
      v.object({
        id: text(60),
        kind: v.picklist(['writ', 'contract']),
        region: v.optional(v.number(), 0),
        goal: v.picklist(GOALS),
        index: v.optional(v.number(), 0),
        units: v.optional(count(10_000), 0),
        pay: SILVER,
        day: DAY,
        done: v.optional(count(10_000), 0),
        state: v.picklist(STATES),
      }),
      20,
    ),
  }),
  GUILDS.length,
  (guild) => GUILDS.some(({ key }) => key === guild),
);

export const officesIn = (saved: Value<typeof SAVED_OFFICES>): Offices =>
  Object.fromEntries(
    Object.entries(saved).map(([guild, office]) => [guild, { ...office, stores: shelfOf(office.stores) }]),
  );

export const writeOffices = (offices: Offices): Value<typeof SAVED_OFFICES> =>
  Object.fromEntries(
    Object.entries(offices).map(([guild, office]) => [
      guild,
      { ...office!, stores: writeShelf(office!.stores) },
    ]),
  );
