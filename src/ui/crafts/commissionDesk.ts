/** Commissions for crafted pieces, either with the region's crafters or with other players. */

import type { Recipe } from '../../rules/crafts/recipes';
import type { ItemRecord } from '../../rules/items/item';
import type { Currency } from '../../rules/online/market';

export interface CommissionRequest {
  readonly recipe: Recipe;
  /** An index into QUALITIES. */
  readonly quality: number;
  readonly pay: number;
  /** The crafter's name; empty for anyone. */
  readonly crafter: string;
}

export interface Commissioned {
  readonly id: string;
  readonly recipe: Recipe;
  readonly quality: number;
  readonly pay: number;
  /** Absent for the usual one. */
  readonly currency?: Currency;
  readonly isMine: boolean;
  /** The crafter, or the customer if the player is the crafter; empty if open to anyone. */
  readonly other: string;
  readonly state: 'open' | 'filled' | 'withdrawn' | 'declined' | 'expired';
  readonly hoursLeft: number;
  /** The region in which it is posted; empty for this one. */
  readonly where: string;
  /** The customer asked for the player by name; the player may decline. */
  readonly isForMe: boolean;
  /** The pay is still being refunded to the customer. */
  readonly isReturning?: boolean;
  /** The crafter who was asked has been deleted. */
  readonly isCrafterGone?: boolean;
}

/** Whether it succeeded, and the text for the player. */
export interface Posted {
  readonly ok: boolean;
  readonly message: string;
}

/** All other actions return only the text. */
export interface CommissionDesk {
  /** The player's name among those by which a crafter can be asked. Null if no names are taken. */
  readonly ownName: string | null;
  /** The limit of open commissions, and the tax on their pay in percent. */
  readonly most: number;
  readonly tax: number;
  money(amount: number, currency?: Currency): string;
  balance(): number;
  look(): Promise<readonly Commissioned[]>;
  post(wish: CommissionRequest): Promise<Posted>;
  withdraw(row: Commissioned): Promise<string>;
  collect(row: Commissioned): Promise<string>;
  fill(row: Commissioned, piece: ItemRecord): Promise<string>;
  decline(row: Commissioned): Promise<string>;
}
