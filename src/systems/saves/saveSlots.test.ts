/*
 * Checks that saves survive crashes, slow disks, renaming, copying by hand and unreadable
 * sections, using storages held in memory. The first group calls `SaveSlots` directly and edits
 * the stored text between calls. The second plays characters through `SaveGame`, where a level
 * that rises with every save tells which saves are still in the slots. The third registers
 * sections of which one can be made to throw, and passes the output of `write` back into `load`.
 * All groups share one faked `Date`, which stands still unless a test moves it.
 */
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { type Json, savedForm, section } from '../../core/saveSection';
import { list, text } from '../../core/schema';
import { memoryStorage, type PageStorage } from '../pageStorage';
import { SaveGame } from './saveGame';
import { SaveSections } from './saveSections';
import { newSave, SaveSlots } from './saveSlots';
import { capturePendingScreenshot, readShotStamp, stampShot } from './thumbnail';

const ada = { name: 'Ada', level: 3, place: 'The Old Gate', gold: 12, minutes: 600 };
/**
 * `shot` ignores pictures that do not start with `data:image/`, so the prefix matters here.
 */
const picture = `data:image/jpeg;base64,${btoa('\xff\xd8\xff\xe0rest')}`;

// Only `Date` is faked, so promises still run as usual. `SaveSlots` takes `Date.now` when it is
// constructed; slots created before this hook would keep the real clock.
beforeAll(() => void vi.useFakeTimers({ toFake: ['Date'] }));
afterAll(() => void vi.useRealTimers());

/** A storage that fails after some writes, as if the process had ended. */
function dying(storage: PageStorage, writes: number): PageStorage {
  // Counts down over all keys together: with `writes` = 1 the first `setItem` succeeds, and the
  // second and all later ones throw.
  let left = writes;
  return {
    ...storage,
    // Only `setItem` is replaced. `removeItem` still works, which lets `writeInfo` delete an
    // outdated summary after its own write has failed.
    setItem(key, value) {
      if (left-- <= 0) throw new Error('killed');
      storage.setItem(key, value);
    },
  };
}

