import { failedBox } from '../lib/shellDialogs';
import type { DesktopRuntime, ShellWindow } from './runtime';

/**
 * Runs a command of the player that no caller awaits. Errors are logged and shown to the player: as an
 * unhandled rejection they would end the process, and the game with it.
 */
export function runCommand(
  runtime: Pick<DesktopRuntime, 'messageBox'>,
  window: ShellWindow | null,
  command: () => unknown,
): void {
  const run = async () => command();
  run().catch(async (error: unknown) => {
    console.error('[shell] a command failed:', error);
    // While a browser closes, all its requests fail.
    if (window?.isClosed) return;
    const why = error instanceof Error ? error.message : String(error);
    await runtime.messageBox(window, failedBox(why.replace(/^\[\w+\] /, '')));
  });
}
