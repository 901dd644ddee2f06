/** The keys of the shared world, for players who are alone: each says why it opens nothing. */

import { actionName } from '../systems/input/controlsConfig';
import { ONLINE_MENU_BUTTONS } from '../systems/input/handButtons';
import { input } from '../systems/input/input';
import { labelled } from '../text/compose';
import { t } from '../text/textManager';
import { hudText } from '../ui/notify';

/** Returns the unsubscribe function. */
export function explainKeysOfOthers(): () => void {
  const stops = ONLINE_MENU_BUTTONS.map((action) =>
    input.onPressed(action, () => hudText(labelled(actionName(action), t('account.refusal.realmNeeded')))),
  );
  return () => {
    for (const stop of stops) stop();
  };
}
