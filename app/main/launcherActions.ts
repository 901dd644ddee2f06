/**
 * The actions of the launcher's buttons. The page can only name an action; nothing else that it sends is
 * trusted.
 */

import { JUDGE_DEADLINE_MS, type LauncherEvent, reduce } from '../lib/launcherState';
import { goesAhead, reinstallAsk } from '../lib/shellDialogs';
import { linkOf } from './links';
import { openSavesFolder } from './menu';
import type { RefusedFolder } from './probes';
import type { OpenLauncher } from './shell';

/** Checks an offered folder again, because its drive may have been removed. */
async function takeFolder(
  launcher: OpenLauncher,
  dir: string,
  refuse = (answer: RefusedFolder): unknown => launcher.refuse(answer),
): Promise<void> {
  const answer = await launcher.judge({ op: 'judge', dir }, JUDGE_DEADLINE_MS);
  if (answer === null) return;
  if ('dir' in answer) launcher.useFolder(answer.dir);
  else await refuse(answer);
}

/** One press is enough, even while an update delays Play. */
async function playProvince(launcher: OpenLauncher, province: string): Promise<void> {
  await takeFolder(launcher, province);
  if (launcher.state.setup.dir === province) launcher.playWhenFree();
}

function skipSetup(launcher: OpenLauncher): void {
  const { state, shell } = launcher;
  const event: LauncherEvent = { type: 'skip-setup' };
  if (reduce(state, event).setup.status === state.setup.status) return;
  // If there is a saved folder, the choice is valid for this launch only. What the game stores meanwhile is
  // cleared at the next start that serves the folder again.
  shell.config.change(state.setup.saved ? { kelth2IngestClear: true } : { kelth2InGame: true });
  launcher.dispatch(event);
}

async function reinstall(launcher: OpenLauncher): Promise<void> {
  const { runtime, updates } = launcher.shell;
  const address = updates.ownDownloadUrl();
  if (address === null) return;
  const choice = await launcher.dialog(() => runtime.messageBox(launcher.window, reinstallAsk()));
  if (goesAhead(choice)) runtime.openAddress(address);
}

export async function launcherAction(launcher: OpenLauncher, action: string, arg: unknown): Promise<void> {
  const { shell, state } = launcher;
  const { runtime, updates, config } = shell;
  switch (action) {
    case 'play':
      launcher.dispatch({ type: 'play' });
      return;
    case 'play-now':
      updates.stopStallWatch();
      launcher.dispatch({ type: 'play-now' });
      return;
    case 'download':
      if (state.update.download) runtime.openAddress(state.update.download);
      return;
    case 'skip-setup':
      skipSetup(launcher);
      return;
    case 'use-found': {
      const find = typeof arg === 'number' ? state.setup.found[arg] : undefined;
      if (find) await takeFolder(launcher, find.dir);
      return;
    }
    case 'use-province':
      if (shell.province !== null) await playProvince(launcher, shell.province);
      return;
    case 'retry-saved': {
      const saved = config.kelth2Path;
      if (saved !== null) {
        await takeFolder(launcher, saved, (answer) => launcher.dispatch({ type: 'saved-bad', ...answer }));
      }
      return;
    }
    case 'choose-folder':
      await launcher.chooseFolder();
      return;
    case 'open-saves':
      openSavesFolder(shell);
      return;
    case 'set-update-check':
      updates.setCheckOnLaunch(arg === true);
      return;
    case 'reinstall':
      await reinstall(launcher);
      return;
    case 'open': {
      const address = linkOf(shell.env, arg);
      if (address !== null) runtime.openAddress(address);
    }
  }
}
