/** Days that everybody keeps: some shut the shops, all of them are spoken of. */

import holidaysSource from '../../../data/tables/holidays.csv?raw';
import { MINUTES_PER_DAY } from '../../core/clock';
import { BUILDING } from '../../core/codes/places';
import { oneOf, type Row, readTable, text, whole } from '../../core/table';
import { DAYS_PER_MONTH, monthAt } from '../../land/weather/season';

const columns = { key: text, month: whole, day: whole, rests: oneOf(['yes', 'no']) };
export type Holiday = Row<typeof columns>;
const HOLIDAYS = readTable('holidays', holidaysSource, columns);

/** Whoever pours, prays or heals does so every day. */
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

export function holidayAt(minutes: number): Holiday | null {
  const day = (Math.floor(minutes / MINUTES_PER_DAY) % DAYS_PER_MONTH) + 1;
  const month = monthAt(minutes) + 1;
  return HOLIDAYS.find((one) => one.month === month && one.day === day) ?? null;
}

/** The holiday on which a house stays shut today. */
export function restsToday(buildingType: number, minutes: number): Holiday | null {
  const today = holidayAt(minutes);
  return today?.rests === 'yes' && RESTS.includes(buildingType) ? today : null;
}
