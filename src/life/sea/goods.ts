/** What lies in a hold, and what a piece of it is worth from port to port. */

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

/** Pieces by the names of the goods; what is not there is not named. */
export type Hold = Record<string, number>;

export const piecesIn = (hold: Hold, good: string): number => hold[good] ?? 0;

/** Puts so many pieces in, or takes them out when `by` is below 0; never more than there are. */
export function stow(hold: Hold, good: string, by: number): void {
  const left = Math.max(0, piecesIn(hold, good) + by);
  if (left > 0) hold[good] = left;
  else delete hold[good];
}

export const weightOf = (hold: Hold): number =>
  GOODS.reduce((sum, { name, weight }) => sum + weight * piecesIn(hold, name), 0);

/** A port makes some things itself and goes without others: what a piece is worth there, as a share of its price. */
const [CHEAP, DEAR] = [0.62, 1.6];
/** How far a week moves it. */
const WEEKLY = 0.12;
const DAYS = 7;
/** Each piece that the player has sold there lately makes the next one cheaper, each that they bought dearer. */
const FELT = 0.012;
/** What a merchant keeps of each piece. */
const MARGIN = 0.06;

export interface Quote {
  readonly buys: number;
  readonly sells: number;
}

/** What an island asks for its own goods, and pays for those of the mainland, which it goes without. */
const [AT_HOME, FAR_OFF] = [0.45, 1.75];

/**
 * Gold for a piece in a port: what one pays, and what one gets. `sold` are pieces that the player sold there lately,
 * below 0 what they bought: it moves the price against them alone, or one would sell dear and buy back cheap.
 */
export function quoteFor(
  { name, price, kind }: Good,
  port: { readonly key: number; readonly isIsland: boolean },
  day: number,
  sold: number,
): Quote {
  // Shot and planks cost the same everywhere: nobody is to run out of them.
  const isCargo = kind === 'cargo' || kind === 'island';
  const lasting = lwRoll('sea price', port.key, name);
  const week = lwRoll('sea week', port.key, name, Math.floor(day / DAYS));
  const usual = port.isIsland ? (kind === 'island' ? AT_HOME : FAR_OFF) : CHEAP + (DEAR - CHEAP) * lasting;
  const local = isCargo ? usual + (week - 0.5) * 2 * WEEKLY : 1;
  const worth = (dealt: number) => price * Math.max(0.3, local * (1 - FELT * dealt));
  return {
    buys: Math.ceil(worth(Math.min(0, sold)) * (1 + MARGIN)),
    sells: Math.floor(worth(Math.max(0, sold)) * (1 - MARGIN)),
  };
}
