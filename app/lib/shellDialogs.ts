/** Questions before actions that cannot be undone. Escape always cancels. */

import type { MessageBox } from '../runtime/runtime';
import { spokenTime } from '../words';

/** Shown whenever something is installed over this copy. */
export const KEPT_FILES = 'your saves, settings and game files stay where they are.';

/** Enter also stays, so that unsaved progress is not lost by accident. */
export const UNLOAD_ASK: MessageBox = Object.freeze({
  type: 'question',
  message: 'Leave the game?',
  detail: 'Progress since your last save will be lost.',
  buttons: Object.freeze(['Leave', 'Stay']),
  defaultId: 1,
  cancelId: 1,
});

function ask(
  type: MessageBox['type'],
  message: string,
  detail: string,
  buttons: [string, string],
): MessageBox {
  return { type, message, detail, buttons, defaultId: 0, cancelId: 1 };
}

export function restartAsk(version: string): MessageBox {
  const detail =
    'CVO Zuvuvu closes, installs the update and reopens by itself. ' +
    'Save your game first - progress since your last save is lost.';
  return ask('question', `Restart to install v${version}?`, detail, ['Restart', 'Not now']);
}

export function reinstallAsk(): MessageBox {
  const detail = `The newest installer downloads in your browser. Install it over this copy - ${KEPT_FILES}`;
  return ask('question', 'Reinstall CVO Zuvuvu?', detail, ['Download', 'Cancel']);
}

export function installFailedAsk(): MessageBox {
  const detail = `CVO Zuvuvu stays open on this version. Get the installer and run it yourself - ${KEPT_FILES}`;
  return ask('warning', 'The update could not be installed', detail, ['Get the installer', 'Not now']);
}

/** For an update that was installed and does not run on this computer. */
export function notStartedAsk(version: string): MessageBox {
  const detail = `The version before it plays instead. Get the installer and run it yourself - ${KEPT_FILES}`;
  return ask('warning', `Version ${version} did not start`, detail, ['Get the installer', 'Not now']);
}

export function crashedAsk(saved: Date | null): MessageBox {
  const since = saved
    ? `Your last save is of ${spokenTime(saved)}. What came after it is lost.`
    : 'There is no save yet.';
  return ask('error', 'The game has stopped', since, ['Start again', 'Quit']);
}

function tell(type: MessageBox['type'], message: string, detail: string): MessageBox {
  return { type, message, detail, buttons: ['OK'], defaultId: 0, cancelId: 0 };
}

/** `place` is a folder or a web address. */
export function notOpenedBox(place: string): MessageBox {
  return tell('warning', 'That could not be opened', `You find it here: ${place}`);
}

/** For a player who opens a newer version while this one runs. */
export function closeForBox(version: string): MessageBox {
  return tell(
    'info',
    `Close this window to play v${version}`,
    'Save your game first, then start the new version again.',
  );
}

/** For a menu command or key that failed. */
export function failedBox(why: string): MessageBox {
  return tell('warning', 'That did not work', why);
}

/** For a player who has chosen a folder while the game runs. */
export function folderWaitsBox(folder: string): MessageBox {
  return tell('info', 'The game plays from this folder at its next start', folder);
}

/** Two games on the same saves overwrite each other's. A computer that was switched off leaves its mark as well. */
export function otherComputerAsk(computer: string): MessageBox {
  const detail = `Your saves are in use on ${computer}. Close the game there first: each game would overwrite the saves of the other.`;
  const message = 'The game is open on another computer';
  return { ...ask('question', message, detail, ['Quit', 'Play here']), cancelId: 0 };
}

export function playsHere(choice: number): boolean {
  return choice === 1;
}

export function leaves(choice: number): boolean {
  return choice === 0;
}

export function goesAhead(response: number): boolean {
  return response === 0;
}
