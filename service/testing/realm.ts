/** A service with a real database for tests, and players who leave after each test. */

import { rmSync } from 'node:fs';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, vi } from 'vitest';
import { textOf } from '../../src/core/loose';
import { RareziSessionClient } from '../../src/net/relay/sessionClient';
import type { Pose } from '../../src/rules/online/frames';
import { socketOver } from '../../tools/drive/onlineLine';
import { ask, newPlayer, type Player, temporaryFolder } from '../../tools/drive/onlinePlayer';
import type { Place } from '../../tools/online/host';
import { type Database, openDatabase } from '../database/database';
import { type OwnPostgres, startOwnPostgres } from '../database/ownPostgres';
import { documentsFrom } from '../documents';
import { type Keys, ownKeys } from '../keys';
import { Service, type ServiceOptions } from '../service';

const folder = temporaryFolder();
export const at = (x: number, z = 0): Pose => ({ x, z, y: 0, a: 0, mv: 1 });

let own: OwnPostgres | null = null;
let keys: Keys;
export let place: Place;
export const running: Service[] = [];
const players: Player[] = [];

/** CORVEL_DATABASE replaces the database that comes with the service. */
export const databaseUrl = (): string => process.env['CORVEL_DATABASE'] ?? own?.url ?? '';

export async function start(more: Partial<ServiceOptions> = {}): Promise<{ service: Service; place: Place }> {
  const service = await Service.start({ database: databaseUrl(), keys, documents: documentsFrom(), ...more });
  running.push(service);
  return { service, place: { address: `https://127.0.0.1:${service.port}`, cert: keys.cert } };
}

let connection: Promise<Database> | null = null;
/** For what no request can show or do. */
export const database = (): Promise<Database> => {
  connection ??= openDatabase(databaseUrl(), 1);
  return connection;
};

/** As if the player had earned this much: the service believes it in the next save. */
export async function trust({ character }: Pick<Player, 'character'>, credit = 100_000): Promise<void> {
  const sql = await database();
  await sql`update characters set credit = ${credit} where id = ${character}`;
}

beforeAll(async () => {
  keys = await ownKeys(folder);
  if (!process.env['CORVEL_DATABASE']) own = await startOwnPostgres(path.join(folder, 'database'));
  ({ place } = await start());
});
afterEach(() => {
  for (const { client } of players.splice(0)) client.leave();
});
afterAll(async () => {
  await Promise.all(running.map((service) => service.stop()));
  await (await connection)?.end();
  await own?.stop();
  rmSync(folder, { recursive: true, force: true });
});

export const until = (look: () => unknown) => vi.waitFor(() => expect(look()).toBeTruthy(), 15_000);

/**
 * The service limits new accounts from one address, so each player gets a loopback address of their own.
 * macOS has only one.
 */
const homeOf = (number: number): string | undefined =>
  process.platform === 'darwin' ? undefined : `127.0.2.${(number % 250) + 1}`;
let joined = 0;

/** `home` is the player's network address. */
export async function join(name: string, where = place, home = homeOf(joined++)): Promise<Player> {
  const player = await newPlayer(where, name, home);
  players.push(player);
  return player;
}

/** For a party's room, while the first connection is in the world. */
export const secondLine = ({ service, character }: Player, where = place): RareziSessionClient =>
  new RareziSessionClient({
    seat: () => service.session && { relay: service.session.relay, token: service.session.token, character },
    openSocket: socketOver(where.cert),
    retryMs: 20,
  });

/** Registers a guest who has played for hours, and lets the new session play their character. */
export async function register({ service, character }: Player): Promise<void> {
  const sql = await database();
  await sql`update characters set minutes_played = 600 where id = ${character}`;
  const documents = textOf((await ask(service, 'documents')).revision);
  const account = { name: `U${character.replace(/\W/g, '').slice(-12)}`, password: 'long enough' };
  await ask(service, 'register', { ...account, terms: true, privacy: true, documents });
  await ask(service, 'play', { id: character });
}
