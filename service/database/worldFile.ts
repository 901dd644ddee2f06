/**
 * A whole world in one file: its database and the service's key. Any version of PostgreSQL can read it.
 *
 * The file is gzipped text. It begins with a header, a line of JSON. Each table follows with a line of JSON, its
 * rows in the text format of COPY, and a line `\.`.
 */

import { createReadStream, createWriteStream } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { createGunzip, createGzip } from 'node:zlib';
import * as v from 'valibot';
import type { Keys } from '../keys';
import { type Database, lockMigrations, type Query, runMigrations, TABLES } from './database';

const HEADER = v.object({
  format: v.literal('shared world 1'),
  migrations: v.array(v.string()),
  keys: v.nullable(v.object({ cert: v.string(), key: v.string() })),
});
type Header = v.InferOutput<typeof HEADER>;
const TABLE = v.object({ table: v.picklist(TABLES), columns: v.array(v.string()) });

/** They only say which processes run now. */
const RUNNING: readonly string[] = ['relays', 'rooms'];
const END = Buffer.from('\\.');
const NEWLINE = Buffer.from('\n');
const DEADLOCK = '40P01';
const MAX_TRIES = 5;

/** A world may be older than this program and lack some, or all. */
async function existingTables(sql: Query): Promise<readonly string[]> {
  const found = await sql<{ name: string }[]>`
    select relname as name from pg_class where relkind = 'r' and relnamespace = current_schema()::regnamespace`;
  return [...TABLES, 'migrations'].filter((table) => found.some(({ name }) => name === table));
}

async function* textOfWorld(sql: Query, keys: Keys | null): AsyncGenerator<string | Buffer> {
  const existing = await existingTables(sql);
  const migrations = existing.includes('migrations')
    ? await sql<{ name: string }[]>`select name from migrations order by name`
    : [];
  const header: Header = { format: 'shared world 1', migrations: migrations.map(({ name }) => name), keys };
  yield `${JSON.stringify(header)}\n`;
  for (const table of TABLES) {
    if (RUNNING.includes(table) || !existing.includes(table)) continue;
    const found = await sql<{ name: string }[]>`
      select attname as name from pg_attribute
      where attrelid = ${table}::regclass and attnum > 0 and not attisdropped and attgenerated = ''
      order by attnum`;
    const columns = found.map(({ name }) => name);
    yield `${JSON.stringify({ table, columns })}\n`;
    yield* await sql`copy ${sql(table)} (${sql(columns)}) to stdout`.readable();
    yield '\\.\n';
  }
}

/** The file appears once it is complete. It holds the service's key, so only its owner may read it. */
async function write(sql: Query, keys: Keys | null, file: string): Promise<void> {
  const unfinished = `${file}.unfinished`;
  try {
    const text = Readable.from(textOfWorld(sql, keys));
    await pipeline(text, createGzip(), createWriteStream(unfinished, { mode: 0o600, flush: true }));
    await rename(unfinished, file);
  } catch (error) {
    await rm(unfinished, { force: true });
    throw error;
  }
}

/** The world as it is at one moment. Players go on meanwhile. */
export async function backUpWorld(database: Database, keys: Keys | null, file: string): Promise<void> {
  await database.begin('isolation level repeatable read read only', (sql) => write(sql, keys, file));
}

async function* linesOf(file: string): AsyncGenerator<Buffer, undefined> {
  const source = createReadStream(file);
  const text = source.pipe(createGunzip());
  source.once('error', (error) => text.destroy(error));
  // One save may be a line of many chunks.
  let begun: Buffer[] = [];
  for await (const chunk of text as AsyncIterable<Buffer>) {
    let from = 0;
    for (let end = chunk.indexOf(10); end >= 0; end = chunk.indexOf(10, from)) {
      yield Buffer.concat([...begun, chunk.subarray(from, end)]);
      begun = [];
      from = end + 1;
    }
    begun.push(chunk.subarray(from));
  }
}

async function* rowsOf(lines: AsyncIterator<Buffer, undefined>): AsyncGenerator<Buffer> {
  for (;;) {
    const { value: line } = await lines.next();
    if (!line) throw new Error('The backup is incomplete.');
    if (line.equals(END)) return;
    yield Buffer.concat([line, NEWLINE]);
  }
}

async function headerOf(lines: AsyncIterator<Buffer, undefined>, file: string): Promise<Header> {
  try {
    return v.parse(HEADER, JSON.parse(String((await lines.next()).value)));
  } catch (error) {
    if (error instanceof Error && 'code' in error && error.code === 'ENOENT') throw error;
    throw new Error(`${file} is not a backup of a shared world.`);
  }
}

/** Throws if the file does not begin like a backup. */
export async function checkWorldFile(file: string): Promise<void> {
  const lines = linesOf(file);
  await headerOf(lines, file).finally(() => lines.return(undefined));
}

async function readTables(sql: Query, lines: AsyncIterator<Buffer, undefined>): Promise<void> {
  for (let line = await lines.next(); line.value; line = await lines.next()) {
    const { table, columns } = v.parse(TABLE, JSON.parse(String(line.value)));
    const rows = await sql`copy ${sql(table)} (${sql(columns)}) from stdin`.writable();
    await pipeline(rowsOf(lines), rows);
  }
  const counted = await sql<{ table: string; column: string }[]>`
    select relname as table, attname as column from pg_attribute join pg_class on pg_class.oid = attrelid
    where attidentity <> '' and relname in ${sql([...TABLES])} and relnamespace = current_schema()::regnamespace`;
  for (const { table, column } of counted)
    await sql`
      select setval(pg_get_serial_sequence(${table}, ${column}), coalesce(max(${sql(column)}), 0) + 1, false)
      from ${sql(table)}`;
}

export interface Restored {
  readonly keys: Keys | null;
  /** The file with the world that was there before; null if it had no accounts. */
  readonly replaced: string | null;
}

/**
 * Replaces the whole world, or nothing if it fails. The world that was there goes to the file `replaced` first, with
 * the `current` keys. Services that use the database go on: their players are disconnected, and come back.
 */
export async function restoreWorld(
  database: Database,
  file: string,
  current: Keys | null,
  replaced: string,
): Promise<Restored> {
  for (let tries = MAX_TRIES; ; tries--) {
    const lines = linesOf(file);
    try {
      const { migrations, keys } = await headerOf(lines, file);
      return await database.begin(async (sql) => {
        await lockMigrations(sql);
        await runMigrations(sql);
        const tables = (await existingTables(sql)).join(', ');
        // From here on requests wait, so none is lost between the copy and the end.
        await sql.unsafe(`lock table ${tables}`);
        const played = await sql`select from accounts limit 1`;
        if (played.length > 0) await write(sql, current, replaced);
        // With the views that read them. The migrations create these again.
        await sql.unsafe(`drop table ${tables} cascade`);
        await runMigrations(sql, migrations);
        await readTables(sql, lines);
        await runMigrations(sql);
        return { keys, replaced: played.length > 0 ? replaced : null };
      });
    } catch (error) {
      // A request held one of the tables and waited for another.
      const isDeadlock = error instanceof Error && 'code' in error && error.code === DEADLOCK;
      if (!isDeadlock || tries === 1) throw error;
    } finally {
      await lines.return(undefined);
    }
  }
}
