/** Types of the request handlers, and the check of the caller's rights. */

import type { UnknownRecord } from '../../src/core/loose';
import type { ItemRecord } from '../../src/rules/items/item';
import type { Body, ReplyField, RequestName, Right, RightTo, Row } from '../../src/rules/online/requests';
import type { Query } from '../database/database';
import type { Believed } from './goods';

export type Reply =
  | (UnknownRecord & { readonly ok: true })
  | { readonly ok: false; readonly code: string; readonly args?: Readonly<Record<string, string | number>> };

/** Thrown by a handler. Rolls the request's transaction back and sends `code` to the client. */
export class Refusal extends Error {
  constructor(
    readonly code: string,
    readonly args: Readonly<Record<string, string | number>> = {},
  ) {
    super(code);
  }
}

/** The texts that a player agrees to. The revision changes with either of them. */
export interface Documents {
  readonly terms: string;
  readonly privacy: string;
  readonly revision: string;
}

export interface Account {
  readonly id: string;
  readonly name: string;
  readonly guest: boolean;
  readonly password: string | null;
  readonly codes: readonly string[];
  /** The recovery codes before the newest ones. */
  readonly replacedCodes: readonly string[];
  readonly since: number;
  /** Milliseconds of the wall clock; null for a guest. */
  readonly registeredAt: number | null;
  readonly glyphs: readonly string[];
  readonly auras: readonly string[];
  readonly shown: readonly string[];
  readonly aura: string | null;
  readonly titles: readonly string[];
  readonly title: string | null;
  readonly deeds: UnknownRecord;
}

export interface Character {
  readonly id: string;
  readonly account: string;
  readonly name: string;
  readonly level: number;
  readonly place: string;
  readonly origin: string | null;
  readonly device: string | null;
  readonly seq: number;
  readonly savedAt: number | null;
}

/** A character with its goods, which may be thousands of items. Only `lock` reads them. */
export interface Bearer extends Character {
  readonly gold: number;
  readonly silver: number;
  readonly goods: readonly ItemRecord[];
  readonly credit: number;
  readonly bound: Believed['bound'];
}

export interface Caller {
  /** Digest of the device's secret; empty if it is not signed in. */
  readonly device: string;
  /** Network address. */
  readonly address: string;
  /** Digest of the number that the client keeps for this machine, also while signed out; empty if it sent none. */
  readonly machine: string;
  /** URL of the relay, for new sessions. */
  readonly relay: string;
  readonly documents: Documents;
}

/** What the check of each right looks up. */
interface Found {
  readonly anyone: object;
  readonly account: { readonly account: Account };
  readonly member: { readonly account: Account };
  readonly character: { readonly character: Character };
  readonly player: { readonly character: Character };
}

/** What a handler gets, depending on the right of its request. */
export type Call<R extends Right = 'anyone'> = Caller & {
  /** The request's transaction. */
  readonly sql: Query;
  readonly now: number;
} & Found[R];

export type Answers<N extends RequestName> = {
  readonly [K in N]: (
    call: Call<RightTo<K>>,
    body: Body<K>,
  ) => Promise<Readonly<Record<ReplyField<K>, unknown>>>;
};

/** The account that the device is signed in to, or null. */
export async function findAccount(
  { sql, device }: Pick<Call, 'sql' | 'device'>,
  use: 'read' | 'change' = 'read',
): Promise<Account | null> {
  const [account] = await sql<Account[]>`
    select accounts.* from devices join accounts on accounts.id = devices.account where secret = ${device}
    ${use === 'change' ? sql`for no key update of accounts` : sql``}`;
  return account ?? null;
}

/**
 * Refuses callers without the right; otherwise returns their account or character. An account is locked for a
 * change, so that parallel requests cannot pass a limit.
 */
export async function checkRight(call: Call, { by, once }: Row, body: UnknownRecord): Promise<Found[Right]> {
  if (by === 'anyone') return {};
  if (by === 'account' || by === 'member') {
    const account = await findAccount(call, once ? 'change' : 'read');
    if (!account) throw new Refusal('auth');
    if (by === 'member' && account.guest) throw new Refusal('guest');
    return { account };
  }
  const { sql, device } = call;
  const [character] = await sql<Character[]>`
    select characters.id, characters.account, name, level, place, origin, device, seq, saved_at
    from devices join characters on characters.account = devices.account
    where secret = ${device} and id = ${String(body['character'] ?? body['id'])}`;
  if (!character) throw new Refusal((await findAccount(call)) ? 'noRealmCharacter' : 'auth');
  if (by === 'player' && character.device !== device) throw new Refusal('lease');
  return { character };
}

/**
 * Locks characters until the request ends, and returns their current state. Locks in the order of their ids,
 * so that two requests cannot deadlock.
 */
export async function lock(
  { sql }: Pick<Call, 'sql'>,
  ...ids: readonly string[]
): Promise<ReadonlyMap<string, Bearer>> {
  const rows = await sql<Bearer[]>`
    select * from characters where id in ${sql([...ids])} order by id for no key update`;
  return new Map(rows.map((row) => [row.id, row]));
}
