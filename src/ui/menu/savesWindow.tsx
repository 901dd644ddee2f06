/** The windows for loading and saving. */

import { useSignal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useRef } from 'preact/hooks';
import { type SaveTarget, saveGame } from '../../systems/saves/saveGame';
import { ownKindOf, type SlotEntry } from '../../systems/saves/saveSlots';
import { quoted, sentences } from '../../text/compose';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { KeyButton } from '../parts/keyPrompt';
import { Card, Cards } from '../parts/pieces';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { canBackUp, showBackups } from './backupsWindow';
import { showMoveSaves } from './moveSavesWindow';
import { askSaveName } from './saveName';
import { orderedSaves, SavesOrder, type SavesView } from './saveOrder';
import { SaveTile, saveLine, slotName } from './saveTile';

/**
 * State and parts shared by both windows: the list of saves, its order, the deletion question, the
 * tile area and the keys in the footer. Each window that calls it has its own list, which changes
 * only through `reload`.
 */
function useSaves() {
  const entries = useSignal(saveGame.slots.list());
  const view = useSignal<SavesView>({ life: null, order: 'newest' });
  // Reads the whole list again. The new value in the signal redraws the tiles, so this must follow
  // every change to the saves.
  const reload = () => {
    entries.value = saveGame.slots.list();
  };
  // Names the save by its quoted title, else by its character, else as unnamed. A broken save has
  // no `info`, hence the empty object, and can be deleted like the others.
  const ask = async (entry: SlotEntry) => {
    const { title, name: character } = entry.info ?? {};
    const name = title ? quoted(title) : character || t('menu.save.unnamed');
    const answer = await messageBox(t('menu.load.deleteBody', { name, slot: slotName(entry) }), {
      title: t('menu.load.deleteTitle'),
      buttons: [t('menu.save.delete'), t('keys.cancel')],
      destroys: true,
    });
    // 0 is the delete button. Cancel gives 1 and closing the box gives -1, and both keep the save.
    if (answer !== 0) return;
    saveGame.remove(entry);
    reload();
  };
  // A ref, because a change of focus needs no redraw: the keys read it only when pressed.
  const focused = useRef<number | null>(null);
  // Focus may land on either button of a tile, so the slot is looked up on the surrounding
  // element. Focus within the tile area but outside a save gives null. The footer lies outside
  // this area, so moving there keeps the last save.
  const note = ({ target }: Event) => {
    const slot = (target as Element).closest<HTMLElement>('[data-slot]')?.dataset['slot'];
    focused.current = slot === undefined ? null : Number(slot);
  };
  // Searches the current list by slot rather than keeping the entry, so a deleted save is no
  // longer found and a renamed one has its new `info`.
  const litEntry = () => entries.value.find(({ slot }) => slot === focused.current);
  return {
    entries,
    /** Filtered and sorted. */
    shown: orderedSaves(entries.value, view.value),
    order: <SavesOrder entries={entries.value} view={view} />,
    ask,
    look: reload,
    // The focus handler sits on the wrapper and hears the focus of everything inside, since
    // `focusin` bubbles.
    tiles: (children: ComponentChildren) => (
      <div onFocusIn={note}>
        <Cards width={24}>{children}</Cards>
      </div>
    ),
    /** Actions for the save that has, or last had, the focus. */
    keys: (
      <>
        <KeyButton
          does="rename"
          label={t('menu.save.rename')}
          onPress={() => {
            // Renaming needs `info`, so the key does nothing on a broken save.
            const entry = litEntry();
            if (entry?.info) askSaveName(entry.slot, entry.info, reload);
          }}
        />
        <KeyButton
          does="remove"
          label={t('menu.save.delete')}
          onPress={() => {
            // Unlike renaming, deletion also works for a broken save.
            const entry = litEntry();
            if (entry) void ask(entry);
          }}
        />
      </>
    ),
  };
}

/** Explains why a save cannot be loaded. It stays in its slot. */
function showFault(entry: SlotEntry): void {
  void messageBox(t(`menu.save.${entry.fault ?? 'foreign'}`), { title: t('menu.save.broken') });
}

/**
 * Lists all saves, autosaves and broken ones included. The windows for moving saves and for
 * backups get `look`, with which they can refresh this list.
 */
function LoadWindow(props: { close(): void; onLoad(entry: SlotEntry): void }) {
  const { entries, shown, order, ask, look, tiles, keys } = useSaves();
  return (
    <Window
      title={t('menu.rail.load')}
      size="large"
      onClose={props.close}
      footer={
        <>
          <Button onPress={() => showMoveSaves(look)}>{t('menu.transfer.title')}</Button>
          {canBackUp() && <Button onPress={() => showBackups(look)}>{t('menu.cloud.title')}</Button>}
          {entries.value.length > 0 && keys}
        </>
      }
    >
      {entries.value.length === 0 && (
        <p class="message">{sentences(t('menu.saves.none'), t('menu.load.noneHint'))}</p>
      )}
      {order}
      {tiles(
        shown.map((entry, index) => (
          <SaveTile
            key={entry.slot}
            entry={entry}
            first={index === 0}
            onDelete={() => ask(entry)}
            onPress={() => {
              // A broken save only gets an explanation, and the window stays open for another
              // choice.
              if (!entry.info) {
                showFault(entry);
                return;
              }
              // This window closes before the load is handed over, so whatever `onLoad` shows does
              // not lie beneath it.
              props.close();
              props.onLoad(entry);
            }}
          />
        )),
      )}
    </Window>
  );
}

/**
 * Offers a new slot first and then the saves that may be replaced. A new save is written at once,
 * while replacing one asks first.
 */
function SaveWindow(props: { close(): void; onSaved(): void }) {
  const { shown, order, ask, tiles, keys } = useSaves();
  const write = (target: SaveTarget) => {
    const result = saveGame.save(target);
    // A refused save leaves the window open, so the player can pick another slot or delete
    // something.
    if (!result.ok) {
      void messageBox(t(result.reason), { title: t('menu.rail.save') });
      return;
    }
    props.close();
    props.onSaved();
  };
  // The question quotes the save by `saveLine`, so it has the same names as the tile that was
  // pressed.
  const replace = async (entry: SlotEntry) => {
    const answer = await messageBox(t('menu.save.overwrites', { line: saveLine(entry) }), {
      title: t('menu.save.overwrite'),
      buttons: [t('menu.save.overwrite'), t('keys.cancel')],
      destroys: true,
    });
    if (answer === 0) write(entry);
  };
  // Only for the card's title: the card passes 'new' to `write`, not this number.
  const free = saveGame.slots.freeSlot();
  // Autosave slots are not offered, because the next autosaves would overwrite them.
  const own = shown.filter((entry) => ownKindOf(entry) !== 'auto');
  // The keys act on a save, so the footer stays empty while there is none to act on.
  return (
    <Window title={t('menu.rail.save')} size="large" onClose={props.close} footer={own.length > 0 && keys}>
      {order}
      {tiles(
        <>
          <Card title={t('menu.save.newSlot', { slot: free })} first onPress={() => write('new')} />
          {own.map((entry) => (
            <SaveTile
              key={entry.slot}
              entry={entry}
              first={false}
              onPress={() => replace(entry)}
              onDelete={() => ask(entry)}
            />
          ))}
        </>,
      )}
    </Window>
  );
}

export const showLoadWindow = (onLoad: (entry: SlotEntry) => void): (() => void) =>
  showWindow((close) => <LoadWindow close={close} onLoad={onLoad} />);

export const showSaveWindow = (onSaved: () => void): (() => void) =>
  showWindow((close) => <SaveWindow close={close} onSaved={onSaved} />);
