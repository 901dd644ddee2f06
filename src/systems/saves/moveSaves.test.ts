/*
 * Checks that saves survive a move between two in-memory storages, and that the zip reader copes
 * with foreign or broken archives. Each storage stands for one computer with its own slots. Saves
 * pass from `exportSaves` to `importSaves`, in the first test through a real zip; the last test
 * patches the bytes of a zip by hand.
 */
import { deflateRawSync } from 'node:zlib';
import { expect, it } from 'vitest';
import { readZip, writeZip } from '../data/zip';
import { memoryStorage } from '../pageStorage';
import { exportSaves, importSaves } from './moveSaves';
import { ownKindOf, SaveSlots } from './saveSlots';

/**
 * Must start with exactly this prefix, as `exportSaves` leaves out other screenshots.
 */
const picture = `data:image/jpeg;base64,${btoa('\xff\xd8\xff\xe0rest')}`;
const summary = { name: 'Ada', level: 3, place: 'The Old Gate', gold: 12, minutes: 600 };

/**
 * Each level goes into the slot of its position: `computer(1, 2)` has level 1 in slot 0 and level
 * 2 in slot 1.
 */
function computer(...levels: number[]) {
  const storage = memoryStorage();
  const slots = new SaveSlots(storage);
  for (const [slot, level] of levels.entries()) slots.write(slot, { ...summary, level }, { body: level });
  return {
    storage,
    slots,
    levels: () =>
      slots
        .list()
        .map(({ slot, info }) => [slot, info?.level])
        .sort(),
  };
}

it('copies saves to another computer completely, and replaces none there', async () => {
  const from = computer(1, 2);
  from.storage.setItem('corvel.saveshot.1', picture);
  const zip = writeZip(exportSaves(from.storage, from.slots));
  const to = computer(7);
  expect(importSaves(await readZip(zip), to.storage, to.slots)).toEqual({ n: 2, skipped: 0, failed: 0 });
  expect(
    to
      .levels()
      .map(([, level]) => level)
      .sort(),
  ).toEqual([1, 2, 7]);
  // The import numbers slots anew from 1 in the order of the files, so the screenshot may be in
  // either.
  expect([1, 2].map((slot) => to.storage.getItem(`corvel.saveshot.${slot}`))).toContain(picture);
  expect(importSaves(await readZip(zip), to.storage, to.slots)).toEqual({ n: 0, skipped: 2, failed: 0 });
});

it("a friend's save is no quick save here, and can be handed over alone", () => {
  const friend = computer(1, 2);
  const to = computer();
  importSaves(exportSaves(friend.storage, friend.slots, 0), to.storage, to.slots);
  const [entry, ...others] = to.slots.list();
  expect([entry?.info?.level, others.length]).toEqual([1, 0]);
  expect(entry?.slot).toBeGreaterThan(0);
  expect(ownKindOf(entry!)).toBe(null);
});

it('skips files that are no saves, and counts damaged ones', () => {
  const { storage, slots } = computer();
  const file = (name: string, text: string) => ({ name, bytes: new TextEncoder().encode(text) });
  // Only the first name is that of a save; the other file is passed over without counting as
  // skipped.
  const files = [file('Saves/SAVE3/SaveData.txt', '{"format":1'), file('Saves/notes.txt', 'hello')];
  expect(importSaves(files, storage, slots)).toEqual({ n: 0, skipped: 0, failed: 1 });
  expect(storage.length()).toBe(0);
});

it('reads archives of other programs, and refuses invalid ones and those with a wrong size', async () => {
  const text = new TextEncoder().encode('again '.repeat(50));
  const packed = deflateRawSync(text);
  const plain = writeZip([{ name: 'a/b.txt', bytes: new Uint8Array(packed) }]);
  const view = new DataView(plain.buffer);
  // The end record of a zip without a comment holds the central directory's offset 6 bytes before
  // its end.
  const central = view.getUint32(plain.length - 6, true);
  const pretend = (size: number) => {
    // Method 8 is deflate, so the stored bytes now count as compressed.
    view.setUint16(central + 10, 8, true);
    view.setUint32(central + 24, size, true);
    return readZip(plain);
  };
  expect(await pretend(text.length)).toEqual([{ name: 'a/b.txt', bytes: text }]);
  // The text really unpacks to 300 bytes.
  await expect(pretend(10)).rejects.toThrow('damaged');
  await expect(readZip(new Uint8Array(40))).rejects.toThrow('no whole zip');
});
