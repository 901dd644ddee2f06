/** Chooses the quest that describes foraging work. Each quest has its own duration and finds. */

import { CLIMATE, LOCATION } from '../../../core/codes/places';
import { seasonAt } from '../../../land/weather/season';
import type { QuestDefinition } from '../../../quests/script/definition';
import { attributeOf } from '../../../rules/character/attributes';
import { isNearTown } from '../../fights/fights';
import type { Uses } from '../../uses';
import type { WorldRuntime } from '../../worldRuntime';

const DRY: readonly number[] = [CLIMATE.Desert, CLIMATE.Badlands];
const BARE: readonly number[] = [CLIMATE.Mountains, CLIMATE.Steppe];
/** Climates in which as much grows in winter as in summer. */
const EVERGREEN: readonly number[] = [CLIMATE.Jungle, CLIMATE.Marsh];
/** Minimum strength for each variant of the digging quests, by the suffix of their names. */
const STRENGTH_SUFFIXES = [
  [70, ''],
  [50, 'Weak'],
  [30, 'Weaker'],
] as const;
const strengthSuffix = ({ player }: WorldRuntime) =>
  STRENGTH_SUFFIXES.find(([least]) => attributeOf(player, 'strength') >= least)?.[1] ?? 'Weakest';

function plants(world: Uses<'climateHere' | 'clock'>): string {
  const climate = world.climateHere();
  if (DRY.includes(climate)) return 'ForageAridPlantsQuest';
  if (EVERGREEN.includes(climate)) return 'ForageSummerPlantsQuest';
  const isBare = BARE.includes(climate) || seasonAt(world.clock.worldMinutes) === 'winter';
  return isBare ? 'ForageWinterPlantsQuest' : 'ForageSummerPlantsQuest';
}

/** Only between the graves: a place's map pixel also has the land around it. */
function graves(world: WorldRuntime): string | null {
  const isGraveyard = world.location()?.mapTableData.locationType === LOCATION.Graveyard;
  return isGraveyard && isNearTown(world) ? `GraveRobbingQuest${strengthSuffix(world)}` : null;
}

const QUESTS: Readonly<Record<string, (world: WorldRuntime) => string | null>> = {
  'Wood-Axe': () => 'ChopWoodQuest',
  'Fishing-Net': () => 'FishingQuest',
  Basket: () => 'ForageFoodQuest',
  Sickle: plants,
  Spade: graves,
  'Pick-Axe': (world) => `MiningQuest${strengthSuffix(world)}`,
};

/** Percent of the player's fatigue that the work of a quest costs. */
export function fatigueOf({ tasks }: QuestDefinition): number {
  const costs = tasks.flatMap(({ lines }) =>
    lines.map(({ text }) => Number(/^reduce player fatigue by (\d+)/.exec(text)?.[1] ?? 0)),
  );
  return Math.max(0, ...costs);
}

/** The quest for working with this tool here, or null if there is none. */
export const foragingQuest = (world: WorldRuntime, tool: string): string | null =>
  QUESTS[tool]?.(world) ?? null;
