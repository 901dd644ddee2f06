import { expect, test } from 'vitest';
import { CLIMATE } from '../../core/codes/places';
import { WALK_SPEED } from '../../player/bodySizes';
import { planJourney } from '../../rules/travel/journey';
import { roadMinutes } from './roadJourney';

test('a journey on the travel map takes as long as the same walk', () => {
  const land = { climateAt: () => CLIMATE.Woodlands, hasRoad: () => true };
  const hurry = { speedCautious: false, sleepModeInn: false, travelShip: false };
  const { minutes } = planJourney({ x: 0, y: 0 }, { x: 10, y: 0 }, land, hurry);
  expect(minutes / roadMinutes(10, WALK_SPEED)).toBeCloseTo(1, 1);
});
