/**
 * The key that game windows trust although no authority vouches for it: that of the shared world whose address the
 * player has entered. A friend who hosts has no other.
 */

import { ONLINE_KEY } from '../../src/core/shell';
import { createFileStorage } from '../lib/fileStorage';

/** A window trusts what its browser was started with; a new key waits for the next one. */
export function trustSwitches(storageRoot: string): readonly string[] {
  const key = createFileStorage(storageRoot).getItem(ONLINE_KEY) ?? '';
  if (!/^[\w-]{43}$/.test(key)) return [];
  return [`ignore-certificate-errors-spki-list=${Buffer.from(key, 'base64url').toString('base64')}`];
}
