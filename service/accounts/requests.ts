/** How requests reach whoever answers them, and what each of them can rely on. */

import type { Loose } from '../../src/core/loose';
import type { ItemRecord } from '../../src/rules/items/item';
import type { Body, ReplyField, RequestName, Right, RightTo, Row } from '../../src/rules/online/requests';
import type { Query } from '../database/database';

export type Reply =
  | (Loose & { readonly ok: true })
  | { readonly ok: false; readonly code: string; readonly args?: Readonly<Record<string, string | number>> };

/** Thrown by whoever answers; nothing has been changed then. */
export class Refusal extends Error {
  constructor(
    readonly code: string,
    readonly args: Readonly<Record<string, string | number>> = {},
  ) {
    super(code);
  }
}

export interface Call {
  /** The transaction of a request that changes something; the database itself for a question. */
  readonly sql: Query;
  readonly body: Loose;
  /** The device's secret, as its digest; empty for nobody. */
  readonly device: string;
  readonly now: number;
  /** Address of the relay, for sessions. */
  readonly relay: string;
  readonly documents: Documents;
}

interface Found {
  readonly anyone: object;
  readonly account: { readonly account: Account };
  readonly member: { readonly account: Account };
  readonly character: { readonly character: Character };
  readonly player: { readonly character: Character };
}
/** What an answer can rely on: the transaction, and whom the request's right has found. */
export type Asked<R extends Right = 'anyone'> = Omit<Call, 'body'> & Found[R];

export type Answers<N extends RequestName> = {
  readonly [K in N]: (
    call: Asked<RightTo<K>>,
    body: Body<K>,
  ) => Promise<Readonly<Record<ReplyField<K>, unknown>>>;
};

/** The texts that one agrees to with an account; the revision changes with either. */
export interface Documents {
  readonly terms: string;
  readonly privacy: string;
  readonly revision: string;
}

export type Handler = (call: Call) => Promise<Loose>;

/** Questions may be asked as often as one likes; a change is carried out once, however often it is asked for. */
export interface Handlers {
  readonly questions: Readonly<Record<string, Handler>>;
  readonly changes: Readonly<Record<string, Handler>>;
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
  readonly gold: number;
  readonly goods: readonly ItemRecord[];
  readonly credit: number;
  readonly creditAt: number;
}

export async function accountOf(
  { sql, device }: Pick<Call, 'sql' | 'device'>,
  use: 'read' | 'change' = 'read',
): Promise<Account> {
  const [account] = await sql<Account[]>`
    select accounts.* from devices join accounts on accounts.id = devices.account where secret = ${device}
    ${use === 'change' ? sql`for no key update of accounts` : sql``}`;
  if (!account) throw new Refusal('auth');
  return account;
}

/**
 * Finds who asks, as far as the request's right wants to know them, and refuses everybody else. An account that is to
 * change is locked: its requests wait for each other, so that none gets past a limit.
 */
export async function findAsker(call: Asked, { by, once }: Row, body: Loose): Promise<Found[Right]> {
  if (by === 'anyone') return {};
  if (by === 'account' || by === 'member') {
    const account = await accountOf(call, once ? 'change' : 'read');
    if (by === 'member' && account.guest) throw new Refusal('guest');
    return { account };
  }
  const { sql, device } = call;
  const [character] = await sql<Character[]>`
    select characters.* from devices join characters on characters.account = devices.account
    where secret = ${device} and id = ${String(body['character'] ?? body['id'])}`;
  if (!character) {
    await accountOf(call);
    throw new Refusal('noRealmCharacter');
  }
  if (by === 'player' && character.device !== device) throw new Refusal('lease');
  return { character };
}

/** The caller's character. */
export async function characterOf(call: Call, id: unknown): Promise<Character> {
  const [found] = await call.sql<Character[]>`
    select characters.* from devices join characters on characters.account = devices.account
    where secret = ${call.device} and id = ${String(id)}`;
  if (found) return found;
  await accountOf(call);
  throw new Refusal('noRealmCharacter');
}

/** The character that this device plays now; what it owns changes through nobody else. */
export async function played(call: Call, id: unknown): Promise<Character> {
  const character = await characterOf(call, id);
  if (character.device !== call.device) throw new Refusal('lease');
  return character;
}

/**
 * Characters as they are once every request before this one is through; nobody changes them until it ends. Always
 * locked in the same order, so that no two requests ever wait for each other.
 */
export async function locked(
  { sql }: Pick<Call, 'sql'>,
  ...ids: readonly string[]
): Promise<ReadonlyMap<string, Character>> {
  const rows = await sql<Character[]>`
    select * from characters where id in ${sql([...ids])} order by id for no key update`;
  return new Map(rows.map((row) => [row.id, row]));
}
