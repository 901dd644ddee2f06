/** What the parts of the shell share, and as what they know each other. */

import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { frameRateSwitches } from '../lib/frameRate';
import type { Question } from '../lib/kelth2Answers';
import type { LauncherEvent, LauncherState, Transport } from '../lib/launcherState';
import type { DesktopRuntime, MenuItem, ShellWindow, WindowKind } from '../runtime/runtime';
import { ConfigFile } from './config';
import { type FolderAnswer, Probes } from './probes';
import { ServedFolder } from './servedFolder';

/** The launcher while it is open. */
export interface OpenLauncher {
  readonly shell: Shell;
  readonly state: LauncherState;
  readonly window: ShellWindow | null;
  dispatch(event: LauncherEvent): void;
  render(): void;
  /** Shows a dialog; an install waits for its end. */
  dialog<T>(show: () => Promise<T>): Promise<T>;
  /** A look at a folder for the player. Null when one is under way already, or the launcher has gone. */
  judge(question: Question, deadline: number): Promise<FolderAnswer | null>;
  chooseFolder(): Promise<void>;
  useFolder(dir: string): void;
  /** The player wants to play: now, or as soon as no update holds it any more. */
  playWhenFree(): void;
}

/**
 * The update side as the rest of the shell sees it. It tells the launcher what it finds through its `dispatch`, and the
 * game through the update line.
 */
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

/** All but the update side, which itself works on these. */
export interface ShellParts {
  readonly runtime: DesktopRuntime;
  readonly storageRoot: string;
  readonly config: ConfigFile;
  /** The data folder that the game reads now. */
  readonly served: ServedFolder;
  readonly probes: Probes;
  /** Switches of the page engine that this start runs with. */
  readonly frameSwitches: readonly string[];
  readonly env: Readonly<Record<string, string | undefined>>;
  /** The data folder that comes with the game, or null. */
  readonly province: string | null;
  /** The game's built pages. */
  readonly dist: string;
  gameWindow: ShellWindow | null;
  launcher: OpenLauncher | null;
}

export interface Shell extends ShellParts {
  readonly updates: Updates;
}

/** The folder keeps its name whatever the game is called, so that earlier saves stay where they are. */
const STORAGE_FOLDER = 'Corvelline Web';

export function storageRootOf(applicationData: string, env: ShellParts['env']): string {
  return env['CORVEL_USER_DATA'] || path.join(applicationData, STORAGE_FOLDER);
}

export function createParts(runtime: DesktopRuntime, env: ShellParts['env']): ShellParts {
  const storageRoot = storageRootOf(runtime.applicationData, env);
  const { appFolder, packaged } = runtime.facts;
  const besideApp = path.join(appFolder, packaged ? 'province' : path.join('..', 'province'));
  const province = existsSync(besideApp) ? path.resolve(besideApp) : null;
  return {
    runtime,
    storageRoot,
    config: new ConfigFile(storageRoot, province),
    province,
    served: new ServedFolder(),
    probes: new Probes(runtime, path.join(appFolder, 'kelth2Probe.mjs')),
    frameSwitches: frameRateSwitches(storageRoot),
    env,
    dist: path.join(appFolder, packaged ? 'dist' : path.join('..', 'dist')),
    gameWindow: null,
    launcher: null,
  };
}

/** The script that makes the bridge object of a window's page. */
export function bridgeOf(shell: Shell, kind: WindowKind): string {
  return readFileSync(path.join(shell.runtime.facts.appFolder, 'page', `${kind}.js`), 'utf8');
}
