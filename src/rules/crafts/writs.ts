/**
 * Work posted on a region's boards each week: guilds want materials, townspeople crafted items, and defenders
 * of towns are paid. All players find the same work; the work record has what the player has done.
 */

import { CLIMATE, type Climate } from '../../core/codes/places';
import { lwRng, pickOf, rollInt } from '../../core/maths/seed';
import { drawTownsperson } from '../character/names';
import type { Entity } from '../entity';
import { GUILDS, SECRET_GUILDS } from '../guilds/guilds';
import type { ItemRecord } from '../items/item';
import { NEVER_FOUND, templateNamed, templateOf } from '../items/templates';
import { isHunted } from './catches';
import { type Goal, type GuildOrder, ORDER_DAYS, openOffice } from './guildOffice';
import { hasQuality, pieceOf, REFINING } from './making';
import { isPicked, NODES } from './nodes';
import { isMadeBy, RECIPES, type Recipe } from './recipes';
import { allOf, draw, gatheredInPack, MATERIALS_OF_WORK, payInSilver, put, takeOverflow } from './stores';
import type { WorkRecord } from './workRecord';

const WRITS = [3, 5] as const;
const COMMISSIONS = [2, 3] as const;
/** Pay for a unit as a factor of its value: minimum and maximum. */
const PAYS = [0.7, 1] as const;
/** The same for a crafted item: more than shops pay to all but the best hagglers. */
const PIECE_PAYS = [0.5, 0.8] as const;
/** Most gold for a writ, per tier of its material. */
const WRIT_GOLD = 120;
const UNITS = [8, 30] as const;
/** Fraction of the usual units that is asked of a herb, as herbs grow mixed. */
const HERB_SHARE = 0.3;
const unitsOf = (index: number, usual: number): number =>
  Math.ceil(usual * (isPicked(index) ? HERB_SHARE : 1));
const DEFENDERS = { pay: 250, deeds: 3 } as const;

interface Posted {
  readonly id: string;
  /** Last world day. */
  readonly until: number;
}
export interface Writ extends Posted {
  readonly kind: 'writ';
  /** Empty if a town asks. */
  readonly guild: string;
  /** The town that asks. */
  readonly town?: string;
  readonly index: number;
  readonly units: number;
  /** Silver per unit. */
  readonly pay: number;
  /** Who gets the units: the guild, or the region's main town for its defence. */
  readonly goal: Goal;
}
export interface Commission extends Posted {
  readonly kind: 'comm';
  readonly poster: string;
  readonly recipe: Recipe;
  /** Index in QUALITIES. */
  readonly quality: number;
  readonly pay: number;
}
export interface Contract extends Posted {
  readonly kind: 'contract';
  readonly guild: string;
  readonly pay: number;
  readonly deeds: number;
}
export type PostedWork = Writ | Commission | Contract;

/** Tiers of the materials in writs, by their frequency. */
const TIERS = [1, 1, 1, 2, 2, 3, 4] as const;
/**
 * Whether a material can be gathered or made in land with these climates. Writs ask for nothing else: what clean work
 * only adds now and then, such as gems, would take longer than a week.
 */
function isFoundIn(land: readonly Climate[], index: number): boolean {
  const { tier } = MATERIALS_OF_WORK.get(index)!;
  return (
    isHunted(index) ||
    NODES.some(
      ({ gives, deep, climates }) =>
        gives.some((found) => found.index === index) &&
        (deep > 0 || climates.length === 0 || climates.some((name) => land.includes(CLIMATE[name]))),
    ) ||
    REFINING.some(
      ({ gives, recipe: { rank, needs } }) =>
        gives === index && rank <= tier && needs.every((need) => isFoundIn(land, need.index)),
    )
  );
}

/** Materials for the defence of towns and camps. */
const FOR_SEATS = {
  stockpile: ['Raw Stone', 'Cut Stone', 'Oak Plank', 'Iron Bar'],
  camp: ['Pine Plank', 'Charcoal', 'Rat Leather', 'Raw Meat'],
} as const;
const SEAT_UNITS = [10, 20] as const;
/** Secret guilds do not ask on a notice board. */
const PUBLIC_GUILDS = GUILDS.filter(({ key }) => !SECRET_GUILDS.includes(key));
const pieces = RECIPES.filter((recipe) => hasQuality(recipe) && recipe.rank <= 4);

