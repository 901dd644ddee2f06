/** Ways over land for travellers who go themselves, and the harbour where the land ends. */

import type { LocationRecord } from '../../assets/records';
import { LOCATION, type LocationType } from '../../core/codes/places';
import type { MapPixel } from '../../core/units';
import { waysAt } from '../../land/roads/roadMasks';
import { roadWay, type WayLand } from '../../rules/travel/roadWay';
import type { WorldData } from '../../scenes/worldData';
import { isPort } from '../landings';

const TOWNS: readonly LocationType[] = [LOCATION.City, LOCATION.Hamlet];
/** Harbours that are tried: the nearest one may itself be on an island. */
const MAX_HARBOURS = 5;

export const wayLand = ({ maps }: WorldData, useRoads = true): WayLand => ({
  climateAt: (x, y) => maps.getClimateIndex(x, y),
  roadsAt: (x, y) => (useRoads ? waysAt(maps.planes, x, y) : 0),
});

/** Null if water blocks it. */
export const wayOverLand = (
  data: WorldData,
  from: MapPixel,
  to: MapPixel,
  useRoads = true,
): readonly MapPixel[] | null => roadWay(from, to, wayLand(data, useRoads));

/** Cities and hamlets that suit, nearest first. */
export function nearestTowns(
  { maps }: WorldData,
  { x, y }: MapPixel,
  suits: (location: LocationRecord) => boolean,
): readonly LocationRecord[] {
  const away = ({ mapPixel }: LocationRecord) => Math.hypot(mapPixel.x - x, mapPixel.y - y);
  return maps.regions
    .flatMap(({ index, mapTable }) =>
      mapTable.flatMap(({ locationType }, place) => {
        const location = TOWNS.includes(locationType) ? maps.getLocation(index, place) : null;
        return location && away(location) > 0 && suits(location) ? [location] : [];
      }),
    )
    .sort((a, b) => away(a) - away(b));
}

/** The nearest harbour that can be reached over land. Null if there is none, or if one is here. */
export function harbourOverLand(data: WorldData, from: MapPixel): LocationRecord | null {
  const here = data.maps.placeOn(from.x, from.y);
  if (here && isPort(here)) return null;
  const harbours = nearestTowns(data, from, isPort).slice(0, MAX_HARBOURS);
  return harbours.find(({ mapPixel }) => wayOverLand(data, from, mapPixel)) ?? null;
}
