import { failedBox } from '../lib/shellDialogs';
import type { DesktopRuntime, ShellWindow } from './runtime';

/**
 * Starts what the player asked for and no caller awaits. If it fails, the error is logged and the player reads why:
 * as an unhandled rejection it would end the process, and the game with it.
 */
export function runCommand(
  runtime: Pick<DesktopRuntime, 'messageBox'>,
  window: ShellWindow | null,
  command: () => unknown,
): void {
  const run = async () => command();
  run().catch(async (error: unknown) => {
    console.error('[shell] a command failed:', error);
    // Its browser refuses everything while it closes.
    if (window?.isClosed) return;
    const why = error instanceof Error ? error.message : String(error);
    await runtime.messageBox(window, failedBox(why.replace(/^\[\w+\] /, '')));
  });
}
