/*
 * Checks the file-backed storage against a real folder, made before each test in the system's
 * temporary directory and deleted afterwards. The tests write through the storage and then look at
 * the disk, or change the disk by hand and ask the storage what it sees. Since it caches texts and
 * its key list, what it sees depends on a rescan, a new instance or the clock, which some tests
 * replace with a fake one. The last test kills a real child process to check that writes stay
 * whole.
 */
import { fork } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { retryWhileInUse } from './atomicFile';
import { createFileStorage, decodePrefName, encodePrefName, type FileStorage, readPref } from './fileStorage';

let root = '';
beforeEach(() => {
  root = mkdtempSync(path.join(os.tmpdir(), 'corvel-storage-'));
});
afterEach(() => {
  // Without this the fake clock would outlive its test, and the last test would wait forever on
  // its `setTimeout`.
  vi.useRealTimers();
  rmSync(root, { recursive: true });
});

const at = (...names: string[]) => path.join(root, ...names);
/**
 * `length()` has to come first: it may rescan, and `key()` only reads the order that leaves
 * behind.
 */
const keysOf = (storage: FileStorage) =>
  Array.from({ length: storage.length() }, (_, index) => storage.key(index));

test.each([
  ['', '%'],
  ['corvel.settings.v1', 'corvel.settings.v1'],
  ['CON', '%43ON'],
  ['com1.json', '%63om1.json'],
  ['CONSOLE', 'CONSOLE'],
  ['a.', 'a%2E'],
  ['con.', '%63on%2E'],
  ["it's x~y", 'it%27s%20x%7Ey'],
  ['é/..', '%C3%A9%2F.%2E'],
])('the preference "%s" is stored in the file %s', (key, name) => {
  expect(encodePrefName(key)).toBe(name);
  expect(decodePrefName(name)).toBe(key);
});

describe('save slots', () => {
  test('are folders that a player can copy; only plain numbers are slots', () => {
    const storage = createFileStorage(root);
    for (const slot of ['10', '2', '03']) storage.setItem(`corvel.save.${slot}`, slot);
    storage.setItem('corvel.saveinfo.2', '{}');
    expect(readFileSync(at('Saves', 'SAVE10', 'SaveData.txt'), 'utf8')).toBe('10');
    // "03" is not canonical, so this key is a preference, while SAVE04 below is no slot at all.
    expect(readPref(root, 'corvel.save.03')).toBe('03');
    mkdirSync(at('Saves', 'SAVE04'));
    writeFileSync(at('Prefs', 'corvel.save.7'), 'an impostor');
    storage.rescan();
    // A rescan lists slots by number, so 2 comes before 10, and preferences last. The impostor is
    // skipped because its key belongs in a slot folder, where `getItem` looks for it in vain.
    expect(keysOf(storage)).toEqual([
      'corvel.save.2',
      'corvel.saveinfo.2',
      'corvel.save.10',
      'corvel.save.03',
    ]);
    expect(storage.getItem('corvel.save.7')).toBeNull();
  });

  test('keep only the newest screenshot; removing a slot deletes everything but files added by the player', () => {
    const storage = createFileStorage(root);
    const jpeg = 'data:image/jpeg;base64,/9j/4AAQ';
    storage.setItem('corvel.saveshot.1', jpeg);
    expect(storage.getItem('corvel.saveshot.1')).toBe(jpeg);
    // WebP has no file of its own, so the URL is kept as text and the JPEG is deleted.
    storage.setItem('corvel.saveshot.1', 'data:image/webp;base64,AAAA');
    expect(readdirSync(at('Saves', 'SAVE1'))).toEqual(['Screenshot.dataurl']);
    writeFileSync(at('Saves', 'SAVE1', 'Screenshot.png'), 'png');
    // A time far in the future makes the PNG the newer of the two files, however coarse the disk's
    // timestamps are.
    utimesSync(at('Saves', 'SAVE1', 'Screenshot.png'), 1e10, 1e10);
    expect(storage.getItem('corvel.saveshot.1')).toMatch(/^data:image\/png/);

    writeFileSync(at('Saves', 'SAVE1', 'SaveData.txt~tmp99'), 'cut off');
    storage.removeItem('corvel.saveshot.1');
    expect(existsSync(at('Saves', 'SAVE1'))).toBe(false);
  });
});

