/** What the service of the shared world remembers: plain records, so that they can be written to a file. */

import { createHash, randomBytes, scryptSync, timingSafeEqual } from 'node:crypto';
import type { ItemRecord } from '../../src/rules/items/item';
import type { Loose } from '../../src/rules/online/read';
import type { Deal, Goods } from '../../src/rules/online/trade';

export interface Account {
  readonly id: string;
  name: string;
  guest: boolean;
  /** Salt and digest; null for a guest. */
  password: string | null;
  /** Digests of the recovery codes that are left. */
  codes: string[];
  /** Digests of the secrets of the devices that are signed in. */
  devices: string[];
  readonly since: number;
  held: { readonly glyphs: string[]; readonly auras: string[] };
  shown: string[];
  aura: string | null;
  deeds: Record<string, number>;
  mutedUntil: number;
}

export interface Character {
  readonly id: string;
  readonly owner: string;
  readonly name: string;
  level: number;
  place: string;
  savedAt: number | null;
  /** Rises with every save: one that is based on an older one is refused. */
  seq: number;
  save: Loose | null;
  /** The offline character that it came from, so that it comes in once. */
  readonly origin: string | null;
  /** The device that plays it now. */
  lease: string | null;
  /** Gold from sales, by region. */
  gold: Record<string, number>;
  /** Goods that have changed hands and are not in the save yet. */
  deals: Deal[];
  minutesPlayed: number;
}

export interface TradeSide {
  readonly character: string;
  readonly gives: Goods;
  readonly gets: Goods;
}

export interface Trade {
  readonly id: string;
  readonly at: number;
  /** The pair that may settle it. */
  readonly pair: readonly [string, string];
  sides: TradeSide[];
  state: 'waiting' | 'committed' | 'cancelled';
}

export interface Listing {
  readonly id: string;
  readonly character: string;
  readonly owner: string;
  readonly region: string;
  readonly map: number;
  readonly item: ItemRecord;
  readonly price: number;
  readonly at: number;
}

export interface State {
  accounts: Account[];
  characters: Character[];
  trades: Trade[];
  listings: Listing[];
}

export const emptyState = (): State => ({ accounts: [], characters: [], trades: [], listings: [] });

export const newId = (): string => randomBytes(9).toString('base64url').replaceAll(/[-_]/g, 'x');
export const newSecret = (): string => randomBytes(32).toString('base64url');

/** Secrets of full length need no salt. */
export const digest = (secret: string): string => createHash('sha256').update(secret).digest('base64url');

export function hashPassword(password: string): string {
  const salt = randomBytes(16);
  return `${salt.toString('base64url')}.${scryptSync(password, salt, 32).toString('base64url')}`;
}

export function isPassword(password: string, kept: string | null): boolean {
  const [salt = '', hash = ''] = (kept ?? '').split('.');
  if (hash === '') return false;
  const given = scryptSync(password, Buffer.from(salt, 'base64url'), 32);
  return timingSafeEqual(given, Buffer.from(hash, 'base64url'));
}
