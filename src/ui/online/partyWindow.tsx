/** The player's party: members, things to do together, and invitations. */

import type { Emitter } from '../../core/emitter';
import type { PartyState } from '../../net/account/party';
import { listText } from '../../text/textManager';
import { Button } from '../parts/button';
import { NoticeLine, useNotice } from '../parts/notice';
import { ActionRow, Section } from '../parts/rows';
import { useChanges } from '../parts/useChanges';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { AskRow } from './askRow';
import './onlineWindow.css';

/**
 * The window holds no copy of the party: state, places and ignored players are read from here at
 * each render. The host must therefore report through `changed` whenever one of them is altered. A
 * null `state` means that the player is in no party.
 */
export interface PartyHost {
  readonly changed: Emitter;
  readonly state: PartyState | null;
  /** The id of the player's character. */
  readonly self: string;
  /** A member's place; null if they are offline. */
  placeOf(id: string): string | null;
  /** A link that brings a friend into the shared world and this party. */
  link(): Promise<string>;
  /** Each resolves to a message, or null if the result is visible anyway. */
  invite(name: string): Promise<string | null>;
  join(link: string): Promise<string | null>;
  travelTo(id: string): Promise<string | null>;
  handOver(id: string): Promise<string | null>;
  sendAway(id: string): Promise<string | null>;
  leave(): Promise<string | null>;
  letters(): void;
  guild(): void;
  /** Players whose messages are ignored. */
  readonly ignored: readonly Ignored[];
  /** Returns a message. */
  forgive(who: Ignored): string;
}

/**
 * `id` tells the rows apart, `name` is what the player sees, and the whole record is passed back
 * to `forgive`.
 */
interface Ignored {
  readonly id: string;
  readonly name: string;
}

/**
 * What is offered depends on `state`. Without a party there is a row for joining by link; with one
 * there are the members and a row for leaving. Inviting by name and copying the link are offered
 * in both cases.
 */
function PartyWindow({ host, close }: { readonly host: PartyHost; close(): void }) {
  const notice = useNotice();
  useChanges(host.changed);
  const { state, self } = host;
  // Without a party the left side is undefined, which never equals the player's id, so this is
  // false and no leader's buttons appear.
  const leads = state?.leader === self;
  // Runs a request and shows its message. Null becomes an empty text, so a request with a visible
  // result also wipes the message of the one before it.
  const act = (work: Promise<string | null>) =>
    void work.then((message) => {
      notice.say(message ?? '');
    });
  // True for another member who is online. Travelling and handing over the lead need this; sending
  // away does not, so the leader can also remove members who are offline.
  const isThere = (id: string) => id !== self && host.placeOf(id) !== null;
  // Gives `act` a message like any other request. A browser may refuse to write to the clipboard;
  // the link itself is then the message, so the player can still copy it by hand.
  const copy = async () => {
    const link = await host.link();
    return navigator.clipboard.writeText(link).then(
      () => t('party.linkCopied'),
      () => link,
    );
  };
  return (
    <Window title={t('keys.action.party')} size="middle" onClose={close}>
      <div class="online-window">
        <NoticeLine of={notice} />
        {!state && <p>{t('party.none')}</p>}
        {state && state.members.length > 1 && <p>{t('party.rule')}</p>}
        {state?.members.map(({ id, name, level }) => (
          <div class="character" key={id}>
            <ActionRow
              label={listText([
                name,
                t('menu.save.level', { level }),
                ...(id === state.leader ? [t('party.leads')] : []),
              ])}
              note={id === self ? undefined : (host.placeOf(id) ?? t('party.away'))}
              value={isThere(id) ? t('party.travelTo') : ''}
              disabled={!isThere(id)}
              onPress={() => {
                // The window goes first, and its notice line with it, so the message from travelTo
                // is deliberately ignored here instead of passing through `act`.
                close();
                void host.travelTo(id);
              }}
            />
            {leads && id !== self && (
              <div class="acts">
                {isThere(id) && <Button onPress={() => act(host.handOver(id))}>{t('party.handOver')}</Button>}
                <Button onPress={() => act(host.sendAway(id))}>{t('party.sendAway')}</Button>
              </div>
            )}
          </div>
        ))}
        <ActionRow
          label={t('letters.title')}
          first={!state?.members.some(({ id }) => isThere(id))}
          onPress={() => host.letters()}
        />
        <ActionRow label={t('guilds.title')} note={t('guilds.row')} onPress={() => host.guild()} />
        <Section title={t('party.more')} />
        <AskRow
          label={t('party.byName')}
          act={t('party.invite')}
          onSubmit={(name) => act(host.invite(name))}
        />
        <ActionRow label={t('party.link')} note={t('party.linkNote')} onPress={() => act(copy())} />
        {!state && (
          <AskRow label={t('party.byLink')} act={t('party.join')} onSubmit={(link) => act(host.join(link))} />
        )}
        {state && <ActionRow label={t('party.leave')} onPress={() => act(host.leave())} />}
        {host.ignored.length > 0 && <Section title={t('online.ignoredTitle')} />}
        {host.ignored.map((who) => (
          <ActionRow
            key={who.id}
            label={who.name}
            value={t('online.forgive')}
            onPress={() => {
              // `forgive` answers at once with a text and not with a promise, so it does not go
              // through `act`.
              notice.say(host.forgive(who));
            }}
          />
        ))}
      </div>
    </Window>
  );
}

export const showPartyWindow = (host: PartyHost): (() => void) =>
  showWindow((close) => <PartyWindow host={host} close={close} />);
