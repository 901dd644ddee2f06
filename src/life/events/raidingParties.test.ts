/*
 * Checks the raids on towns, both those that come by themselves and those that are called, and the
 * numbering of connected land. Days are given in game minutes, 1440 to a day.
 */
import * as v from 'valibot';
import { expect, test } from 'vitest';
import { runToEnd } from '../../core/steps';
import { WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';
import { MESSAGES } from '../../rules/online/messages';
import { labelMapRegions, raidCalled, raidOn } from './raidingParties';

test('a town is sometimes raided, by day, for two hours, and each call returns the same raid', () => {
  // Asks once for each of 900 days; days without a raid drop out. The limits below allow between
  // one raid in 15 days and one in 6.
  const raids = Array.from({ length: 900 }, (_, day) => raidOn(4711, day * 1440, 12)).flatMap(
    (raid) => raid ?? [],
  );
  expect(raids.length).toBeGreaterThan(60);
  expect(raids.length).toBeLessThan(150);
  for (const raid of raids) {
    expect(raidOn(4711, raid.begins, 12)).toEqual(raid);
    expect(raidOn(4711, raid.ends, 12)).toEqual(raid);
    expect(raid.ends - raid.begins).toBe(120);
    // People warn of raids by the hour.
    expect(raid.begins % 60).toBe(0);
    // Ten real minutes, even if days are shorter.
    expect(raidOn(4711, raid.begins, 24)?.ends).toBe(raid.begins + 240);
    expect(raid.strength).toBeGreaterThanOrEqual(15);
    expect(raid.strength).toBeLessThanOrEqual(25);
  }
});

test('each called raid has its own key, also on the same day, in the form that messages have', () => {
  const day = 20_000 * 1440;
  const keys = [0, 3, 240].map((minute) => raidCalled(4711, day + minute, 24).key);
  // The fourth entry, town and day joined by a dot, is a key that no called raid may take.
  expect(new Set([...keys, `4711.${20_000}`]).size).toBe(4);
  for (const key of keys) expect(v.is(MESSAGES.raidCount.body, { key, n: 0, age: 0 })).toBe(true);
});

test('land separated by water has different numbers, and diagonal neighbours do not connect it', () => {
  // Column 3 is water from top to bottom. West of it land and water alternate like a chessboard,
  // so 1, 0 and 2, 1 touch only at a corner.
  const isWater = (x: number, y: number) => x === 3 || (x < 3 && (x + y) % 2 === 0);
  const labels = runToEnd(labelMapRegions(isWater));
  const at = (x: number, y: number) => labels[y * WORLD_WIDTH + x];
  expect(at(3, 5)).toBe(0);
  expect(at(1, 0)).not.toBe(at(2, 1));
  expect(at(4, 0)).toBe(at(WORLD_WIDTH - 1, WORLD_HEIGHT - 1));
  expect(at(4, 0)).not.toBe(at(1, 0));
});
