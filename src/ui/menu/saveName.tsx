/** Asks for a save's name. */

import { useSignal } from '@preact/signals';
import { saveGame } from '../../systems/saves/saveGame';
import { MAX_TITLE_LENGTH, type SaveInfo } from '../../systems/saves/saveSlots';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';

/**
 * The field starts with the present title, or empty with the character's name as its placeholder.
 * That name is only shown: an untouched field passes an empty title to `rename`.
 */
function SaveName(props: { readonly slot: number; readonly info: SaveInfo; close(): void; onNamed(): void }) {
  const { slot, info, close, onNamed } = props;
  const title = useSignal(info.title ?? '');
  // Runs for both the button and the Enter key. The window closes before the attempt, so a failure
  // is reported in a message box of its own. `onNamed` follows in either case, and callers cannot
  // take it as proof of success.
  const name = () => {
    close();
    try {
      saveGame.slots.rename(slot, title.value);
    } catch (error) {
      console.error('[save] the save could not be named:', error);
      void messageBox(t('menu.save.failed'), { title: t('menu.save.rename') });
    }
    onNamed();
  };
  return (
    <Window title={t('menu.save.rename')} size="small" onClose={close}>
      <form
        onSubmit={(event) => {
          // Without this, the browser would submit the form and reload the page.
          event.preventDefault();
          name();
        }}
      >
        <input
          class="choosable field"
          data-first=""
          maxLength={MAX_TITLE_LENGTH}
          aria-label={t('menu.save.rename')}
          placeholder={info.name}
          value={title.value}
          onInput={(event) => (title.value = event.currentTarget.value)}
        />
      </form>
      <div class="buttons" style={{ marginTop: '1rem' }}>
        <Button main onPress={name}>
          {t('menu.save.rename')}
        </Button>
      </div>
    </Window>
  );
}

export const askSaveName = (slot: number, info: SaveInfo, onNamed: () => void): (() => void) =>
  showWindow((close) => <SaveName {...{ slot, info, close, onNamed }} />);
