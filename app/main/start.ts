/** The startup sequence: the window comes first, and slow work runs beside it. */

import { checkFolder } from '../lib/checkFolder';
import { directPlay, JUDGE_DEADLINE_MS } from '../lib/launcherState';
import { closeForBox } from '../lib/shellDialogs';
import type { DesktopRuntime } from '../runtime/runtime';
import { createUpdates, type UpdateTimeouts } from '../updates/updates';
import { isNewer } from '../updates/versions';
import { openGame } from './gameWindow';
import { applyGameLanguage } from './language';
import { runLauncher } from './launcher';
import { buildMenu } from './menu';
import type { Preparation } from './preparation';
import { folderAnswer } from './probes';
import { handleCorvel } from './scheme';
import { createParts, type Shell } from './shell';
import { trustSwitches } from './trust';

export interface ShellStartOptions {
  readonly env: Shell['env'];
  readonly timeouts?: UpdateTimeouts;
  /** The launcher waits for it, and then starts the game. */
  readonly preparation?: Preparation | null;
  /** Parameters for the game page when the launcher is skipped, as the query of its URL. */
  readonly query?: string;
}

/**
 * What happens when the last window closes, and when the player starts the application again while it runs. On a Mac it
 * stays without a window, for example to download an update, and makes way for the next start.
 */
function windowRules(shell: Shell) {
  let hasNoWindow = false;
  return {
    allClosed() {
      if (shell.runtime.facts.platform === 'darwin') hasNoWindow = true;
      else shell.runtime.quit();
    },
    /** Focuses the launcher if it is open, otherwise the game. */
    secondStart(version: string): boolean {
      const { runtime, updates } = shell;
      const window = shell.launcher?.window ?? shell.gameWindow ?? runtime.windows[0];
      window?.focus();
      // The player wants to play the new version that they have downloaded.
      if (window && isNewer(version, updates.gameVersion))
        void runtime.messageBox(window, closeForBox(version));
      if (window || !hasNoWindow) return true;
      runtime.quit();
      return false;
    },
  };
}

/** Skips the launcher. With an empty `dir` the game asks for the folder itself. */
async function runDirect(shell: Shell, dir: string, query: string): Promise<void> {
  if (dir !== '') {
    const answer = folderAnswer(
      await shell.probes.ask({ op: 'judge', dir }, { deadline: JUDGE_DEADLINE_MS }),
    );
    if (!('dir' in answer)) {
      // The launcher explains the problem.
      await runLauncher(shell);
      return;
    }
    shell.served.serve(answer.dir);
  }
  shell.config.change({ lastPlayed: shell.updates.gameVersion });
  openGame(shell, { query });
  if (shell.updates.checksEnabled) shell.updates.directStarted();
}

/** Null if another instance uses the same storage root. */
export async function startShell(runtime: DesktopRuntime, wishes: ShellStartOptions): Promise<Shell | null> {
  const parts = createParts(runtime, wishes.env, Boolean(wishes.preparation));
  applyGameLanguage(parts.storageRoot, runtime.facts.locale);
  const menuChanged = () => buildMenu(shell);
  const shell: Shell = Object.assign(parts, { updates: createUpdates(parts, menuChanged, wishes.timeouts) });
  const isFirst = await runtime.start({
    storageRoot: shell.storageRoot,
    engineSwitches: () => [
      ...shell.frameSwitches,
      ...trustSwitches(shell.storageRoot),
      'force_high_performance_gpu',
      // Most of the memory is data of the world, and a frame allocates little, so collecting garbage early is cheap. Older
      // browsers ignore the second flag.
      'js-flags=--max-semi-space-size=4 --memory-saver-mode',
    ],
    serve: (address) => handleCorvel(shell, address),
    ...windowRules(shell),
  });
  if (!isFirst) return null;
  checkFolder(shell.storageRoot);
  runtime.onQuit(() => shell.probes.stopAll());
  shell.updates.open();
  const direct = directPlay(runtime.facts.arguments, {
    ...shell.config.load(),
    kelth2Path: shell.config.kelth2Path,
  });
  if (direct === null || wishes.preparation) await runLauncher(shell, wishes.preparation);
  else await runDirect(shell, direct, wishes.query ?? '');
  return shell;
}
