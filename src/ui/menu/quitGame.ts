/** Quits the game after asking. */

import { messageBox } from '../notify';
import { yesNo } from '../parts/messageBox';
import { t } from '../words';

/** Milliseconds after which the page evidently could not close itself. */
const CLOSE_TIMEOUT_MS = 400;

export async function quitGame(): Promise<void> {
  if ((await messageBox(t('pause.quitConfirm'), { buttons: yesNo(), destroys: true })) !== 0) return;
  window.close();
  // The desktop shell always closes its windows, but maybe not at once.
  if (window.corvelShell) return;
  setTimeout(() => void messageBox(t('menu.about.exitNote')), CLOSE_TIMEOUT_MS);
}
