import { rmSync } from 'node:fs';

/** Removes what a trial has written. On a busy machine a browser writes on for some seconds after its end. */
export function throwAway(folder: string): void {
  rmSync(folder, { recursive: true, force: true, maxRetries: 30, retryDelay: 50 });
}
