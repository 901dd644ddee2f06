/** A host's world moves: to a file and another machine, and out of the folder of older versions. */

import { existsSync, mkdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import path from 'node:path';
import { gunzipSync } from 'node:zlib';
import { afterAll, expect, test, vi } from 'vitest';
import { recordOf, textOf } from '../src/core/loose';
import { AccountClient, SERVICE_KEY } from '../src/net/account/accountClient';
import { memoryStorage } from '../src/systems/pageStorage';
import { fetchOver } from '../tools/drive/onlineLine';
import { ask, LOOK, newPlayer, temporaryFolder } from '../tools/drive/onlinePlayer';
import type { Place } from '../tools/online/host';
import { startOwnPostgres } from './database/ownPostgres';
import { documentsFrom } from './documents';
import { ownKeys } from './keys';
import { Service } from './service';
import { backUp, databaseIn, deleteOldWorld, restore, takeOverOldWorld } from './worldFolder';

/**
 * Each world is a folder below one temporary folder, and `host` opens it with its own keys and
 * Postgres. The first test carries Ann's save through a backup, a restore into an unused folder, a
 * restore under a running service and a move to a third folder; after each restore or move she
 * signs in afresh and her notes are compared. The second test opens a stored older backup, writes
 * a new one from it and compares the tables of both files.
 */
const folder = temporaryFolder();
const until = (look: () => unknown) => vi.waitFor(() => expect(look()).toBeTruthy(), 15_000);
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/**
 * In `stop`, the inner `service.stop()` is awaited before `own.stop` is called, so the database
 * outlives the service that uses it.
 */
async function host(world: string) {
  const keys = await ownKeys(world);
  const own = await startOwnPostgres(databaseIn(world));
  const service = await Service.start({ database: own.url, keys, documents: documentsFrom() });
  const place = { address: `https://127.0.0.1:${service.port}`, cert: keys.cert };
  return { place, stop: async () => own.stop(await service.stop()) };
}

const ACCOUNT = { name: 'Annabel', password: 'long enough' };

/** Signs Ann in from a new device. Returns the number of her save, and what she wrote in it. */
async function findAnn({ address, cert }: Place, character: string): Promise<unknown[]> {
  // The storage holds nothing but the service's address, so no earlier session can help: name and
  // password must be in the world that answers.
  const service = new AccountClient(memoryStorage([[SERVICE_KEY, address]]), fetchOver(cert));
  await ask(service, 'signIn', ACCOUNT);
  const { save, seq } = await ask(service, 'play', { id: character });
  return [seq, recordOf(recordOf(save)['sections'])['notes']];
}

test('a world that is backed up while people play goes on elsewhere, and moves out of its old folder', async () => {
  const [a, b, c] = ['a', 'b', 'c'].map((name) => path.join(folder, name)) as [string, string, string];
  const file = path.join(folder, 'world');
  const first = await host(a);
  const ann = await newPlayer(first.place, 'Ann');
  const documents = textOf((await ask(ann.service, 'documents')).revision);
  await ask(ann.service, 'register', { ...ACCOUNT, terms: true, privacy: true, documents });
  await ask(ann.service, 'play', { id: ann.character });
  ann.client.enter('land.1', LOOK);
  await until(() => ann.client.status === 'open');
  // A tab, a backslash with a dot, line ends and \N have a meaning in Postgres's text format for
  // copying, and backups hold rows as lines split by tabs. A slip in escaping would change these
  // notes.
  const notes = 'A tab\t, \\., \r\n\u2028 and "ä𝔸"\\N';
  const save = (seq: number, words: string) =>
    ask(ann.service, 'save', {
      id: ann.character,
      seq,
      save: { info: {}, sections: { notes: words } },
    });
  await save(0, notes);
  await backUp(a, '', file);
  // No rights for group or others: mode 600 gives 0 here, while 644 would give 44 (octal) and
  // fail.
  expect(statSync(file).mode & 0o077).toBe(0);
  expect(ann.client.status).toBe('open');
  // Written after the backup, so no restored world may contain it. That is why each later check
  // expects number 1 and the first notes.
  await save(1, 'after the backup');

  await restore(b, '', file);
  const second = await host(b);
  expect(await findAnn(second.place, ann.character)).toEqual([1, notes]);

  // Restored where she plays: she comes back, and what was there is in a file.
  let breaks = 0;
  // Without this count, the wait below could end at once, while she is still connected from before
  // the restore.
  ann.client.changed.on(() => ann.client.status !== 'open' && breaks++);
  await restore(a, '', file);
  await until(() => breaks > 0 && ann.client.status === 'open');
  expect(await findAnn(first.place, ann.character)).toEqual([1, notes]);
  ann.client.leave();
  // Both services stop before the folder of the second is taken over.
  await Promise.all([first.stop(), second.stop()]);

  await takeOverOldWorld(c, b);
  // Taking over leaves the old folder in place. It goes with `deleteOldWorld`, called here once
  // the new world has opened.
  expect(existsSync(databaseIn(b))).toBe(true);
  const third = await host(c);
  deleteOldWorld(c);
  expect(existsSync(b)).toBe(false);
  expect(await findAnn(third.place, ann.character)).toEqual([1, notes]);
  // An old folder that appears later replaces nothing.
  mkdirSync(databaseIn(b), { recursive: true });
  await takeOverOldWorld(c, b);
  expect(await findAnn(third.place, ann.character)).toEqual([1, notes]);
  await third.stop();
});

interface Table {
  readonly columns: readonly string[];
  readonly rows: readonly string[][];
}

/** Reads a backup without the code that restores it. */
function tablesIn(file: string): ReadonlyMap<string, Table> {
  // The lookahead cuts before each line that begins a table and keeps that line in its part. What
  // stands before the first table is dropped.
  const [, ...parts] = gunzipSync(readFileSync(file))
    .toString('utf8')
    .split(/^(?=\{"table":)/m);
  return new Map(
    parts.map((part) => {
      const [head = '', ...lines] = part.split('\n');
      const { table, columns } = JSON.parse(head) as { table: string; columns: string[] };
      // The last two pieces of a part are not rows: "head, r1, r2, end" with a newline after each
      // gives r1 and r2, without the closing line and the empty string behind it.
      return [table, { columns, rows: lines.slice(0, -2).map((line) => line.split('\t')) }];
    }),
  );
}

test('a world of December 2026 opens with all that was in it', async () => {
  const [world, file] = [path.join(folder, 'later'), path.join(folder, 'later.backup')];
  const old = 'service/testing/world-2026-12.gz';
  await restore(world, '', old);
  const { place, stop } = await host(world);
  await backUp(world, '', file);
  const now = tablesIn(file);
  // Goes through the tables of the old file, so tables that are new since then are not compared,
  // while one that has vanished fails.
  for (const [name, before] of tablesIn(old)) {
    const after = now.get(name)!;
    // Later versions have dropped some columns, and begun to count `seen_at` on the day of the update.
    const columns = before.columns.filter((column) => column !== 'seen_at' && after.columns.includes(column));
    // Picks the shared columns by name, in the old file's order, and sorts the rows, so that
    // neither a moved column nor another order of rows counts as a change.
    const rowsOf = (table: Table) =>
      table.rows.map((row) => columns.map((column) => row[table.columns.indexOf(column)])).sort();
    // The name is part of both sides so that a failure tells which table differs.
    expect([name, rowsOf(after)]).toEqual([name, rowsOf(before)]);
  }
  const service = new AccountClient(memoryStorage([[SERVICE_KEY, place.address]]), fetchOver(place.cert));
  // Equal rows do not prove that they can be used, so an account of the old world also signs in
  // and loads its save.
  await ask(service, 'signIn', { name: 'U5ZWxMOwDxNmt', password: 'long enough' });
  const { save } = await ask(service, 'play', { id: '5ZWxMOwDxNmt' });
  expect(recordOf(save)['sections']).toBeTruthy();
  await stop();
});
