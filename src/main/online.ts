/** From the menu into the shared world. */

import { accountClient } from '../net/account/accountClient';
import { refusalText } from '../net/account/accountService';
import { openCharacter } from '../net/account/characters';
import type { Entity } from '../rules/entity';
import { readOnlineCharacter } from '../rules/online/account';
import type { WorldStart } from '../systems/worldStart';
import { t } from '../text/textManager';
import { messageBox } from '../ui/notify';

const tell = (text: string) => messageBox(text, { title: t('menu.rail.online') });

/** The start of a character that the service has; null, and a sentence, when it cannot be played now. */
export async function onlineStart(id: string): Promise<WorldStart | null> {
  const opened = await openCharacter(accountClient, id);
  if ('ok' in opened) {
    await tell(refusalText(opened));
    return null;
  }
  const { save, online } = opened;
  return save ? { save, online } : { online };
}

/** Enters a new character into the shared world. */
export async function newOnlineStart({ name, level }: Entity): Promise<WorldStart | null> {
  const answer = await accountClient.ask('create', { name, level });
  const made = answer.ok ? readOnlineCharacter(answer['character']) : null;
  if (made) return onlineStart(made.id);
  await tell(answer.ok ? t('account.refusal.server') : refusalText(answer));
  return null;
}
