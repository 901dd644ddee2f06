/** Alternative wall textures for dungeons. */

import wallSource from '../../../data/tables/dungeonWalls.csv?raw';
import type { LocationRecord } from '../../assets/records';
import type { Climate } from '../../core/codes/places';
import { seededRandom } from '../../core/random';
import { optional, readTable, text } from '../../core/table';
import { isStoryPlace } from '../../quests/individuals';
import type { OptionValue } from '../../systems/settings/options';

/**
 * A row's key is either a dungeon type as text or the climate prefix followed by a climate; both
 * kinds share the two wall columns.
 */
const WALLS = readTable('dungeonWalls', wallSource, {
  key: text,
  name: text,
  built: optional(text),
  hollowed: optional(text),
});
const OF_CLIMATES = 'climate ';

/** Textures that replace the dungeon's own; null if it keeps them. */
export function wallSwaps(
  { mapTableData: { dungeonType, locationId, mapId } }: LocationRecord,
  climate: Climate,
  style: OptionValue<'World', 'DungeonWallStyle'>,
): ReadonlyMap<string, string> | null {
  const own = WALLS.find(({ key }) => key === String(dungeonType));
  // Story places keep their walls unless the style ends in Only; classic keeps them everywhere.
  const isKept = style === 'classic' || (isStoryPlace(locationId) && !style.endsWith('Only'));
  if (!own || isKept) return null;
  // The column in which the dungeon's own row has a wall also decides which column the replacement
  // is read from, with built going first.
  const made = own.built === null ? 'hollowed' : 'built';
  const choice = WALLS.filter(({ key, [made]: wall }) =>
    style.startsWith('climate')
      ? key === `${OF_CLIMATES}${climate}`
      : wall !== null && !key.startsWith(OF_CLIMATES),
  );
  // Seeding with the map id gives a dungeon the same walls on every visit. An empty choice yields
  // undefined here and so null below.
  const worn = choice[Math.floor(seededRandom(mapId)() * choice.length)]?.[made];
  return worn ? new Map([[own[made]!, worn]]) : null;
}
