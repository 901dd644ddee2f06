/**
 * Names of regions, towns and dungeons as the player reads them, which a translation pack may change. In saves, in quests
 * and for other players a place keeps its `storedName`.
 */

import type { MapsFile } from '../../assets/classic/mapsFile';
import type { LocationRecord, RegionRecord } from '../../assets/records';
import { locationNameText, regionNameText, t } from '../../text/textManager';

type Named<T> = Pick<T, Extract<keyof T, 'storedName' | 'index' | 'mapTableData'>>;

/** Empty without a region. */
export const nameOfRegion = (region: Named<RegionRecord> | null | undefined): string =>
  region ? regionNameText(region.index, () => region.storedName) : '';

/** The islands beyond the map belong to no region. In accounts, deeds and charges they have this number. */
export const ISLANDS = -1;

/** For what is kept by the number of a region. */
export const nameOfRegionNumber = (maps: Pick<MapsFile, 'getRegion'>, region: number): string =>
  region === ISLANDS
    ? t('place.islands')
    : nameOfRegion(maps.getRegion(region)) || t('pause.law.region', { i: region });

/** Empty without a place. */
export const nameOfPlace = (place: Named<LocationRecord> | null | undefined): string =>
  place ? locationNameText(place.mapTableData.mapId, place.storedName) : '';

/** Name of the place with this map id; empty if there is none. */
export function nameOfMapId(maps: Pick<MapsFile, 'atMapId' | 'getRegion'>, mapId: number): string {
  const at = maps.atMapId(mapId);
  const storedName = at && maps.getRegion(at.region)?.mapNames[at.location];
  return storedName ? locationNameText(mapId, storedName) : '';
}
