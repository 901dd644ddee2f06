/** From the menu into the shared world. */

import { accountClient } from '../net/account/accountClient';
import { refusalText } from '../net/account/accountService';
import { openCharacter } from '../net/account/characters';
import type { Entity } from '../rules/entity';
import { readOnlineCharacter } from '../rules/online/account';
import type { WorldStart } from '../systems/worldStart';
import { t } from '../text/textManager';

/** The shared world does not let the player in now. The message is for them to read. */
export class Refusal extends Error {}

/** How to go on with a character that the service has. Throws a `Refusal`. */
export async function onlineStart(id: string): Promise<WorldStart> {
  const opened = await openCharacter(accountClient, id);
  if ('ok' in opened) throw new Refusal(refusalText(opened));
  const { save, online } = opened;
  return save ? { save, online } : { online };
}

/** Enters a new character into the shared world. Throws a `Refusal`. */
export async function newOnlineStart(character: Entity): Promise<WorldStart> {
  const { name, level } = character;
  const answer = await accountClient.ask('create', { name, level });
  const made = answer.ok ? readOnlineCharacter(answer['character']) : null;
  if (!made) throw new Refusal(answer.ok ? t('account.refusal.server') : refusalText(answer));
  return { ...(await onlineStart(made.id)), character };
}
