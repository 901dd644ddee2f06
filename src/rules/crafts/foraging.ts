/** Foraging: what each tool finds, where and when, and the fatigue it costs. */

import forageSource from '../../../data/tables/forage.csv?raw';
import type { Climate } from '../../core/codes/places';
import { type RandomSource, rollBetween } from '../../core/random';
import { list, oneOf, optional, readTable, span, text, whole } from '../../core/table';
import { restoreFatigue } from '../character/vitals';
import type { Entity } from '../entity';
import type { ItemRecord } from '../items/item';
import { makeByName } from '../items/makeItem';
import { addItemToList } from '../items/stacks';
import { ITEM_TEMPLATES } from '../items/templates';

/**
 * Row order matters, as `findWith` goes through the rows from top to bottom. An empty `climates`
 * list fits every climate, and a null season fits both.
 */
const ROWS = readTable('forage', forageSource, {
  tool: text,
  climates: list(whole),
  season: optional(oneOf(['summer', 'winter'])),
  odds: whole,
  thing: text,
  count: span,
});

export const FORAGE_HOURS = 1;
/**
 * Both the default cost in `forageRefusal` and what `forage` takes, so the check and the charge
 * agree.
 */
const FATIGUE = 9;
const NET = 'Fishing-Net';

/**
 * Taken from the table, so a tool counts as one only if its template name matches a row exactly.
 */
const TOOLS = new Set(ROWS.map(({ tool }) => tool));
export const forageTool = ({ templateIndex }: Pick<ItemRecord, 'templateIndex'>): string | null => {
  const name = ITEM_TEMPLATES[templateIndex]?.name ?? '';
  return TOOLS.has(name) ? name : null;
};

export interface ForageSite {
  readonly climate: Climate;
  readonly winter: boolean;
  readonly hour: number;
  readonly inTown: boolean;
  readonly inOpen: boolean;
  readonly foesNear: boolean;
  readonly byWater: boolean;
}

export type ForageRefusal = 'indoors' | 'town' | 'night' | 'foes' | 'noWater' | 'tired';

/**
 * Work may start from hour 6 up to, but not including, 19.
 */
const [DAY_BREAKS, NIGHT_FALLS] = [6, 19];

/** `cost` is the fatigue that the work takes. */
export function forageRefusal(
  entity: Entity,
  tool: string,
  site: ForageSite,
  cost = FATIGUE,
): ForageRefusal | null {
  // The first failing check gives the reason, so the order decides what is reported when several
  // apply.
  if (!site.inOpen) return 'indoors';
  if (site.inTown) return 'town';
  if (site.foesNear) return 'foes';
  if (site.hour < DAY_BREAKS || site.hour >= NIGHT_FALLS) return 'night';
  if (tool === NET && !site.byWater) return 'noWater';
  // The work must leave some fatigue: with cost 9, 9 is too little and 10 is enough.
  return entity.fatigue <= cost ? 'tired' : null;
}

/** Draws from a tool's rows for a climate and season; null if nothing is found. */
export function findWith(
  tool: string,
  { climate, winter }: Pick<ForageSite, 'climate' | 'winter'>,
  random: RandomSource,
): ItemRecord | null {
  const season = winter ? 'winter' : 'summer';
  // One draw is used up by the odds of the matching rows in turn. With odds 30 and 20, a draw of
  // 45 leaves 15, then -5, and takes the second row; 50 or more finds nothing.
  let draw = random() * 100;
  for (const row of ROWS) {
    if (row.tool !== tool || (row.season !== null && row.season !== season)) continue;
    if (row.climates.length > 0 && !row.climates.includes(climate)) continue;
    draw -= row.odds;
    if (draw < 0)
      return { ...makeByName(row.thing), stackCount: rollBetween(random, row.count.min, row.count.max) };
  }
  return null;
}

/** An hour of foraging. The caller has asked `forageRefusal`, and advances the time. */
export function forage(
  entity: Entity,
  tool: string,
  site: ForageSite,
  random: RandomSource,
): ItemRecord | null {
  // Paid before the draw, so an hour that finds nothing costs the same.
  restoreFatigue(entity, -FATIGUE);
  const found = findWith(tool, site, random);
  if (found) addItemToList(entity.items, found);
  // The caller gets a separate record, so changing it does not touch the one passed to the pack.
  return found && { ...found };
}
