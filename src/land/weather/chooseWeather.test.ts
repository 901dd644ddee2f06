/*
 * Samples the weather functions over many days and places, and compares counts and shares with
 * wide bounds instead of exact values. Two tests run the same checks on `weatherAt`, which needs a
 * position, and on `weatherOfClimate`, which has none. The others follow single storms: their
 * warning beforehand and their drift.
 */
import { expect, test } from 'vitest';
import { CLIMATE } from '../../core/codes/places';
import { stormAhead, weatherAt, weatherOfClimate } from './chooseWeather';
import { WEATHERS } from './weather';
import { PREVAILING } from './wind';

const TEN_DAYS = 14_400;

test('a thunderstorm is announced before it arrives', () => {
  let storms = 0;
  for (const at of [0, 1, 2, 3, 4, 5].map((place) => ({ x: 150 + place * 130, y: 210 }))) {
    // Starts as thunder, so that a storm already overhead at the first look does not count as an
    // arrival.
    let before = 'thunder';
    for (let minutes = TEN_DAYS * 15; minutes < TEN_DAYS * 16; minutes += 10) {
      const weather = weatherAt(minutes, at, CLIMATE.Woodlands, 'summer');
      if (weather === 'thunder' && before !== 'thunder') {
        storms++;
        // Above 0.6 means that the storm's edge was less than 3.6 of the 9 map pixels of its range
        // away.
        expect(stormAhead(minutes - 10, at, CLIMATE.Woodlands, 'summer')).toBeGreaterThan(0.6);
      }
      before = weather;
    }
  }
  expect(storms).toBeGreaterThan(2);
});

test.each([
  { name: 'by place', weather: weatherAt },
  {
    name: 'by climate',
    weather: (minutes: number, _: unknown, climate: never, season: never) =>
      weatherOfClimate(minutes, climate, season),
  },
])(
  'rain is common in woodlands and rare in deserts, and woodlands have snow in winter ($name)',
  ({ weather }) => {
    const share = (kinds: readonly string[], climate: number, season: 'summer' | 'winter') => {
      let fallen = 0;
      let looks = 0;
      for (let minutes = 0; minutes < TEN_DAYS * 12; minutes += 97) {
        const at = { x: 120 + (minutes % 700), y: 100 + (minutes % 290) };
        if (kinds.includes(weather(minutes, at, climate as never, season as never))) fallen++;
        looks++;
      }
      return fallen / looks;
    };
    const wet = share(['rain', 'thunder'], CLIMATE.Woodlands, 'summer');
    // By climate, the expected share is (0.06 + 0.14) * 0.9 = 0.18 here, and 0.2 * 0.2 = 0.04 in
    // the desert.
    expect(wet).toBeGreaterThan(0.06);
    expect(wet).toBeLessThan(0.35);
    expect(share(['rain', 'thunder'], CLIMATE.Desert, 'summer')).toBeLessThan(wet / 3);
    expect(share(['snow'], CLIMATE.Woodlands, 'winter')).toBeGreaterThan(0.05);
    expect(share(['snow'], CLIMATE.Jungle, 'winter')).toBe(0);
  },
);

test('storms move with the wind', () => {
  const storms = (minutes: number, ahead: number) => {
    const found: boolean[] = [];
    for (let x = 150; x < 800; x += 7)
      for (let y = 100; y < 400; y += 7) {
        const at = { x: x + PREVAILING.east * ahead, y: y - PREVAILING.north * ahead };
        found.push(weatherAt(minutes, at, CLIMATE.Woodlands, 'summer') === 'thunder');
      }
    return found;
  };
  let [along, against] = [0, 0];
  for (let minutes = TEN_DAYS; minutes < TEN_DAYS * 2; minutes += 1440) {
    const before = storms(minutes, 0);
    // A storm moves 28 map pixels in its life of two quarter days, so about 4.7 in these 120
    // minutes: looking 5 ahead should find the same storm over the same grid index. Storms are
    // wide, so the wrong direction also matches at times.
    const same = (ahead: number) =>
      storms(minutes + 120, ahead).filter((is, place) => is && before[place]).length;
    along += same(5);
    against += same(-5);
  }
  expect(along).toBeGreaterThan(against * 2);
});

test.each(['by place', 'by climate'])('every weather occurs somewhere (%s)', (how) => {
  const seen = new Set<string>();
  // All three climates have snow, so winter brings snow, and summer brings rain and thunder.
  for (const climate of [CLIMATE.Woodlands, CLIMATE.Mountains, CLIMATE.Moor])
    for (const season of ['summer', 'winter'] as const)
      for (let minutes = 0; minutes < TEN_DAYS * 12; minutes += 97) {
        const at = { x: 120 + (minutes % 700), y: 100 + (minutes % 290) };
        const isHere = how === 'by place';
        seen.add(
          isHere ? weatherAt(minutes, at, climate, season) : weatherOfClimate(minutes, climate, season),
        );
      }
  // Fails if two kinds have the same conditions, as the second one then never occurs.
  expect(WEATHERS.filter((weather) => !seen.has(weather))).toEqual([]);
});
