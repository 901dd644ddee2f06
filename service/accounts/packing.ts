/** Saves are stored compressed, up to a limit for each account. */

import { promisify } from 'node:util';
import { gunzip, gzip } from 'node:zlib';
import type { UnknownRecord } from '../../src/core/loose';
import type { Query } from '../database/database';
import { Refusal } from './requests';
import { readSection } from './saveReader';

const pack = promisify(gzip) as (text: string, options: { level: number }) => Promise<Buffer>;
const unpack = promisify(gunzip) as (body: Buffer) => Promise<Buffer>;

/** Whole saves that were compressed when they were read, by the summaries that the handlers get. */
const packed = new WeakMap<UnknownRecord, Buffer>();

export function notePacked(summary: UnknownRecord, whole: Uint8Array): void {
  packed.set(summary, Buffer.from(whole));
}

export const packSave = async (save: UnknownRecord): Promise<Buffer> =>
  packed.get(save) ?? pack(JSON.stringify(save), { level: 1 });

/** JSON that is sent as it was stored: parsing and writing a large save would take long. */
export class StoredJson {
  constructor(readonly text: string) {}
}

export const unpackSave = async (body: Buffer): Promise<StoredJson> =>
  new StoredJson((await unpack(body)).toString('utf8'));

export function replyText(reply: UnknownRecord): string {
  const stored = Object.entries(reply).filter(([, value]) => value instanceof StoredJson);
  const rest = JSON.stringify({ ...reply, ...Object.fromEntries(stored.map(([name]) => [name, undefined])) });
  const parts = stored.map(([name, value]) => `,"${name}":${(value as StoredJson).text}`);
  return `${rest.slice(0, -1)}${parts.join('')}}`;
}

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

export async function savedBody(
  { sql }: { readonly sql: Query },
  character: string,
): Promise<StoredJson | null> {
  const [save] = await sql<{ body: Buffer }[]>`select body from saves where character = ${character}`;
  return save ? unpackSave(save.body) : null;
}

/** One section of the character's save. */
export async function savedSection(
  { sql }: { readonly sql: Query },
  character: string,
  name: string,
): Promise<unknown> {
  const [save] = await sql<{ body: Buffer }[]>`select body from saves where character = ${character}`;
  return save && readSection(save.body, name);
}
