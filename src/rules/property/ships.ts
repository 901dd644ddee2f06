/** A ship of one's own: what the bank takes for her, and what it gives for her. */

import { servicePrice } from '../shops/services';
import { accountOf, type BankAccount } from './accounts';

export interface ShipForSale {
  readonly price: number;
}

export type TransactionResult = 'NONE' | 'NOT_ENOUGH_GOLD' | 'PURCHASED_SHIP';
export type Purchase =
  | { readonly kind: 'none' | 'refuse'; readonly result: TransactionResult }
  | { readonly kind: 'purchased'; readonly result: 'PURCHASED_SHIP'; readonly price: number };

export interface Purse {
  gold(): number;
  /** All gold that counts for a purchase, where that is more than what is carried. */
  totalGold?(): number;
  /** Takes what it can of an amount; answers the part that it could not. */
  deductGold(amount: number): number;
}

/** Buys a ship. The purse pays first, the region's account the rest; nothing changes unless both cover it. */
export function purchaseShip<Ship extends ShipForSale>(
  accounts: BankAccount[],
  region: number,
  ship: Ship | null,
  holdings: { add(ship: Ship): void },
  purse: Purse,
  { rarezi = false }: { readonly rarezi?: boolean } = {},
): Purchase {
  if (!ship) return { kind: 'none', result: 'NONE' };
  const { price } = ship;
  const account = accountOf(accounts, region, rarezi);
  if (price > (purse.totalGold?.() ?? purse.gold()) + account.accountGold)
    return { kind: 'refuse', result: 'NOT_ENOUGH_GOLD' };
  const left = purse.deductGold(price);
  account.accountGold = Math.max(0, account.accountGold - left);
  holdings.add(ship);
  return { kind: 'purchased', result: 'PURCHASED_SHIP', price };
}

export const shipWorth = ({ price }: ShipForSale): number => Math.floor(price * servicePrice('shipBack'));
