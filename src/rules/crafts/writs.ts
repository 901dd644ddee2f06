/**
 * Work that hangs on the boards of a region for a week: guilds ask for materials, townspeople for a piece of a crafter's
 * own make, and whoever fears for the towns pays their defenders. Everybody finds the same work; what one has done of it
 * stands in the work record.
 */

import { lwRng, pickOf, rollInt } from '../../core/maths/seed';
import { drawName } from '../character/names';
import type { Entity } from '../entity';
import { GUILDS } from '../guilds/guilds';
import type { ItemRecord } from '../items/item';
import { templateNamed, templateOf } from '../items/templates';
import { HIDES } from './catches';
import { type Goal, type GuildOrder, HELD_DAYS, openOffice } from './guildOffice';
import { hasQuality, pieceOf } from './making';
import { NODES } from './nodes';
import { RECIPES, type Recipe, sampleOf } from './recipes';
import { allOf, draw, MATERIALS_OF_WORK, payInSilver, put, SILVER_FOR_GOLD } from './stores';
import type { WorkRecord } from './workRecord';

const WRITS = [3, 5] as const;
const COMMISSIONS = [2, 3] as const;
/** Share of a material's worth that a unit pays, at least and at most. */
const PAYS = [1, 1.5] as const;
/** The same for a piece: more than any shop would give. */
const PIECE_PAYS = [1, 1.5] as const;
const UNITS = [8, 30] as const;
const DEFENDERS = { pay: 250, deeds: 3 } as const;
const RACES = ['breton', 'nord', 'redguard'] as const;