/** `land`: the region's climates. */
export function workPosted(region: number, land: readonly Climate[], day: number): readonly PostedWork[] {
  const week = Math.floor(day / ORDER_DAYS);
  const until = (week + 1) * ORDER_DAYS;
  const random = lwRng('writs', region, week);
  const guilds = PUBLIC_GUILDS.filter(({ kind }) => kind !== 'order').map(({ name }) => name);
  const within = ([least, most]: readonly [number, number]) => least + random() * (most - least);
  const found = [...MATERIALS_OF_WORK.values()].filter(({ index }) => isFoundIn(land, index));
  const writs = Array.from({ length: rollInt(random, ...WRITS) }, (_, place): Writ => {
    const tier = pickOf(random, TIERS);
    const { index, worth } = pickOf(
      random,
      found.filter((material) => material.tier === tier),
    );
    const pay = Math.max(1, Math.round(worth * within(PAYS)));
    const most = Math.ceil((WRIT_GOLD * tier) / pay);
    const units = Math.min(most, unitsOf(index, rollInt(random, ...UNITS) / tier));
    return {
      kind: 'writ',
      id: `${region}/${week}/w${place}`,
      until,
      guild: pickOf(random, guilds),
      index,
      units,
      pay,
      goal: 'stores',
    };
  });
  const commissions = Array.from({ length: rollInt(random, ...COMMISSIONS) }, (_, place): Commission => {
    const recipe = pickOf(random, pieces);
    const quality = random() < 0.6 ? 0 : 1;
    const worth = pieceOf(recipe, quality, '', undefined)?.value ?? 1;
    const poster = drawTownsperson(random);
    const pay = Math.round(worth * within(PIECE_PAYS));
    return { kind: 'comm', id: `${region}/${week}/c${place}`, until, poster, recipe, quality, pay };
  });
  const contract: Contract = {
    kind: 'contract',
    id: `${region}/${week}/d`,
    until,
    guild: pickOf(random, guilds),
    ...DEFENDERS,
  };
  return [...writs, seatWrit(region, land, week), ...commissions, contract];
}

/** A town's request: the gold for all of it, and the units. */
const REQUEST = { gold: [70, 100], units: [20, 28] } as const;
/** Materials of nodes that are on at least this percentage of map pixels grow around every town. */
const AROUND = 90;

/** Each week every town asks for something that a beginner can gather around it. */
export function townRequest(
  town: { readonly region: number; readonly mapId: number; readonly name: string; readonly climate: number },
  day: number,
): Writ {
  const { region, mapId, name, climate } = town;
  const week = Math.floor(day / ORDER_DAYS);
  const random = lwRng('request', mapId, week);
  const near = NODES.filter(
    ({ rank, chance, skill, climates }) =>
      rank === 1 &&
      chance >= AROUND &&
      skill !== 'net' &&
      (climates.length === 0 || climates.some((row) => CLIMATE[row] === climate)),
  );
  const { gives } = pickOf(random, near);
  const usual = rollInt(random, ...REQUEST.units);
  const { index } = pickOf(random, gives);
  const units = unitsOf(index, usual);
  return {
    kind: 'writ',
    id: `${region}/${week}/t${mapId}`,
    until: (week + 1) * ORDER_DAYS,
    guild: '',
    town: name,
    index,
    units,
    pay: Math.round(rollInt(random, ...REQUEST.gold) / units),
    goal: 'stores',
  };
}

/** Each week the region's main town asks for one material, for one of the two purposes. */
function seatWrit(region: number, land: readonly Climate[], week: number): Writ {
  const random = lwRng('seat', region, week);
  const goal = pickOf(random, ['stockpile', 'camp'] as const);
  const wanted = FOR_SEATS[goal].map((name) => templateNamed(name).index);
  const index = pickOf(
    random,
    wanted.filter((material) => isFoundIn(land, material)),
  );
  return {
    kind: 'writ',
    id: `${region}/${week}/s`,
    until: (week + 1) * ORDER_DAYS,
    guild: pickOf(
      random,
      PUBLIC_GUILDS.filter(({ kind }) => kind === 'guild'),
    ).name,
    index,
    units: rollInt(random, ...SEAT_UNITS),
    pay: Math.max(1, Math.round((MATERIALS_OF_WORK.get(index)?.worth ?? 1) * PAYS[1])),
    goal,
  };
}

/**
 * Whether a region's main town has everything it asked for, by this week's writ or an order of one of the
 * player's guilds.
 */
export function isSupplied(
  work: WorkRecord,
  region: number,
  land: readonly Climate[],
  day: number,
  goal: Exclude<Goal, 'stores'>,
): boolean {
  const writ = seatWrit(region, land, Math.floor(day / ORDER_DAYS));
  return (
    (writ.goal === goal && doneOf(work, writ) >= writ.units) ||
    guildOrders(work, day).some(
      (order) =>
        order.region === region &&
        order.goal === goal &&
        order.state === 'filled' &&
        day < order.day + ORDER_DAYS,
    )
  );
}

