/** Asks for the player's data folder inside the page, when nobody serves one. */

import { useSignal } from '@preact/signals';
import {
  ensureKelth2,
  incompleteKelth2Text,
  type Kelth2State,
  missingKelth2,
  storeKelth2,
} from '../../systems/data/dataSource';
import type { LooseArchive } from '../../systems/data/looseArchive';
import { droppedEntries, pickFolder, walkDroppedEntries } from '../../systems/data/pickedFiles';
import { Button } from '../parts/button';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';

interface PickerProps {
  readonly state: Exclude<Kelth2State, { state: 'ready' }>;
  close(): void;
  onReady(): void;
}

function DataPicker({ state, close, onReady }: PickerProps) {
  const trouble = useSignal(state.state === 'unknown' ? incompleteKelth2Text(state) : '');
  const reading = useSignal(false);

  const take = async (picking: Promise<LooseArchive | null>) => {
    trouble.value = '';
    try {
      const files = await picking;
      if (!files) return;
      const missing = missingKelth2(files);
      if (missing.length > 0) {
        trouble.value = incompleteKelth2Text({ state: 'missing', files: missing });
        return;
      }
      reading.value = true;
      await storeKelth2(files);
      const now = await ensureKelth2();
      if (now.state === 'ready') {
        onReady();
        close();
      } else trouble.value = incompleteKelth2Text(now);
    } catch (error) {
      trouble.value = t('data.readFailed', { error: error instanceof Error ? error.message : String(error) });
    } finally {
      reading.value = false;
    }
  };

  return (
    <Window title={t('data.title')} size="middle" onClose={close}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the button does the same */}
      <div
        class="drop"
        onDragOver={(event) => event.preventDefault()}
        onDrop={(event) => {
          event.preventDefault();
          void take(walkDroppedEntries(droppedEntries(event.dataTransfer)));
        }}
      >
        <p class="message">{t('data.blurb')}</p>
        <Button main first disabled={reading.value} onPress={() => void take(pickFolder())}>
          {t(reading.value ? 'data.reading' : 'data.choose')}
        </Button>
        <p>{t('data.drop')}</p>
        {trouble.value && <p class="trouble">{trouble.value}</p>}
      </div>
    </Window>
  );
}

/** True once there is a data folder that can be played; asks the player for one when there is none. */
export async function ensureDataFolder(): Promise<boolean> {
  const state = await ensureKelth2();
  if (state.state === 'ready') return true;
  return new Promise((answer) => {
    let ready = false;
    showWindow(
      (close) => (
        <DataPicker
          state={state}
          close={close}
          onReady={() => {
            ready = true;
          }}
        />
      ),
      () => answer(ready),
    );
  });
}
