/** The way into the shared world: the account, the characters one has there, and those that one brings in. */

import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { type Answer, refusalText, accountService as service } from '../../net/accountService';
import { originOf } from '../../net/origin';
import { listCharacters, openCharacter } from '../../net/realm';
import type { RealmCharacter } from '../../rules/online/account';
import { DAY_MS, nextHourAt } from '../../rules/online/worldTime';
import { saveGame } from '../../systems/saves/saveGame';
import { readSave, type SlotEntry } from '../../systems/saves/saveSlots';
import type { WorldStart } from '../../systems/worldStart';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { ActionRow, Section } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { showAccountCard } from './accountCard';
import { useAlive } from './useAlive';
import './realm.css';

/**
 * The realm window closes itself before it calls either method, so the host need not do so.
 */
export interface RealmHost {
  play(start: WorldStart): void;
  /** Makes a new character and enters the realm with it. */
  create(): void;
}

/**
 * The empty list of locales leaves the format to the player's own system, so the same moment may
 * read 21:05 or 09:05 PM.
 */
const clockText = (at: number): string =>
  new Date(at).toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' });

/** When the next midnight and dusk of the world fall, by the player's own clock. */
function skyDayWords(now: number): string {
  const midnight = nextHourAt(0, now);
  const dusk = clockText(nextHourAt(20, now));
  // Asks whether the world's midnight falls on an exact multiple of DAY_MS. The text has a
  // different wording for each case, chosen by 'yes' or 'no'.
  const onHour = midnight % DAY_MS === 0 ? 'yes' : 'no';
  return t('menu.rarezi.skyDay', { onHour, midnight: clockText(midnight), dusk });
}

/**
 * The typed text stays local until it is submitted. `onChange` is called only after the service
 * has accepted the address, so the caller can hide the form without a check of its own.
 */
function ServiceAddress({ onChange }: { onChange(): void }) {
  const text = useSignal(service.address ?? '');
  const wrong = useSignal(false);
  return (
    <form
      class="address"
      onSubmit={(event) => {
        event.preventDefault();
        // setAddress answers whether it took the address. If it did not, the form stays open with
        // its complaint.
        wrong.value = !service.setAddress(text.value);
        if (!wrong.value) onChange();
      }}
    >
      <label class="entry-field">
        <span>{t('realm.address')}</span>
        <input
          class="choosable field"
          type="text"
          data-first=""
          maxLength={200}
          spellcheck={false}
          value={text.value}
          onInput={(event) => {
            text.value = event.currentTarget.value;
            // The complaint was about the earlier text, so it goes as soon as the player types
            // again.
            wrong.value = false;
          }}
        />
      </label>
      <button type="submit" class="choosable button">
        {t('realm.connect')}
      </button>
      {wrong.value && <p class="trouble">{t('realm.badAddress')}</p>}
    </form>
  );
}

/**
 * Shows one of three stages, chosen by what the service holds: no address gives the address form,
 * an address without a session gives the sign-in button, and both together give the characters and
 * the local saves. Actions on characters and saves go through `act`, which lets one run at a time
 * and then reloads the list.
 */
