/** Crowns whose ships sail the Bay: the player's reputation with each, and its privileges for privateers. */

import crownsSource from '../../../data/tables/crowns.csv?raw';
import { clamp } from '../../core/maths/scalar';
import { type Row, readTable, text, whole } from '../../core/table';
import { type MapPixel, mapIdOf } from '../../core/units';

const COLUMNS = { name: text, x: whole, y: whole, foe: text };
export type Crown = Row<typeof COLUMNS>;

export const CROWNS = readTable('crowns', crownsSource, COLUMNS);

/** The crown that rules a coast: the one with the nearest capital. */
export function crownOf({ x, y }: MapPixel): Crown {
  const away = (crown: Crown) => Math.hypot(crown.x - x, crown.y - y);
  return CROWNS.reduce((near, crown) => (away(crown) < away(near) ? crown : near));
}

/** The crown whose capital is the town with this map number. */
export const crownAt = (mapId: number): Crown | undefined => CROWNS.find((crown) => mapIdOf(crown) === mapId);

export interface Standing {
  /** From 0 (unknown) to 100. */
  notoriety: number;
  /** Points for services to the crown. */
  merit: number;
}

/** From this notoriety on, a crown's ports sell only food and drink. */
export const REFUSED_AT = 25;
/** Notoriety that fades per day. */
const FADES = 1.5;
/** Merit at which each rank begins. Its name is the text `sea.rank.<rank>`. */
const RANKS = [0, 10, 30, 60, 100] as const;

export const rankOf = ({ merit }: Pick<Standing, 'merit'>): number =>
  RANKS.findLastIndex((from) => merit >= from);

export function addNotoriety(standing: Standing, points: number): void {
  standing.notoriety = clamp(standing.notoriety + points, 0, 100);
}

export function fadeNotoriety(standing: Standing, days: number): void {
  standing.notoriety = Math.max(0, standing.notoriety - days * FADES);
}

export interface Perks {
  /** Its ports trade with the player and offer work. */
  readonly served: boolean;
  /** Factor on the pay of contracts. */
  readonly pay: number;
  readonly marque: boolean;
  /** The Admiralty sells its carrack. */
  readonly carrack: boolean;
}

export function perksOf(rank: number, notoriety: number): Perks {
  const served = notoriety < REFUSED_AT;
  return { served, pay: 1 + 0.08 * rank, marque: served && rank >= 1, carrack: served && rank >= 3 };
}

export type CrownAnswer =
  { readonly can: true; readonly price: number } | { readonly can: false; readonly why: 'rank' | 'gold' };

/** Whether the Admiralty sells its carrack. */
export function crownOffer(perks: Perks, price: number, gold: number): CrownAnswer {
  if (!perks.carrack) return { can: false, why: 'rank' };
  return gold < price ? { can: false, why: 'gold' } : { can: true, price };
}

/** Notoriety with the crown of an attacked ship. */
export const OFFENCES = { attacked: 8, taken: 12, sunk: 18 } as const;
/** Letter of marque: price in gold and validity in days. */
export const MARQUE = { price: 500, days: 30 } as const;

export interface Marque {
  readonly crown: string;
  /** Game minute at which it expires. */
  readonly until: number;
}

/** Whether a letter of marque allows an attack on a ship of this flag. */
export function covers(marque: Marque | null, flag: string, now: number): boolean {
  if (!marque || marque.until <= now) return false;
  return CROWNS.find(({ name }) => name === marque.crown)?.foe === flag;
}
