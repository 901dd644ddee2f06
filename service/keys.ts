/** Certificate and key of the service: the host's own files, or a self-signed pair, made once and stored. */

import { createHash, X509Certificate } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { generate } from 'selfsigned';

export interface Keys {
  readonly key: string;
  readonly cert: string;
}

const YEARS = 10;

export function keysFrom(certFile: string, keyFile: string): Keys {
  return { cert: readFileSync(certFile, 'utf8'), key: readFileSync(keyFile, 'utf8') };
}

/**
 * Self-signed: a game trusts it because the address that the player enters contains the key's fingerprint.
 */
export async function ownKeys(folder: string): Promise<Keys> {
  if (!hasKeys(folder)) {
    const now = new Date();
    const { cert, private: key } = await generate([{ name: 'commonName', value: 'localhost' }], {
      keyType: 'ec',
      algorithm: 'sha256',
      notBeforeDate: now,
      notAfterDate: new Date(now.getFullYear() + YEARS, now.getMonth()),
      extensions: [
        {
          name: 'subjectAltName',
          altNames: [
            { type: 2, value: 'localhost' },
            { type: 7, ip: '127.0.0.1' },
          ],
        },
      ],
    });
    storeKeys(folder, { cert, key });
  }
  return keysFrom(...filesIn(folder));
}

const filesIn = (folder: string) => [path.join(folder, 'cert.pem'), path.join(folder, 'key.pem')] as const;

export const hasKeys = (folder: string): boolean => filesIn(folder).every(existsSync);

export function storeKeys(folder: string, { cert, key }: Keys): void {
  const [certFile, keyFile] = filesIn(folder);
  mkdirSync(folder, { recursive: true });
  writeFileSync(keyFile, key, { mode: 0o600 });
  writeFileSync(certFile, cert);
}

/** The fingerprint that a game trusts, and no other key. */
export function fingerprint({ cert }: Keys): string {
  const spki = new X509Certificate(cert).publicKey.export({ type: 'spki', format: 'der' });
  return createHash('sha256').update(spki).digest('base64url');
}
