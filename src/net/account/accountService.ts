/**
 * The account service as the game uses it: requests by name. An answer has the requested fields, or a code whose text
 * is `account.refusal.<code>`.
 */

import type { ReplyField, RequestName, Sent } from '../../rules/online/requests';
import { hasText, t } from '../../text/textManager';

export type Refused = {
  readonly ok: false;
  readonly code: string;
  readonly args: Readonly<Record<string, string | number>>;
};

/** The fields that the request's row names. Their values are not validated yet. */
export type Granted<N extends RequestName = never> = { readonly ok: true } & Readonly<
  Record<ReplyField<N>, unknown>
>;
export type Answer<N extends RequestName> = Granted<N> | Refused;

export const refused = (code: string): Refused => ({ ok: false, code, args: {} });

/** The body is optional if all its fields are. */
export type Asked<N extends RequestName> =
  Record<never, never> extends Sent<N> ? readonly [body?: Sent<N>] : readonly [body: Sent<N>];

export interface AccountService {
  /** Never throws: after a lost connection the answer is `offline`. */
  ask<N extends RequestName>(name: N, ...body: Asked<N>): Promise<Answer<N>>;
}

/** Requests of a character. */
export type OwnRequest = {
  [N in RequestName]: Sent<N> extends { readonly character: string } ? N : never;
}[RequestName];
export type OwnBody<N extends OwnRequest> = N extends OwnRequest ? Omit<Sent<N>, 'character'> : never;

/** Sends a request of a character. Also for names that are only known at run time. */
export function askAs<N extends OwnRequest>(
  service: AccountService,
  character: string,
  name: N,
  body: OwnBody<N>,
): Promise<Answer<N>> {
  // TypeScript cannot see that the two parts are the complete body of N.
  return service.ask(name, ...([{ ...body, character }] as unknown as Asked<N>));
}

/** The text of a refusal. A newer service may have codes that this game has no text for. */
export function refusalText({ code, args }: Refused): string {
  const key = `account.refusal.${code}`;
  return hasText(key) ? t(key, args) : t('account.refusal.server');
}
