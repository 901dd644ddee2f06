/** Replaces a quest's building that was sold or no longer exists. */

import { BUILDING } from '../../core/codes/places';
import { chanceOf } from '../../core/random';

export interface BuildingCandidate {
  readonly buildingKey: number;
  readonly buildingType: number;
}

export interface LostBuilding {
  readonly mapId: number;
  readonly oldKey: number;
  /** -1 if unknown. */
  readonly oldType: number;
}

/** Types of buildings that can replace one of unknown type: taverns and ordinary houses. */
const fallbackQuestBuildingType = (type: number): boolean =>
  type === BUILDING.Tavern || (type >= BUILDING.House1 && type <= BUILDING.House4);

/** Returns the same replacement on each call. */
export function reassignQuestBuilding(
  { mapId, oldKey, oldType }: LostBuilding,
  buildings: readonly BuildingCandidate[] | null,
  options: {
    readonly held?: ReadonlySet<number>;
    readonly isActiveQuestBuilding?: (building: BuildingCandidate) => boolean;
  } = {},
): BuildingCandidate | null {
  const free = (buildings ?? [])
    .filter(
      (building) =>
        building.buildingKey > 0 &&
        !options.held?.has(building.buildingKey) &&
        !options.isActiveQuestBuilding?.(building),
    )
    .sort((a, b) => a.buildingKey - b.buildingKey);
  const alike = free.filter(({ buildingType }) => buildingType === oldType);
  const pool =
    alike.length > 0 ? alike : free.filter(({ buildingType }) => fallbackQuestBuildingType(buildingType));
  return pool[Math.floor(chanceOf(mapId * 7919 + oldKey) * pool.length)] ?? null;
}
