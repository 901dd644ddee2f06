/*
 * Runs the store's life cycle against real folders: staging, trial, rollback, damage and failed
 * writes. A fresh temporary directory is made before each test, with a small set of installed
 * pages in it. Releases are packed in memory, and the fake download cuts the requested range out
 * of that pack, so planning, range checks and file writes run for real. Opening a second store on
 * the same root stands for a restart, because what carries over is on the disk. Results are
 * compared as the files a page would get and the version folders left behind.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { type Pages, packFiles, seedOf } from '../../tools/release/pack';
import { GAME_ENTRY, parseManifestFile } from './gameFormat';
import type { RangeAnswer } from './gamePlan';
import { NoRoomError } from './gameStaging';
import { type GameStore, loadSeed, openGameStore } from './gameStore';

const SHELL = 'a'.repeat(64);
const bytes = (text: string) => new TextEncoder().encode(text);
const pagesOf = (files: Record<string, string>): Pages =>
  new Map(Object.entries(files).map(([name, text]) => [name, bytes(text)]));

/**
 * The text of `a.js` returns in both releases, under another path in 1.1.0 and under its own in
 * 1.2.0, which covers copying as well as reuse in place. `gone.txt` is in neither release, so it
 * must disappear once one is active.
 */
const INSTALLED = { [GAME_ENTRY]: 'first', 'a.js': 'engine '.repeat(30), 'gone.txt': 'old' };
/** The files of each release. */
const RELEASES: Readonly<Record<string, Record<string, string>>> = {
  '1.1.0': { [GAME_ENTRY]: 'second', 'b/moved.js': INSTALLED['a.js'], 'empty.txt': '' },
  '1.2.0': { [GAME_ENTRY]: 'third', 'a.js': INSTALLED['a.js'], 'c.txt': 'second' },
};

let base = '';
let root = '';
let dist = '';
beforeEach(() => {
  base = mkdtempSync(path.join(os.tmpdir(), 'corvel-store-'));
  root = path.join(base, 'Game');
  dist = path.join(base, 'dist');
  for (const [name, text] of Object.entries(INSTALLED)) {
    mkdirSync(path.dirname(path.join(dist, name)), { recursive: true });
    writeFileSync(path.join(dist, name), text);
  }
});

/**
 * The index is built from `INSTALLED`, not from the disk, so a test can edit a page in `dist` and
 * leave its digest outdated. Another `version` stands for a newly installed application on the
 * same root.
 */
const open = (version = '1.0.0'): GameStore => {
  const seed = seedOf(pagesOf(INSTALLED), { version, shell: SHELL });
  return openGameStore({ root, dist, seed });
};

/**
 * `spoil` can replace the answer or act in the middle of a download. Its result is returned from
 * an async function, so a promise works too, even a rejected one.
 */
function stage(store: GameStore, version: string, spoil = (answer: RangeAnswer) => answer) {
  const release = packFiles(pagesOf(RELEASES[version] ?? {}), { version, shell: SHELL });
  const { length } = release.pack;
  return store.stage(parseManifestFile(release.manifest), {
    fetchRange: async (start, end) =>
      spoil({
        status: 206,
        contentRange: `bytes ${start}-${end - 1}/${length}`,
        bytes: release.pack.slice(start, end),
      }),
  });
}

/** The files that the page would receive. */
const played = (store: GameStore) =>
  [GAME_ENTRY, 'a.js', 'b/moved.js', 'c.txt', 'gone.txt', 'empty.txt'].flatMap((name) => {
    // `resolve` returns null for every path while the installed pages are in use, so those are
    // read from `dist` directly.
    const file = store.active() ? store.resolve(name) : path.join(dist, name);
    return file && existsSync(file) ? [[name, readFileSync(file, 'utf8')]] : [];
  });
const whole = (files: Record<string, string> | undefined) => Object.entries(files ?? {});
const same = (store: GameStore, files: Record<string, string> | undefined) =>
  expect(new Map(played(store) as [string, string][])).toEqual(new Map(whole(files)));
const folders = () => readdirSync(root).filter((name) => name.startsWith('v'));

test('a new version runs on trial, and the old one is deleted once the game has started', async () => {
  const store = open();
  same(store, INSTALLED);
  // Three files are written but only the 6 bytes of `second` are downloaded: `b/moved.js` is
  // copied from the installed `a.js`, and the empty file needs no request.
  expect(await stage(store, '1.1.0')).toMatchObject({ files: 3, bytes: 6 });
  same(store, INSTALLED);
  store.activate('1.1.0');
  same(store, RELEASES['1.1.0']);
  store.bootStarting();
  expect([store.bootDone(), store.bootDone()]).toEqual([true, false]);

  // The version's own files are reused for the next one, so only the new page is downloaded.
  expect(await stage(store, '1.2.0')).toMatchObject({ files: 2, bytes: 5 });
  store.activate('1.2.0');
  // Activating keeps 1.1.0 as the version to return to until `bootDone` ends the trial.
  expect(folders()).toEqual(['v1.1.0', 'v1.2.0']);
  store.bootDone();
  expect(folders()).toEqual(['v1.2.0']);
  same(open(), RELEASES['1.2.0']);
  // Installing a newer application deletes the downloaded versions.
  expect([open('1.3.0').active(), folders()]).toEqual([false, []]);
});

