/** Work in the wilds with a tool for each trade: what it yields, and the quest that says what turned up besides. */

import { CLIMATE, DUNGEON, LOCATION } from '../../core/codes/places';
import { rollBetween } from '../../core/random';
import { seasonAt } from '../../land/weather/season';
import { attributeOf } from '../../rules/character/attributes';
import type { ItemRecord } from '../../rules/items/item';
import { makeItem } from '../../rules/items/makeItem';
import { addItemToList } from '../../rules/items/stacks';
import { templateNamed } from '../../rules/items/templates';
import { modEnabled } from '../../systems/settings/modSettings';
import { t } from '../../text/textManager';
import type { WorldRuntime } from '../worldRuntime';

type Where = 'wilds' | 'shore' | 'graves' | 'rock';

/**
 * What a tool is good for: the ground it needs, the quest that its use begins, and optionally a
 * sure yield.
 */
interface Trade {
  readonly where: Where;
  quest(world: WorldRuntime): string;
  /** What the work itself brings, however lucky one is. */
  readonly yields?: { readonly name: string; readonly most: number };
}

const DRY: readonly number[] = [CLIMATE.Desert, CLIMATE.Badlands];
const BARE: readonly number[] = [CLIMATE.Mountains, CLIMATE.Steppe];
/** Strength from which an arm swings a spade like that. */
const ARMS = [
  [70, ''],
  [50, 'Weak'],
  [30, 'Weaker'],
  [0, 'Weakest'],
] as const;
/**
 * The rows run from strong to weak, so the first threshold that is met wins: strength 55 misses
 * 70, meets 50 and gives 'Weak'. Reordering them would give wrong suffixes.
 */
const armOf = ({ player }: WorldRuntime) =>
  ARMS.find(([least]) => attributeOf(player, 'strength') >= least)?.[1] ?? 'Weakest';

/**
 * Dry climates are tested first, so winter makes no difference there; elsewhere winter counts like
 * a bare climate.
 */
function plants(world: WorldRuntime): string {
  const climate = world.climateHere();
  if (DRY.includes(climate)) return 'ForageAridPlantsQuest';
  const isBare = BARE.includes(climate) || seasonAt(world.clock.minutes) === 'winter';
  return isBare ? 'ForageWinterPlantsQuest' : 'ForageSummerPlantsQuest';
}

/**
 * Keyed by template index, because that is what an item record carries; the names are resolved
 * once, when the module loads.
 */
const TRADES = new Map<number, Trade>(
  Object.entries<Trade>({
    'Wood-Axe': {
      where: 'wilds',
      quest: () => 'ChopWoodQuest',
      yields: { name: 'Firewood', most: 3 },
    },
    Basket: { where: 'wilds', quest: () => 'ForageFoodQuest', yields: { name: 'Apple', most: 4 } },
    'Fishing-Net': {
      where: 'shore',
      quest: () => 'FishingQuest',
      yields: { name: 'Smoked Fish', most: 3 },
    },
    Sickle: { where: 'wilds', quest: plants },
    Spade: { where: 'graves', quest: (world) => `GraveRobbingQuest${armOf(world)}` },
    'Pick-Axe': { where: 'rock', quest: (world) => `MiningQuest${armOf(world)}` },
  }).map(([name, trade]) => [templateNamed(name).index, trade]),
);

const SETTLED: readonly number[] = [LOCATION.City, LOCATION.Hamlet, LOCATION.Village];
const DUSK = 0.15;
/**
 * Share of the greatest fatigue below which work is refused: with a maximum of 100, 19 is too
 * little and 20 is enough.
 */
const TIRED = 0.2;
/** Metres that a net is thrown. */
const THROW = 9;

/** Why the work cannot be done here and now. */
function refusal(world: WorldRuntime, where: Where, foesNear: boolean): string | null {
  const { controller, player } = world;
  const place = controller.scene.location ?? world.location();
  const { locationType, dungeonType } = place?.mapTableData ?? {};
  // Rock can also be worked inside a mine, the one case in which being indoors and the hour do not
  // matter.
  const inMine = where === 'rock' && controller.mode === 'dungeon' && dungeonType === DUNGEON.Mine;
  // The order of the tests decides which reason the player hears when several apply. Foes and
  // tiredness come before the exception for mines, so they stop work there too.
  if (foesNear) return 'foes';
  if (player.fatigue < player.maxFatigue * TIRED) return 'tired';
  if (inMine) return null;
  if (controller.mode !== 'exterior') return 'inside';
  if (world.daylight() < DUSK) return 'dark';
  // Graves are decided here, before the test for settlements: only a graveyard will do, and a
  // place without map data is refused.
  if (where === 'graves') return locationType === LOCATION.Graveyard ? null : 'graves';
  if (locationType !== undefined && SETTLED.includes(locationType)) return 'town';
  // Only the shore has a further condition; wilds and rock are free once the tests above have
  // passed.
  return where !== 'shore' || isByWater(world) ? null : 'water';
}

/**
 * Probes eight points in a circle around the player, 45 degrees apart. With `eighth` at 2 the
 * point lies 9 m along x and none along z.
 */
function isByWater(world: WorldRuntime): boolean {
  const [x, , z] = world.body.pos;
  for (let eighth = 0; eighth < 8; eighth++) {
    const angle = (eighth * Math.PI) / 4;
    const [px, pz] = [x + Math.sin(angle) * THROW, z + Math.cos(angle) * THROW];
    const surface = world.controller.scene.waterAt(px, pz);
    // A water level alone is not enough: the ground at that point must lie below it, or the net
    // would land on dry land.
    if (surface !== null && world.groundHeight(px, pz) < surface) return true;
  }
  return false;
}

/** Answers the line that tells what came of it; null for what is no tool of a trade. */
export function workWith(
  world: WorldRuntime,
  tool: ItemRecord,
  foesNear: boolean,
  begin: (quest: string) => void,
): string | null {
  // With the mod switched off this is false, which ends in the same null as an item that is no
  // tool.
  const trade = modEnabled('foraging') && TRADES.get(tool.templateIndex);
  if (!trade) return null;
  const why = refusal(world, trade.where, foesNear);
  if (why) return t(`forage.no.${why}`);
  const { yields } = trade;
  // Trades without a sure yield leave the whole outcome to the quest.
  if (!yields) {
    begin(trade.quest(world));
    return t('forage.worked');
  }
  const count = rollBetween(Math.random, 1, yields.most);
  addItemToList(world.player.items, makeItem(templateNamed(yields.name).index, count));
  // Begun after the yield has been added, so the quest starts with those items already in the
  // player's list.
  begin(trade.quest(world));
  return t('forage.got', { name: yields.name, n: count });
}
