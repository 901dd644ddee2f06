/** Where pieces are commissioned: with the crafters of the region, or with other players. */

import type { Recipe } from '../../rules/crafts/recipes';
import type { ItemRecord } from '../../rules/items/item';

export interface CommissionWish {
  readonly recipe: Recipe;
  /** The place in QUALITIES. */
  readonly quality: number;
  readonly pay: number;
  /** Who shall make it; empty for anybody. */
  readonly crafter: string;
}

export interface Commissioned {
  readonly id: string;
  readonly recipe: Recipe;
  readonly quality: number;
  readonly pay: number;
  readonly isMine: boolean;
  /** Whoever makes it or has made it, or whoever asks for it; empty for nobody in particular. */
  readonly other: string;
  readonly state: 'open' | 'filled' | 'withdrawn' | 'declined' | 'expired';
  readonly hoursLeft: number;
  /** The region on whose boards it hangs; empty for this one. */
  readonly where: string;
  /** It was asked of the player by name, who may say no. */
  readonly isForMe: boolean;
  /** Its pay is still on the way back to whoever asked for it. */
  readonly isReturning?: boolean;
  /** It was asked of somebody who is no more. */
  readonly isCrafterGone?: boolean;
}

/** Whether it was done, and the line that the player reads. */
export interface Posted {
  readonly ok: boolean;
  readonly told: string;
}

/** Every other deed answers the line alone. */
export interface CommissionDesk {
  /** Whether one can ask a crafter by name. */
  readonly takesNames: boolean;
  /** How many one may have there at a time, and the tax on their pay in percent. */
  readonly most: number;
  readonly tax: number;
  money(amount: number): string;
  balance(): number;
  look(): Promise<readonly Commissioned[]>;
  post(wish: CommissionWish): Promise<Posted>;
  withdraw(row: Commissioned): Promise<string>;
  collect(row: Commissioned): Promise<string>;
  fill(row: Commissioned, piece: ItemRecord): Promise<string>;
  decline(row: Commissioned): Promise<string>;
}
