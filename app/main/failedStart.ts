/** Every start that fails ends here: the player reads why in a window, or else in their own browser. */

import type { DesktopRuntime, MessageBox } from '../runtime/runtime';
import { BrowserError, problemOf } from '../runtime/startError';
import { showInPlayersBrowser } from './playersBrowser';

export interface FailedStart {
  /** Null if there is no browser for windows. */
  readonly runtime: Pick<DesktopRuntime, 'messageBox' | 'windows' | 'release'> | null;
  readonly storageRoot: string;
  readonly env: Readonly<Record<string, string | undefined>>;
}

/** Resolves once the player has read it, or nobody will. The caller then ends the application. */
export async function showFailedStart(
  { runtime, storageRoot, env }: FailedStart,
  error: unknown,
): Promise<void> {
  const problem = problemOf(error, storageRoot);
  process.exitCode = 1;
  console.error(`${problem.message}: ${problem.detail}`);
  if (env['CORVEL_HEADLESS']) return;
  const box: MessageBox = { type: 'error', ...problem, buttons: ['Quit'], defaultId: 0, cancelId: 0 };
  // A browser that just failed would fail again.
  if (runtime && (runtime.windows.length > 0 || !(error instanceof BrowserError))) {
    try {
      await runtime.messageBox(runtime.windows[0] ?? null, box);
      return;
    } catch {
      // There is no window, so their browser shows it.
    }
  }
  // The browser may take its time, and the player may try again meanwhile.
  runtime?.release();
  const hasScreen = process.platform !== 'linux' || env['DISPLAY'] || env['WAYLAND_DISPLAY'];
  if (hasScreen) await showInPlayersBrowser(problem);
}
