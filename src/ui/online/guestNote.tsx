/** Guests cannot use everything of the shared world. Here they read why, and register without leaving the game. */

import { accountClient } from '../../net/account/accountClient';
import { ActionRow } from '../parts/rows';
import { useChanges } from '../parts/useChanges';
import { t } from '../words';
import { showRegistration } from './accountCard';
import './onlineWindow.css';

/** Whether the player is signed in as a guest. The component is drawn again once they have registered. */
export function useIsGuest(): boolean {
  useChanges(accountClient.changed);
  return accountClient.session?.guest === true;
}

/** What needs an account, with a button to make one; nothing for registered players. */
export function GuestNote({ why, first = false }: { readonly why: string; readonly first?: boolean }) {
  if (!useIsGuest()) return null;
  return (
    <>
      <p class="message">{why}</p>
      <ActionRow
        first={first}
        label={t('online.register')}
        note={t('online.registerNote')}
        onPress={() => showRegistration(accountClient)}
      />
    </>
  );
}
