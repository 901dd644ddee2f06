/** What the answers to requests can rely on, and who may ask for them. */

import type { Loose } from '../../src/core/loose';
import type { ItemRecord } from '../../src/rules/items/item';
import type { Body, ReplyField, RequestName, Right, RightTo, Row } from '../../src/rules/online/requests';
import type { Query } from '../database/database';

export type Reply =
  | (Loose & { readonly ok: true })
  | { readonly ok: false; readonly code: string; readonly args?: Readonly<Record<string, string | number>> };

/** Thrown by an answer; nothing has been changed then. */
export class Refusal extends Error {
  constructor(
    readonly code: string,
    readonly args: Readonly<Record<string, string | number>> = {},
  ) {
    super(code);
  }
}

/** The texts that one agrees to with an account; the revision changes with either. */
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
  readonly since: number;
  /** When it got its username; null for a guest. */
  readonly registeredAt: number | null;
  readonly glyphs: readonly string[];
  readonly auras: readonly string[];
  readonly shown: readonly string[];
  readonly aura: string | null;
  readonly titles: readonly string[];
  readonly title: string | null;
  readonly deeds: Loose;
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

/** With what it owns, which may be thousands of things. */
export interface Bearer extends Character {
  readonly gold: number;
  readonly goods: readonly ItemRecord[];
  readonly credit: number;
  readonly creditAt: number;
}

export interface Caller {
  /** The device's secret, as its digest; empty for nobody. */
  readonly device: string;
  /** Address of the relay, for sessions. */
  readonly relay: string;
  readonly documents: Documents;
}

/** What a right finds. */
interface Found {
  readonly anyone: object;
  readonly account: { readonly account: Account };
  readonly member: { readonly account: Account };
  readonly character: { readonly character: Character };
  readonly player: { readonly character: Character };
}

/** What an answer gets, by the right that its request asks for. */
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
 * Returns whom the request's right has found, and refuses everybody else. An account that is to change is locked: its
 * requests wait for each other, so that none gets past a limit.
 */
export async function checkRight(call: Call, { by, once }: Row, body: Loose): Promise<Found[Right]> {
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
 * Characters as they are once every request before this one is through; nobody changes them until it ends. Always
 * locked in the same order, so that no two requests ever wait for each other.
 */
export async function lock(
  { sql }: Pick<Call, 'sql'>,
  ...ids: readonly string[]
): Promise<ReadonlyMap<string, Bearer>> {
  const rows = await sql<Bearer[]>`
    select * from characters where id in ${sql([...ids])} order by id for no key update`;
  return new Map(rows.map((row) => [row.id, row]));
}
