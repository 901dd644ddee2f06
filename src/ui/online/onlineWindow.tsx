/** The entrance to the shared world: account, characters, and importing a character. */

import { useSignal } from '@preact/signals';
import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import { accountClient as service } from '../../net/account/accountClient';
import { type Refused, refusalText } from '../../net/account/accountService';
import { listCharacters, openCharacter } from '../../net/account/characters';
import { originOf } from '../../net/account/origin';
import type { OnlineCharacter } from '../../rules/online/account';
import { convertForShared } from '../../rules/online/customs';
import { nextHourAt } from '../../rules/online/worldTime';
import { saveGame } from '../../systems/saves/saveGame';
import { readSave, type Save, type SlotEntry } from '../../systems/saves/saveSlots';
import type { WorldStart } from '../../systems/worldStart';
import { sentences, withMore } from '../../text/compose';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { NoticeLine, useNotice } from '../parts/notice';
import { ActionRow, Section } from '../parts/rows';
import { focusFirst, Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { showAccountCard } from './accountCard';
import { GuestNote } from './guestNote';
import { useMounted } from './useMounted';
import './onlineWindow.css';

/**
 * Where the player goes from here. The window closes itself before it calls either method.
 */
export interface OnlineHost {
  play(start: WorldStart): void;
  /** Creates a new character and enters the shared world. */
  create(): void;
}

const clockText = (at: number): string =>
  new Date(at).toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' });

/** The next midnight and dusk of the shared world in the player's local time. */
function skyDayWords(now: number): string {
  // Both times are worked out from the same `now`, then written in the player's own time zone.
  const midnight = nextHourAt(0, now);
  const dusk = clockText(nextHourAt(20, now));
  // Some time zones are half an hour off.
  const onHour = new Date(midnight).getMinutes() === 0 ? 'yes' : 'no';
  // getMinutes reads local time: where the shared midnight falls at 05:30 on the player's clock,
  // `onHour` is 'no', and the text can be worded to suit.
  return t('menu.rarezi.skyDay', { onHour, midnight: clockText(midnight), dusk });
}

/** What the shared world will change about an imported character; empty if nothing. */
function customsNotes({ sections }: Save): string {
  // The conversion runs on a clone, so the save that `bring` sends afterwards is still as it was
  // read, whatever the conversion changes.
  const { levelling, houses, ships } = convertForShared(structuredClone(sections));
  return sentences(
    levelling && t('online.customs.levelling'),
    houses.length > 0 && t('online.customs.houses', { n: houses.length }),
    ships > 0 && t('online.customs.ships', { n: ships }),
  );
}

/**
 * Waits until the message is gone, then restarts however it was dismissed, as the answer is not
 * looked at. Without the desktop shell, the restart does nothing.
 */
async function restartToTrust(): Promise<void> {
  await messageBox(t('online.trust'), { title: t('menu.rail.online'), buttons: [t('online.startAnew')] });
  window.corvelShell?.startAnew();
}

function ServiceAddress({ onChange }: { onChange(): void }) {
  // A draft of the address, starting from the current invitation. The service learns of it only
  // when the form is submitted.
  const text = useSignal(service.invitation);
  const wrong = useSignal(false);
  return (
    <form
      class="address"
      onSubmit={(event) => {
        // Otherwise the browser would submit the form itself and reload the page.
        event.preventDefault();
        // Remembered before setAddress, which may replace it; the comparison below needs the old
        // key.
        const { key } = service;
        // setAddress returns false for text it does not accept. The form then shows the error and
        // stops before onChange.
        wrong.value = !service.setAddress(text.value);
        if (wrong.value) return;
        onChange();
        // The desktop app reads trusted keys only when it starts, so it has to restart.
        if (service.key !== '' && service.key !== key) void restartToTrust();
      }}
    >
      <label class="entry-field">
        <span>{t('online.address')}</span>
        <input
          class="choosable field"
          type="text"
          data-first=""
          maxLength={200}
          spellcheck={false}
          value={text.value}
          onInput={(event) => {
            text.value = event.currentTarget.value;
            // The error belongs to the text that was submitted, so it goes as soon as the player
            // edits it.
            wrong.value = false;
          }}
        />
      </label>
      <button type="submit" class="choosable button">
        {t('online.connect')}
      </button>
      {wrong.value && <p class="trouble">{t('online.badAddress')}</p>}
    </form>
  );
}

/**
 * Shows one of three steps, depending on the service: without an address the address form, without
 * a session the sign-in button, and with both the characters and the saves to import. Requests go
 * through `act`, which allows one at a time and then loads the list again.
 */
function OnlineWindow({ host, close }: { readonly host: OnlineHost; close(): void }) {
  // A counter whose only use is to redraw the window. The address and session are read from the
  // service on each render, so a change to them shows once this is raised.
  const version = useSignal(0);
  // Null until the first answer for this address and session; an empty array means that there are
  // no characters.
  const list = useSignal<readonly OnlineCharacter[] | null>(null);
  const notice = useNotice();
  const busy = useSignal(false);
  // Whether the address form is open although there is already an address.
  const moving = useSignal(false);
  const alive = useMounted();
  // Reading the signal subscribes the component to it. Without this line, raising the counter
  // would redraw nothing.
  void version.value;
  const { address, session } = service;

  const look = async () => {
    // Without an address or a session there is nobody to ask; the window shows the earlier steps
    // instead.
    if (!service.address || !service.session) return;
    const answer = await listCharacters(service);
    // The window may have closed during the request.
    if (!alive.current) return;
    // The answer is either the list or a refusal. After a refusal the earlier list stays on
    // screen.
    if (Array.isArray(answer)) list.value = answer as readonly OnlineCharacter[];
    else notice.refuse(refusalText(answer as Refused));
    version.value++;
  };
  // Runs again when the address or the session's token changes, so that characters of one account
  // are not left standing under another. The returned function ends the subscription to the
  // service.
  useEffect(() => {
    list.value = null;
    notice.say();
    void look();
    return service.changed.on(() => version.value++);
  }, [address, session?.token]);

  // Each step focuses its first control, for players who use keys. The characters arrive after the window has opened.
  const body = useRef<HTMLDivElement>(null);
  // Depends on whether the list is null, not on the list itself: loading it again after an action
  // does not pull the focus away from where the player is.
  useLayoutEffect(() => focusFirst(body.current), [address, session?.token, list.value === null]);

  // Returns null so that a task can end with `return refused(...)`: null tells `act` that there is
  // no message to show, and the refusal stays.
  const refused = (why: string): null => {
    notice.refuse(why);
    return null;
  };
  /** Runs one request at a time, and shows its message or error. */
  const act = async (work: () => Promise<string | null>) => {
    if (busy.value) return;
    busy.value = true;
    notice.say();
    // A request that throws, for instance because the connection failed, becomes a refusal here.
    // Otherwise `busy` would stay true and block every later request.
    const told = await work().catch((error: unknown) => {
      console.warn('[online] the shared world could not be asked:', error);
      return refused(t('account.refusal.server'));
    });
    if (!alive.current) return;
    // Released before the list is loaded, so the player can already act while it is on its way.
    busy.value = false;
    if (told !== null) notice.say(told);
    // Loads the list after failures too, as the characters may have changed either way.
    await look();
  };
  const play = ({ id }: OnlineCharacter) =>
    act(async () => {
      const opened = await openCharacter(service, id);
      // Only a refusal has the `ok` field; anything else is the start of a world.
      if ('ok' in opened) return refused(refusalText(opened));
      // The player closed the window while waiting, and may be in another game.
      if (!alive.current) return null;
      close();
      host.play(opened);
      return null;
    });
  // `what` is also part of the text keys: 'undo' reads `menu.realm.undoAsk`, 'delete' reads
  // `menu.realm.deleteAsk`. Renaming a value means renaming those texts.
  const ask = async (character: OnlineCharacter, what: 'delete' | 'undo') => {
    const { name, id } = character;
    const title = t(`menu.realm.${what}Ask`, { name });
    const buttons = [t(`menu.realm.${what}Yes`), t('keys.cancel')];
    // messageBox gives the index of the pressed button, so only 0, the confirmation, goes on. The
    // question stands outside `act`, and `busy` is not set while the player thinks.
    if ((await messageBox(t(`menu.realm.${what}Body`, { name }), { title, buttons })) !== 0) return;
    await act(async () => {
      const answer = await service.ask(what === 'undo' ? 'undoBring' : 'delete', { id });
      return answer.ok
        ? t(`menu.realm.${what === 'undo' ? 'undone' : 'deleted'}`, { name })
        : refused(refusalText(answer));
    });
  };
  const copy = ({ id, name }: OnlineCharacter) =>
    act(async () => {
      const answer = await service.ask('copy', { id });
      if (!answer.ok) return refused(refusalText(answer));
      // readSave takes text, so the received object is written out as JSON first. This puts it
      // through the same reading as other saves before it reaches a slot.
      const read = readSave(JSON.stringify(answer['save']));
      if (!read.ok) return refused(t(`menu.save.${read.fault}`));
      try {
        // Goes into a free slot, so no existing save is replaced. Storing can throw, for example
        // when there is no room, and the player is then told so.
        saveGame.slots.put(saveGame.slots.freeSlot(), read.save);
      } catch (error) {
        console.error('[save] the copy does not fit here:', error);
        return refused(t('menu.cloud.noRoom'));
      }
      return t('menu.realm.copied', { name });
    });
  // Sends a local save to the shared world as a character. The slot is only read, so the player
  // keeps the save.
  const bring = async ({ slot, info }: SlotEntry) => {
    const read = saveGame.slots.read(slot);
    if (!read.ok || !info) {
      notice.refuse(t('menu.save.broken'));
      return;
    }
    const { name, level } = info;
    const told = customsNotes(read.save);
    // The player is asked only if the shared world would change something; otherwise the import
    // begins at once.
    if (told) {
      const title = t('menu.rarezi.bringAsk', { name });
      const buttons = [t('menu.rarezi.bring'), t('keys.cancel')];
      if ((await messageBox(told, { title, buttons })) !== 0) return;
    }
    await act(async () => {
      const answer = await service.ask('bring', {
        name,
        level,
        save: read.save,
        origin: await originOf(read.save),
      });
      return answer.ok ? t('menu.realm.broughtIn', { name }) : refused(refusalText(answer));
    });
  };

  // Slots without info cannot be listed by name or place, and `bring` would refuse them.
  const saves = saveGame.slots.list().filter(({ info }) => info);
  return (
    <Window title={t('menu.rail.online')} size="middle" onClose={close} closeLabel={t('menu.home.back')}>
      <div class="online-window" ref={body}>
        <NoticeLine of={notice} />
        {(!address || moving.value) && (
          <>
            {!address && <p class="message">{t('online.noService')}</p>}
            <ServiceAddress
              onChange={() => {
                // Closes the form if it was opened to change an existing address; the new address
                // then shows in the row below.
                moving.value = false;
                version.value++;
              }}
            />
          </>
        )}
        {address && !session && (
          <>
            <p class="message">{t('menu.rarezi.needsAccount')}</p>
            <Button main first onPress={() => showAccountCard(service, () => version.value++)}>
              {t('menu.rarezi.signIn')}
            </Button>
          </>
        )}
        {address && session && (
          <>
            <Section title={t('menu.realm.heading')} />
            {list.value === null && notice.text === '' && <p>{t('menu.realm.asking')}</p>}
            {list.value?.length === 0 && <p>{t('menu.realm.none')}</p>}
            {list.value?.map((one) => (
              <div class="character" key={one.id}>
                <ActionRow
                  label={withMore(one.name, t('menu.save.level', { level: one.level }))}
                  note={one.savedAt === null ? t('menu.realm.neverSaved') : one.place}
                  value={t('menu.realm.play')}
                  disabled={busy.value}
                  onPress={() => void play(one)}
                />
                <div class="acts">
                  {one.savedAt !== null && (
                    <Button onPress={() => void copy(one)}>{t('menu.realm.copyOffline')}</Button>
                  )}
                  {one.savedAt === null && one.brought && (
                    <Button onPress={() => void ask(one, 'undo')}>{t('menu.realm.undo')}</Button>
                  )}
                  <Button onPress={() => void ask(one, 'delete')}>{t('menu.realm.delete')}</Button>
                </div>
              </div>
            ))}
            {list.value !== null && (
              <ActionRow
                label={t('menu.realm.new')}
                onPress={() => {
                  close();
                  host.create();
                }}
              />
            )}
            <Section title={t('menu.rarezi.bringHeading')} />
            {saves.length === 0 && <p>{t('menu.rarezi.noSaves')}</p>}
            {saves.map((entry) => (
              <ActionRow
                key={entry.slot}
                label={entry.info?.name ?? ''}
                note={entry.info?.place}
                value={t('menu.rarezi.bring')}
                disabled={busy.value}
                onPress={() => void bring(entry)}
              />
            ))}
            <Section title={t('online.rulesTitle')} />
            <p class="rules">{t('menu.rarezi.rules', { skyDay: skyDayWords(Date.now()) })}</p>
            <ActionRow
              label={t('online.account')}
              value={session.guest ? t('account.card.guestName', { name: session.name }) : session.name}
              onPress={() => showAccountCard(service, () => version.value++)}
            />
            <GuestNote why={t('online.guestLimits')} />
          </>
        )}
        {address && (
          <ActionRow
            label={t('menu.rarezi.relay')}
            value={address}
            onPress={() => {
              // The same row opens the address form and closes it again without a change.
              moving.value = !moving.value;
            }}
          />
        )}
      </div>
    </Window>
  );
}

export const showOnline = (host: OnlineHost): (() => void) =>
  showWindow((close) => <OnlineWindow host={host} close={close} />);
