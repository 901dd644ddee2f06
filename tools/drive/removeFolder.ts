import { rmSync } from 'node:fs';

/** Deletes a test's folder. Retries, because a browser may still write for some seconds after its end. */
export function removeFolder(folder: string): void {
  rmSync(folder, { recursive: true, force: true, maxRetries: 30, retryDelay: 50 });
}
