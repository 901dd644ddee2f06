/** Herds of wild animals on each map pixel and day, the same for all players. */

import source from '../../../data/tables/wildAnimals.csv?raw';
import { MINUTES_PER_DAY } from '../../core/clock';
import { CLIMATE } from '../../core/codes/places';
import { WILD_ANIMALS, type WildAnimal } from '../../core/codes/textures';
import { lwRng, rollInt } from '../../core/maths/seed';
import { list, oneOf, readTable, whole } from '../../core/table';
import { MAP_PIXEL_METRES } from '../../core/units';

type ClimateName = keyof typeof CLIMATE;

const ROWS = readTable('wildAnimals', source, {
  animal: oneOf(WILD_ANIMALS),
  climates: list(oneOf(Object.keys(CLIMATE) as ClimateName[])),
  chance: whole,
  least: whole,
  most: whole,
  shy: whole,
  runs: whole,
  dusk: oneOf(['yes', 'no']),
});

export interface Herd {
  readonly key: string;
  readonly animal: WildAnimal;
  readonly count: number;
  readonly shy: number;
  readonly runs: number;
  /** Metres from the map pixel's corner. */
  readonly x: number;
  readonly z: number;
}

/** Hours between which animals are visible. */
const AWAKE = { from: 5, to: 21 } as const;
/** Hours in which shy animals appear. */
const DUSKS = [
  [5, 8],
  [17, 21],
] as const;
/** Minimum distance from the map pixel's edge in metres. */
const MARGIN_M = 60;

export function herdsOn(px: number, py: number, climate: number, minutes: number): readonly Herd[] {
  const hour = (minutes % MINUTES_PER_DAY) / 60;
  if (hour < AWAKE.from || hour >= AWAKE.to) return [];
  const isDusk = DUSKS.some(([from, to]) => hour >= from && hour < to);
  const day = Math.floor(minutes / MINUTES_PER_DAY);
  return ROWS.flatMap((row, index): Herd[] => {
    const { animal, shy, runs } = row;
    const random = lwRng('herd', px, py, day, index);
    const lives = row.climates.some((name) => CLIMATE[name] === climate);
    if (!lives || random() * 100 >= row.chance || (row.dusk === 'yes' && !isDusk)) return [];
    const place = () => MARGIN_M + random() * (MAP_PIXEL_METRES - 2 * MARGIN_M);
    const count = rollInt(random, row.least, row.most);
    return [{ key: `${px},${py}/${day}/${index}`, animal, count, shy, runs, x: place(), z: place() }];
  });
}
