/*
 * Plays several starts within one process, over real sockets in a temporary root. `plays` decides
 * whether the first instance answers as running or as quitting.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { holdInstance } from './instanceLock';

test('a second start ends if a game is running, but waits for one that is quitting', async () => {
  const root = mkdtempSync(path.join(os.tmpdir(), 'corvel-lock-'));
  let plays = true;
  const first = await holdInstance(root, '1.0.0', () => plays);
  expect(await holdInstance(root, '1.0.0', () => true)).toBeNull();
  plays = false;
  const next = holdInstance(root, '1.0.0', () => true);
  // The next start is told `leaving` and asks again every 100 ms until this closes the socket.
  setTimeout(() => first?.close(), 150);
  const held = await next;
  expect(held).not.toBeNull();
  held?.close();
  rmSync(root, { recursive: true });
});
