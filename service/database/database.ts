/**
 * The database stores everything that must last, and its locks order concurrent changes. Any number of
 * processes share it; they also send each other messages through it.
 */

import postgres from 'postgres';
import { isRecord, recordOf, textOf, type UnknownRecord } from '../../src/core/loose';
import { catchErrors } from '../catchErrors';

type Types = { readonly bigint: number; readonly json: unknown };
export type Database = postgres.Sql<Types>;
/** A transaction, or the database itself for a single statement. */
export type Query = postgres.ISql<Types>;

const CHANNEL = 'shared_world';
/** Id of the advisory lock that makes concurrent migrations wait for each other. */
const MIGRATION_LOCK = 7_304_211;

/** Seconds between attempts to reconnect. */
const RECONNECT_DELAY_S = 0.5;

const MIGRATIONS = import.meta.glob<string>('./migrations/*.sql', {
  query: '?raw',
  import: 'default',
  eager: true,
});

export async function openDatabase(url: string, connections = 10): Promise<Database> {
  const database = postgres(url, {
    max: connections,
    // Only names of columns are transformed: JSON that players store keeps its field names.
    transform: { column: { from: postgres.toCamel, to: postgres.fromCamel } },
    onnotice: () => {},
    connect_timeout: 10,
    // The driver's default waits up to 20 seconds, long after the database is back.
    backoff: () => RECONNECT_DELAY_S,
    // Milliseconds and gold stay below 2^53.
    types: {
      bigint: { to: 20, from: [20], parse: Number, serialize: String },
      // Sent as json: jsonb refuses NUL and unpaired surrogates, and a player may have written either.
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

/** Runs each migration once, in the order of their numbers, all in one transaction. */
async function migrate(database: Database): Promise<void> {
  await database.begin(async (sql) => {
    await sql`select pg_advisory_xact_lock(${MIGRATION_LOCK})`;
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

/**
 * Whether the database is starting or cannot be reached. Then the request is not at fault and can be retried.
 */
export function isUnavailable(error: unknown): boolean {
  const code = textOf(recordOf(error)['code']);
  return /^(08|57P0|ECONN|CONNECTION_|CONNECT_)/.test(code);
}

/** Sends a message to every process, including this one. */
export async function publish(sql: Query, message: UnknownRecord): Promise<void> {
  await sql`select pg_notify(${CHANNEL}, ${JSON.stringify(message)})`;
}

/** Notifies a player who is online, on any relay. */
export const notify = (sql: Query, to: string, kind: string, args: UnknownRecord = {}): Promise<void> =>
  publish(sql, { k: 'tell', to, frame: { t: 'notice', kind, args } });

/** Resolves once subscribed. Resubscribes after a lost connection. */
export async function subscribe(database: Database, heard: (message: UnknownRecord) => void): Promise<void> {
  await database.listen(CHANNEL, (text) =>
    catchErrors('a notification', () => {
      const message: unknown = JSON.parse(text);
      if (isRecord(message)) heard(message);
    }),
  );
}
