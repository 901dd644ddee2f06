/** Saves are stored compressed. */

import { promisify } from 'node:util';
import { gunzip, gzip } from 'node:zlib';
import type { UnknownRecord } from '../../src/core/loose';
import type { Query } from '../database/database';

const pack = promisify(gzip) as (text: string, options: { level: number }) => Promise<Buffer>;
const unpack = promisify(gunzip) as (body: Buffer) => Promise<Buffer>;

export const packSave = (save: UnknownRecord): Promise<Buffer> => pack(JSON.stringify(save), { level: 1 });
export const unpackSave = async (body: Buffer): Promise<unknown> =>
  JSON.parse((await unpack(body)).toString('utf8'));

export async function savedBody({ sql }: { readonly sql: Query }, character: string): Promise<unknown> {
  const [save] = await sql<{ body: Buffer }[]>`select body from saves where character = ${character}`;
  return save ? unpackSave(save.body) : null;
}