describe('save slots', () => {
  // `write` calls `setItem` twice, first for the save and then for the summary. With 0 the save
  // itself fails and the old one stays; with 1 the new save is there, but its summary was removed;
  // with 2 both are complete.
  it.each([0, 1, 2])('hold a complete save, old or new, if the game crashes after %i writes', (writes) => {
    const storage = memoryStorage();
    let now = 1;
    const slots = new SaveSlots(storage, () => now++);
    const first = slots.write(1, ada, { body: { health: 5 } });
    // The screenshot has the stamp of the first save, so it must disappear from the slot as soon
    // as the second save is in it.
    storage.setItem('corvel.saveshot.1', stampShot(picture, first.stamp));
    try {
      new SaveSlots(dying(storage, writes), () => now++).write(
        1,
        { ...ada, level: 4 },
        { body: { health: 9 } },
      );
    } catch {}
    const level = writes === 0 ? 3 : 4;
    const answer = slots.read(1);
    expect(answer.ok && answer.save.sections['body']).toEqual({ health: writes === 0 ? 5 : 9 });
    // This call must come before the check of `corvel.saveinfo.1`: after one write there is no
    // summary, and listing the slots creates it again from the save.
    const [entry] = slots.list();
    expect(entry?.info?.level).toBe(level);
    expect(slots.shot(entry!) !== undefined).toBe(level === 3);
    expect(JSON.parse(storage.getItem('corvel.saveinfo.1')!).level).toBe(level);
  });

  it("keep the player's name for a save, and all of its content", () => {
    const storage = memoryStorage();
    const slots = new SaveSlots(storage);
    slots.write(3, { ...ada, played: 90 }, { body: { health: 5 } });
    expect(slots.rename(3, '  Before the breach ')).toBe(true);
    // Rebuild the summary from the save.
    storage.removeItem('corvel.saveinfo.3');
    // The title can only come from the save here, which shows that `rename` writes it there and
    // not just into the summary.
    expect(slots.list()[0]?.info).toMatchObject({ title: 'Before the breach', name: 'Ada', played: 90 });
    const answer = slots.read(3);
    expect(answer.ok && answer.save.sections).toEqual({ body: { health: 5 } });
    slots.rename(3, '');
    expect(slots.list()[0]?.info?.title).toBeUndefined();
    // Slot 4 is empty, so `read` fails and `rename` writes nothing.
    expect(slots.rename(4, 'Nobody')).toBe(false);
  });

  it('report why a save cannot be played, and leave it unchanged', () => {
    const whole = memoryStorage();
    new SaveSlots(whole).write(7, ada, {});
    const text = whole.getItem('corvel.save.7')!;
    // Slot 1 is no longer valid JSON, slot 2 has a higher format, and slot 3 is valid JSON without
    // a format. `04` is not a slot number because of its leading zero. Slot 5 is whole, but has no
    // summary yet.
    const storage = memoryStorage([
      ['corvel.save.1', text.slice(0, -20)],
      ['corvel.save.2', text.replace('"format":1', '"format":2')],
      ['corvel.save.3', '{"something":"else"}'],
      ['corvel.save.04', text],
      ['corvel.save.5', text],
    ]);
    const slots = new SaveSlots(storage);
    expect(slots.list().map(({ slot, fault }) => [slot, fault])).toEqual([
      [5, undefined],
      [1, 'cut'],
      [2, 'later'],
      [3, 'foreign'],
    ]);
    expect(slots.read(9)).toEqual({ ok: false, fault: 'missing' });
    // Five entries were put in; the sixth is the summary of slot 5, which `list` has created. The
    // unreadable saves get none.
    expect(storage.length()).toBe(6);
    // Slots 1 to 3 count as used although their saves are unreadable, and `04` does not occupy
    // slot 4.
    expect(slots.freeSlot()).toBe(4);
  });

  it('are not free while their save cannot be read, for example on a sleeping drive', () => {
    const storage = memoryStorage();
    new SaveSlots(storage).write(1, ada, {});
    // Keys can still be counted and listed, but every value seems to be missing. `freeSlot` goes
    // by the keys alone, so slot 1 is not offered for a new save.
    const asleep = new SaveSlots({ ...storage, getItem: () => null });
    expect(asleep.freeSlot()).toBe(2);
    expect(asleep.list()).toMatchObject([{ slot: 1, info: undefined }]);
  });

  it('are listed without reading whole saves, unless one was cut or copied in by hand', () => {
    const storage = memoryStorage();
    const slots = new SaveSlots(storage);
    // Each body has 8000 characters, far more than the 2000 in which `entry` looks for the stamp.
    // The dates rise even while the clock stands still, as `nextDate` adds at least 1.
    for (const slot of [1, 2, 3]) slots.write(slot, ada, { body: 'long'.repeat(2000) });
    // The summary of slot 2 still matches the stamp of its save; only the missing `}` at the end
    // reveals the cut.
    storage.setItem('corvel.save.2', storage.getItem('corvel.save.2')!.slice(0, -5));
    storage.removeItem('corvel.saveinfo.3');
    const read: string[] = [];
    const many = new SaveSlots({
      ...storage,
      getItem(key) {
        if (/^corvel\.save\./.test(key)) read.push(key);
        return storage.getItem(key);
      },
      // Gives the beginning of each save, which has the stamp, and its last character, which shows
      // whether it is complete.
      saveEnds: () =>
        Object.fromEntries(
          ['corvel.save.1', 'corvel.save.2', 'corvel.save.3'].map((key) => {
            const text = storage.getItem(key)!;
            return [key, text.slice(0, 2000) + text.at(-1)];
          }),
        ),
    });
    expect(many.list().map(({ slot, fault }) => [slot, fault])).toEqual([
      [3, undefined],
      [1, undefined],
      [2, 'cut'],
    ]);
    // Slot 1 is accepted by its summary and its end. Slot 2 is read because its end is wrong, slot
    // 3 because it has no summary.
    expect(read).toEqual(['corvel.save.2', 'corvel.save.3']);
  });

  it("continue the newest save although the computer's clock was put back", () => {
    const storage = memoryStorage();
    new SaveSlots(storage, () => 9000).write(1, ada, {});
    const slots = new SaveSlots(storage, () => 1000);
    // Sets `latest` to 9000, the date of the save in slot 1. Without this call the next saves
    // would be dated 1000 and 1001, older than slot 1; with it they get 9001 and 9002.
    slots.list();
    slots.write(2, ada, {});
    slots.write(3, ada, {});
    expect(slots.newest()?.slot).toBe(3);
  });

  it('store which save a screenshot belongs to', () => {
    expect(readShotStamp(stampShot(picture, 'abc-1'))).toBe('abc-1');
    // `shot` accepts a picture without a stamp for any save, so a missing stamp must be told apart
    // from a wrong one.
    expect(readShotStamp(picture)).toBeUndefined();
  });
});

