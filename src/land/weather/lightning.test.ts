import { expect, test } from 'vitest';
import { lastStrike, thunderAt } from './lightning';

test('every flash is followed by one thunder, delayed by its distance', () => {
  const perHour = 900;
  const frame = 1 / 32;
  const due: number[] = [];
  const heard: number[] = [];
  for (let at = 980; at < 1400; at += frame) {
    const flash = lastStrike(at, perHour);
    if (flash && flash.age < frame) due.push(at - flash.age + flash.distance / 340);
    if (thunderAt(at, frame, perHour)) heard.push(at);
  }
  // Thunder at the start belongs to earlier flashes, and the last flashes are heard after the end: compare the middle.
  const during = (moments: number[]) => moments.filter((at) => at > 1000 && at < 1390).sort((a, b) => a - b);
  expect(during(due).length).toBeGreaterThan(50);
  expect(during(heard).map((at, index) => Math.floor((at - during(due)[index]!) / frame))).toEqual(
    during(due).map(() => 0),
  );
});
