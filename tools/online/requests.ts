/** How requests reach whoever answers them. */

import type { Loose } from '../../src/rules/online/read';
import type { Account, Character, State } from './state';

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
  readonly state: State;
  readonly body: Loose;
  /** The device's secret, as its digest; empty for nobody. */
  readonly device: string;
  readonly now: number;
  /** Address of the relay, for sessions. */
  readonly relay: string;
}

export type Handler = (call: Call) => Loose;
export type Handlers = Readonly<Record<string, Handler>>;

export function accountOf({ state, device }: Pick<Call, 'state' | 'device'>): Account {
  const account = device === '' ? undefined : state.accounts.find(({ devices }) => devices.includes(device));
  if (!account) throw new Refusal('auth');
  return account;
}

export function registered(call: Call, code: string): Account {
  const account = accountOf(call);
  if (account.guest) throw new Refusal(code);
  return account;
}

export function characterOf(call: Call, id: unknown): Character {
  const account = accountOf(call);
  const found = call.state.characters.find((one) => one.id === id && one.owner === account.id);
  if (!found) throw new Refusal('noRealmCharacter');
  return found;
}

/** The character that this device plays now; what it owns changes through nobody else. */
export function played(call: Call, id: unknown): Character {
  const character = characterOf(call, id);
  if (character.lease !== call.device) throw new Refusal('lease');
  return character;
}

export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');
