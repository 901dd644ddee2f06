/** Shared state and interfaces of the shell's parts. */

import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { frameRateSwitches } from '../lib/frameRate';
import type { Question } from '../lib/kelth2Answers';
import type { LauncherEvent, LauncherState, Transport } from '../lib/launcherState';
import type { DesktopRuntime, MenuItem, ShellWindow, WindowKind } from '../runtime/runtime';
import { ConfigFile } from './config';
import { type FolderAnswer, Probes, type RefusedFolder } from './probes';
import { ServedFolder } from './servedFolder';
import { storageRootOf } from './storageRoot';

/** The open launcher. */
export interface OpenLauncher {
  readonly shell: Shell;
  readonly state: LauncherState;
  readonly window: ShellWindow | null;
  dispatch(event: LauncherEvent): void;
  render(): void;
  /** Shows a dialog. An install waits until it closes. */
  dialog<T>(show: () => Promise<T>): Promise<T>;
  /** Checks a folder for the player. Null if another check is running, or the launcher has closed. */
  judge(question: Question, deadline: number): Promise<FolderAnswer | null>;
  chooseFolder(): Promise<void>;
  useFolder(dir: string): void;
  /** Tells the player why a folder cannot be used. */
  refuse(answer: RefusedFolder): Promise<void>;
  /** Starts the game now, or once no update delays it. */
  playWhenFree(): void;
}

/**
 * The update system as the other parts see it. It reports to the launcher through `dispatch`, and to the game
 * through the update line.
 */
export interface Updates {
  /** Call once, before the first page is served: a downloaded version may be the one to run. */
  open(): void;
  readonly gameVersion: string;
  readonly transport: Transport;
  /** Whether a release service is configured. */
  readonly hasService: boolean;
  /** Whether automatic checks are allowed. */
  readonly checksEnabled: boolean;
  /**
   * The file for a path of the game's pages; null if the running version has none, undefined if the installed
   * files are used.
   */
  siteFile(path: string): string | null | undefined;

  /** The game page requests a new document: the last moment to switch to a new version. */
  documentStarts(): void;
  /** A game window is about to load its page for the first time. */
  bootStarts(): void;
  /** The game page has started successfully. */
  bootDone(): void;
  /** The game page failed to start. Returns the version that was dropped for it, if one was on trial. */
  bootFailed(): string | null;
  /** The game page has loaded, and must be notified again of an update that is ready. */
  pageLoaded(): void;
  /** A window of this start shows its page: the version works. */
  windowOpened(): void;
  /** The installer is closing the application: pages are no longer asked about unsaved progress. */
  readonly installerTookOver: boolean;

  launcherOpened(): void;
  directStarted(): void;
  /** The launcher no longer waits for the download. */
  stopStallWatch(): void;
  /** With `plays` the game opens after the restart, without the launcher. */
  installNow(version: string | null, plays: boolean): void;
  setCheckOnLaunch(on: boolean): void;
  /** The URL of the newest installer for this copy. */
  ownDownloadUrl(): string | null;
  /** The File menu's entries about updates. */
  menuItems(): readonly MenuItem[];
}

/** Everything except the update system, which uses these parts. */
export interface ShellParts {
  readonly runtime: DesktopRuntime;
  readonly storageRoot: string;
  readonly config: ConfigFile;
  /** The data folder that the game reads. */
  readonly served: ServedFolder;
  readonly probes: Probes;
  /** The browser engine's switches for this run. */
  readonly frameSwitches: readonly string[];
  readonly env: Readonly<Record<string, string | undefined>>;
  /** The included data folder, or null. */
  readonly province: string | null;
  /** The folder with the game's built pages, or a link to it that each build replaces. */
  readonly newestDist: string;
  /** The folder that the page was loaded from. It loads further parts from there. */
  dist: string;
  gameWindow: ShellWindow | null;
  launcher: OpenLauncher | null;
}

export interface Shell extends ShellParts {
  readonly updates: Updates;
}

/** `isPreparing` is whether the province is still being written. */
export function createParts(
  runtime: DesktopRuntime,
  env: ShellParts['env'],
  isPreparing = false,
): ShellParts {
  const storageRoot = storageRootOf(runtime.applicationData, env);
  const { appFolder, packaged } = runtime.facts;
  const besideApp = path.join(appFolder, packaged ? 'province' : path.join('..', 'province'));
  const dist = path.join(appFolder, packaged ? 'dist' : path.join('..', 'dist'));
  const province = isPreparing || existsSync(besideApp) ? path.resolve(besideApp) : null;
  return {
    runtime,
    storageRoot,
    config: new ConfigFile(storageRoot, province),
    province,
    served: new ServedFolder(),
    probes: new Probes(runtime, path.join(appFolder, 'kelth2Probe.mjs')),
    frameSwitches: frameRateSwitches(storageRoot),
    env,
    newestDist: dist,
    dist,
    gameWindow: null,
    launcher: null,
  };
}

/** The script that creates the bridge object in a window's page. */
export function bridgeOf(shell: Shell, kind: WindowKind): string {
  return readFileSync(path.join(shell.runtime.facts.appFolder, 'page', `${kind}.js`), 'utf8');
}
