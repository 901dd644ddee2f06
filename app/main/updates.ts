/**
 * The update side as the rest of the shell sees it. It tells the launcher what it finds through its `dispatch`, and
 * the game through the update line; nothing above asks the network for anything by itself.
 */

import type { Transport } from '../lib/launcherState';
import type { MenuItem } from '../runtime/runtime';
import type { Shell } from './shell';

export interface Updates {
  /** Once, before the first page is served: the version played may be one that was downloaded earlier. */
  open(): void;
  readonly gameVersion: string;
  readonly transport: Transport;
  /** Whether there is anyone to ask at all. */
  readonly hasService: boolean;
  /** Whether anything may be asked without the player's asking. */
  readonly checksEnabled: boolean;
  /** The file behind a path of the game's site, null when that version has none; undefined: the installed files play. */
  siteFile(path: string): string | null | undefined;

  /** The game page asks for a new document: the last moment to let a version take over. */
  documentStarts(): void;
  /** A game window is about to load its page for the first time. */
  bootStarts(): void;
  /** The game page has come up. */
  bootDone(): void;
  /** The game page did not come up. Answers the version that was given up for it, if one was on trial. */
  bootFailed(): string | null;
  /** The game page has loaded, and knows nothing yet of an update that is ready. */
  pageLoaded(): void;
  /** The installer closes the application: no page is asked any more. */
  readonly installerTookOver: boolean;

  launcherOpened(): void;
  directStarted(): void;
  /** Nobody looks at the download any more. */
  stopStallWatch(): void;
  installNow(version: string | null): void;
  setCheckOnLaunch(on: boolean): void;
  /** Where this copy's newest installer is downloaded by hand. */
  ownDownloadUrl(): string | null;
  /** The File menu's items on updates. */
  menuItems(): readonly MenuItem[];
}

/** Says why nothing happens, where the player has asked for something. */
export function sayNoService(shell: Shell): Promise<number> {
  return shell.runtime.messageBox(shell.launcher?.window ?? shell.gameWindow, {
    type: 'info',
    message: 'This copy updates by hand',
    detail:
      'It was built without the address of a release service, so there is nowhere to ask for a newer version.',
    buttons: ['OK'],
    defaultId: 0,
    cancelId: 0,
  });
}

/** For a copy that has nowhere to ask. */
export function updatesOff(shell: Shell): Updates {
  return {
    open() {},
    gameVersion: shell.runtime.facts.appVersion,
    transport: 'notice',
    hasService: false,
    checksEnabled: false,
    siteFile: () => undefined,
    documentStarts() {},
    bootStarts() {},
    bootDone() {},
    bootFailed: () => null,
    pageLoaded() {},
    installerTookOver: false,
    launcherOpened() {},
    directStarted() {},
    stopStallWatch() {},
    installNow() {},
    setCheckOnLaunch(on) {
      // The page has moved its switch already; the view moves it back.
      shell.launcher?.render();
      if (on) void sayNoService(shell);
    },
    ownDownloadUrl: () => null,
    menuItems: () => [],
  };
}
