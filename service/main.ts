/**
 * `npm run online`: hosts the shared world on this machine and prints the address that a friend enters. Also writes
 * and restores its backups.
 */

import { networkInterfaces } from 'node:os';
import path from 'node:path';
import { parseArgs } from 'node:util';
import { version } from '../package.json';
import { online } from '../scripts/commands.mjs';
import { worldFolder } from './database/dataFolder';
import { type OwnPostgres, startOwnPostgres } from './database/ownPostgres';
import { documentsFrom } from './documents';
import { fingerprint, keysFrom, ownKeys } from './keys';
import { Service } from './service';
import { backUp, databaseIn, deleteOldWorld, restore, stopUnlessUsed, takeOverOldWorld } from './worldFolder';

const { values, positionals } = parseArgs({ ...online, allowPositionals: true });
const folder = path.resolve(values.folder ?? worldFolder());
/** From the environment: other users of the machine can read a command line, and with it the password. */
const database = values.database ?? process.env['CORVEL_DATABASE'] ?? '';

/** This machine's address in its local network. Friends elsewhere need the one that `--public` names. */
function ownNumber(): string {
  const known = Object.values(networkInterfaces()).flatMap((list) => list ?? []);
  return known.find(({ family, internal }) => family === 'IPv4' && !internal)?.address ?? '127.0.0.1';
}

const namesIn = (list: string | undefined): readonly string[] | undefined =>
  list?.split(',').flatMap((name) => name.trim() || []);

async function begin(): Promise<void> {
  const { cert, key, local } = values;
  if (folder === worldFolder()) await takeOverOldWorld(folder);
  const self = await ownKeys(folder);
  const keys = cert && key ? keysFrom(cert, key) : self;
  let own: OwnPostgres | null = null;
  if (database === '') own = await startOwnPostgres(databaseIn(folder));
  const name = values.public ?? (local ? '127.0.0.1' : ownNumber());
  const hasPort = /:\d+$/.test(name);
  const service = await Service.start({
    database: own?.url ?? database,
    keys,
    documents: documentsFrom(values.documents),
    build: version,
    moderators: namesIn(values.moderators),
    developers: namesIn(values.developers),
    behindProxy: values['behind-proxy'],
    port: Number(values.port),
    host: local ? '127.0.0.1' : '0.0.0.0',
    ...(values.public === undefined ? {} : { address: hasPort ? name : `${name}:${values.port}` }),
  }).catch(async (error: unknown) => {
    await stopUnlessUsed(own);
    throw error;
  });
  deleteOldWorld(folder);
  const place = `https://${hasPort ? name : `${name}:${service.port}`}`;
  // A certificate from an authority is trusted anyway. A self-signed one needs its fingerprint in the
  // address.
  const address = cert ? place : `${place}/#${fingerprint(keys)}`;
  process.send?.({ address, folder });
  console.log(
    `\nThe shared world is open. Friends choose "Play together" in the menu and enter this:\n\n  ${address}\n`,
  );
  console.log(
    own
      ? `The world is stored in ${own.home.startsWith(folder) ? folder : own.home}.`
      : `The world is stored in your database, and the server's key in ${folder}.`,
  );
  if (!local && values.public === undefined)
    console.log(
      `That reaches this machine from its own network. For friends elsewhere, let port ${service.port} through\nyour router and start with --public and your name or number there: docs/hosting.md shows how.\n`,
    );

  let isEnding = false;
  const end = async () => {
    if (isEnding) return;
    isEnding = true;
    await own?.stop(await service.stop());
    process.exit();
  };
  // Ctrl-C sends several: one of the terminal, one of npm, and the parent process goes. `once` would let the second
  // signal kill the service before its database has stopped.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP', 'disconnect'] as const)
    process.on(signal, () => void end());
}

async function run(): Promise<void> {
  const [command, file = ''] = positionals;
  if (command === 'backup') await backUp(folder, database, file);
  else if (command === 'restore') await restore(folder, database, file);
  else await begin();
}

run().catch((error: Error) => {
  console.error(`${positionals[0] ? '' : 'The shared world could not be opened. '}${error.message}`);
  process.exit(1);
});
