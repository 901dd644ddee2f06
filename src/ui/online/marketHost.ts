/** What the market's windows need. */

import type { Emitter } from '../../core/emitter';
import type { AccountService } from '../../net/account/accountService';
import type { Entity } from '../../rules/entity';
import type { ItemRecord } from '../../rules/items/item';
import { readItemRecord } from '../../rules/items/readItem';
import { type Currency, isUnlisted } from '../../rules/online/market';
import type { Deal, Purse } from '../../rules/online/trade';
import { sorted } from '../inventory/itemTabs';

export interface MarketHost {
  readonly service: AccountService;
  readonly character: string;
  readonly trader: Entity;
  readonly purse: Readonly<Purse>;
  /** Guests cannot hold silver. */
  readonly isGuest: boolean;
  readonly region: string;
  /** The map id of the board's town. */
  readonly map: number;
  regionName(region: string): string;
  /** The town's name; empty if there is none with this map id. */
  townOf(map: number): string;
  /** Map ids of the region's places whose name contains the word. */
  townsNamed(word: string): readonly number[];
  /** Fires when others have bought or sold, with what the player should read about it. */
  readonly dealsCame: Emitter<[news: string]>;
  /** Moves the goods of a deal. */
  settle(deal: Deal): void;
  /** Pays the gold of sales into the player's bank account. */
  settleGold(deal: Deal): void;
}

export const moneyOf = ({ trader, purse }: MarketHost, currency: Currency): number =>
  currency === 'gold' ? trader.gold : purse.silver;

/** Items in the pack that the market accepts. */
export const tradeable = ({ items }: Entity): readonly ItemRecord[] =>
  sorted(items).filter(
    (item) => typeof item.equipSlot !== 'number' && !isUnlisted(item) && readItemRecord(item) !== null,
  );
