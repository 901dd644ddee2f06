/** The game's window. */

import { existsSync, realpathSync } from 'node:fs';
import path from 'node:path';
import { ONLINE_SAVE_PREFIX } from '../../src/core/shell';
import type { GameMessage } from '../bridge/messages';
import { crashedAsk, goesAhead, leaves, UNLOAD_ASK } from '../lib/shellDialogs';
import { runCommand } from '../runtime/runCommand';
import type { ShellWindow, Verdict } from '../runtime/runtime';
import { StartError } from '../runtime/startError';
import { GAME_ENTRY } from '../updates/gameFormat';
import { showFailedStart } from './failedStart';
import { lastSavedAt } from './lastSave';
import { isLeaving, markLeaving } from './leaving';
import { buildMenu } from './menu';
import { pageQuestions } from './pageQuestions';
import { readPlace } from './place';
import { GAME_ORIGIN, GAME_URL } from './scheme';
import { bridgeOf, type Shell } from './shell';
import { clearIngestIfPending } from './storedData';

/** The longest time for which the game window waits behind the launcher for its first paint. */
export const GAME_REVEAL_MS = 8000;

/** Only pages shipped with the game may load, because the bridge can read and write the player's saves. */
export function gameNavigationRule(address: string): Verdict {
  if (address.startsWith(GAME_ORIGIN)) return 'go';
  return /^https?:/i.test(address) ? 'browser' : 'stop';
}

export interface GameWindowOptions {
  /** Called once the game is visible, or was closed before, so that the launcher can close. */
  readonly onShown?: () => void;
  /** Parameters for the page, as the query of its URL. */
  readonly query?: string;
}

function noBuild({ dist }: Shell): StartError {
  const detail = `The game build is missing from ${dist}. Build the site at the repository root first: npm run build`;
  return new StartError({ message: 'No build found', detail });
}

/** Without a window the process would go on running and block later starts. */
export async function noGameWindow(shell: Shell, error: unknown): Promise<void> {
  await showFailedStart(shell, error);
  shell.runtime.quit();
}

/** For callers without an open window that could report a failure. */
export function openGame(shell: Shell, options?: GameWindowOptions): void {
  createGameWindow(shell, options).catch((error: unknown) => noGameWindow(shell, error));
}

function handleMessage(shell: Shell, window: ShellWindow, message: GameMessage): void {
  if (message === 'came-up') shell.updates.bootDone();
  // After Escape the browser locks the pointer again only after a user action, so this runs as one.
  if (message === 'full-screen') runCommand(shell.runtime, window, () => window.toggleFullScreen());
  if (message === 'relock-pointer') window.run('globalThis.__corvelRelock?.()').catch(() => {});
}

/** The page has crashed; unsaved progress is lost. */
async function offerRestart(shell: Shell, options: GameWindowOptions, saved: Date | null): Promise<void> {
  const choice = await shell.runtime.messageBox(null, crashedAsk(saved));
  if (goesAhead(choice)) openGame(shell, options);
  else shell.runtime.quit();
}

/** Returns true if a version on trial failed and was replaced by the previous one. */
function revertFailedVersion(shell: Shell, window: ShellWindow, reason: 'load' | 'process'): boolean {
  const version = shell.updates.bootFailed();
  if (version === null) return false;
  const what = reason === 'load' ? 'did not load' : 'stopped before it came up';
  console.warn(`[game] v${version} ${what} - the version before it plays again`);
  if (!window.isClosed) void window.load(GAME_URL).catch(() => {});
  return true;
}

/** Resolves after the page's first load. Rejects only if the window could not be opened. */
export async function createGameWindow(
  shell: Shell,
  { onShown, query }: GameWindowOptions = {},
): Promise<void> {
  const { env, updates } = shell;
  if (
    !env['CORVEL_DEV_URL'] &&
    !existsSync(path.join(shell.dist, GAME_ENTRY)) &&
    !updates.siteFile(GAME_ENTRY)
  ) {
    throw noBuild(shell);
  }

  let shown = false;
  let startsAnew = false;
  let asking = false;
  let crashed = false;
  let savedOnlineAt = 0;
  const answer = pageQuestions(shell);
  const reveal = () => {
    if (shown || !window || window.isClosed) return;
    shown = true;
    window.focus();
    onShown?.();
  };
  let window: ShellWindow | null = null;
  const withWindow = (act: (window: ShellWindow) => void) => window && act(window);
  window = await shell.runtime.openWindow({
    kind: 'game',
    title: 'CVO Zuvuvu',
    width: 1280,
    height: 800,
    background: '#111111',
    place: readPlace(shell.config.load().gameWindow),
    bridge: bridgeOf(shell, 'game'),
    navigationRule: gameNavigationRule,
    events: {
      documentStarts() {
        if (existsSync(shell.newestDist)) shell.dist = realpathSync(shell.newestDist);
        shell.served.documentStarts();
        updates.documentStarts();
      },
      firstPaint: reveal,
      loaded() {
        updates.pageLoaded();
        if (shell.served.dir !== null) withWindow((game) => void clearIngestIfPending(shell, game));
      },
      placed: (place) => shell.config.change({ gameWindow: place }),
      failed: (reason) =>
        withWindow((game) => {
          if (revertFailedVersion(shell, game, reason) || reason === 'load') return;
          // A crashed page cannot show a dialog.
          crashed = true;
          game.destroy();
        }),
      closing: () => withWindow(markLeaving),
      async unloadHeld() {
        if (updates.installerTookOver) return true;
        // Asks only once, however often the close button is pressed.
        if (!window || !isLeaving(window) || asking) return false;
        asking = true;
        try {
          return leaves(await shell.runtime.messageBox(window, UNLOAD_ASK));
        } finally {
          asking = false;
        }
      },
      closed() {
        if (shell.gameWindow === window) shell.gameWindow = null;
        // The launcher is still waiting for a visible game.
        const handOver = onShown && !shown ? { onShown } : {};
        // Opens the new window before the runtime notices that none is open.
        if (startsAnew) openGame(shell, { ...handOver, ...(query ? { query } : {}) });
        else if (crashed) {
          const saved = lastSavedAt(shell.storageRoot, savedOnlineAt);
          void offerRestart(shell, handOver, saved).catch(() => shell.runtime.quit());
        }
        // The player has closed it while it loaded. Otherwise the launcher would wait forever.
        else if (window) handOver.onShown?.();
      },
      message: (message) =>
        withWindow((game) => {
          startsAnew ||= message === 'start-anew';
          if (startsAnew) game.destroy();
          else handleMessage(shell, game, message as GameMessage);
        }),
      ask(question, key, value) {
        if (question === 'set' && key.startsWith(ONLINE_SAVE_PREFIX)) savedOnlineAt = Date.now();
        return answer(question, key, value);
      },
    },
  });
  shell.gameWindow = window;
  // Some windows never paint, for example behind others. The launcher must not wait for them.
  if (onShown) setTimeout(reveal, GAME_REVEAL_MS).unref();
  buildMenu(shell);
  updates.bootStarts();
  // The player may have closed it meanwhile.
  await window.load(query ? `${GAME_URL}?${query}` : GAME_URL).catch(() => {});
}
