/** What the parts of the shell share. */

import { readFileSync } from 'node:fs';
import path from 'node:path';
import { frameRateSwitches } from '../lib/frameRate';
import type { DesktopRuntime, ShellWindow, WindowKind } from '../runtime/runtime';
import { ConfigFile } from './config';
import type { Launcher } from './launcher';
import { Probes } from './probes';
import { ServedFolder } from './servedFolder';
import type { Updates } from './updates';

export interface Shell {
  readonly runtime: DesktopRuntime;
  readonly storageRoot: string;
  readonly config: ConfigFile;
  /** The data folder that the game reads now. */
  readonly served: ServedFolder;
  readonly probes: Probes;
  updates: Updates;
  /** Switches of the page engine that this start runs with. */
  readonly frameSwitches: readonly string[];
  readonly env: Readonly<Record<string, string | undefined>>;
  /** The game's built pages. */
  readonly dist: string;
  gameWindow: ShellWindow | null;
  launcher: Launcher | null;
}

/** The folder keeps its name whatever the game is called, so that earlier saves stay where they are. */
const STORAGE_FOLDER = 'Corvelline Web';

export function storageRootOf(applicationData: string, env: Shell['env']): string {
  return env['CORVEL_USER_DATA'] || path.join(applicationData, STORAGE_FOLDER);
}

export function createShell(
  runtime: DesktopRuntime,
  env: Shell['env'],
  updates: (shell: Shell) => Updates,
): Shell {
  const storageRoot = storageRootOf(runtime.applicationData, env);
  const { appFolder, packaged } = runtime.facts;
  const shell = {
    runtime,
    storageRoot,
    config: new ConfigFile(storageRoot),
    served: new ServedFolder(),
    probes: new Probes(runtime, path.join(appFolder, 'kelth2Probe.mjs')),
    frameSwitches: frameRateSwitches(storageRoot),
    env,
    dist: path.join(appFolder, packaged ? 'dist' : path.join('..', 'dist')),
    gameWindow: null,
    launcher: null,
  };
  // The update side itself works on the shell.
  return Object.assign(shell, { updates: updates(shell as unknown as Shell) });
}

/** The script that makes the bridge object of a window's page. */
export function bridgeOf(shell: Shell, kind: WindowKind): string {
  return readFileSync(path.join(shell.runtime.facts.appFolder, 'page', `${kind}.js`), 'utf8');
}
