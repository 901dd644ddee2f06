/**
 * The account service as the game sees it: requests by name, answered with what was asked for or with a code whose
 * text is `account.refusal.<code>`.
 */

import type { ReplyField, RequestName, Sent } from '../../rules/online/requests';
import { hasText, t } from '../../text/textManager';

export type Refused = {
  readonly ok: false;
  readonly code: string;
  readonly args: Readonly<Record<string, string | number>>;
};

/** The fields that the request's row names. What they hold is still to be read. */
export type Granted<N extends RequestName = never> = { readonly ok: true } & Readonly<
  Record<ReplyField<N>, unknown>
>;
export type Answer<N extends RequestName> = Granted<N> | Refused;

export const refused = (code: string): Refused => ({ ok: false, code, args: {} });

/** The body may be left out where nothing in it has to be said. */
export type Asked<N extends RequestName> =
  Record<never, never> extends Sent<N> ? readonly [body?: Sent<N>] : readonly [body: Sent<N>];

export interface AccountService {
  /** Never throws: a line that breaks answers `offline`. */
  ask<N extends RequestName>(name: N, ...body: Asked<N>): Promise<Answer<N>>;
}

/** Requests that a character makes. */
export type OwnRequest = {
  [N in RequestName]: Sent<N> extends { readonly character: string } ? N : never;
}[RequestName];
export type OwnBody<N extends OwnRequest> = N extends OwnRequest ? Omit<Sent<N>, 'character'> : never;

/** Asks in a character's name, also where the request is chosen at run time. */
export function askAs<N extends OwnRequest>(
  service: AccountService,
  character: string,
  name: N,
  body: OwnBody<N>,
): Promise<Answer<N>> {
  // TypeScript cannot tell that the two parts are the whole of N's body.
  return service.ask(name, ...([{ ...body, character }] as unknown as Asked<N>));
}

/** What the player reads of a refusal; a service newer than the game may have reasons that it cannot name. */
export function refusalText({ code, args }: Refused): string {
  const key = `account.refusal.${code}`;
  return hasText(key) ? t(key, args) : t('account.refusal.server');
}
