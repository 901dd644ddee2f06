/** The player's ship: buying and selling, boarding and going ashore. */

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
  /** All gold that can be used. */
  totalGold(): number;
  /** Takes up to `amount`. Returns the part that was missing. */
  deductGold(amount: number): number;
}

/**
 * Buys a ship. The purse pays first, then the region's account. Nothing changes unless both together are
 * enough.
 */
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
  if (price > purse.totalGold() + account.accountGold) return { kind: 'refuse', result: 'NOT_ENOUGH_GOLD' };
  const left = purse.deductGold(price);
  account.accountGold = Math.max(0, account.accountGold - left);
  holdings.add(ship);
  return { kind: 'purchased', result: 'PURCHASED_SHIP', price };
}

/** Gold that the bank pays for the ship alone. */
export const shipWorth = (price: number, { crossed }: { readonly crossed: boolean }): number =>
  crossed ? 0 : Math.floor(price * servicePrice('shipBack'));

// --- Boarding and going ashore

/** A position outdoors: a point in a map pixel. */
export interface ShorePosition {
  readonly mapPixel: MapPixel;
  readonly at: Vec3;
}

export interface BoardingPlan {
  readonly go: MapPixel;
  /** Where the player appears: at `restore`, or at a start marker of the ship. */
  readonly reposition: 'None' | 'RandomStartMarker';
  readonly restore: ShorePosition | null;
  /** Stored until the player goes ashore again. */
  readonly boardShipPosition: ShorePosition | null;
  readonly mode: 'Foot';
}

/** Plans the way to the ship, or from it back to where the player boarded; null if there is none. */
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
