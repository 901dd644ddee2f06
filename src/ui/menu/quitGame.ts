/** Out of the game for good, after a question. */

import { messageBox } from '../notify';
import { yesNo } from '../parts/messageBox';
import { t } from '../words';

/** Milliseconds after which a page that cannot close itself is still there. */
const STILL_HERE = 400;

export async function quitGame(): Promise<void> {
  if ((await messageBox(t('pause.quitConfirm'), { buttons: yesNo(), destroys: true })) !== 0) return;
  window.close();
  // The shell closes its windows in any case, if not at once.
  if (window.corvelShell) return;
  setTimeout(() => void messageBox(t('menu.about.exitNote')), STILL_HERE);
}
