/*
 * Checks the readers of master file records and the choice of attack animations, along with body
 * part matching and two NIF helpers. Records are built in memory by `recordOf`, whose result is
 * spread into a reader as its two arguments, so that no game files are needed. The animation
 * choice gets a plain predicate in place of a loaded model.
 */
import { describe, expect, it } from 'vitest';
import { ByteReader, ByteWriter } from '../classic/bytes';
import { animGroupFor, readArmorRecord, readSettingRecord } from './tarnAnim';
import { PART_ROWS, tarnPartAdds } from './tarnItemMap';
import { deref, type NiGeometryData, readNiGeometryData } from './tarnNifFile';

/** A record with fields as in the master file: a tag, and text or bytes. */
function recordOf(kind: string, ...fields: readonly (readonly [string, string | readonly number[]])[]) {
  const to = new ByteWriter();
  for (const [tag, value] of fields) {
    const bytes = typeof value === 'string' ? new TextEncoder().encode(value) : Uint8Array.from(value);
    to.bytes(new TextEncoder().encode(tag));
    to.u32(bytes.length);
    to.bytes(bytes);
  }
  const bytes = to.finish();
  // The kind is not among the bytes: as in `masterRecords`, `start` lies behind its four letters.
  return [bytes, { kind, start: 0, end: bytes.length }] as const;
}

describe('records of the master file', () => {
  it('reads a worn item with its parts', () => {
    const armour = recordOf(
      'ARMO',
      ['BNAM', 'before any part'],
      ['NAME', 'Cuirass'],
      ['MODL', 'A\\B.NIF'],
      ['INDX', [2]],
      ['BNAM', 'His'],
      ['CNAM', 'Hers'],
      ['ENAM', ''],
      ['INDX', [3]],
    );
    // The first BNAM is dropped because no INDX has opened a part yet. ENAM counts by its
    // presence, even with no data, and without FNAM the name stays empty.
    expect(readArmorRecord(...armour)).toEqual({
      id: 'cuirass',
      model: 'a/b.nif',
      name: '',
      enchanted: true,
      parts: [
        { part: 2, male: 'his', female: 'hers' },
        { part: 3, male: null, female: null },
      ],
    });
    expect(readArmorRecord(...recordOf('ARMO', ['MODL', 'a.nif']))).toBeNull();
  });

  it('refuses a part number of two bytes, and a field that runs past its record', () => {
    const wide = recordOf('CLOT', ['NAME', 'Shirt'], ['INDX', [1, 2]]);
    expect(() => readArmorRecord(...wide)).toThrow('clothing shirt: INDX is 2 bytes');
    const [bytes, record] = recordOf('CLOT', ['NAME', 'Shirt']);
    // NAME still announces 5 bytes but only 4 remain before `end`, so `subRecords` throws before
    // the reader sees the field.
    expect(() => readArmorRecord(bytes, { ...record, end: record.end - 1 })).toThrow('ends past its record');
  });

  // Numbers are little-endian: 254, 255, 255, 255 is 0xFFFFFFFE, or -2 as a signed integer. An
  // INTV shorter than 4 bytes leaves null, and of several values the last one wins.
  it.each([
    [[['INTV', [254, 255, 255, 255]]], -2],
    [[['INTV', [1, 0]]], null],
    [[['FLTV', [0, 0, 0x20, 0x40]]], 2.5],
    [
      [
        ['INTV', [1, 0, 0, 0]],
        ['STRV', 'last'],
      ],
      'last',
    ],
  ] as const)('reads the value of a setting: %j', (fields, value) => {
    expect(readSettingRecord(...recordOf('GMST', ['NAME', 'fPace'], ...fields))).toEqual({
      name: 'fpace',
      value,
    });
  });
});

it('hides body parts that a worn item covers without a model of its own', () => {
  const [chest, belly] = ['chest', 'belly'].map((part) => PART_ROWS.findIndex(({ name }) => name === part));
  // Only `his` has a body in the map below. The chest is therefore added once, and the belly,
  // whose body is not found, is merely reserved.
  const parts = [
    { part: chest!, male: 'his', female: null },
    { part: chest!, male: 'again', female: null },
    { part: belly!, male: 'nobody knows it', female: null },
  ];
  const bodies = new Map([['his', { id: 'his', model: 'chest.nif', hues: [] }]]);
  expect(tarnPartAdds({ id: 'shirt', parts }, bodies, true)).toEqual({
    adds: [{ slot: 'chest (shirt)', partName: 'chest', bones: [], model: 'chest.nif', recordId: 'his' }],
    reserved: ['belly'],
  });
});

// A staff lacks `attackstaff` and borrows `attack2h`. A bow never borrows from blades, so it falls
// to the bare `attack` although `attack1h` exists. Without a weapon `attack` is the exact match,
// hence no fallback.
it.each([
  { weapon: 'sword', groups: ['attack', 'attack1h'], group: 'attack1h', fallback: null },
  { weapon: 'staff', groups: ['attack', 'attack2h'], group: 'attack2h', fallback: 'short' },
  { weapon: 'bow', groups: ['attack', 'attack1h'], group: 'attack', fallback: 'bare' },
  { weapon: 'sword', groups: ['attack'], group: 'attack', fallback: 'bare' },
  { weapon: 'sword', groups: [], group: null, fallback: null },
  { weapon: null, groups: ['attack'], group: 'attack', fallback: null },
] as const)('an attack with $weapon uses $group if there are $groups', ({ weapon, groups, ...found }) => {
  const has = (group: string) => (groups as readonly string[]).includes(group);
  expect(animGroupFor('attack', weapon, has)).toEqual(found);
});

it('follows references between blocks, and throws for one that leads nowhere', () => {
  expect(deref({ blocks: [] }, -1)).toBeNull();
  expect(() => deref({ blocks: [] }, 7)).toThrow('NIF: dangling ref 7');
});

it('reads no texture coordinates if the flag says there are none, whatever their count', () => {
  const to = new ByteWriter();
  to.u16(9);
  for (let flag = 0; flag < 2; flag++) to.u8(0);
  for (let part = 0; part < 4; part++) to.f32(1);
  to.u8(0);
  // Three sets are announced, but the flag after them is 0 and the data ends there, so trying to
  // read coordinates would run out of bytes.
  to.u16(3);
  to.u8(0);
  const from = new ByteReader(to.finish());
  const target = {} as NiGeometryData;
  readNiGeometryData(from, target);
  expect([target.uvSets, from.remaining]).toEqual([[], 0]);
});
