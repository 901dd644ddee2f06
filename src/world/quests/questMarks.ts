/** Marks on the compass: houses of the town at hand that quests have told the player about. */

import type { Vec3 } from '../../core/units';
import { splitBuildingKey } from '../../land/places/buildingKey';
import type { QuestEngine } from '../../quests/machine/engine';
import type { QuestSite } from '../../quests/questHost';
import type { TownStage } from '../../scenes/exterior/townStage';
import type { CompassMark } from '../../ui/hud/compass';
import type { WorldRuntime } from '../worldRuntime';

const NONE: readonly CompassMark[] = [];

/** Those of the quest that the player follows; without one, those of all. */
export function questMarks(
  world: WorldRuntime,
  engine: QuestEngine,
  pinned: string | null,
): readonly CompassMark[] {
  const town = world.controller.mode === 'exterior' ? world.townHere() : null;
  if (!town || engine.quests.size === 0) return NONE;
  const marks: CompassMark[] = [];
  const followed = pinned === null ? undefined : engine.getQuest(Number(pinned));
  for (const quest of followed ? [followed] : engine.quests.values()) {
    for (const resource of quest.resources.values()) {
      if (!quest.known.has(resource.symbol)) continue;
      const site =
        resource.kind === 'Place' ? resource.siteDetails : resource.kind === 'Person' ? resource.home : null;
      const at = site && positionIn(world, town, site);
      if (at) marks.push({ xz: [at[0], at[2]], mark: 'quest', a: 1 });
    }
  }
  return marks;
}

/** Where a house of the town stands; null for a place elsewhere. */
function positionIn(
  world: WorldRuntime,
  { plan, sites }: TownStage,
  { mapId, buildingKey }: QuestSite,
): Vec3 | null {
  if (plan.location.mapTableData.mapId !== mapId) return null;
  const house = sites.find(({ key }) => key === buildingKey);
  const { column, row } = splitBuildingKey(buildingKey);
  const block = plan.blocks.find((planned) => planned.column === column && planned.row === row);
  if (!house || !block) return null;
  const { x, y } = plan.location.mapPixel;
  const corner = world.streamer.pixelTranslation(x, y);
  const [east, up, north] = house.building.position;
  return [corner[0] + block.x + east, corner[1] + up, corner[2] + block.z + north];
}
