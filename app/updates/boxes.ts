/** Messages shown after the player has asked for updates. */

import type { ShellParts } from '../main/shell';
import type { MessageBox } from '../runtime/runtime';

/**
 * Starts in lower case and ends with a full stop because each use puts it after a dash, as the end
 * of the detail.
 */
const KEPT_FILES = 'your saves, settings and KELTH2 path all stay where they are.';

/**
 * The order counts: messageBox resolves to an index, so 0 means Download and 1 means Later. The
 * cancelId of byHand relies on it.
 */
export const DOWNLOAD_BUTTONS = ['Download', 'Later'] as const;

/**
 * With one button, Enter, Escape and closing the box all give 0, so the result tells the caller
 * nothing.
 */
function info(message: string, detail: string): MessageBox {
  return { type: 'info', message, detail, buttons: ['OK'], defaultId: 0, cancelId: 0 };
}

export const UPDATE_BOXES = {
  alone: info('This copy gets no updates', 'It was made without an address to look for them.'),
  // `type` has to follow the spread, or the 'info' from the helper would replace 'warning'.
  unreachable: (page: string): MessageBox => ({
    ...info('Could not check for updates', `GitHub was unreachable. The releases page is ${page}.`),
    type: 'warning',
  }),
  current: (version: string) => info("You're up to date", `CVO Zuvuvu v${version} is the latest release.`),
  gameDownloading: (version: string, have: string) =>
    info(
      `Version ${version} is downloading`,
      `You have v${have}. Only the files that changed come down, and it plays the next time the game starts - ${KEPT_FILES}`,
    ),
  gameReady: (version: string) =>
    info(
      `Version ${version} is ready`,
      `It plays the next time the game starts, or now from File > Restart to Update - ${KEPT_FILES}`,
    ),
  gameUpdated: (version: string) =>
    info(`Updated to v${version}`, `Only the files that changed came down; Play runs it - ${KEPT_FILES}`),
  installerReady: (version: string) =>
    info(
      `Version ${version} is ready`,
      `It installs when you quit, or now from File > Restart to Update - ${KEPT_FILES}`,
    ),
  installerDownloading: (version: string, have: string) =>
    info(
      `Version ${version} is downloading`,
      `You have v${have}. It installs itself the next time you quit - ${KEPT_FILES}`,
    ),
  // Overrides the single OK button and cancelId, but keeps defaultId 0: Enter chooses Download,
  // while Escape or closing the box gives 1, Later.
  byHand: (version: string, have: string): MessageBox => ({
    ...info(
      `Version ${version} is out`,
      `You have v${have}. Updating is a download and an install-over - ${KEPT_FILES}`,
    ),
    buttons: DOWNLOAD_BUTTONS,
    cancelId: 1,
  }),
};

/** Shows a box over the focused window. */
export function tellBox({ runtime, gameWindow }: ShellParts, box: MessageBox): Promise<number> {
  // The runtime lists the focused window first. With no window open, index 0 is undefined and
  // gameWindow is passed as the parent instead.
  return runtime.messageBox(runtime.windows[0] ?? gameWindow, box);
}
