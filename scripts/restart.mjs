// Runs the service, and starts it again after a crash.
import { spawn } from 'node:child_process';

/** Milliseconds before the next start. They double with each crash, and begin anew once it has run for as long as the longest. */
const [FIRST_WAIT, LONGEST_WAIT] = [1000, 60_000];

/**
 * Resolves when the service was ended, as by Ctrl-C. Rejects if it has never opened: then another try would fail as well.
 * The service says by a message that it is open, and ends when this process is gone.
 */
export async function keepOpen(args, firstWait = FIRST_WAIT) {
  let hasOpened = false;
  for (let wait = firstWait; ; wait = Math.min(LONGEST_WAIT, wait * 2)) {
    const startedAt = Date.now();
    const child = spawn(process.execPath, args, { stdio: ['inherit', 'inherit', 'inherit', 'ipc'] });
    child.once('message', () => {
      hasOpened = true;
    });
    const [code, signal] = await new Promise((resolve, reject) => {
      child.once('error', reject);
      child.once('close', (...how) => resolve(how));
    });
    if (code === 0) return;
    if (!hasOpened) throw new Error('The service did not open.');
    if (Date.now() - startedAt > LONGEST_WAIT) wait = firstWait;
    console.error(`The service ended with ${code ?? signal}. It starts again in ${wait / 1000} s.`);
    await new Promise((resolve) => setTimeout(resolve, wait));
  }
}
