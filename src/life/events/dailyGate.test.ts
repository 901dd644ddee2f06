/*
 * Checks where the daily breach is, when it opens and closes, and what the map and the portal show
 * of it. The places are searched on small made-up lands, where the right answer is known. The
 * times are plain numbers, so no test needs a clock.
 */
import { expect, test } from 'vitest';
import {
  breachCard,
  breachCountdown,
  breachPhase,
  breachSite,
  formatCountdown,
  hasPortal,
  playsPortalSound,
} from './dailyGate';

const WESTWICK = 7;
/**
 * Every third diagonal is free, and every second part of 8 map pixels has a town. The player at x
 * 100 is in the part from 96 to 103, which has one.
 */
const land = {
  isFree: (px: number, py: number) => (px + py) % 3 === 0,
  townNear: (px: number) => (px % 16 < 8 ? WESTWICK : null),
};

test('each part of the land has one breach a day, on free ground near a town', () => {
  const sites = Array.from({ length: 60 }, (_, day) => breachSite({ x: 100, y: 200 }, day, land)!);
  expect(new Set(sites.map(({ px, py }) => `${px},${py}`)).size).toBeGreaterThan(10);
  for (const site of sites) {
    expect(breachSite({ x: 97, y: 204 }, site.day, land)).toEqual(site);
    expect(land.isFree(site.px, site.py)).toBe(true);
    expect(site.town).toBe(WESTWICK);
  }
  expect(breachSite({ x: 1, y: 1 }, 1, { ...land, isFree: () => false })).toBeNull();
});

// The player's part spans 96 to 103 and 200 to 207. The second spot is two parts east and two
// north, at the very corner of the search.
test.each([
  ['anywhere in this part of the land', { px: 103, py: 201 }],
  ['only beyond it', { px: 117, py: 187 }],
])('the breach finds the one free spot %s, on every day', (_, free) => {
  const alone = {
    isFree: (px: number, py: number) => px === free.px && py === free.py,
    townNear: () => WESTWICK,
  };
  for (let day = 0; day < 30; day++) expect(breachSite({ x: 100, y: 200 }, day, alone)).toMatchObject(free);
});

test('a breach beyond its part does not move when the player comes nearer', () => {
  const shore = { isFree: (px: number) => px >= 104, townNear: () => WESTWICK };
  for (let day = 0; day < 30; day++) {
    const site = breachSite({ x: 100, y: 200 }, day, shore)!;
    expect(breachSite({ x: site.px, y: site.py }, day, shore)).toEqual(site);
  }
});

// At a pace of 12, one game minute lasts 5 real seconds, and the 540 minutes until sealing last 45
// real minutes.
test.each([
  [8 * 60 + 59, 'coming', 'open', '0:05'],
  [9 * 60, 'open', 'seal', '45:00'],
  [18 * 60, 'sealed', 'collapse', '15:00'],
  [21 * 60, 'gone', undefined, undefined],
])('minute %i of a day: the breach is %s', (ofDay, phase, to, left) => {
  const minutes = 40 * 1440 + ofDay;
  expect(breachPhase(minutes)).toBe(phase);
  const countdown = breachCountdown(minutes, 12);
  expect(countdown?.to).toBe(to);
  expect(countdown ? formatCountdown(countdown.ms) : undefined).toBe(left);
});

test("a portal appears some time after the lord's fall, and its sound plays only shortly after that", () => {
  expect([2599, 2600, 5099, 5100].map(hasPortal)).toEqual([false, true, true, true]);
  // The sound ends at 2600 + 1500 + 1000 = 5100, which is itself already silent.
  expect([2599, 2600, 5099, 5100].map(playsPortalSound)).toEqual([false, true, true, false]);
});

test("the map shows a lord's title and day until it has fallen", () => {
  const lord = { name: 'Ummer', titled: 'Ummer, Eater of Bells' };
  const card = (fell: boolean) =>
    breachCard({ place: 'Westwick', fell }, { to: 'seal', ms: 65_000 }, lord, 'Today');
  expect(card(false).slice(1)).toEqual(['Open - seals in 1:05', 'Ummer, Eater of Bells', 'Today']);
  expect(card(true).slice(1)).toEqual(['Open - seals in 1:05', 'Ummer has fallen']);
});
