/** Finds towns, buildings and dungeons for quests. */

import type { BuildingData, LocationRecord, MapTableData, RegionRecord } from '../../assets/records';
import { MINUTES_PER_DAY } from '../../core/clock';
import { BUILDING, DUNGEON, isTown } from '../../core/codes/places';
import { pick } from '../../core/random';
import { type MapPixel, pixelOf } from '../../core/units';
import { housesOf } from '../../land/places/buildingKey';
import { reassignQuestBuilding } from '../../life/towns/questBuilding';
import { householdOf, personKey, workplacesIn } from '../../life/towns/residents';
import { homeOf, type Individual, isBeneath, isStoryPlace } from '../../quests/individuals';
import { QUEST_REACH } from '../../quests/machine/journey';
import type { Quest } from '../../quests/machine/quest';
import type { QuestSite, ResidentFacts, SiteQuery } from '../../quests/questHost';
import { planJourney } from '../../rules/travel/journey';
import type { BuildingSite } from '../../scenes/scene';
import { nameBeneath } from '../nameBeneath';
import { familyOf, nameWithFamily } from '../towns/houseNames';
import type { Uses } from '../uses';
import { townId } from './waitingGivers';

/** Travel times in quests assume nights at inns, and ships. */
const CAUTIOUSLY = { speedCautious: true, sleepModeInn: true, travelShip: true };
/** Dungeon types from here on are open to the sky, and have no place for quest items. */
const FIRST_OPEN_DUNGEON = 17;

const SHOPS: readonly number[] = [
  BUILDING.Alchemist,
  BUILDING.Armorer,
  BUILDING.Bookseller,
  BUILDING.ClothingStore,
  BUILDING.FurnitureStore,
  BUILDING.GemStore,
  BUILDING.GeneralStore,
  BUILDING.PawnShop,
  BUILDING.WeaponSmith,
];
const HOUSES: readonly number[] = [BUILDING.House1, BUILDING.House2, BUILDING.House3, BUILDING.House4];

/** A guild's hideout looks like a house, but no family lives there. */
const isDen = ({ factionId, buildingType }: BuildingData): boolean =>
  factionId > 0 && HOUSES.includes(buildingType);

/** Building classes of the quest scripts: 0 any, 1 houses, 2 shops. */
const CLASSES: readonly (readonly number[])[] = [[...HOUSES, ...SHOPS, BUILDING.Tavern], HOUSES, SHOPS];

export class QuestSites {
  readonly #palaces = new Map<number, BuildingSite | undefined>();

  constructor(
    private readonly world: Uses<
      'buildingName' | 'controller' | 'data' | 'living' | 'location' | 'quests' | 'streamer'
    >,
  ) {}

  /** The location that the player is in, outdoors or indoors. */
  here(): LocationRecord | null {
    return this.world.controller.scene.location ?? this.world.location();
  }

  find(query: SiteQuery): QuestSite | null {
    // A quest that is restarted may have been given in another town.
    const here = (query.town === undefined ? null : this.#onPixel(query.town)) ?? this.here();
    if (query.scope === 'local' && query.kind === 'building') {
      return here && this.#building(here, query);
    }
    for (const region of this.#regions(query.farAfield, here?.mapPixel)) {
      for (const location of this.#byPreference(this.#placesOf(region), query)) {
        const isHere = location.mapTableData.mapId === here?.mapTableData.mapId;
        const site = isHere ? null : this.#in(location, query);
        if (site) return site;
      }
    }
    return null;
  }

  /** A fixed place by its number, or a guild's hall there. The dungeon beneath a place has the next number. */
  permanent(numbers: readonly number[]): QuestSite | null {
    const location = this.#numbered(numbers);
    if (!location) return null;
    const [, , guild = -1] = numbers;
    if (guild > 0) {
      const hall = this.buildings(location).find(
        ({ building: { data } }) => data.buildingType === BUILDING.GuildHall && data.factionId === guild,
      );
      return hall ? this.of(hall) : null;
    }
    const beneath = location.dungeon && isBeneath(numbers, location.mapTableData.locationId);
    return this.#site(location, beneath ? 'Dungeon' : 'Town');
  }

  #numbered([id = 0]: readonly number[]): LocationRecord | null {
    const { maps } = this.world.data;
    const found = maps.findLocation(id);
    return found && maps.getLocation(found.region, found.location);
  }

  /** Home of a named character. Rulers and their court live in the palace. */
  homeOf(individual: Individual): QuestSite | null {
    const numbers = homeOf(individual);
    const site = numbers && this.permanent(numbers);
    const location = numbers && this.#numbered(numbers);
    if (!site || !location || site.siteType === 'Dungeon') return site;
    const palace = this.#palaceOf(location);
    return palace ? { ...this.of(palace), daysAway: site.daysAway } : site;
  }

