import { describe, expect, it } from 'vitest';
import { memoryStorage, type PageStorage } from '../pageStorage';
import { SaveSections } from './saveSections';
import { SaveSlots } from './saveSlots';
import { readShotStamp, stampShot } from './thumbnail';

const ada = { name: 'Ada', level: 3, place: 'The Old Gate', gold: 12, minutes: 600 };
const picture = `data:image/jpeg;base64,${btoa('\xff\xd8\xff\xe0rest')}`;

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

describe('save sections', () => {
  it('keep what this build does not know, and start anew what they cannot read', () => {
    const sections = new SaveSections();
    let health = 0;
    sections.register({
      key: 'body',
      write: () => health,
      load: (raw) => {
        if (raw === 'broken') throw new Error('no number');
        health = typeof raw === 'number' ? raw : 100;
      },
    });
    sections.load({ body: 'broken', 'a later feature': [1] });
    expect(sections.write()).toEqual({ body: 100, 'a later feature': [1] });
  });
});