test('long saves are recognised by their beginning and their last character', () => {
  const storage = createFileStorage(root);
  // The "ä" takes two bytes, so the 4000 bytes read from the start give 3999 characters; the last
  // character makes it 4000. The copy without its brace ends in a space, which gives a cut-off
  // save away.
  const long = `{"stamp":"ä"${' '.repeat(9000)}}`;
  storage.setItem('corvel.save.1', long);
  storage.setItem('corvel.save.2', long.slice(0, -1));
  storage.setItem('corvel.saveinfo.1', '{}');
  const ends = storage.saveEnds();
  expect(Object.entries(ends).map(([key, text]) => [key, text.slice(0, 12), text.at(-1)])).toEqual([
    ['corvel.save.1', '{"stamp":"ä"', '}'],
    ['corvel.save.2', '{"stamp":"ä"', ' '],
  ]);
  expect(ends['corvel.save.1']!.length).toBeLessThan(5000);
});

test('a failed write throws and adds no key, and a removed key is no longer read', () => {
  const storage = createFileStorage(root);
  writeFileSync(at('Prefs'), 'a file where the folder must be');
  expect(() => storage.setItem('a', '1')).toThrow();
  expect(keysOf(storage)).toEqual([]);
  rmSync(at('Prefs'));
  storage.setItem('a', '1');
  storage.removeItem('a');
  expect([storage.getItem('a'), keysOf(storage)]).toEqual([null, []]);
});

test('files changed by hand are noticed once the cache expires', () => {
  // The clock must be fake before the storage is created, because the first scan records its time.
  // Texts expire after 1000 ms and the key list after 2000 ms, so 999 and 1999 still give the old
  // answers.
  vi.useFakeTimers({ now: 1_000_000 });
  const storage = createFileStorage(root);
  storage.setItem('a', 'old');
  writeFileSync(at('Prefs', 'a'), 'new');
  writeFileSync(at('Prefs', 'b'), 'added');
  vi.advanceTimersByTime(999);
  expect(storage.getItem('a')).toBe('old');
  vi.advanceTimersByTime(1);
  expect(storage.getItem('a')).toBe('new');
  vi.advanceTimersByTime(999);
  expect(storage.length()).toBe(1);
  vi.advanceTimersByTime(1);
  expect(storage.length()).toBe(2);
});

test("files changed by hand are noticed after the machine's clock was set back", () => {
  vi.useFakeTimers({ now: 10_000_000 });
  const storage = createFileStorage(root);
  storage.setItem('a', 'old');
  vi.setSystemTime(10_000_000 - 3_600_000);
  writeFileSync(at('Prefs', 'a'), 'new');
  writeFileSync(at('Prefs', 'b'), 'added');
  expect([storage.getItem('a'), storage.length()]).toEqual(['new', 2]);
});

test.skipIf(process.platform === 'win32')('other users of the machine cannot read the files', async () => {
  const { statSync } = await import('node:fs');
  createFileStorage(root).setItem('corvel.account.session', 'secret');
  expect(statSync(at('Prefs', 'corvel.account.session')).mode & 0o077).toBe(0);
  expect(statSync(at('Prefs')).mode & 0o077).toBe(0);
});

test('on Windows, a file that another program has open is renamed a moment later', () => {
  let tries = 0;
  const failTwice = (code: string) => () => {
    if (++tries <= 2) throw Object.assign(new Error(code), { code });
  };
  retryWhileInUse(failTwice('EPERM'), 'win32');
  expect(tries).toBe(3);
  // Left at 3, the counter would keep the second helper from throwing at all.
  tries = 0;
  expect(() => retryWhileInUse(failTwice('ENOSPC'), 'win32')).toThrow('ENOSPC');
});

test('a process killed during many writes leaves every file complete', async () => {
  let writes = 0;
  for (let round = 0; writes < 1000; round++) {
    const child = fork('app/lib/testing/writer.mjs', [root], { execArgv: [] });
    const wanted = 50 * (1 + (round % 4));
    const count = await new Promise<number>((resolve, reject) => {
      child.on('message', (done) => Number(done) >= wanted && resolve(Number(done)));
      child.on('exit', () => reject(new Error('the writer ended by itself')));
    });
    await new Promise((resolve) => setTimeout(resolve, (round * 13) % 7));
    // The rejecting listener goes before the kill, since this exit is expected.
    const gone = new Promise((resolve) => child.removeAllListeners('exit').once('exit', resolve));
    child.kill('SIGKILL');
    await gone;
    writes += count * 2;
    for (const key of ['corvel.settings.v1', 'corvel.save.1']) {
      // The text's length must match the number written after it. A missing file fails too, as
      // undefined is not NaN.
      const [, text, length] = createFileStorage(root).getItem(key)?.split(':') ?? [];
      expect(text?.length).toBe(Number(length));
    }
  }
}, 180_000);
