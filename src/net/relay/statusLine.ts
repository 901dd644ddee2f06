/** The line that tells of the connection. */

import { t } from '../../text/textManager';
import type { RareziSessionClient } from './sessionClient';

/** Faults that say more than that one tries again. */
const TOLD: readonly unknown[] = ['busy', 'clock', 'refused', 'relayError'];

/** Empty when there is nothing to tell. */
export function statusLine({
  status,
  trouble,
  threw,
}: Pick<RareziSessionClient, 'status' | 'trouble' | 'threw'>): string {
  const label = t('net.rarezi.label');
  const says = (reason: string) => t('net.rarezi.status', { label, text: t(`net.rarezi.${reason}`) });
  if (trouble === 'auth' || trouble === 'olderGame' || trouble === 'newerGame')
    return t(`account.refusal.${trouble}`);
  if (trouble && (status === 'closed' || TOLD.includes(trouble))) return says(trouble);
  if (threw) return t('net.rarezi.threw', { label, kind: threw.kind, text: threw.text });
  if (status === 'waitingAccount') return says(status);
  return status === 'connecting' || status === 'reconnecting' ? t(`net.rarezi.${status}`, { label }) : '';
}
