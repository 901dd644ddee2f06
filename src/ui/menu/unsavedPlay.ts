/** Asks before the player leaves a running game with unsaved progress, and offers to save. */

import { saveGame } from '../../systems/saves/saveGame';
import { screenshotTaken } from '../../systems/saves/thumbnail';
import { messageBox } from '../notify';
import { t } from '../words';
import { agoText } from './ago';

/** No question within this many milliseconds after a save. */
const JUST_SAVED_MS = 5000;

/** Whether leaving now would lose progress. */
export function hasUnsavedPlay(): boolean {
  const { lastSave, hasProgress } = saveGame;
  // A save from the future says nothing: the computer's clock was put back.
  return hasProgress && !(lastSave && Math.abs(Date.now() - lastSave.savedAt) < JUST_SAVED_MS);
}

function lossText(): string {
  const last = saveGame.lastSave;
  if (!last) return t('menu.exit.allLost');
  return t('menu.exit.lostSince', { when: agoText(last.savedAt, Date.now()) });
}

/** Returns true if the player may leave, after saving or without. */
export async function askToLeave(): Promise<boolean> {
  if (!saveGame.hasProgress) return true;
  const answer = await messageBox(lossText(), {
    title: t('menu.exit.title'),
    buttons: [t('menu.exit.save'), t('menu.exit.yes'), t('keys.cancel')],
  });
  if (answer !== 0) return answer === 1;
  const result = saveGame.quickSave();
  if (result.ok) await screenshotTaken();
  else void messageBox(t(result.reason), { title: t('menu.rail.save') });
  return result.ok;
}

/** Returns true if the player agrees to replace the running game with another save. */
export async function askToLoad(): Promise<boolean> {
  if (!hasUnsavedPlay()) return true;
  const answer = await messageBox(lossText(), {
    title: t('menu.rail.load'),
    buttons: [t('menu.rail.load'), t('keys.cancel')],
    destroys: true,
  });
  return answer === 0;
}
