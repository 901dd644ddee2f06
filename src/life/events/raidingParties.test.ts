import { expect, test } from 'vitest';
import { atOnce } from '../../core/steps';
import { WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import { labelMapRegions, raidOn, sanitizeRaidList } from './raidingParties';

test('a town is raided now and then, by day, for two hours, and the same raid is found at every look', () => {
  const raids = Array.from({ length: 900 }, (_, day) => raidOn(4711, day * 1440, 12)).flatMap(
    (raid) => raid ?? [],
  );
  expect(raids.length).toBeGreaterThan(60);
  expect(raids.length).toBeLessThan(150);
  for (const raid of raids) {
    expect(raidOn(4711, raid.begins, 12)).toEqual(raid);
    expect(raidOn(4711, raid.ends, 12)).toEqual(raid);
    expect(raid.ends - raid.begins).toBe(120);
    // Ten real minutes also where days are shorter.
    expect(raidOn(4711, raid.begins, 24)?.ends).toBe(raid.begins + 240);
    expect(raid.strength).toBeGreaterThanOrEqual(15);
    expect(raid.strength).toBeLessThanOrEqual(25);
  }
});

test.each([
  ['no list', { length: 3 }, []],
  ['before it begins', [['1.2', 0, -1]], ['1.2']],
  [
    'too early, too old, too many, no number',
    [
      ['1.2', 0, -2],
      ['1.3', 0, 7_200_001],
      ['1.4', 1000, 0],
      ['1.5', '1', 0],
    ],
    [],
  ],
  [
    'a key twice',
    [
      ['1.2', 1, 0],
      ['1.2', 2, 0],
    ],
    ['1.2'],
  ],
  [
    'not a key',
    [
      ['__proto__', 1, 0],
      [12, 1, 0],
      ['1.2', 1, 0, 0],
    ],
    [],
  ],
  [
    'four good ones after bad ones',
    [[], null, ['1.1', 1, 1], ['1.2', 1, 1], ['1.3', 1, 1], ['1.4', 1, 1], ['1.5', 1, 1]],
    ['1.1', '1.2', '1.3', '1.4'],
  ],
])('raids from strangers: %s', (_, value, keys) => {
  expect(sanitizeRaidList(value).map(({ key }) => key)).toEqual(keys);
});

test('land parted by water has its own number, and corners do not join it', () => {
  const isWater = (x: number, y: number) => x === 3 || (x < 3 && (x + y) % 2 === 0);
  const labels = atOnce(labelMapRegions(isWater));
  const at = (x: number, y: number) => labels[y * WORLD_WIDTH + x];
  expect(at(3, 5)).toBe(0);
  expect(at(1, 0)).not.toBe(at(2, 1));
  expect(at(4, 0)).toBe(at(WORLD_WIDTH - 1, WORLD_HEIGHT - 1));
  expect(at(4, 0)).not.toBe(at(1, 0));
});
