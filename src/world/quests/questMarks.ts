/** Quest marks on compass and map: known buildings in this town, and the destination of the tracked quest. */

import type { MapsFile } from '../../assets/classic/mapsFile';
import { directionOf, MAP_PIXEL_METRES, type Vec3 } from '../../core/units';
import { splitBuildingKey } from '../../land/places/buildingKey';
import type { QuestEngine } from '../../quests/machine/engine';
import { foundAt } from '../../quests/machine/whereabouts';
import type { QuestHost, QuestSite } from '../../quests/questHost';
import { townNameOf } from '../../quests/siteNames';
import type { TownStage } from '../../scenes/exterior/townStage';
import { t } from '../../text/textManager';
import type { CompassMark, GroundPoint } from '../../ui/hud/compass';
import type { MapPlace } from '../../ui/map/mapPlaces';
import type { Uses } from '../uses';
import type { QuestJournalHost } from './questJournalHost';
import type { QuestPeople } from './questPeople';

const NONE: readonly CompassMark[] = [];

/** Opacity of marks outside this town. */
const FAR_OPACITY = 0.6;
/** Metres within which the player has arrived. */
const ARRIVED_M = 15;

/**
 * Marks the buildings of the pinned quest while the tracker shows it, otherwise of all quests that are not hidden. `goal`
 * is the destination on the tracker.
 */
export function questMarks(
  world: Uses<'controller' | 'data' | 'streamer' | 'townHere'>,
  engine: QuestEngine,
  {
    pinned,
    followed,
    goal,
    sought,
    isHidden,
  }: Pick<QuestJournalHost, 'pinned' | 'followed' | 'goal' | 'sought' | 'isHidden'>,
  people: Pick<QuestPeople, 'positionOf'>,
): readonly CompassMark[] {
  if (world.controller.mode === 'interior') {
    // In a large house: the person to speak to.
    const at = sought && people.positionOf(sought, world.controller.inner?.people ?? []);
    return at ? [{ xz: [at[0], at[2]], mark: 'goal', a: 1 }] : NONE;
  }
  if (world.controller.mode !== 'exterior') return NONE;
  const marks: CompassMark[] = [];
  const town = world.townHere();
  const next = goal && groundOf(world, goal);
  if (next) marks.push({ xz: next, mark: 'goal', a: isInTown(town, goal) ? 1 : FAR_OPACITY });
  if (!town) return marks;
  const only = String(followed) === pinned ? engine.getQuest(Number(pinned)) : undefined;
  for (const quest of only ? [only] : engine.quests.values()) {
    if (isHidden(quest.uid)) continue;
    for (const resource of quest.resources.values()) {
      if (!quest.known.has(resource.symbol)) continue;
      const site =
        resource.kind === 'Place'
          ? resource.siteDetails
          : resource.kind === 'Person'
            ? foundAt(quest, resource)
            : null;
      const isNext = site?.mapId === goal?.mapId && site?.buildingKey === goal?.buildingKey;
      const at = site && !isNext && positionIn(world, town, site);
      if (at) marks.push({ xz: [at[0], at[2]], mark: 'quest', a: 1 });
    }
  }
  return marks;
}

const isInTown = (town: TownStage | null, { mapId }: QuestSite): boolean =>
  town?.plan.location.mapTableData.mapId === mapId;

/**
 * Position of a site: its building if it is in this town, otherwise the middle of its map pixel. Null for the
 * town that the player is in.
 */
export function groundOf(world: Uses<'data' | 'streamer' | 'townHere'>, site: QuestSite): GroundPoint | null {
  const town = world.townHere();
  if (town && isInTown(town, site)) {
    const door = site.siteType === 'Dungeon' ? town.dungeonWay?.position : positionIn(world, town, site);
    return door ? [door[0], door[2]] : null;
  }
  const { x, y } = world.data.maps.pixelOf(site.mapId);
  const [east, , north] = world.streamer.pixelTranslation(x, y);
  return [east + MAP_PIXEL_METRES / 2, north + MAP_PIXEL_METRES / 2];
}

type Land = Uses<'controller' | 'data' | 'streamer' | 'townHere'>;

/** For the quest tracker. Null indoors and on arrival. */
export const wayTo = (world: Land, site: QuestSite | null): string | null =>
  world.controller.mode === 'exterior' ? wayOutdoors(world, site) : null;

/** Distance and direction, such as "240 m, north-east", indoors from the door. Null on arrival. */
export function wayOutdoors(world: Land, site: QuestSite | null): string | null {
  const at = site && groundOf(world, site);
  if (!at) return null;
  const from = world.controller.outsidePosition;
  const [east, north] = [at[0] - from[0], at[1] - from[2]];
  const away = Math.hypot(east, north);
  if (away < ARRIVED_M) return null;
  const direction = t(`talk.direction.${directionOf(east, north)}`);
  return away < 1000
    ? t('quest.card.metres', { n: Math.round(away / 10) * 10, direction })
    : t('quest.card.kilometres', { n: Math.round(away / 1000), direction });
}

/** The destination on the tracker and those of the other quests, for the travel map. */
export function questsOnMap(
  { goal, otherGoals }: Pick<QuestJournalHost, 'goal' | 'otherGoals'>,
  host: Pick<QuestHost, 'regionText'>,
  maps: Pick<MapsFile, 'pixelOf'>,
): readonly MapPlace[] {
  const place = (site: QuestSite): MapPlace => ({
    name: t('quest.onMap', { place: townNameOf(site) }),
    // The search finds the place by its name alone.
    storedName: site.locationName,
    region: host.regionText(site.regionName),
    kind: 'spots',
    rank: 1,
    pixel: maps.pixelOf(site.mapId),
  });
  return [...(goal ? [{ ...place(goal), isGoal: true as const }] : []), ...otherGoals.map(place)];
}

/** Position of a building in this town. Null for other places. */
export function positionIn(
  world: Uses<'streamer' | 'townHere'>,
  { plan, sites }: TownStage,
  { mapId, buildingKey }: Pick<QuestSite, 'mapId' | 'buildingKey'>,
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
