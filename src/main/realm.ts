/** From the menu into the shared world. */

import { accountService, refusalText } from '../net/accountService';
import { openCharacter } from '../net/realm';
import type { Entity } from '../rules/entity';
import { readRealmCharacter } from '../rules/online/account';
import type { WorldStart } from '../systems/worldStart';
import { t } from '../text/textManager';
import { messageBox } from '../ui/notify';

const tell = (text: string) => messageBox(text, { title: t('menu.rail.online') });

/** The start of a character that the realm has; null, and a sentence, when it cannot be played now. */
export async function realmStart(id: string): Promise<WorldStart | null> {
  const opened = await openCharacter(accountService, id);
  if ('ok' in opened) {
    await tell(refusalText(opened));
    return null;
  }
  const { save, online } = opened;
  return save ? { save, online } : { online };
}

/** Enters a new character into the realm. */
export async function newRealmStart({ name, level }: Entity): Promise<WorldStart | null> {
  const answer = await accountService.ask('create', { name, level });
  const made = answer.ok ? readRealmCharacter(answer['character']) : null;
  if (made) return realmStart(made.id);
  await tell(answer.ok ? t('account.refusal.server') : refusalText(answer));
  return null;
}
