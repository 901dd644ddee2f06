/** Names of houses that have no sign, after the family that lives there. */

import { BUILDING } from '../../core/codes/places';
import { houseName } from '../../life/towns/residents';
import type { BuildingSite } from '../../scenes/scene';
import { t } from '../../text/textManager';
import type { Uses } from '../uses';

/** The family of a house; null for other buildings. */
export function familyOf(
  { data: { maps } }: Uses<'data'>,
  { building: { data }, key, location }: BuildingSite,
) {
  if (data.buildingType < BUILDING.House1) return null;
  const { x, y } = location.mapPixel;
  return houseName(data, key, maps.getClimateIndex(x, y));
}

export function nameWithFamily(world: Uses<'buildingName' | 'data'>, site: BuildingSite): string {
  const house = familyOf(world, site);
  return house ? t('quest.house', { family: house.name }) : world.buildingName(site);
}
