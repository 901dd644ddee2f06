/** Where a host's world is stored, and the move from the folder that older versions used. */

import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { connectTo, type Database, isInUse } from './database/database';
import { findOwnPostgres, type OwnPostgres, startOwnPostgres } from './database/ownPostgres';
import { backUpWorld, checkWorldFile, restoreWorld } from './database/worldFile';
import { hasKeys, ownKeys, storeKeys } from './keys';

/** Older versions kept the world here, where a clean build deletes it. */
const OLD_FOLDER = 'build/online';
/** Names the old folders, one a line, until the world has opened in the new one. */
const MOVED = 'moved-from';

/**
 * Copies the world of an older version into `folder`, unless there is one. Nothing is deleted before
 * `deleteOldWorld`.
 */
export async function takeOverOldWorld(folder: string, old = OLD_FOLDER): Promise<void> {
  if (hasKeys(folder)) return;
  // If root hosts, it may lie elsewhere, and still be there if `old` has been deleted.
  const home = findOwnPostgres(databaseIn(old));
  if (!home && !hasKeys(old)) return;
  console.log(`The world moves from ${path.resolve(old)} to ${folder}.`);
  mkdirSync(folder, { recursive: true });
  if (home) {
    const file = path.join(folder, 'moving');
    await withWorld(old, '', async (world) => {
      if (await isInUse(world)) throw new Error(`The world in ${old} is open. Stop that server first.`);
      await backUpWorld(world, null, file);
    });
    await withWorld(folder, '', async (world) => {
      await restoreWorld(world, file, null, `${file}-replaced`);
    });
    // The second one is there if an earlier start ended in the middle.
    for (const done of [file, `${file}-replaced`]) rmSync(done, { force: true });
  }
  writeFileSync(path.join(folder, MOVED), [path.resolve(old), home ?? ''].join('\n'));
  const others = existsSync(old) ? readdirSync(old).filter((name) => name !== 'database') : [];
  // The certificate comes last: it shows that everything is there.
  for (const name of others.sort((one, other) => Number(one === 'cert.pem') - Number(other === 'cert.pem')))
    cpSync(path.join(old, name), path.join(folder, name), { recursive: true });
}

/** Call once the world has opened. */
export function deleteOldWorld(folder: string): void {
  const note = path.join(folder, MOVED);
  if (!existsSync(note)) return;
  for (const old of readFileSync(note, 'utf8').split('\n').filter(Boolean))
    rmSync(old, { recursive: true, force: true });
  rmSync(note);
}

/** Opens the world's database for `work`, whether a service has it open or not. */
export async function withWorld(
  folder: string,
  url: string,
  work: (database: Database) => Promise<void>,
): Promise<void> {
  const own = url === '' ? await startOwnPostgres(databaseIn(folder)) : null;
  const database = connectTo(own?.url ?? url, 2);
  // After `work`, a service needs a moment to be found again.
  const wasInUse = await isInUse(database);
  try {
    await work(database);
  } finally {
    await database.end({ timeout: 5 });
    await (wasInUse ? own?.stop(false) : stopUnlessUsed(own));
  }
}

/** Stops the database if no service uses it. */
export async function stopUnlessUsed(own: OwnPostgres | null): Promise<void> {
  if (!own) return;
  const database = connectTo(own.url, 1);
  const isUsed = await isInUse(database);
  await database.end({ timeout: 5 });
  await own.stop(!isUsed);
}

export const databaseIn = (folder: string): string => path.join(folder, 'database');

/** Writes the world to `file`, while players go on. */
export async function backUp(folder: string, url: string, file: string): Promise<void> {
  if (url === '' && !findOwnPostgres(databaseIn(folder))) throw new Error(`There is no world in ${folder}.`);
  const keys = await ownKeys(folder);
  await withWorld(folder, url, (database) => backUpWorld(database, keys, file));
  console.log(
    `The world is in ${path.resolve(file)}. With it comes the key of your server: let nobody else read it.`,
  );
}

/** Replaces the world by that of `file`. The one that was there is written to a file first. */
export async function restore(folder: string, url: string, file: string): Promise<void> {
  await checkWorldFile(file);
  const before = hasKeys(folder) ? await ownKeys(folder) : null;
  const time = new Date().toISOString().slice(0, 19).replaceAll(':', '-');
  mkdirSync(folder, { recursive: true });
  await withWorld(folder, url, async (database) => {
    const isOpen = await isInUse(database);
    const { keys, replaced } = await restoreWorld(
      database,
      file,
      before,
      path.join(folder, `before-${time}`),
    );
    if (keys) storeKeys(folder, keys);
    console.log(`The world of ${file} is restored.`);
    if (replaced) console.log(`The one that was here before is in ${replaced}. You can restore it as well.`);
    if (isOpen && keys && keys.cert !== before?.cert)
      console.log('It has another key: start your server again, or its players cannot connect.');
  });
}
