/**
 * `releases.json`: all releases in one text, with a signature over it. The text has the digests of all files, so the
 * signature covers them too.
 */

import { createPublicKey, verify } from 'node:crypto';

export const LIST_FILE = 'releases.json';

/** `key` is the public key that this copy trusts; null if it accepts unsigned lists. Throws if the list is invalid. */
export function readReleaseList(bytes: Uint8Array, key: string | null): readonly unknown[] {
  const { list, signature } = JSON.parse(Buffer.from(bytes).toString('utf8')) as Readonly<
    Record<string, unknown>
  >;
  if (typeof list !== 'string') throw new Error('no list of releases');
  if (key !== null) {
    const publicKey = createPublicKey({ key: Buffer.from(key, 'base64'), format: 'der', type: 'spki' });
    const signed = Buffer.from(String(signature ?? ''), 'base64');
    if (!verify(null, Buffer.from(list), publicKey, signed))
      throw new Error('the list of releases is not signed with the key of this copy');
  }
  const releases: unknown = JSON.parse(list);
  if (!Array.isArray(releases)) throw new Error('no list of releases');
  return releases;
}
