/** The status line of the connection. */

import { t } from '../../text/textManager';
import type { RareziSessionClient } from './sessionClient';

/** Errors that are shown even while the client reconnects. */
const ALWAYS_SHOWN: readonly unknown[] = ['busy', 'clock', 'refused', 'relayError'];

/** Empty if there is nothing to show. */
export function statusLine({
  status,
  trouble,
  threw,
}: Pick<RareziSessionClient, 'status' | 'trouble' | 'threw'>): string {
  const label = t('net.rarezi.label');
  const says = (reason: string) => t('net.rarezi.status', { label, text: t(`net.rarezi.${reason}`) });
  if (trouble === 'auth' || trouble === 'olderGame' || trouble === 'newerGame')
    return t(`account.refusal.${trouble}`);
  if (trouble && (status === 'closed' || ALWAYS_SHOWN.includes(trouble))) return says(trouble);
  if (threw) return t('net.rarezi.threw', { label, kind: threw.kind, text: threw.text });
  if (status === 'waitingAccount') return says(status);
  if (status !== 'connecting' && status !== 'reconnecting') return '';
  const line = t(`net.rarezi.${status}`, { label });
  // Why it takes so long.
  return trouble ? t('net.rarezi.status', { label: line, text: t(`net.rarezi.${trouble}`) }) : line;
}
