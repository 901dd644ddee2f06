/** A ship of one's own: what the bank takes and gives for her, and how one comes aboard her and ashore again. */

import type { MapPixel, Vec3 } from '../../core/units';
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

// --- Aboard and ashore

/** Where somebody stands in the open: a point of a map pixel. */
export interface ShorePosition {
  readonly mapPixel: MapPixel;
  readonly at: Vec3;
}

export interface BoardingPlan {
  readonly go: MapPixel;
  /** On arrival one stands where one is put back, or at a place of the ship's own. */
  readonly reposition: 'None' | 'RandomStartMarker';
  readonly restore: ShorePosition | null;
  /** To be remembered until one goes ashore again. */
  readonly boardShipPosition: ShorePosition | null;
  readonly mode: 'Foot';
}

/** Plans the way to one's ship, or from her back to where one came aboard; null when there is no such way. */
export function boardOrLeaveShip(
  ship: { readonly mapPixel: MapPixel | null; readonly isAboard: boolean },
  {
    boardShipPosition = null,
    position = null,
  }: { readonly boardShipPosition?: ShorePosition | null; readonly position?: ShorePosition | null },
): BoardingPlan | null {
  if (ship.isAboard) {
    if (!boardShipPosition) return null;
    const { mapPixel } = boardShipPosition;
    return {
      go: mapPixel,
      reposition: 'None',
      restore: boardShipPosition,
      boardShipPosition: null,
      mode: 'Foot',
    };
  }
  if (!ship.mapPixel || !position) return null;
  return {
    go: ship.mapPixel,
    reposition: 'RandomStartMarker',
    restore: null,
    boardShipPosition: position,
    mode: 'Foot',
  };
}
