/*
 * Checks the page's storage cache against a fake shell whose files are a plain object and whose
 * clock moves only on request. Blocking questions go through `ask`, which counts them, and
 * background ones through `askLater`, which does not, so a test can tell whether a read held up
 * the page. Changing `files` directly stands for a change made by hand on the disk. Time passes
 * through `pass`, which also gives a background check the chance to finish.
 */
import { expect, test } from 'vitest';
import type { PagePort } from '../runtime/browser/pagePort';
import { createPageStorage } from './pageStorage';
import type { StorageSnapshot } from './snapshot';

/** A shell with its own disk, which counts how often the page had to wait for it. */
function shellWith(files: Record<string, string>) {
  let waits = 0;
  let clock = 0;
  const snapshot = (): StorageSnapshot => ({
    revision: JSON.stringify(files),
    keys: Object.keys(files),
    values: { ...files },
  });
  const answer = (question: string, key: string, value: string) => {
    // For this question `key` carries the revision that the page already has; null means that
    // nothing has changed.
    if (question === 'snapshot') return snapshot().revision === key ? null : JSON.stringify(snapshot());
    if (question === 'get') return files[key] ?? null;
    // Throws before the file is touched, as a full disk would.
    if (question === 'set' && value === 'too big') throw new Error('disk full');
    if (question === 'set') files[key] = value;
    if (question === 'remove') delete files[key];
    return null;
  };
  const port: PagePort = {
    leaving: false,
    post() {},
    onMessage() {},
    ask(question, key = '', value = '') {
      waits++;
      return answer(question, key, value);
    },
    askLater: async (question, key = '', value = '') => answer(question, key, value),
  };
  const storage = createPageStorage(port, snapshot(), { now: () => clock });
  return {
    files,
    storage,
    waits: () => waits,
    async pass(milliseconds: number) {
      clock += milliseconds;
      // Reading any key starts the background check once the cache is old enough. The timeout then
      // lets the pending promises settle before the test goes on.
      storage.getItem('any');
      await new Promise((resolve) => setTimeout(resolve));
    },
  };
}

test('a read never waits, and a file changed by hand is noticed after a moment', async () => {
  const { files, storage, waits, pass } = shellWith({ a: 'old' });
  files['a'] = 'new';
  expect(storage.getItem('a')).toBe('old');
  await pass(1000);
  expect([storage.getItem('a'), waits()]).toEqual(['new', 0]);
});

test('a read after a write returns the new value, even if an older disk read finishes later', async () => {
  const { files, storage, pass } = shellWith({ a: 'old' });
  // Not awaited yet: the check has already read 'old' when the write below raises the count of
  // writes, so its late result is dropped.
  const looking = pass(1000);
  storage.setItem('a', 'new');
  await looking;
  expect([storage.getItem('a'), files['a']]).toEqual(['new', 'new']);
  storage.removeItem('a');
  expect([storage.getItem('a'), storage.length()]).toEqual([null, 0]);
});

test('a failed write changes nothing and throws', () => {
  const { storage } = shellWith({ a: 'old' });
  expect(() => storage.setItem('a', 'too big')).toThrow('disk full');
  expect(() => storage.setItem('b', 'too big')).toThrow('disk full');
  expect([storage.getItem('a'), storage.length()]).toEqual(['old', 1]);
});

test('the list of keys is stable while it is read, and includes new slots after a while', async () => {
  const { files, storage, pass } = shellWith({ a: '1', 'corvel.save.1': 'long' });
  files['corvel.save.2'] = 'copied in';
  expect(storage.length()).toBe(2);
  expect(storage.getItem('corvel.save.1')).toBe('long');
  // The read inside `pass` refreshes the keys in the background and marks them as checked at 2000,
  // so the length below needs no new question.
  await pass(2000);
  expect([storage.length(), storage.key(2), storage.key(9)]).toEqual([3, 'corvel.save.2', null]);
});