/** A storage with a slow disk: `flush` completes the waiting writes. */
function slowDisk() {
  const disk = memoryStorage();
  const waiting: (() => void)[] = [];
  const storage: PageStorage = {
    ...disk,
    // Only `setItemLater` waits. `setItem` still writes to the disk at once, so a quick save can
    // overtake an autosave that started before it.
    setItemLater: (key, value) =>
      new Promise((done) => {
        waiting.push(() => {
          disk.setItem(key, value);
          done();
        });
      }),
  };
  const flush = async () => {
    // An autosave queues its summary only after its save has been written and a few promise steps
    // have passed. One pass over the queue would therefore miss the summary; each round runs the
    // waiting writes and then lets promises continue.
    for (let rounds = 0; rounds < 10; rounds++) {
      for (const write of waiting.splice(0)) write();
      await Promise.resolve();
    }
  };
  return { storage, flush };
}

describe('slots for saves', () => {
  /** Several characters on the same page. `level` increases with every save. */
  function page(storage: PageStorage) {
    const game = new SaveGame(storage, new SaveSections());
    let level = 0;
    return {
      game,
      play(name: string) {
        game.begin({
          summary: () => {
            // Moves the clock at every save, so that the order by date is also the order by level.
            vi.setSystemTime(Date.now() + 1000);
            return { ...ada, name, level: ++level, life: name };
          },
        });
      },
      // Keeps the order of `list`, newest first, so the levels of one character are expected to
      // fall.
      levels: (name: string) =>
        game.slots.list().flatMap(({ info }) => (info?.name === name ? [info.level] : [])),
    };
  }

  it('keep three autosaves of each character, and replace the oldest', async () => {
    const { game, play, levels } = page(memoryStorage());
    for (const name of ['Ada', 'Ben', 'Ada']) {
      play(name);
      for (let times = 0; times < 4; times++) expect(await game.autosave()).toBe(true);
    }
    // Ada saves levels 1 to 4 and 9 to 12, Ben 5 to 8. Ada's second turn replaces her own older
    // autosaves and leaves Ben's three alone.
    expect([levels('Ada'), levels('Ben')]).toEqual([
      [12, 11, 10],
      [8, 7, 6],
    ]);
  });

  it('never replace saves of other characters or named saves, even while a slow disk writes', async () => {
    const { storage, flush } = slowDisk();
    const { game, play, levels } = page(storage);
    play('Ada');
    game.quickSave(); // 1
    const first = game.autosave(); // 2
    // Refused while the first autosave is still waiting. It uses up no level, so Ben's quick save
    // gets 3.
    expect(await game.autosave()).toBe(false);
    play('Ben');
    game.quickSave(); // 3
    const second = game.autosave(); // 4
    await flush();
    expect([await first, await second, game.lastSave?.level]).toEqual([true, true, 4]);
    // Ben names the quick save, and the autosave while the next one is being written to the same slot.
    for (let times = 0; times < 2; times++) {
      const another = game.autosave(); // 5, 6
      await flush();
      await another;
    }
    const slotOf = (level: number) => game.slots.list().find(({ info }) => info?.level === level)!.slot;
    // Ben already has the autosaves 4, 5 and 6, so this one goes to the slot of 4. Renaming 4 must
    // then move it to a free slot, or the waiting write would replace it.
    const next = game.autosave(); // 7
    expect(game.slots.rename(slotOf(4), 'Before the dragon')).toBe(true);
    expect(game.slots.rename(slotOf(3), 'At the gate')).toBe(true);
    await flush();
    await next;
    for (let times = 0; times < 4; times++) {
      game.quickSave(); // 8, 10, 12, 14
      const another = game.autosave(); // 9, 11, 13, 15
      await flush();
      await another;
    }
    expect(levels('Ada')).toEqual([2, 1]);
    // 15, 13 and 11 are the three autosaves and 14 is the only quick save. 4 and 3 have names, so
    // they lost their marks and are no longer replaced.
    expect(levels('Ben')).toEqual([15, 14, 13, 11, 4, 3]);
    // Ada again on the same page: she uses her own slots again.
    play('Ada');
    game.quickSave(); // 16
    expect([levels('Ada'), levels('Ben').length]).toEqual([[16, 2], 6]);
  });

  it('leave alone what the player has copied into a slot by hand', async () => {
    const storage = memoryStorage();
    const { game, play, levels } = page(storage);
    play('Ada');
    for (const copy of [4, 5]) {
      game.quickSave();
      await game.autosave();
      // The first round copies the newest save, autosave 2, into slot 4; the second copies the
      // next newest, quick save 3, into slot 5. The copies keep their marks, so only their low
      // slot numbers protect them in `ownKindOf`.
      const slot = game.slots.list()[copy - 4]!.slot;
      for (const kind of ['save', 'saveinfo'])
        storage.setItem(`corvel.${kind}.${copy}`, storage.getItem(`corvel.${kind}.${slot}`)!);
    }
    play('Ada');
    for (let times = 0; times < 4; times++) {
      game.quickSave();
      await game.autosave();
    }
    // 12, 10 and 8 are autosaves and 11 is the quick save. 3 and 2 are the copies, whose originals
    // have been replaced.
    expect(levels('Ada')).toEqual([12, 11, 10, 8, 3, 2]);
  });

  it('are replaced by the player only if they still have the save that was shown', () => {
    const { game, play, levels } = page(memoryStorage());
    play('Ada');
    game.save('new'); // 1
    const [shown] = game.slots.list();
    game.save(shown!); // 2
    expect(levels('Ada')).toEqual([2]);
    // The slot now has save 2, while `shown` still describes save 1, so save 3 goes to another
    // slot.
    game.save(shown!); // 3
    expect(levels('Ada')).toEqual([3, 2]);
  });

  it('do not count as the last save of the running game once they are deleted', () => {
    const { game, play } = page(memoryStorage());
    play('Ada');
    game.save('new'); // 1
    game.save('new'); // 2
    const left = [game.lastSave?.level];
    for (let times = 0; times < 2; times++) {
      game.remove(game.slots.list()[0]!);
      left.push(game.lastSave?.level);
    }
    expect(left).toEqual([2, 1, undefined]);
  });

  it('get no screenshot of the game that the player enters next', () => {
    const photograph = vi.fn(() => Promise.reject(new Error('photographed')));
    vi.stubGlobal('createImageBitmap', photograph);
    const game = new SaveGame(memoryStorage(), new SaveSections());
    const end = game.begin({ summary: () => ({ ...ada, life: 'a' }) });
    expect(game.quickSave().ok).toBe(true);
    // Ends the game while its quick save may still be waiting for a screenshot; the frames after
    // it must not take one.
    end();
    for (let frame = 0; frame < 5; frame++)
      capturePendingScreenshot({} as HTMLCanvasElement, memoryStorage());
    expect(photograph).not.toHaveBeenCalled();
    vi.unstubAllGlobals();
  });

  it('find the newest save from before a fight', () => {
    const game = new SaveGame(memoryStorage(), new SaveSections());
    let fights = false;
    game.begin({ summary: () => ({ ...ada, life: 'a', ...(fights ? { inBattle: true } : {}) }) });
    game.save('new');
    // The only save is peaceful, but no fight has followed it yet, so there is nothing to go back
    // to.
    expect(game.newestPeaceful()).toBeUndefined();
    fights = true;
    for (let times = 0; times < 2; times++) {
      vi.setSystemTime(Date.now() + 1000);
      game.save('new');
    }
    expect([game.newestOwn()?.slot, game.newestPeaceful()?.slot]).toEqual([3, 1]);
  });

  it('keep the newer save as the last one if a slow disk finishes an autosave after it', async () => {
    const { storage, flush } = slowDisk();
    const { game, play } = page(storage);
    play('Ada');
    const first = game.autosave(); // 1
    game.quickSave(); // 2
    await flush();
    expect([await first, game.lastSave?.level]).toEqual([true, 2]);
  });
});

