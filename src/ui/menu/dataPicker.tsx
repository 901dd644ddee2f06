/** Asks for the player's data folder in the page, if no server provides one. */

import { useSignal } from '@preact/signals';
import {
  dropKelth2,
  ensureKelth2,
  incompleteKelth2Text,
  type Kelth2State,
  missingKelth2,
  REQUIRED_KELTH2,
  storeKelth2,
} from '../../systems/data/dataSource';
import type { LooseArchive } from '../../systems/data/looseArchive';
import { droppedEntries, pickFolder, walkDroppedEntries } from '../../systems/data/pickedFiles';
import { Button } from '../parts/button';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';

/**
 * The type shuts out the 'ready' state, so the window opens only when something is missing or
 * wrong. `onReady` reports success and `close` ends the window.
 */
interface PickerProps {
  readonly state: Exclude<Kelth2State, { state: 'ready' }>;
  close(): void;
  onReady(): void;
}

function DataPicker({ state, close, onReady }: PickerProps) {
  // Without any of the files there is no folder yet, and nothing to explain.
  const isNone = state.state === 'missing' && state.files.length === REQUIRED_KELTH2.length;
  // Incomplete data is explained from the start. On a first visit, with all required files
  // missing, the line stays empty.
  const trouble = useSignal(isNone ? '' : incompleteKelth2Text(state));
  // Disables the buttons while data is being stored or replaced. It is not set while the folder
  // chooser is open, so cancelling needs no special care.
  const reading = useSignal(false);

  /** `bring` returns false if the player cancelled or has already seen an error message. */
  const take = async (bring: () => Promise<boolean>) => {
    // The message of an earlier attempt goes away before the new one starts.
    trouble.value = '';
    try {
      // Leaves without touching `trouble`, so a message that `bring` has set stays visible. The
      // `finally` block still runs.
      if (!(await bring())) return;
      // The state is checked anew after the change, and only 'ready' ends the window. Otherwise it
      // stays open with the reason.
      const now = await ensureKelth2();
      if (now.state === 'ready') {
        // `onReady` must come before `close`: closing makes `ensureDataFolder` answer with the
        // flag that `onReady` sets. In the other order it would answer false.
        onReady();
        close();
      } else trouble.value = incompleteKelth2Text(now);
    } catch (error) {
      trouble.value = t('data.readFailed', { error: error instanceof Error ? error.message : String(error) });
    } finally {
      reading.value = false;
    }
  };
  // Takes a promise that is already running. The chooser and the dropped entries are thus
  // requested directly in the event handler, which matters because browsers tie choosers to a
  // user's action and empty the drop data after the event.
  const takeFiles = (picking: Promise<LooseArchive | null>) =>
    take(async () => {
      const files = await picking;
      if (!files) return false;
      // The files are checked before they are stored, so a folder that lacks required files does
      // not reach `storeKelth2`.
      const missing = missingKelth2(files);
      if (missing.length > 0) {
        trouble.value = incompleteKelth2Text({ state: 'missing', files: missing });
        return false;
      }
      reading.value = true;
      await storeKelth2(files);
      return true;
    });
  // The shell may not offer this, and then the second button is not drawn.
  const province = window.corvelShell?.playProvince;

  return (
    <Window title={t('data.title')} size="middle" onClose={close}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the button does the same */}
      <div
        class="drop"
        onDragOver={(event) => event.preventDefault()}
        onDrop={(event) => {
          // Without this the browser would handle the dropped files itself, for example by opening
          // one.
          event.preventDefault();
          void takeFiles(walkDroppedEntries(droppedEntries(event.dataTransfer)));
        }}
      >
        <p class="message">{t('data.blurb')}</p>
        <Button main first disabled={reading.value} onPress={() => void takeFiles(pickFolder())}>
          {t(reading.value ? 'data.reading' : 'data.choose')}
        </Button>
        <p>{t('data.drop')}</p>
        {province && (
          <Button
            disabled={reading.value}
            onPress={() =>
              void take(async () => {
                reading.value = true;
                province();
                await dropKelth2();
                // Hands over to the check in `take`, which decides whether the window can close.
                return true;
              })
            }
          >
            {t('data.province')}
          </Button>
        )}
        {trouble.value && <p class="trouble">{trouble.value}</p>}
      </div>
    </Window>
  );
}

/** Resolves to true once there is a usable data folder. Asks the player for one if there is none. */
export async function ensureDataFolder(): Promise<boolean> {
  const state = await ensureKelth2();
  if (state.state === 'ready') return true;
  return new Promise((answer) => {
    // Stays false unless the picker reports success, so closing the window by hand resolves the
    // promise to false.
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
