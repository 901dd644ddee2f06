/*
 * Checks how saving copes with a full disk, a failed request, a refused save and a game closed
 * before its first save. Memory storage takes the place of the device and a stubbed `ask` that of
 * the service, while `SaveUploader` and `openCharacter` run their real code. Each `save()` is
 * followed by `settled()`, because a save made during a send only replaces the latest one: of
 * three quick saves the second would never be sent.
 */
import { expect, test, vi } from 'vitest';
import { testCharacter } from '../../rules/testCharacter';
import { memoryStorage } from '../../systems/pageStorage';
import type { AccountService } from './accountService';
import { keepNewCharacter, openCharacter, SaveUploader } from './characters';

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
  // `save()` throws only after its `finally` has started the send, so both the exception and the
  // request are expected here. Inside the send loop the same disk error is just logged.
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
  // The rejection leaves the send loop early. If `#sending` stayed set, the second save would
  // return without a request.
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
  // Two refusals emit one code, because the flag is reset only by an accepted save. Three calls
  // show that a refusal does not stop later saves.
  expect([codes, ask.mock.calls.length]).toEqual([['saveTooLarge'], 3]);
});

test('a new character is the same if the game is closed before its first save', async () => {
  const storage = memoryStorage();
  const entry = { id: 'ann', name: 'Ann', level: 1, place: '', savedAt: null, brought: false };
  const ask = async (name: string) =>
    name === 'play' ? { ok: true, character: entry, seq: 0, save: null, deals: [] } : { ok: true, seq: 1 };
  const service = { ask } as AccountService;
  const open = () => openCharacter(service, 'ann', storage);
  keepNewCharacter('ann', testCharacter({ name: 'Ann' }, 'nord'), storage);
  expect(await open()).toMatchObject({ character: { name: 'Ann', race: 'nord' } });
  const uploader = new SaveUploader(service, { character: 'ann', seq: 0 }, () => {}, storage);
  uploader.save(SUMMARY, {});
  await uploader.settled();
  // The stub still answers that there is no save, so a character could only come from storage. The
  // first save overwrote it under the same key, and that entry went when the save was accepted.
  expect(await open()).not.toHaveProperty('character');
});
