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

/** The oldest major version whose SQL the service can use. */
const MIN_POSTGRES = 14;

/** Name and text of each migration, in the order in which they run. */
const MIGRATIONS: ReadonlyMap<string, string> = new Map(
  Object.entries(
    import.meta.glob<string>('./migrations/*.sql', { query: '?raw', import: 'default', eager: true }),
  )
    .map(([file, text]) => [file.replace(/^.*\//, ''), text] as const)
    .sort(([one], [other]) => (one < other ? -1 : 1)),
);

/** All tables. A table comes after those that it refers to. */
export const TABLES: readonly string[] = [...MIGRATIONS.values()].flatMap((text) =>
  [...text.matchAll(/^create (?:unlogged )?table (\w+)/gm)].map(([, table]) => table!),
);

/** Without migrating. Connects with the first query. */
export const connectTo = (url: string, connections: number): Database =>
  postgres(url, {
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

export async function openDatabase(url: string, connections = 10): Promise<Database> {
  const database = connectTo(url, connections);
  try {
    await migrate(database);
  } catch (error) {
    await database.end({ timeout: 1 });
    throw error;
  }
  return database;
}

async function migrate(database: Database): Promise<void> {
  const [server] = await database<{ version: number }[]>`
    select current_setting('server_version_num')::int / 10000 as version`;
  if (server && server.version < MIN_POSTGRES)
    throw new Error(
      `The database is PostgreSQL ${server.version}. The shared world needs version ${MIN_POSTGRES} or newer.`,
    );
  await database.begin(async (sql) => {
    await lockMigrations(sql);
    await runMigrations(sql);
  });
}

/** Makes all other processes that want to migrate wait until the transaction ends. */
export async function lockMigrations(sql: Query): Promise<void> {
  await sql`select pg_advisory_xact_lock(${MIGRATION_LOCK})`;
}

/** Runs each migration once, or only the named ones. Throws if one of these does not exist. */
export async function runMigrations(
  sql: Query,
  names: readonly string[] = [...MIGRATIONS.keys()],
): Promise<void> {
  await sql`create table if not exists migrations (name text primary key)`;
  const done = new Set((await sql<{ name: string }[]>`select name from migrations`).map(({ name }) => name));
  for (const name of names) {
    if (done.has(name)) continue;
    const text = MIGRATIONS.get(name);
    if (text === undefined) throw new Error('This world was played with a newer version. Update first.');
    await sql.unsafe(text);
    await sql`insert into migrations (name) values (${name})`;
  }
}

/**
 * Whether the database is starting or cannot be reached. Then the request is not at fault and can be retried.
 */
export function isUnavailable(error: unknown): boolean {
  const code = textOf(recordOf(error)['code']);
  return /^(08|57P0|ECONN|CONNECTION_|CONNECT_)/.test(code);
}

/** Whether a service has the world open. One that was killed counts for some seconds more. */
export async function isInUse(database: Database): Promise<boolean> {
  const open = await database`select from relays where until > now()`.catch(() => []);
  return open.length > 0;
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
