/** Which bank sells a house. Villages and hamlets have no bank: the nearest city of their region sells theirs. */

import type { LocationRecord, MapTableData } from '../../assets/records';
import { BUILDING, isTown, LOCATION } from '../../core/codes/places';
import type { MapPixel } from '../../core/units';
import { housesOf } from '../../land/places/buildingKey';
import type { BuildingSite } from '../../scenes/scene';
import type { WorldData } from '../../scenes/worldData';

type Land = Pick<WorldData, 'maps' | 'blocksOf'>;

export const isForSale = ({ building }: BuildingSite): boolean =>
  building.data.buildingType === BUILDING.HouseForSale;
const isBank = ({ building }: BuildingSite): boolean => building.data.buildingType === BUILDING.Bank;

/** Also of places that are not loaded. */
const sitesIn = (land: Land, location: LocationRecord): readonly BuildingSite[] =>
  housesOf(location, land.blocksOf(location)).map((house) => ({ ...house, location }));

const distance = (a: MapPixel, b: MapPixel): number => Math.hypot(a.x - b.x, a.y - b.y);

function nearestCity({ maps }: Land, region: number, from: MapPixel): MapTableData | undefined {
  const away = ({ mapId }: MapTableData) => distance(maps.pixelOf(mapId), from);
  const towns = maps.getRegion(region)?.mapTable ?? [];
  return towns
    .filter(({ locationType }) => locationType === LOCATION.City)
    .sort((a, b) => away(a) - away(b))[0];
}

/** The bank that sells the houses of a place; null if there is none. */
export function bankFor(land: Land, location: LocationRecord): BuildingSite | null {
  const own = sitesIn(land, location).find(isBank);
  if (own) return own;
  const city = nearestCity(land, location.regionIndex, location.mapPixel);
  const { x, y } = city ? land.maps.pixelOf(city.mapId) : location.mapPixel;
  const place = land.maps.placeOn(x, y);
  return (place && sitesIn(land, place).find(isBank)) ?? null;
}

/** Houses for sale in the villages and hamlets around a city, nearest first. */
export function housesAround(land: Land, city: LocationRecord): readonly BuildingSite[] {
  const { maps } = land;
  const { regionIndex, mapPixel, mapTableData } = city;
  const places = (maps.getRegion(regionIndex)?.mapTable ?? []).flatMap(({ locationType, mapId }, place) => {
    if (!isTown(locationType) || locationType === LOCATION.City) return [];
    const seller = nearestCity(land, regionIndex, maps.pixelOf(mapId));
    const location = seller?.mapId === mapTableData.mapId ? maps.getLocation(regionIndex, place) : null;
    return location ?? [];
  });
  return places
    .sort((a, b) => distance(a.mapPixel, mapPixel) - distance(b.mapPixel, mapPixel))
    .flatMap((location) => sitesIn(land, location).filter(isForSale));
}