describe('a save that is only partly readable', () => {
  // `a later feature` is not registered by `gameWith`, so it passes through `untouched`. `crew` is
  // missing, so that section loads `undefined`.
  const SAVED = { boats: { gull: 1 }, homes: { inn: 2 }, quests: { none: 3 }, 'a later feature': [1] };
  const CREW = savedForm('crew', { names: list(text(9), 9) });

  /** A game whose section `broken` throws if it has data to load. */
  function gameWith(broken: string, storage = memoryStorage()) {
    const sections = new SaveSections();
    for (const key of ['boats', 'homes', 'quests'] as const) {
      let value: Json = {};
      sections.register({
        key,
        moments: {},
        ...(key === 'quests' ? { isRequired: true } : {}),
        write: () => value,
        // After a failure `SaveSections` calls `load(undefined)` outside its `try`. The default
        // `{}` keeps the broken section from throwing a second time there.
        load: (raw = {}) => {
          if (key === broken && Object.keys(raw as object).length > 0) throw new Error('unreadable');
          value = raw;
        },
      });
    }
    let names: readonly string[] = [];
    sections.register(section(CREW, { write: () => ({ names }), load: (saved) => ({ names } = saved) }));
    const game = new SaveGame(storage, sections);
    game.begin({ summary: () => ({ ...ada, life: 'ada' }) });
    // A function, because loading replaces the array; a plain property would keep the first, empty
    // one.
    return { game, sections, names: () => names };
  }

  it.each(['boats', 'homes'])('keeps the section %s, and reports it as missing at every load', (broken) => {
    const { sections } = gameWith(broken);
    expect(sections.load(SAVED)).toEqual([{ section: broken, isNew: true }]);
    const written = sections.write();
    expect(written).toMatchObject(SAVED);
    // The first load left an empty list for the section under `unread`. That entry alone makes the
    // second report an old one.
    expect(sections.load(written)).toEqual([{ section: broken, isNew: false }]);
    expect(sections.write()).toEqual(written);
    // A build that can read it reports nothing.
    const mended = gameWith('nothing').sections;
    expect(mended.load(written)).toEqual([]);
    expect(mended.write()).toEqual({ ...SAVED, crew: { names: [] } });
    sections.begin();
    expect(sections.write()).not.toHaveProperty('a later feature');
  });

  it('reports single unreadable parts only once', () => {
    const { sections, names } = gameWith('nothing');
    expect(sections.load({ crew: { names: ['Ada', 7], ship: 'a later field' } })).toEqual([
      { section: 'crew', isNew: true },
    ]);
    expect(names()).toEqual(['Ada']);
    // The 7 comes back from `unread` as already known, so it is tried again without a new report.
    expect(sections.load(sections.write())).toEqual([]);
    expect(sections.write(['crew'])).toMatchObject({
      unread: { crew: [{ raw: 7 }, { raw: 'a later field' }] },
    });
  });

  it('is refused without a required section, and stays unchanged', () => {
    const storage = memoryStorage();
    const { game } = gameWith('quests', storage);
    game.slots.write(1, ada, SAVED);
    const before = storage.getItem('corvel.save.1');
    const answer = game.slots.read(1);
    // If `read` failed, the function would return false without throwing, and the test would fail.
    // So this also proves that the save is readable and only restoring it is refused.
    expect(() => answer.ok && game.restore(answer.save)).toThrow('unreadable');
    expect(storage.getItem('corvel.save.1')).toBe(before);
  });

  it('is never replaced automatically', async () => {
    const storage = memoryStorage();
    const whole = gameWith('nothing', storage).game;
    for (const value of [1, 2, 3]) {
      vi.setSystemTime(Date.now() + 1000);
      whole.restore({ ...newSave(ada, { boats: { value } }, 0) });
      await whole.autosave();
    }
    whole.quickSave();
    const { game } = gameWith('boats', storage);
    // Three autosaves and one quick save, listed before any is restored. Marking a save as kept
    // does not change its stamp, so these stamps can be compared at the end.
    const first = game.slots.list();
    for (const { slot } of first) {
      const answer = game.slots.read(slot);
      if (answer.ok) game.restore(answer.save);
      expect(game.missing).toEqual(['boats']);
    }
    for (let times = 0; times < 5; times++) {
      await game.autosave();
      game.quickSave();
    }
    const stamps = game.slots.list().map(({ info }) => info?.stamp);
    expect(stamps).toEqual(expect.arrayContaining(first.map(({ info }) => info?.stamp)));
    // Saves that were already written without it are replaced as usual.
    expect(stamps).toHaveLength(first.length + 4);
  });
});
