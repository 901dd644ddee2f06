/** The crowns whose ships sail the Bay: what each holds of the player, and what it has for a privateer. */

import crownsSource from '../../../data/tables/crowns.csv?raw';
import { clamp } from '../../core/maths/scalar';
import { type Row, readTable, text, whole } from '../../core/table';
import { type MapPixel, mapIdOf } from '../../core/units';

const COLUMNS = { name: text, x: whole, y: whole, foe: text };
export type Crown = Row<typeof COLUMNS>;

export const CROWNS = readTable('crowns', crownsSource, COLUMNS);

/** The crown that rules a coast. */
export function crownOf({ x, y }: MapPixel): Crown {
  const away = (crown: Crown) => Math.hypot(crown.x - x, crown.y - y);
  return CROWNS.reduce((near, crown) => (away(crown) < away(near) ? crown : near));
}

/** The crown whose capital a town is, by the town's number on the map. */
export const crownAt = (mapId: number): Crown | undefined => CROWNS.find((crown) => mapIdOf(crown) === mapId);

export interface Standing {
  /** From 0, unknown, to 100. */
  notoriety: number;
  /** What the player has done for the crown. */
  merit: number;
}

/** Notoriety from which a crown's ports have nothing for one but bread and ale. */
export const REFUSED_AT = 25;
/** What a day forgives. */
const FADES = 1.5;
/** Merit at which a rank begins; a rank's name is the text `sea.rank.<rank>`. */
const RANKS = [0, 10, 30, 60, 100] as const;

export const rankOf = ({ merit }: Pick<Standing, 'merit'>): number =>
  RANKS.findLastIndex((from) => merit >= from);

export function sin(standing: Standing, points: number): void {
  standing.notoriety = clamp(standing.notoriety + points, 0, 100);
}

export function fade(standing: Standing, days: number): void {
  standing.notoriety = Math.max(0, standing.notoriety - days * FADES);
}

export interface Perks {
  /** Its ports trade with one, and have work. */
  readonly served: boolean;
  /** What its contracts pay, as a share of what others get. */
  readonly pay: number;
  readonly marque: boolean;
  /** The Admiralty parts with a carrack. */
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

/** What a deed at sea costs one with the crown whose flag the other ship flies. */
export const SINS = { attacked: 8, taken: 12, sunk: 18 } as const;
/** A letter of marque: its price, and the days that it holds. */
export const MARQUE = { price: 500, days: 30 } as const;

export interface Marque {
  readonly crown: string;
  /** The minute at which it ends. */
  readonly until: number;
}

/** Whether a letter covers what is done to a ship of another crown. */
export function covers(marque: Marque | null, flag: string, now: number): boolean {
  if (!marque || marque.until <= now) return false;
  return CROWNS.find(({ name }) => name === marque.crown)?.foe === flag;
}
