import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { memoryStorage, type PageStorage } from '../pageStorage';
import { SaveGame } from './saveGame';
import { SaveSections } from './saveSections';
import { SaveSlots } from './saveSlots';
import { readShotStamp, stampShot } from './thumbnail';

const ada = { name: 'Ada', level: 3, place: 'The Old Gate', gold: 12, minutes: 600 };
const picture = `data:image/jpeg;base64,${btoa('\xff\xd8\xff\xe0rest')}`;

beforeAll(() => void vi.useFakeTimers({ toFake: ['Date'] }));
afterAll(() => void vi.useRealTimers());

/** A storage whose process dies after so many writes. */
function dying(storage: PageStorage, writes: number): PageStorage {
  let left = writes;
  return {
    ...storage,
    setItem(key, value) {
      if (left-- <= 0) throw new Error('killed');
      storage.setItem(key, value);
    },
  };
}

describe('save slots', () => {
  it.each([0, 1, 2])('are whole, old or new, when the game dies after %i writes', (writes) => {
    const storage = memoryStorage();
    let now = 1;
    const slots = new SaveSlots(storage, () => now++);
    const first = slots.write(1, ada, { body: { health: 5 } });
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
    const [entry] = slots.list();
    expect(entry?.info?.level).toBe(level);
    expect(slots.shot(entry!) !== undefined).toBe(level === 3);
    expect(JSON.parse(storage.getItem('corvel.saveinfo.1')!).level).toBe(level);
  });

  it('keep the name that the player gives a save, and all that is in it', () => {
    const storage = memoryStorage();
    const slots = new SaveSlots(storage);
    slots.write(3, { ...ada, played: 90 }, { body: { health: 5 } });
    expect(slots.rename(3, '  Before the breach ')).toBe(true);
    // The summary is made again from the save.
    storage.removeItem('corvel.saveinfo.3');
    expect(slots.list()[0]?.info).toMatchObject({ title: 'Before the breach', name: 'Ada', played: 90 });
    const answer = slots.read(3);
    expect(answer.ok && answer.save.sections).toEqual({ body: { health: 5 } });
    slots.rename(3, '');
    expect(slots.list()[0]?.info?.title).toBeUndefined();
    expect(slots.rename(4, 'Nobody')).toBe(false);
  });

  it('say why a save cannot be played, and leave it where it is', () => {
    const whole = memoryStorage();
    new SaveSlots(whole).write(7, ada, {});
    const text = whole.getItem('corvel.save.7')!;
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
    expect(storage.length()).toBe(6);
    expect(slots.freeSlot()).toBe(4);
  });

  it('name the save that a picture belongs to', () => {
    expect(readShotStamp(stampShot(picture, 'abc-1'))).toBe('abc-1');
    expect(readShotStamp(picture)).toBeUndefined();
  });
});

describe('the game keeps itself', () => {
  /** A game of some character on a storage that answers later. */
  function play(name: string, storage: PageStorage) {
    const sections = new SaveSections();
    let level = 0;
    sections.register({ key: 'level', moments: {}, write: () => level, load: () => {} });
    const game = new SaveGame(storage, sections);
    game.begin({ summary: () => ({ ...ada, name, level, life: name }) });
    game.findKept();
    return { game, rise: () => void level++ };
  }
  const levels = (game: SaveGame, of: string) =>
    game.slots.list().flatMap(({ info }) => (info?.name === of ? [info.level] : []));

  it('in three slots for each character, the oldest making room, and never in a slot of the player', async () => {
    const storage = memoryStorage();
    for (const name of ['Ada', 'Ben', 'Ada']) {
      const { game, rise } = play(name, storage);
      game.save(1);
      for (let times = 0; times < 4; times++) {
        rise();
        vi.setSystemTime(Date.now() + 1000);
        expect(await game.keepByItself()).toBe(true);
      }
      expect(game.newestOwn()?.info).toMatchObject({ name, level: 4, byItself: true });
    }
    const { game } = play('Ada', storage);
    expect([levels(game, 'Ada'), levels(game, 'Ben')]).toEqual([
      [4, 3, 2, 0],
      [4, 3, 2],
    ]);
  });

  it('whoever is played next on the same page takes nobody a save', async () => {
    const game = new SaveGame(memoryStorage(), new SaveSections());
    for (const name of ['Ada', 'Ben']) {
      game.begin({ summary: () => ({ ...ada, name, life: name }) });
      for (let times = 0; times < 3; times++) expect(await game.keepByItself()).toBe(true);
    }
    expect([levels(game, 'Ada').length, levels(game, 'Ben').length]).toEqual([3, 3]);
  });

  it('whoever fell in a fight that was kept can go back to before it', async () => {
    const game = new SaveGame(memoryStorage(), new SaveSections());
    let fights = false;
    game.begin({ summary: () => ({ ...ada, ...(fights ? { inBattle: true } : {}) }) });
    game.save(1);
    expect(game.newestPeaceful()).toBeUndefined();
    fights = true;
    for (const slot of [2, 3]) {
      vi.setSystemTime(Date.now() + 1000);
      game.save(slot);
    }
    expect([game.newestOwn()?.slot, game.newestPeaceful()?.slot]).toEqual([3, 1]);
  });

  it('one save after the other: a slow disk never puts an old one over a new one', async () => {
    const storage = memoryStorage();
    const waiting: (() => void)[] = [];
    const slow: PageStorage = {
      ...storage,
      setItemLater: (key, value) =>
        new Promise((done) => {
          waiting.push(() => {
            storage.setItem(key, value);
            done();
          });
        }),
    };
    const { game, rise } = play('Ada', slow);
    const first = game.keepByItself();
    rise();
    expect(await game.keepByItself()).toBe(false);
    vi.setSystemTime(Date.now() + 1000);
    game.save(0);
    while (waiting.length > 0) {
      waiting.shift()!();
      await Promise.resolve().then(() => {});
    }
    expect(await first).toBe(true);
    expect([levels(game, 'Ada'), game.lastSave?.level]).toEqual([[1, 0], 1]);
  });
});

describe('save sections', () => {
  it('keep what this build does not know, and what failed to load', () => {
    const sections = new SaveSections();
    let health = 0;
    sections.register({
      key: 'body',
      moments: {},
      write: () => health,
      load: (raw) => {
        if (raw === 'broken') throw new Error('no number');
        health = typeof raw === 'number' ? raw : 100;
      },
    });
    const save = { body: 'broken', 'a later feature': [1] };
    expect(sections.load(save)).toEqual(['body']);
    expect(health).toBe(100);
    expect(sections.write()).toEqual(save);
    sections.begin();
    expect(sections.write()).toEqual({ body: 100 });
  });
});