/** Whether one of the player's guilds pays for the defence of a region's towns. */
export const paysDefenders = (work: WorkRecord, region: number, day: number): boolean =>
  guildOrders(work, day).some(
    (order) => order.kind === 'contract' && order.region === region && order.state === 'open',
  );

/** Updated to today, even if the player has not looked at a board since. */
const guildOrders = ({ offices }: WorkRecord, day: number): readonly GuildOrder[] =>
  Object.keys(offices).flatMap((guild) => openOffice(offices, guild, day).orders);

/** How much of it the player has done. */
export const doneOf = ({ posted }: WorkRecord, { id }: Posted): number => posted.get(id) ?? 0;

/** Number of a material that the player gathered or made: only those can be delivered. */
export const ownHeld = ({ goods }: WorkRecord, pack: readonly ItemRecord[], index: number): number =>
  (goods.stores.get(index)?.own ?? 0) + (goods.bag.get(index)?.own ?? 0) + gatheredInPack(goods, pack, index);

/** Delivers as much as possible. Returns the units and the silver earned. */
export function deliver(
  work: WorkRecord,
  pack: ItemRecord[],
  writ: Writ,
  most = Infinity,
): { readonly units: number; readonly silver: number } {
  const { goods, posted } = work;
  const { index } = writ;
  const wanted = Math.min(most, writ.units - doneOf(work, writ), ownHeld(work, pack, index));
  let left = wanted;
  for (const shelf of [goods.stores, goods.bag]) left -= allOf(draw(shelf, index, left, true));
  left -= takeOverflow(goods, pack, index, left);
  const units = wanted - left;
  if (units > 0) posted.set(writ.id, doneOf(work, writ) + units);
  goods.silver += units * writ.pay;
  return { units, silver: units * writ.pay };
}

/** The maker's items in the pack that are good enough for a commission; `evenWorn` includes worn ones. */
export const madeFor = (
  { recipe, quality }: Pick<Commission, 'recipe' | 'quality'>,
  pack: readonly ItemRecord[],
  maker: string,
  evenWorn = false,
): readonly ItemRecord[] =>
  pack.filter(
    (item) =>
      item.made?.by === maker &&
      item.made.quality >= quality &&
      isMadeBy(recipe, item) &&
      (evenWorn || typeof item.equipSlot !== 'number') &&
      (item.currentCondition ?? 0) >= (item.maxCondition ?? 0),
  );

/** Tax on the pay for commissions and for the defence of towns. */
export const WORK_TAX = 0.05;
export interface Paid {
  /** Silver that the player received, and the tax. */
  readonly silver: number;
  readonly tax: number;
}
function payOut({ goods }: WorkRecord, pay: number): Paid {
  const tax = Math.floor(pay * WORK_TAX);
  goods.silver += pay - tax;
  return { silver: pay - tax, tax };
}

/** Hands over an item; null if it is missing or the commission is already filled. */
export function fill(
  work: WorkRecord,
  commission: Commission,
  pack: ItemRecord[],
  piece: ItemRecord,
): Paid | null {
  const at = pack.indexOf(piece);
  if (at < 0 || doneOf(work, commission) > 0) return null;
  pack.splice(at, 1);
  work.posted.set(commission.id, 1);
  return payOut(work, commission.pay);
}

/** Pays the player for helping to free a town; null if the contract is fulfilled. */
export function payDefender(work: WorkRecord, contract: Contract): Paid | null {
  const done = doneOf(work, contract);
  if (done >= contract.deeds) return null;
  work.posted.set(contract.id, done + 1);
  return payOut(work, contract.pay);
}

/** Deletes records of work from past weeks. */
export function forgetOldWork({ posted }: WorkRecord, day: number): void {
  const week = Math.floor(day / ORDER_DAYS);
  for (const id of posted.keys()) if (Number(id.split('/')[1]) < week - 1) posted.delete(id);
}

/** Buys goods of a shop for silver. Returns the price, or null if it is too high. */
export function buyGoods({ goods }: WorkRecord, who: Entity, index: number, count: number): number | null {
  const cost = priceOfGoods(index) * count;
  if (!payInSilver(goods, who, cost)) return null;
  put(goods.stores, index, { bought: count });
  return cost;
}
/**
 * Price of materials at a station, as a factor of their value. It is above the most that any shop pays, so reselling
 * makes no profit. Rare ingredients are dear there: who brews for sale has to find them.
 */
const COUNTER_PRICES = { common: 0.7, rare: 3 } as const;

/** Whether a material is found by chance, but not everywhere. */
export function isRareFind(index: number): boolean {
  const { rarity } = templateOf(index)!;
  return rarity > 1 && rarity < NEVER_FOUND;
}

export const priceOfGoods = (index: number): number =>
  Math.max(1, Math.round(templateOf(index)!.value * COUNTER_PRICES[isRareFind(index) ? 'rare' : 'common']));
