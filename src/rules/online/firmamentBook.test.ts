/*
 * Checks the lighting rules and the share codes against the real star table, so reordering or
 * renaming its rows can break these cases as surely as a change to the logic.
 */
import { describe, expect, it } from 'vitest';
import { firmamentBuildCode, STARS, starRefusal, starsOfCode } from './firmamentBook';

describe('the Firmament', () => {
  // Renown 2 allows one star and 9 allows eight, so the high values keep the points check, which
  // runs before the path check, from hiding `firmPath`.
  it.each([
    ['a birthsign', [], 'plough1', 2, null],
    ['a star before any birthsign', [], 'plough2', 2, 'firmStart'],
    ['the next star', ['plough1'], 'plough2', 3, null],
    ['more stars than renown allows', ['plough1'], 'plough2', 2, 'firmPoints'],
    ['a second birthsign', ['plough1'], 'heron1', 9, 'firmPath'],
    ['a star behind an unlit one', ['plough1'], 'plough3', 9, 'firmPath'],
    ['a star that is lit already', ['plough1'], 'plough1', 9, 'firmKey'],
    ['an unknown star', [], 'moon', 9, 'firmKey'],
  ] as const)('lets a player light %s, or refuses with the right reason', (_, lit, key, renown, refusal) => {
    expect(starRefusal(lit, key, renown)).toBe(refusal);
  });

  // One pass suffices only while the table lists each star below the one it follows.
  it('can light every star from its own birthsign', () => {
    for (const start of STARS.filter(({ after }) => after === null)) {
      const lit: string[] = [];
      for (const { key, sign } of STARS)
        if (sign === start.sign && starRefusal(lit, key, 99) === null) lit.push(key);
      expect(lit).toHaveLength(STARS.filter(({ sign }) => sign === start.sign).length);
    }
  });

  it('writes a code that gives the same stars, and none without a birthsign', () => {
    // Places 0 and 1 set bits 1 + 2 = 3, and D is the sign at index 3.
    expect(firmamentBuildCode({ start: 'plough1', keys: ['plough2'] })).toBe('FIRM-1-D');
    // Three groups of six unlit stars come before it.
    expect(firmamentBuildCode({ start: 'heron1', keys: [] })).toMatch(/^FIRM-1-\.D.$/);
    // Decoding returns table order, so the keys must be listed in that order.
    for (const keys of [
      ['plough1', 'plough2', 'plough4'],
      ['heron1', 'heron2'],
    ])
      expect(starsOfCode(firmamentBuildCode({ start: keys[0]!, keys })!)).toEqual(keys);
    expect(firmamentBuildCode({ start: 'plough2', keys: [] })).toBeNull();
    expect([starsOfCode('FIRM-2-D'), starsOfCode('hello')]).toEqual([null, null]);
  });
});
