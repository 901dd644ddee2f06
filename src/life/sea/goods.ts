/** Goods in a ship's hold, and their prices in each port. */

import goodsSource from '../../../data/tables/seaGoods.csv?raw';
import { lwRoll } from '../../core/maths/seed';
import { number, oneOf, type Row, readTable, text, whole } from '../../core/table';

const COLUMNS = {
  name: text,
  kind: oneOf(['shot', 'stores', 'cargo', 'island']),
  weight: number,
  price: whole,
};
export type Good = Row<typeof COLUMNS>;

export const GOODS = readTable('seaGoods', goodsSource, COLUMNS);

/** Number of pieces by good; goods with 0 pieces are missing. */
export type Hold = Record<string, number>;

export const piecesIn = (hold: Hold, good: string): number => hold[good] ?? 0;

/** Adds `by` pieces, or removes them if it is negative. Never goes below 0. */
export function stow(hold: Hold, good: string, by: number): void {
  const left = Math.max(0, piecesIn(hold, good) + by);
  if (left > 0) hold[good] = left;
  else delete hold[good];
}

export const weightOf = (hold: Hold): number =>
  GOODS.reduce((sum, { name, weight }) => sum + weight * piecesIn(hold, name), 0);

/** Price factors: each port has some goods cheaply and pays more for others. */
const [CHEAP, DEAR] = [0.62, 1.6];
/** Maximum change of the factor from week to week. */
const WEEKLY_CHANGE = 0.12;
const DAYS = 7;
/** Change of the factor for each piece that the player recently sold there (cheaper) or bought (dearer). */
const CHANGE_PER_PIECE = 0.012;
/** The merchant's profit, as a fraction of the price. */
const MARGIN = 0.06;

export interface Quote {
  readonly buys: number;
  readonly sells: number;
}

/** Factors for an island's own goods, and for goods from the mainland. */
const [AT_HOME, FAR_OFF] = [0.45, 1.75];

interface Market {
  readonly key: number;
  readonly isIsland: boolean;
}

/**
 * The prices of a piece in a port, by the number of pieces that the player recently sold there, negative if bought. It
 * only ever makes prices worse for the player, or one could sell at a high price and buy back at a low one.
 */
function pricesIn({ name, price, kind }: Good, port: Market, day: number): (sold: number) => Quote {
  // Shot and supplies cost the same everywhere and always, so that players can get them.
  const isCargo = kind === 'cargo' || kind === 'island';
  const change = isCargo ? CHANGE_PER_PIECE : 0;
  const lasting = lwRoll('sea price', port.key, name);
  const week = lwRoll('sea week', port.key, name, Math.floor(day / DAYS));
  const usual = port.isIsland ? (kind === 'island' ? AT_HOME : FAR_OFF) : CHEAP + (DEAR - CHEAP) * lasting;
  const local = isCargo ? usual + (week - 0.5) * 2 * WEEKLY_CHANGE : 1;
  const worth = (dealt: number) => price * Math.max(0.3, local * (1 - change * dealt));
  return (sold) => ({
    buys: Math.ceil(worth(Math.min(0, sold)) * (1 + MARGIN)),
    sells: Math.floor(worth(Math.max(0, sold)) * (1 - MARGIN)),
  });
}

/** Price of the next piece, to buy and to sell. */
export const quoteFor = (good: Good, port: Market, day: number, sold: number): Quote =>
  pricesIn(good, port, day)(sold);

/** Gold for all numbers of pieces up to `most`, first for none. Each piece makes the next one dearer, or sells it for less. */
export function lotPrices(
  good: Good,
  port: Market,
  day: number,
  sold: number,
  deal: keyof Quote,
  most: number,
): readonly number[] {
  const quote = pricesIn(good, port, day);
  const sums = [0];
  for (let piece = 0; piece < most; piece++)
    sums.push(sums[piece]! + quote(deal === 'buys' ? sold - piece : sold + piece)[deal]);
  return sums;
}