  /** Cached, because large towns have many houses. */
  #palaceOf(location: LocationRecord): BuildingSite | undefined {
    const { mapId } = location.mapTableData;
    if (!this.#palaces.has(mapId)) {
      const isPalace = ({ building }: BuildingSite) => building.data.buildingType === BUILDING.Palace;
      this.#palaces.set(mapId, this.buildings(location).find(isPalace));
    }
    return this.#palaces.get(mapId);
  }

  /** The site of a building. */
  of(site: BuildingSite): QuestSite {
    const house = familyOf(this.world, site);
    const { buildingType, factionId } = site.building.data;
    return {
      ...this.#site(site.location, 'Building'),
      buildingKey: site.key,
      buildingName: this.nameOf(site),
      buildingType,
      ...(factionId > 0 ? { owner: factionId } : {}),
      ...(house ? { family: house.name } : {}),
    };
  }

  /** The site of a town, outdoors. */
  town(location: LocationRecord): QuestSite {
    return this.#site(location, 'Town');
  }

  /** Whether the place is on the player's travel map. Towns always are. */
  isOnMap({ mapId }: Pick<QuestSite, 'mapId'>): boolean {
    const { data, quests } = this.world;
    const at = data.maps.atMapId(mapId);
    const row = at && data.maps.getRegion(at.region)?.mapTable[at.location];
    return !row || isTown(row.locationType) || row.discovered || quests.knownPlaces.has(mapId);
  }

  /** Houses are named after the family that lives there, so that the player can ask for them. */
  nameOf(site: BuildingSite): string {
    return nameWithFamily(this.world, site);
  }

  /** The region of a point, at sea the nearest one; with `farAfield` all others as well, the nearest first. */
  #regions(farAfield: boolean, { x, y } = this.world.streamer.current): readonly RegionRecord[] {
    const { data } = this.world;
    const own = data.maps.getRegion(data.maps.getRegionIndex(x, y) ?? -1);
    if (own && !farAfield) return [own];
    const away = ({ mapId }: MapTableData) => {
      const place = pixelOf(mapId);
      return Math.hypot(place.x - x, place.y - y);
    };
    const nearest = data.maps.regions
      .filter(({ mapTable }) => mapTable.length > 0)
      .map((region) => ({ region, way: region === own ? -1 : Math.min(...region.mapTable.map(away)) }))
      .sort((a, b) => a.way - b.way)
      .map(({ region }) => region);
    return farAfield ? nearest : nearest.slice(0, 1);
  }

  #placesOf({ index, mapTable }: RegionRecord): LocationRecord[] {
    return [...mapTable.keys()].flatMap((place) => this.world.data.maps.getLocation(index, place) ?? []);
  }

  /**
   * Places within reach in random order, then all others, the nearest first. Of those within reach, dungeons of the main
   * story come last, and so do the caves of witches, unless the quest wants one: a thief does not hide with a coven. A
   * map that the player gets as a reward shows a place that they do not know.
   */
  #byPreference(
    places: readonly LocationRecord[],
    { kind, type, isReward = false, random }: SiteQuery,
  ): LocationRecord[] {
    const comesLast = ({ mapId, locationId, dungeonType }: MapTableData) =>
      kind === 'dungeon' &&
      (isStoryPlace(locationId) ||
        (type === -1 && dungeonType === DUNGEON.Coven) ||
        (isReward && this.isOnMap({ mapId })));
    return places
      .map((place) => {
        const days = this.daysTo(place.mapPixel);
        const rank = days > QUEST_REACH ? days : random() + Number(comesLast(place.mapTableData));
        return { place, rank };
      })
      .sort((a, b) => a.rank - b.rank)
      .map(({ place }) => place);
  }

  #in(location: LocationRecord, query: SiteQuery): QuestSite | null {
    const { mapId, locationType, dungeonType } = location.mapTableData;
    if (query.kind === 'building') {
      return isTown(locationType) ? this.#building(location, query) : null;
    }
    if (query.isTaken(mapId, 0)) return null;
    if (query.kind === 'exterior') {
      return query.type === -1 || locationType === query.type ? this.#site(location, 'Town') : null;
    }
    const suits =
      query.type === -1
        ? (dungeonType ?? FIRST_OPEN_DUNGEON) < FIRST_OPEN_DUNGEON
        : dungeonType === query.type;
    return suits && location.dungeon ? this.#site(location, 'Dungeon') : null;
  }

  #building(location: LocationRecord, { type, detail, random, isTaken }: SiteQuery): QuestSite | null {
    const { mapId } = location.mapTableData;
    const suits = this.buildings(location).filter(({ building: { data }, key }) => {
      if (isTaken(mapId, key)) return false;
      if (type === -1) return !isDen(data) && (CLASSES[detail]?.includes(data.buildingType) ?? false);
      return data.buildingType === type && (detail === 0 ? !isDen(data) : data.factionId === detail);
    });
    return suits.length > 0 ? this.of(pick(random, suits)) : null;
  }

  /**
   * Adapts loaded quests to towns that have changed since the save: a building that is gone is replaced by
   * another that no quest uses, and renamed ones get their new name.
   */
  rehouse(quests: Iterable<Quest>, isTaken: SiteQuery['isTaken']): void {
    for (const { questor, resources } of quests) {
      // People may live in one of the quest's places.
      const known = new Map<string, QuestSite>();
      const today = (site: QuestSite): QuestSite => {
        if (site.siteType === 'Town') return site;
        const key = `${site.mapId}:${site.buildingKey}`;
        const found = known.get(key) ?? this.#siteToday(site, isTaken);
        known.set(key, found);
        return found;
      };
      for (const [symbol, resource] of resources) {
        if (resource.kind === 'Place')
          resources.set(symbol, { ...resource, siteDetails: today(resource.siteDetails) });
        if (resource.kind !== 'Person' || !resource.home) continue;
        // The giver and named characters live where the town has them.
        const isOfTown = resource.isIndividualNPC || resource.npc === questor;
        if (!isOfTown) resource.home = today(resource.home);
      }
    }
  }

  /** The same place under its present name, or a free building instead of one that is gone. */
  #siteToday(site: QuestSite, isTaken: SiteQuery['isTaken']): QuestSite {
    const { mapId, buildingKey: oldKey, buildingType: oldType = -1 } = site;
    const location = this.#onPixel(mapId);
    if (site.siteType === 'Dungeon')
      return location ? { ...site, buildingName: nameBeneath(location) } : site;
    const sites = location ? this.buildings(location) : [];
    const own = sites.find(({ key }) => key === oldKey);
    if (own) return { ...site, buildingName: this.nameOf(own) };
    const houses = sites
      .filter(({ building }) => !isDen(building.data))
      .map(({ key, building }) => ({ buildingKey: key, buildingType: building.data.buildingType }));
    const other = reassignQuestBuilding({ mapId, oldKey, oldType }, houses, {
      isActiveQuestBuilding: ({ buildingKey }) => isTaken(mapId, buildingKey),
    });
    const replacement = sites.find(({ key }) => key === other?.buildingKey);
    return replacement ? this.of(replacement) : site;
  }

  #onPixel(mapId: number): LocationRecord | null {
    const { maps } = this.world.data;
    const found = maps.atMapId(mapId);
    return found && maps.getLocation(found.region, found.location);
  }

  buildings(location: LocationRecord): BuildingSite[] {
    return housesOf(location, this.world.data.blocksOf(location)).map((house) => ({ ...house, location }));
  }

  /** The residents of a building, without people of quests. Relatives and partners of the player are no keepers. */
  residentsOf({ mapId, buildingKey }: QuestSite): ResidentFacts[] {
    const location = this.#onPixel(mapId);
    if (!location) return [];
    const { x, y } = location.mapPixel;
    const climate = this.world.data.maps.getClimateIndex(x, y);
    const houses = this.buildings(location);
    const home = houses.find(({ key }) => key === buildingKey);
    if (!home) return [];
    const { living } = this.world;
    return householdOf(home, workplacesIn(houses), mapId, climate).map((one) => ({
      npc: townId(mapId, buildingKey, one.seed),
      name: one.name,
      sex: one.gender,
      looks: { look: one.look, coat: one.coat },
      isKeeper:
        one.job === 'keeper' &&
        !living.hasLeft(mapId, one.id) &&
        living.nameInFamily(personKey(mapId, one)) === null,
    }));
  }

  #site(location: LocationRecord, siteType: QuestSite['siteType']): QuestSite {
    return {
      siteType,
      mapId: location.mapTableData.mapId,
      buildingKey: 0,
      buildingName: siteType === 'Dungeon' ? nameBeneath(location) : '',
      locationName: location.storedName,
      regionName: this.world.data.maps.getRegion(location.regionIndex)?.storedName ?? '',
      daysAway: this.daysTo(location.mapPixel),
    };
  }

  /** Travel days from the player to a place on the map. */
  daysTo(pixel: MapPixel): number {
    const { maps } = this.world.data;
    const land = { climateAt: (x: number, y: number) => maps.getClimateIndex(x, y), hasRoad: () => false };
    const from = this.here()?.mapPixel ?? this.world.streamer.current;
    return planJourney(from, pixel, land, CAUTIOUSLY).minutes / MINUTES_PER_DAY;
  }
}
