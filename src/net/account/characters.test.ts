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

test('the player learns once that saves are too large, and the next one is sent again', async () => {
  const ask = vi
    .fn()
    .mockResolvedValueOnce({ ok: false, code: 'saveTooLarge', args: {} })
    .mockResolvedValueOnce({ ok: false, code: 'saveTooLarge', args: {} })
    .mockResolvedValue({ ok: true, seq: 1 });
  const uploader = new SaveUploader(
    { ask } as AccountService,
    { character: 'ann', seq: 0 },
    () => {},
    memoryStorage(),
  );
  const codes: string[] = [];
  uploader.refused.on(({ code }) => codes.push(code));
  for (let saves = 0; saves < 3; saves++) {
    uploader.save(SUMMARY, {});
    await uploader.settled();
  }
  expect([codes, ask.mock.calls.length]).toEqual([['saveTooLarge'], 3]);
});
