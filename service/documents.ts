/**
 * Terms and privacy notice that a player accepts: the texts that come with the service, or the host's own.
 */

import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { Documents } from './accounts/requests';
import privacyText from './documents/privacy.txt?raw';
import termsText from './documents/terms.txt?raw';

/** `folder` holds a terms.txt and a privacy.txt. */
export function documentsFrom(folder?: string): Documents {
  const read = (name: string, usual: string) =>
    folder === undefined ? usual : readFileSync(path.join(folder, name), 'utf8');
  const terms = read('terms.txt', termsText).trim();
  const privacy = read('privacy.txt', privacyText).trim();
  const revision = createHash('sha256')
    .update(JSON.stringify([terms, privacy]))
    .digest('base64url')
    .slice(0, 16);
  return { terms, privacy, revision };
}
