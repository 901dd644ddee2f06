/**
 * The database keeps all that must last and decides who may do what at the same moment. Any number of processes share
 * it; what one of them tells the others goes through it, too.
 */

import postgres from 'postgres';
import { isRecord, recordOf, textOf, type UnknownRecord } from '../../src/core/loose';
import { contain } from '../contain';

type Types = { readonly bigint: number; readonly json: unknown };
export type Database = postgres.Sql<Types>;
/** A transaction, or the database itself for a single question. */
export type Query = postgres.ISql<Types>;

const CHANNEL = 'shared_world';
/** Any two that migrate at once wait for each other; the number is this program's own. */
const MIGRATING = 7_304_211;

/** Seconds between two looks whether a database that went away is back. */
const RECONNECTS_AFTER = 0.5;

const MIGRATIONS = import.meta.glob<string>('./migrations/*.sql', {
  query: '?raw',
  import: 'default',
  eager: true,
});

export async function openDatabase(url: string, connections = 10): Promise<Database> {
  const database = postgres(url, {
    max: connections,
    // Names of columns alone: what players own keeps the names of its fields.
    transform: { column: { from: postgres.toCamel, to: postgres.fromCamel } },
    onnotice: () => {},
    connect_timeout: 10,
    // By itself the driver waits up to 20 seconds, and players with it, when the database has long come back.
    backoff: () => RECONNECTS_AFTER,
    // Milliseconds and gold stay below 2^53.
    types: {
      bigint: { to: 20, from: [20], parse: Number, serialize: String },
      // `sql.json` sends jsonb, which refuses a NUL and half a surrogate pair: a player may have written either.
      json: { to: 114, from: [114, 3802], parse: JSON.parse, serialize: JSON.stringify },
    },
  });
  try {
    await migrate(database);
  } catch (error) {
    await database.end({ timeout: 1 });
    throw error;
  }
  return database;
}

/** Each migration runs once, in the order of the numbers, and whole or not at all. */
async function migrate(database: Database): Promise<void> {
  await database.begin(async (sql) => {
    await sql`select pg_advisory_xact_lock(${MIGRATING})`;
    await sql`create table if not exists migrations (name text primary key)`;
    const done = new Set(
      (await sql<{ name: string }[]>`select name from migrations`).map(({ name }) => name),
    );
    for (const [file, text] of Object.entries(MIGRATIONS).sort(([one], [other]) => (one < other ? -1 : 1))) {
      const name = file.replace(/^.*\//, '');
      if (done.has(name)) continue;
      await sql.unsafe(text);
      await sql`insert into migrations (name) values (${name})`;
    }
  });
}

/** Nobody has done anything wrong: the database is on its way up, or cannot be reached. */
export function isUnavailable(error: unknown): boolean {
  const code = textOf(recordOf(error)['code']);
  return /^(08|57P0|ECONN|CONNECTION_|CONNECT_)/.test(code);
}

/** Tells every process, this one too. */
export async function publish(sql: Query, message: UnknownRecord): Promise<void> {
  await sql`select pg_notify(${CHANNEL}, ${JSON.stringify(message)})`;
}

/** Tells somebody who plays, wherever they are. */
export const notify = (sql: Query, to: string, kind: string, args: UnknownRecord = {}): Promise<void> =>
  publish(sql, { k: 'tell', to, frame: { t: 'notice', kind, args } });

/** Settles when it listens; comes back by itself after the line to the database broke. */
export async function subscribe(database: Database, heard: (message: UnknownRecord) => void): Promise<void> {
  await database.listen(CHANNEL, (text) =>
    contain('a notification', () => {
      const message: unknown = JSON.parse(text);
      if (isRecord(message)) heard(message);
    }),
  );
}
