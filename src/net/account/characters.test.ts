import { expect, test, vi } from 'vitest';
import { memoryStorage } from '../../systems/pageStorage';
import type { AccountService } from './accountService';
import { SaveUploader } from './characters';

const SUMMARY = { name: 'Ann', level: 1, place: '', gold: 0, minutes: 0 };

test('a save and the next ones reach the service even if the disk is full', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const storage = memoryStorage();
  const full = vi.spyOn(storage, 'setItem').mockImplementation(() => {
    throw new Error('disk full');
  });
  let seq = 0;
  const ask = vi.fn(async () => ({ ok: true, seq: ++seq }));
  const keeper = new SaveUploader({ ask } as AccountService, { character: 'ann', seq }, () => {}, storage);
  expect(() => keeper.save(SUMMARY, {})).toThrow('disk full');
  await keeper.settled();
  full.mockRestore();
  keeper.save(SUMMARY, {});
  await keeper.settled();
  expect(ask.mock.calls).toHaveLength(2);
  expect(storage.length()).toBe(0);
});

test('an error while sending a save does not block later saves', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const ask = vi
    .fn()
    .mockRejectedValueOnce(new Error('out of memory'))
    .mockResolvedValue({ ok: true, seq: 1 });
  const keeper = new SaveUploader(
    { ask } as AccountService,
    { character: 'ann', seq: 0 },
    () => {},
    memoryStorage(),
  );
  keeper.save(SUMMARY, {});
  await keeper.settled();
  keeper.save(SUMMARY, {});
  await keeper.settled();
  expect(ask).toHaveBeenCalledTimes(2);
  keeper.end();
});
