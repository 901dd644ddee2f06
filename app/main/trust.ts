/**
 * The extra certificate key that game windows trust: that of the shared world whose address the player
 * entered. A friend who hosts one has no certificate from an authority.
 */

import { ONLINE_KEY } from '../../src/core/shell';
import { readPref } from '../lib/fileStorage';

/** The browser reads it only at its start, so a new key applies from the next window on. */
export function trustSwitches(storageRoot: string): readonly string[] {
  const key = readPref(storageRoot, ONLINE_KEY) ?? '';
  if (!/^[\w-]{43}$/.test(key)) return [];
  return [`ignore-certificate-errors-spki-list=${Buffer.from(key, 'base64url').toString('base64')}`];
}
