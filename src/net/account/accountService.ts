/**
 * The account service as the game sees it: requests by name, answered with what was asked for or with a code whose
 * text is `account.refusal.<code>`.
 */

import type { Loose } from '../../core/loose';
import { hasText, t } from '../../text/textManager';

export type Answer =
  | (Loose & { readonly ok: true })
  | { readonly ok: false; readonly code: string; readonly args: Readonly<Record<string, string | number>> };

export const refused = (code: string): Answer => ({ ok: false, code, args: {} });

/** Requests of a player in the world for which the service need not know what they carry. */
export const MOVES_NOTHING: readonly string[] = [
  'market',
  'guild',
  'charter',
  'ownBattle',
  'joinBattle',
  'fellInBattle',
  'chairs',
  'merit',
];

export interface AccountService {
  /** Never throws: a line that breaks answers `offline`. */
  ask(name: string, body?: Loose): Promise<Answer>;
}

/** What the player reads of a refusal; a service newer than the game may have reasons that it cannot name. */
export function refusalText({ code, args }: Extract<Answer, { ok: false }>): string {
  const key = `account.refusal.${code}`;
  return hasText(key) ? t(key, args) : t('account.refusal.server');
}
