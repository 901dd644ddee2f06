// Runs the service and restarts it after a crash.
import { spawn } from 'node:child_process';

/**
 * Delay before a restart. It doubles with each crash, and is reset once the service has run for longer than the longest
 * delay.
 */
const [FIRST_DELAY_MS, MAX_DELAY_MS] = [1000, 60_000];

/**
 * Resolves when the service has ended normally, as after Ctrl-C. Rejects if it never opened: a restart would fail as
 * well.
 * The service sends a message once it is open, and ends if this process dies.
 */
export async function runWithRestarts(args, firstDelay = FIRST_DELAY_MS) {
  let hasOpened = false;
  for (let delay = firstDelay; ; delay = Math.min(MAX_DELAY_MS, delay * 2)) {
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
    if (Date.now() - startedAt > MAX_DELAY_MS) delay = firstDelay;
    console.error(`The service ended with ${code ?? signal}. It starts again in ${delay / 1000} s.`);
    await new Promise((resolve) => setTimeout(resolve, delay));
  }
}
