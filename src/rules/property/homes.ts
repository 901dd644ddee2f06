/** The player's houses: one per region, with a deed, a name on the map and safe storage. */

import type { ScenePart } from '../../assets/records';
import { locationNameText, t } from '../../text/textManager';
import { servicePrice } from '../shops/services';

export interface HomeRecord {
  readonly region: number;
  location: string;
  mapId: number;
  buildingKey: number;
  /** Transferred from another world: the bank does not buy it back. */
  crossed?: boolean;
  price?: number;
  /** Game day on which it became the player's. */
  since?: number;
}

export interface DeedHooks {
  addNote?(text: string): void;
  readonly regionName?: string;
}

export const homeIn = (homes: readonly HomeRecord[], region: number): HomeRecord | null =>
  homes.find((home) => home.region === region) ?? null;

export const isHome = (homes: readonly HomeRecord[], mapId: number, buildingKey: number): boolean =>
  homes.some((home) => home.mapId === mapId && home.buildingKey === buildingKey);

/** Price of a house by its quality, from 1 to 20. */
export const housePrice = (quality: number): number =>
  Math.round(servicePrice('house') * Math.max(1, quality));

/** Each door and each ladder inside leads to one more room. Landings and passages without a door do not count. */
export const roomsOf = ({ doors, markers }: Pick<ScenePart, 'doors' | 'markers'>): number =>
  1 + doors.length + markers.filter(({ kind }) => kind === 'ladderTop').length;

/**
 * Makes a house the player's. It replaces the one recorded for the region, which the caller must have sold.
 */
export function grantHouseDeed(
  homes: HomeRecord[],
  region: number,
  house: { readonly buildingKey: number; readonly mapId: number; readonly location?: string },
  hooks: DeedHooks = {},
): HomeRecord {
  const { buildingKey, mapId, location = '' } = house;
  const { regionName = '' } = hooks;
  const place = locationNameText(mapId, location);
  const home = homeIn(homes, region) ?? { region, location, mapId, buildingKey };
  if (!homes.includes(home)) homes.push(home);
  Object.assign(home, { location, mapId, buildingKey });
  delete home.crossed;
  hooks.addNote?.(t('homes.deed', { place, region: place === regionName ? 'none' : regionName }));
  return home;
}

/** Gold that the bank pays for the player's house; 0 if it does not buy it. */
export const houseWorth = ({ crossed, price = 0 }: HomeRecord): number =>
  crossed ? 0 : Math.floor(price * servicePrice('houseBack'));
