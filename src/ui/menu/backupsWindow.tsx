/** Backups of saves on the service: upload, download and delete. */

import { useSignal } from '@preact/signals';
import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import { accountClient as service } from '../../net/account/accountClient';
import { refusalText } from '../../net/account/accountService';
import {
  type Backup,
  type BackupRows,
  listBackups,
  matchBackups,
  nextBackup,
} from '../../net/account/backups';
import { saveGame } from '../../systems/saves/saveGame';
import { readSave, type SaveInfo, type SlotEntry } from '../../systems/saves/saveSlots';
import { labelled, withMore } from '../../text/compose';
import { listText } from '../../text/textManager';
import { messageBox } from '../notify';
import { GuestNote, useIsGuest } from '../online/guestNote';
import { Button } from '../parts/button';
import { NoticeLine, useNotice } from '../parts/notice';
import { ActionRow, Section } from '../parts/rows';
import { focusFirst, Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { agoText } from './ago';

/**
 * One save in a local slot, together with the state of its backup.
 */
type Row = BackupRows['here'][number];

/**
 * An empty title counts as no title, so the character's name and level stand in for it.
 */
const nameOf = ({ title, name, level }: SaveInfo): string =>
  title || withMore(name, t('menu.save.level', { level }));
const when = ({ savedAt }: SaveInfo): string => agoText(savedAt, Date.now());

/**
 * These two states have a text that mentions the backup's age. The kinds 'none' and 'wait' are
 * used directly as the last part of the text key.
 */
const STATE = { saved: 'menu.cloud.savedWhen', newer: 'menu.cloud.newerWhen' } as const;
const stateText = ({ state }: Row): string =>
  state.kind === 'none' || state.kind === 'wait'
    ? t(`menu.cloud.${state.kind}`)
    : t(STATE[state.kind], { when: when(state.backup.info) });

/**
 * The body describes the backup, not the local save. `messageBox` answers with the index of a
 * button, and `yes` comes first, so a result other than 0 means no.
 */
async function sure(question: string, { info }: Backup, yes: string): Promise<boolean> {
  const buttons = [yes, t('keys.cancel')];
  const body = listText([nameOf(info), info.place, when(info)]);
  return (await messageBox(body, { title: question, buttons, destroys: true })) === 0;
}

function BackupsWindow({ close }: { close(): void }) {
  const isGuest = useIsGuest();
  // Null means that no list has arrived yet, which differs from an empty list: the window shows
  // the asking text instead of the note.
  const backups = useSignal<readonly Backup[] | null>(null);
  const notice = useNotice();
  const busy = useSignal(false);
  const reload = async () => {
    const answer = await listBackups(service);
    // A refusal is an object with an `ok` field, while a list of backups is an array without one.
    // After a refusal the previous list stays on screen.
    if ('ok' in answer) notice.refuse(refusalText(answer));
    else backups.value = answer;
  };
  useEffect(() => void reload(), []);
  // Focus moves to the list once it has loaded.
  const body = useRef<HTMLDivElement>(null);
  // The dependency is a boolean, so this runs on mount and again when the first list arrives.
  // Later reloads replace the list without moving the focus.
  useLayoutEffect(() => focusFirst(body.current), [backups.value !== null]);

  /** Runs one request at a time, and shows its result. Null means success. */
  const act = async (work: () => Promise<string | null>) => {
    // The buttons for restoring and deleting are not disabled during a request, so this check is
    // what drops a second press.
    if (busy.value) return;
    busy.value = true;
    notice.say(t('menu.cloud.busy'));
    // Success gives an empty text, which replaces the busy message. `work` reports failures as
    // returned text.
    notice.say((await work()) ?? '');
    busy.value = false;
    // The list is fetched again after a failure too, so that the rows follow what the service
    // holds now.
    await reload();
  };
  const backUp = async (row: Row) => {
    const { entry, state } = row;
    // `key` names the backup to write. `replaces` is the backup that would be lost by it, if there
    // is one.
    const { key, replaces } = nextBackup(row);
    const question = t(state.kind === 'newer' ? 'menu.cloud.replaceNewer' : 'menu.cloud.deleteBackupAsk');
    // Without a backup to replace, nothing is lost and the upload starts at once. Otherwise the
    // player sees the old backup's details first.
    if (replaces && !(await sure(question, replaces, t('menu.save.overwrite')))) return;
    await act(async () => {
      // The slot is read only after the player agreed, so the upload has the save as it is at that
      // moment. A slot that cannot be read sends no request and shows its fault.
      const read = saveGame.slots.read(entry.slot);
      if (!read.ok) return t(`menu.save.${read.fault}`);
      const answer = await service.ask('backUp', { key, save: read.save });
      return answer.ok ? null : labelled(t('menu.cloud.bad'), refusalText(answer));
    });
  };
  /** Downloads over the save that the player agreed to replace, or into a free slot. */
  const fetchInto = (old: SlotEntry | null, { key }: Backup) =>
    act(async () => {
      const answer = await service.ask('backup', { key });
      if (!answer.ok) return refusalText(answer);
      // `readSave` works on text, so the received object is turned back into JSON. The checks it
      // makes come before a slot is written, and a fault leaves the local saves as they were.
      const read = readSave(JSON.stringify(answer['save']));
      if (!read.ok) return t(`menu.save.${read.fault}`);
      try {
        const { slots } = saveGame;
        const { save } = read;
        // The player agreed to lose the save that was listed. If the slot has changed since then,
        // the download goes to a free slot instead, and the newer content stays.
        if (old && slots.isUnchanged(old)) slots.put(old.slot, save);
        // The next autosaves must not replace a downloaded autosave.
        else slots.put(slots.freeSlot(), { ...save, info: { ...save.info, kept: true } });
        return null;
      } catch (error) {
        // Finding a slot or writing to it can throw. Turning that into a text lets `act` go on to
        // clear `busy` and reload the list.
        console.error('[save] the backup does not fit here:', error);
        return t('menu.cloud.noRoom');
      }
    });
  const restore = async ({ entry }: Row, backup: Backup) => {
    // The entry is passed on as the save to replace. Downloads from the lower list pass null and
    // need no question, since they go to a free slot.
    if (await sure(t('menu.cloud.replaceWithBackup'), backup, t('menu.cloud.restoreBackup')))
      await fetchInto(entry, backup);
  };
  const remove = async (backup: Backup) => {
    if (await sure(t('menu.cloud.deleteBackupAsk'), backup, t('menu.cloud.deleteBackup')))
      await act(async () => {
        const answer = await service.ask('deleteBackup', { key: backup.key });
        return answer.ok ? null : refusalText(answer);
      });
  };

  // The local slots are listed again on each render, so a finished download shows up once the
  // reloaded backups redraw the window. While the backups are null, `rows` is null too and no list
  // is drawn.
  const rows = backups.value && matchBackups(saveGame.slots.list(), backups.value);
  return (
    <Window title={t('menu.cloud.title')} size="middle" onClose={close}>
      <NoticeLine of={notice} or={rows ? t('menu.cloud.note') : t('menu.realm.asking')} />
      <GuestNote why={t('account.refusal.savesNeedAccount')} />
      <div ref={body}>
        {rows?.here.map((row, index) => {
          // Kinds other than 'none' carry a `backup`, so a delete button can be offered. Restoring
          // is offered for them too, except for 'saved'.
          const { entry, state } = row;
          return (
            <div key={entry.slot}>
              <ActionRow
                first={index === 0}
                label={nameOf(entry.info)}
                note={`${entry.info.place} · ${when(entry.info)} · ${stateText(row)}`}
                value={t(state.kind === 'none' ? 'menu.cloud.backUp' : 'menu.cloud.backUpAgain')}
                disabled={busy.value || isGuest}
                onPress={() => void backUp(row)}
              />
              {state.kind !== 'none' && (
                <div class="acts">
                  {state.kind !== 'saved' && (
                    <Button onPress={() => void restore(row, state.backup)}>
                      {t('menu.cloud.restoreBackup')}
                    </Button>
                  )}
                  <Button onPress={() => void remove(state.backup)}>{t('menu.cloud.deleteBackup')}</Button>
                </div>
              )}
            </div>
          );
        })}
        {rows && rows.elsewhere.length > 0 && (
          <>
            <Section title={t('menu.cloud.onlyInBackup', { n: rows.elsewhere.length })} />
            <p class="message">{t('menu.cloud.downloadHint')}</p>
            {rows.elsewhere.map((backup) => (
              <div key={backup.key}>
                <ActionRow
                  label={nameOf(backup.info)}
                  note={`${backup.info.place} · ${t('menu.cloud.onlyWhen', { when: when(backup.info) })}`}
                  value={t('menu.cloud.download')}
                  disabled={busy.value}
                  onPress={() => void fetchInto(null, backup)}
                />
                <div class="acts">
                  <Button onPress={() => void remove(backup)}>{t('menu.cloud.deleteBackup')}</Button>
                </div>
              </div>
            ))}
          </>
        )}
      </div>
    </Window>
  );
}

/** Backups need an account. */
export const canBackUp = (): boolean => service.address !== null && service.session !== null;

/**
 * `onClose` goes to `showWindow`, separately from the `close` function that the window itself
 * uses.
 */
export const showBackups = (onClose: () => void): (() => void) =>
  showWindow((close) => <BackupsWindow close={close} />, onClose);
