/** Chooses the mood of the music for a place. */

import { FACTION } from '../core/codes/factions';
import { BUILDING, CLIMATE, type Climate, DUNGEON, LOCATION } from '../core/codes/places';
import type { SongMood } from '../core/codes/songs';
import { WEATHER, type Weather } from '../land/weather/weather';

/**
 * What the choice of mood depends on. Several fields may apply at once; moodFor decides which
 * counts first.
 */
export interface Surrounding {
  readonly inBattle: boolean;
  readonly inDungeon: boolean;
  readonly dungeonType: number | null;
  readonly building: { readonly buildingType: number; readonly factionId: number } | null;
  /** Type of the surrounding settlement. */
  readonly locationType: number | null;
  readonly isDay: boolean;
  readonly climate: Climate;
  readonly weather: Weather;
}

/**
 * Dungeon types without an entry get the mood of a cave in moodFor.
 */
const DUNGEONS: Readonly<Record<number, SongMood>> = {
  [DUNGEON.Crypt]: 'crypt',
  [DUNGEON.Cemetery]: 'crypt',
  [DUNGEON.DesecratedTemple]: 'crypt',
  [DUNGEON.VampireHaunt]: 'crypt',
  [DUNGEON.OrcStronghold]: 'stronghold',
  [DUNGEON.HumanStronghold]: 'stronghold',
  [DUNGEON.Prison]: 'stronghold',
  [DUNGEON.RuinedCastle]: 'stronghold',
  [DUNGEON.GiantStronghold]: 'stronghold',
  [DUNGEON.BarbarianStronghold]: 'stronghold',
  [DUNGEON.Mine]: 'cave',
  [DUNGEON.NaturalCave]: 'cave',
  [DUNGEON.VolcanicCaves]: 'cave',
  [DUNGEON.HarpyNest]: 'lair',
  [DUNGEON.SpiderNest]: 'lair',
  [DUNGEON.ScorpionNest]: 'lair',
  [DUNGEON.DragonsDen]: 'lair',
  [DUNGEON.Coven]: 'coven',
  [DUNGEON.Laboratory]: 'laboratory',
};
/**
 * Buildings without an entry sound like a shop. The mages' guild is missing here because it is
 * recognised by its faction, not by its type.
 */
const BUILDINGS: Readonly<Record<number, SongMood>> = {
  [BUILDING.Tavern]: 'tavern',
  [BUILDING.Temple]: 'temple',
  [BUILDING.Palace]: 'palace',
  [BUILDING.GuildHall]: 'fighters',
};
/**
 * Keyed by Climate, so a new climate does not compile until it has a mood.
 */
const WILDS: Readonly<Record<Climate, SongMood>> = {
  [CLIMATE.Sea]: 'sea',
  [CLIMATE.Desert]: 'wildDry',
  [CLIMATE.Badlands]: 'wildDry',
  [CLIMATE.Mountains]: 'wildCold',
  [CLIMATE.Highlands]: 'wildCold',
  [CLIMATE.Jungle]: 'wildWet',
  [CLIMATE.Marsh]: 'wildWet',
  [CLIMATE.Moor]: 'wildWet',
  [CLIMATE.Steppe]: 'wildGreen',
  [CLIMATE.Woodlands]: 'wildGreen',
};
const CITIES: readonly (number | null)[] = [LOCATION.City];

/**
 * Goes from the most pressing circumstance to the most general, and the first match returns.
 * Battle overrides everything, and being indoors comes before the weather, so rain outside does
 * not change a tavern's music.
 */
export function moodFor(around: Surrounding): SongMood {
  if (around.inBattle) return 'battle';
  if (around.inDungeon) return DUNGEONS[around.dungeonType ?? -1] ?? 'cave';
  // Must come before the lookup by type: a guild hall of this faction would otherwise get the
  // fighters' mood.
  if (around.building?.factionId === FACTION.MagesGuild) return 'mages';
  if (around.building) return BUILDINGS[around.building.buildingType] ?? 'shop';
  // A weather with a song of its own overrides settlement, time of day and climate; the others
  // fall through.
  const { song } = WEATHER[around.weather];
  if (song) return song;
  if (around.locationType !== null) {
    // At night all settlements share one mood, so the type matters only by day.
    if (!around.isDay) return 'townNight';
    return CITIES.includes(around.locationType) ? 'townDay' : 'village';
  }
  // Climate counts only by day; at night the wilds sound alike everywhere.
  return around.isDay ? WILDS[around.climate] : 'wildNight';
}