function Realm({ host, close }: { readonly host: RealmHost; close(): void }) {
  // Address and session are plain fields of the service, and changing them redraws nothing by
  // itself. Raising this number does.
  const version = useSignal(0);
  // Null means not loaded yet and shows the waiting text; an empty array means that the account
  // has no characters.
  const list = useSignal<readonly RealmCharacter[] | null>(null);
  const notice = useSignal('');
  const busy = useSignal(false);
  const moving = useSignal(false);
  const alive = useAlive();
  // Reading the signal during the render is what subscribes the component to it. Without this
  // line, raising `version` would not redraw the window.
  void version.value;
  const { address, session } = service;

  const look = async () => {
    if (!service.address || !service.session) return;
    const answer = await listCharacters(service);
    // The window may have been closed while the answer was on its way; nothing is to be set then.
    if (!alive.current) return;
    // A list comes back as a plain array and a refusal as an object, so this test tells them
    // apart. After a refusal the old list stays as it was.
    if (Array.isArray(answer)) list.value = answer as readonly RealmCharacter[];
    else notice.value = refusalText(answer as Extract<Answer, { ok: false }>);
    version.value++;
  };
  useEffect(() => {
    // The list belongs to the former address or session, so it is cleared before the new one is
    // asked for. Otherwise another account's characters would remain on show meanwhile.
    list.value = null;
    notice.value = '';
    void look();
    // What `on` returns becomes the effect's cleanup, which ends the subscription when the address
    // or session changes and when the window closes.
    return service.changed.on(() => version.value++);
  }, [address, session?.token]);

  /** One thing at a time; the answer is told, or why there is none. */
  const act = async (work: () => Promise<string | null>) => {
    // The play and bring rows are disabled while busy, but the buttons for copying, undoing and
    // deleting are not. This line is what stops a second request from those.
    if (busy.value) return;
    busy.value = true;
    notice.value = '';
    // A failed request is turned into a message, so the lines below still run and `busy` is
    // cleared. Otherwise the window would accept nothing more.
    const told = await work().catch((error: unknown) => {
      console.warn('[online] the realm could not be asked:', error);
      return t('account.refusal.server');
    });
    // Work that closes the window, as a successful `play` does, ends here: there is no notice left
    // to fill and no list to reload.
    if (!alive.current) return;
    busy.value = false;
    notice.value = told ?? '';
    // The list is reloaded after a refusal too, since the characters may differ from what is
    // shown. If the reload is refused as well, its reason replaces the message just set.
    await look();
  };
  const play = ({ id }: RealmCharacter) =>
    act(async () => {
      const opened = await openCharacter(service, id);
      // Only a refusal has an `ok` field; an opened character has none, so its presence alone
      // marks the failure.
      if ('ok' in opened) return refusalText(opened);
      close();
      // A character that has never been saved comes without a save. The key is then left out, and
      // the host gets only the online part.
      host.play(opened.save ? { save: opened.save, online: opened.online } : { online: opened.online });
      return null;
    });
  const ask = async (character: RealmCharacter, what: 'delete' | 'undo') => {
    const { name, id } = character;
    const title = t(`menu.realm.${what}Ask`, { name });
    const buttons = [t(`menu.realm.${what}Yes`), t('keys.cancel')];
    // The box answers with the position of the pressed button: 0 is the confirmation, and anything
    // else changes nothing. The question comes before `act`, so `busy` is not held while the
    // player thinks.
    if ((await messageBox(t(`menu.realm.${what}Body`, { name }), { title, buttons })) !== 0) return;
    await act(async () => {
      const answer = await service.ask(what === 'undo' ? 'undoBring' : 'delete', { id });
      return answer.ok
        ? t(`menu.realm.${what === 'undo' ? 'undone' : 'deleted'}`, { name })
        : refusalText(answer);
    });
  };
  const copy = ({ id, name }: RealmCharacter) =>
    act(async () => {
      const answer = await service.ask('copy', { id });
      if (!answer.ok) return refusalText(answer);
      // readSave takes text, so the save from the answer is turned back into JSON first. A save
      // that cannot be read is reported by its fault and not stored.
      const read = readSave(JSON.stringify(answer['save']));
      if (!read.ok) return t(`menu.save.${read.fault}`);
      // The copy goes into the slot that freeSlot names, not into one that the player picks.
      saveGame.slots.put(saveGame.slots.freeSlot(), read.save);
      return t('menu.realm.copied', { name });
    });
  const bring = ({ slot, info }: SlotEntry) =>
    act(async () => {
      // The list holds only a summary, so the full save is read from its slot now. Nothing here
      // removes it: the local save stays after the character has been brought in.
      const read = saveGame.slots.read(slot);
      if (!read.ok || !info) return t('menu.save.broken');
      const { name, level } = info;
      const answer = await service.ask('bring', {
        name,
        level,
        save: read.save,
        origin: await originOf(read.save),
      });
      return answer.ok ? t('menu.realm.broughtIn', { name }) : refusalText(answer);
    });

  // Slots without a summary are left out, as there would be no name to show. The list is taken
  // anew at each render, so a character just copied out of the realm turns up among the saves.
  const saves = saveGame.slots.list().filter(({ info }) => info);
  return (
    <Window title={t('menu.rail.online')} size="middle" onClose={close} closeLabel={t('menu.home.back')}>
      <div class="realm">
        {notice.value !== '' && (
          <p class="trouble" role="status">
            {notice.value}
          </p>
        )}
        {(!address || moving.value) && (
          <>
            {!address && <p class="message">{t('realm.noService')}</p>}
            <ServiceAddress
              onChange={() => {
                // Hides the form, then redraws. That render picks up the new address, which in
                // turn makes the effect load the list again.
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
            {list.value === null && notice.value === '' && <p>{t('menu.realm.asking')}</p>}
            {list.value?.length === 0 && <p>{t('menu.realm.none')}</p>}
            {list.value?.map((one) => (
              <div class="character" key={one.id}>
                <ActionRow
                  label={`${one.name}, ${t('menu.save.level', { level: one.level })}`}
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
            <Section title={t('realm.rulesTitle')} />
            <p class="rules">{t('menu.rarezi.rules', { skyDay: skyDayWords(Date.now()) })}</p>
            <ActionRow
              label={t('realm.account')}
              value={session.guest ? t('account.card.guestName', { name: session.name }) : session.name}
              onPress={() => showAccountCard(service, () => version.value++)}
            />
          </>
        )}
        {address && (
          <ActionRow
            label={t('menu.rarezi.relay')}
            value={address}
            onPress={() => {
              // Opens or closes the address form while the current address stays in use; it is
              // replaced only when the service accepts another.
              moving.value = !moving.value;
            }}
          />
        )}
      </div>
    </Window>
  );
}

export const showRealm = (host: RealmHost): (() => void) =>
  showWindow((close) => <Realm host={host} close={close} />);
