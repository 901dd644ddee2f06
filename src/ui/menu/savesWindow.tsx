/** The windows that load a save and write one. */

import { useSignal } from '@preact/signals';
import { saveGame } from '../../systems/saves/saveGame';
import type { SlotEntry } from '../../systems/saves/saveSlots';
import { hudText, messageBox } from '../notify';
import { Button } from '../parts/button';
import { Card, Cards } from '../parts/pieces';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { showMoveSaves } from './moveSavesWindow';
import { SaveTile, slotName } from './saveTile';

function useSaves() {
  const entries = useSignal(saveGame.slots.list());
  const ask = async ({ slot, info }: SlotEntry) => {
    const body = t('menu.load.deleteBody', {
      name: info?.name || t('menu.save.unnamed'),
      slot: slotName(slot),
    });
    const buttons = [t('menu.save.delete'), t('keys.cancel')];
    if ((await messageBox(body, { title: t('menu.load.deleteTitle'), buttons })) !== 0) return;
    saveGame.slots.remove(slot);
    entries.value = saveGame.slots.list();
  };
  const look = () => {
    entries.value = saveGame.slots.list();
  };
  return { entries, ask, look };
}

/** Why a save cannot be played; it stays in its slot. */
function tellFault(entry: SlotEntry): void {
  void messageBox(t(`menu.save.${entry.fault ?? 'foreign'}`), { title: t('menu.save.broken') });
}

function LoadWindow(props: { close(): void; onLoad(entry: SlotEntry): void }) {
  const { entries, ask, look } = useSaves();
  return (
    <Window
      title={t('menu.rail.load')}
      size="large"
      onClose={props.close}
      footer={<Button onPress={() => showMoveSaves(look)}>{t('menu.transfer.title')}</Button>}
    >
      {entries.value.length === 0 && (
        <p class="message">
          {t('menu.saves.none')}. {t('menu.load.noneHint')}
        </p>
      )}
      <Cards width={24}>
        {entries.value.map((entry, index) => (
          <SaveTile
            key={entry.slot}
            entry={entry}
            first={index === 0}
            onDelete={() => ask(entry)}
            onPress={() => {
              if (!entry.info) {
                tellFault(entry);
                return;
              }
              props.close();
              props.onLoad(entry);
            }}
          />
        ))}
      </Cards>
    </Window>
  );
}

function SaveWindow({ close }: { close(): void }) {
  const { entries, ask } = useSaves();
  const write = (slot: number) => {
    const result = saveGame.save(slot);
    if (!result.ok) {
      void messageBox(t(result.reason), { title: t('menu.rail.save') });
      return;
    }
    close();
    hudText(t('menu.save.saved'));
  };
  const replace = async ({ slot, info }: SlotEntry) => {
    const line = info ? `${info.name}, ${info.place}` : t('menu.save.broken');
    const buttons = [t('menu.save.overwrite'), t('keys.cancel')];
    const answer = await messageBox(t('menu.save.overwrites', { slot, line }), {
      title: t('menu.save.overwrite'),
      buttons,
    });
    if (answer === 0) write(slot);
  };
  const free = saveGame.slots.freeSlot();
  return (
    <Window title={t('menu.rail.save')} size="large" onClose={close}>
      <Cards width={24}>
        <Card title={t('menu.save.newSlot', { slot: free })} first onPress={() => write(free)} />
        {entries.value.map((entry) => (
          <SaveTile
            key={entry.slot}
            entry={entry}
            first={false}
            onPress={() => replace(entry)}
            onDelete={() => ask(entry)}
          />
        ))}
      </Cards>
    </Window>
  );
}

export const showLoadWindow = (onLoad: (entry: SlotEntry) => void): (() => void) =>
  showWindow((close) => <LoadWindow close={close} onLoad={onLoad} />);

export const showSaveWindow = (): (() => void) => showWindow((close) => <SaveWindow close={close} />);
