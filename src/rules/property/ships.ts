/** A ship of one's own: buying it, and going aboard and ashore. */

import shipsSource from '../../../data/tables/ships.csv?raw';
import { readTable, text, whole } from '../../core/table';
import type { MapPixel } from '../../core/units';
import { servicePrice } from '../shops/services';
import { accountOf, type BankAccount } from './accounts';

export const SHIPS = readTable('ships', shipsSource, { name: text, price: whole });
/** A row of the table; 0 is no ship. */
export type ShipKind = number;
export const NO_SHIP: ShipKind = 0;

export interface ShipHoldings {
  kind: ShipKind;
  /** The harbour in which it lies. */
  mapPixel: MapPixel | null;
}

export type TransactionResult = 'NONE' | 'NOT_ENOUGH_GOLD' | 'PURCHASED_SHIP' | 'ALREADY_OWN_SHIP';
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
export function purchaseShip(
  accounts: BankAccount[],
  region: number,
  ship: ShipKind,
  holdings: ShipHoldings,
  purse: Purse,
  { rarezi = false }: { readonly rarezi?: boolean } = {},
): Purchase {
  if (ship === NO_SHIP || !SHIPS[ship]) return { kind: 'none', result: 'NONE' };
  // A second ship would be the end of the first, and of what lies in it.
  if (holdings.kind !== NO_SHIP) return { kind: 'refuse', result: 'ALREADY_OWN_SHIP' };
  const { price } = SHIPS[ship];
  const account = accountOf(accounts, region, rarezi);
  if (price > (purse.totalGold?.() ?? purse.gold()) + account.accountGold)
    return { kind: 'refuse', result: 'NOT_ENOUGH_GOLD' };
  const left = purse.deductGold(price);
  account.accountGold = Math.max(0, account.accountGold - left);
  holdings.kind = ship;
  return { kind: 'purchased', result: 'PURCHASED_SHIP', price };
}

export const shipWorth = ({ kind }: ShipHoldings): number =>
  Math.floor((SHIPS[kind]?.price ?? 0) * servicePrice('shipBack'));

export interface BoardPosition {
  readonly mapPixel: MapPixel;
}

export interface BoardingPlan<Position extends BoardPosition> {
  readonly go: MapPixel;
  readonly reposition: 'None' | 'RandomStartMarker';
  readonly restore: Position | null;
  /** To be kept until one goes ashore; null clears it. */
  readonly boardShipPosition: Position | null;
  readonly mode: 'Foot';
}

const isSame = (a: MapPixel, b: MapPixel | null) => a.x === b?.x && a.y === b.y;

/** One is aboard as long as one's place ashore is kept, and one has not left the harbour some other way. */
export const isAboard = (
  { mapPixel }: ShipHoldings,
  boardShipPosition: BoardPosition | null,
  here: MapPixel | null,
): boolean => boardShipPosition !== null && (!here || !mapPixel || isSame(here, mapPixel));

/** The way aboard, or back ashore; null when there is nowhere to go. */
export function boardOrLeaveShip<Position extends BoardPosition>(
  holdings: ShipHoldings,
  now: {
    readonly boardShipPosition?: Position | null;
    readonly mapPixel?: MapPixel | null;
    readonly position?: Position | null;
  },
): BoardingPlan<Position> | null {
  const { boardShipPosition = null, mapPixel = null, position = null } = now;
  // Whoever is aboard gets ashore, even from a ship that was sold under their feet.
  if (boardShipPosition && isAboard(holdings, boardShipPosition, mapPixel)) {
    return {
      go: boardShipPosition.mapPixel,
      reposition: 'None',
      restore: boardShipPosition,
      boardShipPosition: null,
      mode: 'Foot',
    };
  }
  if (holdings.kind === NO_SHIP || !holdings.mapPixel || !position) return null;
  return {
    go: holdings.mapPixel,
    reposition: 'RandomStartMarker',
    restore: null,
    boardShipPosition: position,
    mode: 'Foot',
  };
}
