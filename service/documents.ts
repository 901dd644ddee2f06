/**
 * Terms and privacy notice that a player accepts: the texts that come with the service, or the host's own.
 */

import { createHash } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import type { Documents } from './accounts/requests';
import privacyText from './documents/privacy.txt?raw';
import termsText from './documents/terms.txt?raw';

/** `folder` holds a terms.txt, a privacy.txt or both. The one that is missing is the usual one. */
export function documentsFrom(folder?: string): Documents {
  const has = (name: string) => folder !== undefined && existsSync(path.join(folder, name));
  if (folder !== undefined && !has('terms.txt') && !has('privacy.txt'))
    throw new Error(`There is no terms.txt and no privacy.txt in ${folder}.`);
  const read = (name: string, usual: string) =>
    has(name) ? readFileSync(path.join(folder ?? '', name), 'utf8') : usual;
  const terms = read('terms.txt', termsText).trim();
  const privacy = read('privacy.txt', privacyText).trim();
  const revision = createHash('sha256')
    .update(JSON.stringify([terms, privacy]))
    .digest('base64url')
    .slice(0, 16);
  return { terms, privacy, revision };
}
