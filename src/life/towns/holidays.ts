/** Holidays: some close the shops, and people talk about all of them. */

import holidaysSource from '../../../data/tables/holidays.csv?raw';
import { MINUTES_PER_DAY } from '../../core/clock';
import { BUILDING } from '../../core/codes/places';
import { oneOf, type Row, readTable, text, whole } from '../../core/table';
import { DAYS_PER_MONTH, monthAt } from '../../land/weather/season';

const columns = { key: text, month: whole, day: whole, rests: oneOf(['yes', 'no']) };
export type Holiday = Row<typeof columns>;
const HOLIDAYS = readTable('holidays', holidaysSource, columns);

/** Buildings that close on such days. Taverns and temples stay open. */
const RESTS: readonly number[] = [
  BUILDING.Alchemist,
  BUILDING.Armorer,
  BUILDING.Bank,
  BUILDING.Bookseller,
  BUILDING.ClothingStore,
  BUILDING.FurnitureStore,
  BUILDING.GemStore,
  BUILDING.GeneralStore,
  BUILDING.PawnShop,
  BUILDING.WeaponSmith,
];

/** Spreads the regions' own days over the year. */
const foundersDay = (region: number) => ({
  month: ((region * 7) % 12) + 1,
  day: ((region * 11) % DAYS_PER_MONTH) + 1,
});

export function holidayAt(minutes: number, region: number): Holiday | null {
  const day = (Math.floor(minutes / MINUTES_PER_DAY) % DAYS_PER_MONTH) + 1;
  const month = monthAt(minutes) + 1;
  const isToday = (one: { readonly month: number; readonly day: number }) =>
    one.month === month && one.day === day;
  return HOLIDAYS.find((one) => isToday(one.month > 0 ? one : foundersDay(region))) ?? null;
}

/** The holiday for which this kind of building is closed today, or null. */
export function restsToday(buildingType: number, minutes: number, region: number): Holiday | null {
  const today = holidayAt(minutes, region);
  return today?.rests === 'yes' && RESTS.includes(buildingType) ? today : null;
}
