/*
 * Checks `RecordStore` on in-memory storage: changes merge into the stored JSON, a failed write is
 * tried again, and damaged text reads as an empty record.
 */
import { expect, it, vi } from 'vitest';
import { memoryStorage } from '../pageStorage';
import { RecordStore } from './recordStore';

it('writes unknown values back together with the changes', () => {
  const storage = memoryStorage([['s', '{"Video":{"VSync":false,"Later":[1]},"Other":1}']]);
  const store = new RecordStore(storage, 's');
  const seen: unknown[] = [];
  store.changed.on((path, value) => seen.push([...path, value]));
  store.set(['Video', 'VSync'], true);
  // `Other` holds the number 1, which is no branch, so `set` replaces it with a new one to hold
  // `deeper`.
  store.set(['Other', 'deeper'], 'x');
  store.set(['__proto__', 'polluted'], true);
  store.flush();
  expect(seen).toHaveLength(3);
  expect(storage.getItem('s')).toBe(
    '{"Video":{"VSync":true,"Later":[1]},"Other":{"deeper":"x"},"__proto__":{"polluted":true}}',
  );
  // `get` follows own properties only, so the inherited `toString` is not found.
  expect(store.get(['toString'])).toBeUndefined();
  expect(Object.hasOwn(Object.prototype, 'polluted')).toBe(false);
});

it('writes again after the disk was full', () => {
  vi.useFakeTimers();
  const storage = memoryStorage();
  let isFull = true;
  const setItem = (key: string, value: string) => {
    if (isFull) throw new Error('ENOSPC');
    storage.setItem(key, value);
  };
  const store = new RecordStore({ ...storage, setItem }, 's');
  store.set(['Video', 'VSync'], false);
  // The write due after 150 ms fails and schedules a retry 30 s later, which falls within the next
  // 60 s.
  vi.advanceTimersByTime(1000);
  isFull = false;
  vi.advanceTimersByTime(60_000);
  vi.useRealTimers();
  expect(storage.getItem('s')).toBe('{"Video":{"VSync":false}}');
});

it('uses the defaults if the stored text is damaged', () => {
  expect(new RecordStore(memoryStorage([['s', '{"Video":']]), 's').get(['Video', 'VSync'])).toBeUndefined();
});
