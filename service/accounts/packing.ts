/** Saves are stored compressed, up to a limit for each account. */

import { promisify } from 'node:util';
import { gunzip, gzip } from 'node:zlib';
import type { UnknownRecord } from '../../src/core/loose';
import type { Query } from '../database/database';
import { Refusal } from './requests';

const pack = promisify(gzip) as (text: string, options: { level: number }) => Promise<Buffer>;
const unpack = promisify(gunzip) as (body: Buffer) => Promise<Buffer>;

export const packSave = (save: UnknownRecord): Promise<Buffer> => pack(JSON.stringify(save), { level: 1 });
export const unpackSave = async (body: Buffer): Promise<unknown> =>
  JSON.parse((await unpack(body)).toString('utf8'));

/** Megabytes of compressed saves and backups: at first, more for each hour played, and at most. */
const STORAGE = { guest: 4, member: 32, perHour: 8, most: 512 } as const;

/**
 * Refuses with `code` if the account stores too much. Call after the insert: the refusal undoes it. Anybody can make
 * accounts, so a new one gets little.
 */
export async function checkStorage(sql: Query, account: string, code: string): Promise<void> {
  const [used] = await sql<{ guest: boolean; minutes: number; bytes: number }[]>`
    select guest,
      (select coalesce(sum(minutes_played), 0)::int from characters where account = accounts.id) as minutes,
      (select coalesce(sum(octet_length(body)), 0)::bigint from saves join characters on id = character
        where account = accounts.id)
      + (select coalesce(sum(octet_length(body)), 0)::bigint from backups where account = accounts.id) as bytes
    from accounts where id = ${account}`;
  if (!used) return;
  const { guest, minutes, bytes } = used;
  const free = STORAGE[guest ? 'guest' : 'member'] + (minutes / 60) * STORAGE.perHour;
  if (bytes > Math.min(STORAGE.most, free) * 1024 * 1024) throw new Refusal(code);
}

export async function savedBody({ sql }: { readonly sql: Query }, character: string): Promise<unknown> {
  const [save] = await sql<{ body: Buffer }[]>`select body from saves where character = ${character}`;
  return save ? unpackSave(save.body) : null;
}
