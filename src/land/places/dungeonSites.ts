/** Chooses dungeons for events. Prefers those that are not part of a larger place. */

import type { LocationRecord } from '../../assets/records';
import { isOnMap, TOWN_BLOCK_METRES } from '../../core/units';

/** Minimum circumference of a place in metres, so that a camp fits before its gate. */
const MIN_PERIMETER_M = 300;

type Site = Pick<LocationRecord, 'dungeon' | 'exterior' | 'mapTableData' | 'mapPixel'>;

export function pickDungeonSites<Place extends Site>(
  locations: readonly Place[],
  excluded: (mapId: number) => boolean = () => false,
): readonly Place[] {
  const blocksOf = ({ exterior: { exteriorData } }: Site) => exteriorData.width * exteriorData.height;
  const around = ({ exterior: { exteriorData } }: Site) =>
    2 * TOWN_BLOCK_METRES * (exteriorData.width + exteriorData.height);
  const all = locations.filter(
    (place) =>
      (place.dungeon?.blocks.length ?? 0) > 0 &&
      !excluded(place.mapTableData.mapId) &&
      isOnMap(place.mapPixel.x, place.mapPixel.y) &&
      around(place) >= MIN_PERIMETER_M,
  );
  const alone = all.filter((place) => blocksOf(place) === 1);
  return alone.length > 0 ? alone : all;
}
