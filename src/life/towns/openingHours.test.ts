import { expect, test } from 'vitest';
import { BUILDING } from '../../core/codes/places';
import { hoursOnDoor } from './openingHours';

test('shops have their hours on the door; inns, which never close, and houses have none', () => {
  const doors = [BUILDING.Bank, BUILDING.Tavern, BUILDING.House1].map(hoursOnDoor);
  expect(doors).toEqual(['8:00–16:00', null, null]);
});
