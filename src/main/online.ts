/** Starts play in the shared world from the main menu. */

import { accountClient } from '../net/account/accountClient';
import { refusalText } from '../net/account/accountService';
import { keepNewCharacter, openCharacter } from '../net/account/characters';
import type { Entity } from '../rules/entity';
import { readOnlineCharacter } from '../rules/online/account';
import type { WorldStart } from '../systems/worldStart';
import { t } from '../text/textManager';

/** The shared world refuses to let the player in. The message is shown to them. */
export class Refusal extends Error {}

/** Loads a character from the service. Throws a `Refusal`. */
export async function onlineStart(id: string): Promise<WorldStart> {
  const opened = await openCharacter(accountClient, id);
  if ('ok' in opened) throw new Refusal(refusalText(opened));
  return opened;
}

/**
 * Registers a new character with the service. `attempt` stays the same while the player tries again. Throws a `Refusal`.
 */
export async function newOnlineStart(character: Entity, attempt: string): Promise<WorldStart> {
  const { name, level } = character;
  const answer = await accountClient.ask('create', { name, level, attempt });
  const made = answer.ok ? readOnlineCharacter(answer['character']) : null;
  if (!made) throw new Refusal(answer.ok ? t('account.refusal.server') : refusalText(answer));
  keepNewCharacter(made.id, character);
  return { ...(await onlineStart(made.id)), character };
}