test('a version that does not start is replaced by the previous one and not tried again', async () => {
  const store = open();
  await stage(store, '1.1.0');
  store.activate('1.1.0');
  store.bootDone();
  await stage(store, '1.2.0');
  store.markReady('1.2.0');
  expect(open().startup()).toEqual({ activated: '1.2.0' });
  const tried = open();
  // No page was loaded yet, so starting without a window does not count as a failure.
  expect(tried.startup()).toEqual({});
  // This stores `tries: 1`. With no `bootDone` after it, the next `startup` takes the trial as
  // failed and rolls back.
  tried.bootStarting();

  const next = open();
  expect(next.startup()).toEqual({ rolledBack: '1.2.0' });
  same(next, RELEASES['1.1.0']);
  // The second `rollback` returns null because the first one ended the trial.
  expect([next.failed().length, next.rollback(), folders()]).toEqual([1, null, ['v1.1.0']]);
  // A failed version is not used, even if it is staged again.
  await stage(next, '1.2.0');
  next.markReady('1.2.0');
  expect([next.startup(), next.ready(), folders()]).toEqual([{}, null, ['v1.1.0']]);
});

test.each<[string, (answer: RangeAnswer) => RangeAnswer | Promise<RangeAnswer>, string]>([
  ['the whole pack', (answer) => ({ ...answer, status: 200 }), 'the pack answered 200 to a range'],
  ['other bytes', (answer) => ({ ...answer, bytes: answer.bytes.map((one) => one ^ 1) }), 'is not the file'],
  ['nothing', () => Promise.reject(new Error('the line is dead')), 'the line is dead'],
])('a download with %s changes nothing', async (_, spoil, message) => {
  const store = open();
  const before = store.state();
  // Flipping one bit per byte keeps status, range and length correct, so that case gets past
  // `checkRangeAnswer` and fails only when the file is decoded.
  await expect(stage(store, '1.1.0', spoil as (answer: RangeAnswer) => RangeAnswer)).rejects.toThrow(message);
  expect([store.state(), folders()]).toEqual([before, []]);
  same(store, INSTALLED);
});

test('if the disk fills up during a download, the needed room is reported and nothing is left', async () => {
  const store = open();
  // The link has to be planted during the download, since `stage` first deletes the version's
  // folder. Only one file has bytes to fetch, so this runs once; a second `symlinkSync` would find
  // the name taken.
  const download = stage(store, '1.1.0', (answer) => {
    // Every write to /dev/full fails as on a full disk. This is the temporary name of the first file.
    const file = path.join(root, 'v1.1.0', 'files', `${GAME_ENTRY}.~${process.pid}`);
    mkdirSync(path.dirname(file), { recursive: true });
    symlinkSync('/dev/full', file);
    return answer;
  });
  await expect(download).rejects.toBeInstanceOf(NoRoomError);
  expect(folders()).toEqual([]);
});

test('an installed file that was modified is downloaded instead of copied', async () => {
  // The index still lists the old digest, so the plan wants to copy `a.js` to `b/moved.js`. The
  // copy is dropped when size and digest are checked, and the file joins the downloads.
  writeFileSync(path.join(dist, 'a.js'), 'edited');
  const store = open();
  await stage(store, '1.1.0');
  store.activate('1.1.0');
  same(store, RELEASES['1.1.0']);
});

test('a damaged version falls back to a complete one, and only version folders are deleted', async () => {
  const store = open();
  await stage(store, '1.1.0');
  store.activate('1.1.0');
  store.bootDone();
  await stage(store, '1.2.0');
  store.activate('1.2.0');
  // 1.2.0 is still on trial here, so 1.1.0 is on the disk as its previous version.
  rmSync(path.join(root, 'v1.2.0', 'files', 'c.txt'));
  same(open(), RELEASES['1.1.0']);

  const kept = [path.join(root, 'videos', 'holiday'), path.join(base, 'Saves', 'SAVE1')];
  for (const folder of kept) mkdirSync(folder, { recursive: true });
  // Joined to the root as `v1/../../Saves`, this would lead to the `Saves` folder beside it, so
  // deleting such a version would delete the saves.
  const outside = '1/../../Saves';
  const state = {
    channel: 1,
    seed: '1.0.0',
    current: outside,
    previous: outside,
    ready: outside,
    trial: true,
  };
  // `tries: 1` with `trial: true` asks for a rollback at startup, but the version names do not
  // match the pattern and are read as null, which leaves nothing to roll back or discard.
  writeFileSync(path.join(root, 'state.json'), JSON.stringify({ ...state, tries: 1, failed: 'all' }));
  const damaged = open();
  expect([damaged.startup(), damaged.failed()]).toEqual([{}, []]);
  expect(() => damaged.activate(outside)).toThrow('is not staged here');
  same(damaged, INSTALLED);
  expect(kept.filter((folder) => !existsSync(folder))).toEqual([]);
});

test('if the state cannot be written, nothing changes', async () => {
  const store = open();
  await stage(store, '1.1.0');
  const state = path.join(root, 'state.json');
  rmSync(state);
  // A folder in place of `state.json` makes the write throw. `save` assigns the new state only
  // after writing, and `activate` switches the index after that, so both keep their old values.
  mkdirSync(state);
  expect(() => store.activate('1.1.0')).toThrow();
  expect(store.state().current).toBeNull();
  same(store, INSTALLED);
});

test('the index of the installed pages is valid only for the same version of the application', () => {
  const file = path.join(base, 'game-seed.json');
  expect(loadSeed(file, '1.0.0')).toBeNull();
  writeFileSync(file, JSON.stringify(seedOf(pagesOf(INSTALLED), { version: '1.0.0', shell: SHELL })));
  expect(loadSeed(file, '1.0.0')?.files).toHaveLength(3);
  expect(loadSeed(file, '1.0.1')).toBeNull();
});
