/*
 * Checks the two ways of reading data against one sample schema. Strict reading refuses a value as
 * a whole if any part breaks a rule, while reading a save keeps what it can and collects the rest
 * in `unread`. The later tests define a section and pass its own output back to it, as saving and
 * loading would.
 */
import * as v from 'valibot';
import { describe, expect, it } from 'vitest';
import { savedForm, section } from './saveSection';
import {
  amount,
  book,
  count,
  flag,
  line,
  list,
  moment,
  readSaved,
  readStrict,
  text,
  type Unread,
  whole,
} from './schema';

const BOAT = v.object({
  name: text(10),
  /** The kind of boat. */
  hull: whole(0, 3),
  cargo: list(v.object({ ware: text(10), pieces: count(50) }), 2),
  master: v.optional(v.object({ since: moment('minutes') })),
  moored: flag(),
});

/**
 * Valid for `BOAT`, so each refused case below fails only because of the one field it changes.
 */
const boat = {
  name: 'Gull',
  hull: 2,
  cargo: [{ ware: 'salt', pieces: 3 }],
  master: { since: 7 },
  moored: true,
};

describe('untrusted data', () => {
  it.each([
    ['a missing field', { ...boat, name: undefined }],
    ['another type', { ...boat, hull: '2' }],
    ['an object with a toString', { ...boat, name: { toString: 1 } }],
    ['a number out of range', { ...boat, hull: 4 }],
    ['a long text', { ...boat, name: 'The Gull of Wayrest' }],
    ['a long list', { ...boat, cargo: Array(3).fill(boat.cargo[0]) }],
    ['one wrong entry', { ...boat, cargo: [{ ware: 'salt', pieces: -1 }] }],
  ])('with %s is refused', (_, raw) => {
    // One wrong entry deep in a list is enough to lose the whole boat.
    expect(readStrict(BOAT, raw)).toBeUndefined();
  });

  it('loses fields that the schema does not name, and hidden characters in a line', () => {
    expect(readStrict(BOAT, { ...boat, extra: 1 })).toEqual(boat);
    // U+202E reverses the direction of the text after it; a space takes its place.
    expect(readStrict(line(9), 'a\u202eb')).toBe('a b');
  });
});

describe("the player's own saves", () => {
  it('keep values over a limit', () => {
    // The name is longer than 10 characters, the list has more than 2 entries and 99 pieces exceed
    // 50, yet all of it must survive.
    const full = { ...boat, name: 'The Gull of Wayrest', cargo: Array(9).fill({ ware: 'salt', pieces: 99 }) };
    const unread: never[] = [];
    expect(readSaved(BOAT, full, unread)).toEqual(full);
    expect(readSaved(amount(5), 1e9, unread)).toBe(1e9);
    expect(readSaved(count(5), 26.5, unread)).toBe(26.5);
    expect(unread).toEqual([]);
  });

  const FLEET = savedForm('testFleet', {
    boats: list(BOAT, 4),
    moorings: book(moment('days'), 4),
    flagship: v.nullable(text(9)),
  });
  let loaded: v.InferOutput<typeof FLEET.schema>;
  // `write` returns what `load` stored last, so loading the result of `write` acts as a save and a
  // reload.
  const fleet = section(FLEET, { write: () => loaded, load: (saved) => (loaded = saved) });

  it('load valid fields and entries, and keep the others for another build', () => {
    const broken = { ...boat, hull: 'of a later version' };
    const unread: Unread[] = [];
    fleet.load({ boats: [boat, broken, boat], moorings: { a: 1, b: 'x' }, crew: 3 }, unread);
    expect(loaded).toEqual({ boats: [boat, boat], moorings: { a: 1 }, flagship: null });
    // The broken boat, mooring `b` and the unknown field `crew`.
    expect(unread).toHaveLength(3);
    // This build still cannot read them.
    fleet.load(fleet.write(), unread);
    // The unread parts are put back before reading and fail again, so they must be neither lost
    // nor doubled.
    expect(loaded.boats).toHaveLength(2);
    expect(unread).toHaveLength(3);
    // Another build can read the boat.
    const later = unread.map((part) => (part.at[0] === 'boats' ? { ...part, raw: boat } : part));
    // The boat's raw value is now valid: it joins the other two, and only `b` and `crew` stay
    // unread.
    fleet.load(fleet.write(), later);
    expect(loaded.boats).toHaveLength(3);
    expect(later).toHaveLength(2);
  });

  it('list the paths of their times', () => {
    // Times are grouped by clock, and `*` stands for every entry of a list or book.
    expect(fleet.moments).toEqual({ minutes: ['boats.*.master.since'], days: ['moorings.*'] });
  });

  it('need a default for every field, as a section may be missing', () => {
    // Thrown while the form is being defined, before any save is read.
    expect(() => savedForm('testAge', { age: whole(0, 9) })).toThrow('default');
  });
});