interface Posted {
  readonly id: string;
  /** Day of the world after which it is taken down. */
  readonly until: number;
}
export interface Writ extends Posted {
  readonly kind: 'writ';
  readonly guild: string;
  readonly index: number;
  readonly units: number;
  /** Silver a unit. */
  readonly pay: number;
  /** Whose the units are then: the guild's, or what the region's seat keeps for all its towns. */
  readonly goal: Goal;
}
export interface Commission extends Posted {
  readonly kind: 'comm';
  readonly poster: string;
  readonly recipe: Recipe;
  /** The place in QUALITIES. */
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

/** Tiers that guilds ask for: mostly what everybody finds. */
const TIERS = [1, 1, 1, 2, 2, 3, 4] as const;
/** What one can come by with one's own hands: guilds take nothing else. */
const OWN_WORK: ReadonlySet<number> = new Set([
  ...NODES.flatMap(({ gives, clean }) => [...gives, ...clean]).map(({ index }) => index),
  ...HIDES.flatMap(({ gives }) => gives).map(({ index }) => index),
  ...RECIPES.filter(({ family }) => family === 'materials').map(
    ({ makes }) => templateNamed(makes.name).index,
  ),
]);
/** What walls and camps are made of. */
const FOR_SEATS = {
  stockpile: ['Raw Stone', 'Cut Stone', 'Oak Plank', 'Iron Bar'],
  camp: ['Pine Plank', 'Charcoal', 'Rat Leather', 'Raw Meat'],
} as const;
const SEAT_UNITS = [10, 20] as const;
const pieces = RECIPES.filter((recipe) => hasQuality(recipe) && recipe.rank <= 4);

export function workPosted(region: number, day: number): readonly PostedWork[] {
  const week = Math.floor(day / HELD_DAYS);
  const until = (week + 1) * HELD_DAYS;
  const random = lwRng('writs', region, week);
  const guilds = GUILDS.filter(({ kind }) => kind !== 'order').map(({ name }) => name);
  const within = ([least, most]: readonly [number, number]) => least + random() * (most - least);
  const writs = Array.from({ length: rollInt(random, ...WRITS) }, (_, place): Writ => {
    const tier = pickOf(random, TIERS);
    const { index, worth } = pickOf(
      random,
      [...MATERIALS_OF_WORK.values()].filter(
        (material) => material.tier === tier && OWN_WORK.has(material.index),
      ),
    );
    const pay = Math.max(1, Math.round(worth * within(PAYS)));
    const units = Math.ceil(rollInt(random, ...UNITS) / tier);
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
    const poster = drawName(pickOf(random, RACES), random() < 0.5 ? 'female' : 'male', random);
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
  return [...writs, seatWrit(region, week), ...commissions, contract];
}

/** Each week the seat of a region wants something, for one purpose or the other. */
function seatWrit(region: number, week: number): Writ {
  const random = lwRng('seat', region, week);
  const goal = pickOf(random, ['stockpile', 'camp'] as const);
  const { index } = templateNamed(pickOf(random, FOR_SEATS[goal]));
  return {
    kind: 'writ',
    id: `${region}/${week}/s`,
    until: (week + 1) * HELD_DAYS,
    guild: pickOf(
      random,
      GUILDS.filter(({ kind }) => kind === 'guild'),
    ).name,
    index,
    units: rollInt(random, ...SEAT_UNITS),
    pay: Math.max(1, Math.round((MATERIALS_OF_WORK.get(index)?.worth ?? 1) * PAYS[1])),
    goal,
  };
}

/** Whether a region's seat has had all that it asked for, this week or from a guild of the player's. */
export function isSupplied(
  work: WorkRecord,
  region: number,
  day: number,
  goal: Exclude<Goal, 'stores'>,
): boolean {
  const writ = seatWrit(region, Math.floor(day / HELD_DAYS));
  return (
    (writ.goal === goal && doneOf(work, writ) >= writ.units) ||
    guildOrders(work, day).some(
      (order) =>
        order.region === region &&
        order.goal === goal &&
        order.state === 'filled' &&
        day < order.day + HELD_DAYS,
    )
  );
}

/** Whether a guild of the player's pays those who defend the towns of a region. */
export const paysDefenders = (work: WorkRecord, region: number, day: number): boolean =>
  guildOrders(work, day).some(
    (order) => order.kind === 'contract' && order.region === region && order.state === 'open',
  );

/** As they stand today, whether or not the player has looked at a board since. */
const guildOrders = ({ offices }: WorkRecord, day: number): readonly GuildOrder[] =>
  Object.keys(offices).flatMap((guild) => openOffice(offices, guild, day).orders);

/** How much of it the player has done. */
export const doneOf = ({ posted }: WorkRecord, { id }: Posted): number => posted.get(id) ?? 0;

/** What the player could hand over: only what they gathered or made. */
export const ownHeld = ({ goods }: WorkRecord, index: number): number =>
  (goods.stores.get(index)?.own ?? 0) + (goods.bag.get(index)?.own ?? 0);

/** Hands over as much as is asked for and there; answers how many units, and the silver for them. */
export function deliver(
  work: WorkRecord,
  writ: Writ,
  most = Infinity,
): { readonly units: number; readonly silver: number } {
  const { goods, posted } = work;
  const wanted = Math.min(most, writ.units - doneOf(work, writ), ownHeld(work, writ.index));
  let left = wanted;
  for (const shelf of [goods.stores, goods.bag]) left -= allOf(draw(shelf, writ.index, left, true));
  const units = wanted - left;
  if (units > 0) posted.set(writ.id, doneOf(work, writ) + units);
  goods.silver += units * writ.pay;
  return { units, silver: units * writ.pay };
}

/** Pieces of a maker's own that would do: whole and good enough. Whoever wants to know asks for those that are worn, too. */
export const madeFor = (
  { recipe, quality }: Pick<Commission, 'recipe' | 'quality'>,
  pack: readonly ItemRecord[],
  maker: string,
  evenWorn = false,
): readonly ItemRecord[] => {
  const sample = sampleOf(recipe);
  return pack.filter(
    (item) =>
      item.templateIndex === sample?.templateIndex &&
      item.material === sample.material &&
      item.made?.by === maker &&
      item.made.quality >= quality &&
      (evenWorn || typeof item.equipSlot !== 'number') &&
      (item.currentCondition ?? 0) >= (item.maxCondition ?? 0),
  );
};

/** What a crown keeps of the pay for pieces and for the defence of towns. */
export const WORK_TAX = 0.05;
export interface Paid {
  /** Silver that came to the player's account, and what was kept of it. */
  readonly silver: number;
  readonly tax: number;
}
function payOut({ goods }: WorkRecord, pay: number): Paid {
  const tax = Math.floor(pay * WORK_TAX);
  goods.silver += pay - tax;
  return { silver: pay - tax, tax };
}

/** Null when the piece is gone, or somebody has had theirs already. */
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

/** A town was freed, and the player was among those who did it; null when nobody pays any more. */
export function payDefender(work: WorkRecord, contract: Contract): Paid | null {
  const done = doneOf(work, contract);
  if (done >= contract.deeds) return null;
  work.posted.set(contract.id, done + 1);
  return payOut(work, contract.pay);
}

/** Work of weeks that are over is forgotten. */
export function forgetOldWork({ posted }: WorkRecord, day: number): void {
  const week = Math.floor(day / HELD_DAYS);
  for (const id of posted.keys()) if (Number(id.split('/')[1]) < week - 1) posted.delete(id);
}

/** Goods that a counter sells for silver. */
export function buyGoods({ goods }: WorkRecord, who: Entity, index: number, count: number): number | null {
  const cost = priceOfGoods(index) * count;
  if (!payInSilver(goods, who, cost)) return null;
  put(goods.stores, index, { bought: count });
  return cost;
}
/** What a counter asks beside what the same goods are worth. */
const DEARER = 2;

export const priceOfGoods = (index: number): number =>
  Math.max(1, Math.round((templateOf(index)?.value ?? 1) * SILVER_FOR_GOLD * DEARER));
