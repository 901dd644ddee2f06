/** Ids, secrets and passwords. Only digests of secrets reach the database. */

import { createHash, randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';

const derive = promisify(scrypt) as (password: string, salt: Buffer, length: number) => Promise<Buffer>;

export const newId = (): string => randomBytes(9).toString('base64url').replaceAll(/[-_]/g, 'x');
export const newSecret = (): string => randomBytes(32).toString('base64url');

/** Secrets of full length need no salt. */
export const digest = (secret: string): string => createHash('sha256').update(secret).digest('base64url');

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  return `${salt.toString('base64url')}.${(await derive(password, salt, 32)).toString('base64url')}`;
}

const missingPassword = hashPassword(newSecret());

/** Takes the same time if there is no password to compare with. */
export async function isPassword(password: string, kept: string | null | undefined): Promise<boolean> {
  const [salt = '', hash = ''] = (kept ?? (await missingPassword)).split('.');
  const given = await derive(password, Buffer.from(salt, 'base64url'), 32);
  return timingSafeEqual(given, Buffer.from(hash, 'base64url')) && typeof kept === 'string';
}

/** Equal for names that look the same. Keyboards of phones add a space after a word. */
export const nameKey = (name: string): string => name.normalize('NFKC').trim().toLowerCase();
