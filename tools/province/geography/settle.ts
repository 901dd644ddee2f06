/** Places towns and dungeons: first the named places, then thousands of generated ones. */

import { coordinatesOf } from '../../../src/assets/classic/mapTable';
import type { LocationRecord, RegionRecord } from '../../../src/assets/records';
import {
  type Climate,
  DUNGEON,
  type DungeonType,
  LOCATION,
  type LocationType,
} from '../../../src/core/codes/places';
import { pick, type RandomSource, rollBetween } from '../../../src/core/random';
import { type MapPixel, WORLD_WIDTH } from '../../../src/core/units';
import type { PlacePlan, PlaceRequest } from '../parts';
import type { Borders } from './borders';
import { FIRST_DUNGEON, FIRST_TOWN, NAMED_PLACES } from './namedPlaces';
import { placeName, townName } from './names';
import { REALMS, type Realm } from './realm';
import type { RoadGoal } from './roads';
import type { Sites } from './sites';

/** A generated place. */
interface Plan {
  readonly type: LocationType;
  /**
   * Null if there is no dungeon. For generated dungeons this is chosen first and `type` follows
   * from `ENTRANCE`.
   */
  readonly under: DungeonType | null;
  readonly size: number;
  /**
   * Affects the search for a site, which then accepts only shore pixels with one open side, and
   * the later plan of the place, which is told where the water is.
   */
  readonly port?: boolean;
  readonly walled?: boolean;
  readonly capital?: boolean;
  readonly startingDungeon?: boolean;
  /**
   * Becomes `discovered` in the map table; left out, it counts as false.
   */
  readonly known?: boolean;
  /**
   * A fixed number. Without one, `settle` assigns the next free number.
   */
  readonly id?: number;
  /**
   * A fixed name. Without one, a name is generated from the region's tongue.
   */
  readonly name?: string;
  /** Should be beside a road. */
  readonly wayside?: boolean;
}

/**
 * A plan that has been given a reserved site, a name unique in its region, and a number.
 */
interface Settled extends Plan {
  readonly at: MapPixel;
  readonly name: string;
  readonly id: number;
}

/** Numbers of generated places. They rise by two, because a dungeon below a place has the next number. */
const FIRST_ID = 0x6000;
/** Average map pixels per place. */
const PIXELS_A_PLACE = 60;

const { City, Hamlet, Village, Farm, Labyrinth, ReligionTemple, Tavern, Keep } = LOCATION;
const { WealthyHome, ReligionCult, Ruin, PoorHome, Graveyard, Coven } = LOCATION;

/** Type of place above each kind of dungeon. */
const ENTRANCE: Readonly<Record<DungeonType, LocationType>> = {
  [DUNGEON.Crypt]: Graveyard,
  [DUNGEON.OrcStronghold]: Keep,
  [DUNGEON.HumanStronghold]: Keep,
  [DUNGEON.Prison]: Keep,
  [DUNGEON.DesecratedTemple]: Ruin,
  [DUNGEON.Mine]: Labyrinth,
  [DUNGEON.NaturalCave]: Labyrinth,
  [DUNGEON.Coven]: Coven,
  [DUNGEON.VampireHaunt]: Ruin,
  [DUNGEON.Laboratory]: Labyrinth,
  [DUNGEON.HarpyNest]: Labyrinth,
  [DUNGEON.RuinedCastle]: Ruin,
  [DUNGEON.SpiderNest]: Labyrinth,
  [DUNGEON.GiantStronghold]: Keep,
  [DUNGEON.DragonsDen]: Labyrinth,
  [DUNGEON.BarbarianStronghold]: Keep,
  [DUNGEON.VolcanicCaves]: Labyrinth,
  [DUNGEON.ScorpionNest]: Labyrinth,
  [DUNGEON.Cemetery]: Graveyard,
};
/**
 * Used for one dungeon of each kind per region, for random picks, and for the number of places
 * still to generate.
 */
const DUNGEON_TYPES = Object.values(DUNGEON);

/** Types of smaller places; repeated ones are more frequent. */
const COMMON: readonly LocationType[] = [
  ...Array<LocationType>(7).fill(Village),
  ...Array<LocationType>(5).fill(Hamlet),
  ...Array<LocationType>(9).fill(Farm),
  ...Array<LocationType>(5).fill(Tavern),
  ...Array<LocationType>(3).fill(ReligionTemple),
  ...Array<LocationType>(3).fill(WealthyHome),
  ...Array<LocationType>(4).fill(PoorHome),
  ReligionCult,
  Graveyard,
];

/**
 * Only hamlets and villages draw a random size, so the type also decides how far the random
 * sequence advances.
 */
function lesserPlace(type: LocationType, random: RandomSource): Plan {
  const size = type === Hamlet ? rollBetween(random, 2, 3) : type === Village ? rollBetween(random, 1, 2) : 1;
  const wayside = type === Tavern || type === Farm;
  return { type, under: type === Graveyard ? DUNGEON.Cemetery : null, size, wayside };
}

/** All generated places of a region, most important first. */
function* plansFor(
  realm: Realm,
  hasCapital: boolean,
  hasCoast: boolean,
  area: number,
  random: RandomSource,
): Generator<Plan> {
  if (!hasCapital) {
    yield {
      type: City,
      under: null,
      size: 5,
      walled: true,
      capital: true,
      known: true,
      name: capitalName(realm),
    };
  }
  // `hasCoast` was determined before the capital took its site. If no harbour is left by now, the
  // caller drops this city.
  yield { type: City, under: null, size: 4, port: hasCoast };
  // A second palace in addition to the capital's.
  yield { type: City, under: null, size: 4, walled: random() < 0.4, capital: true };
  // The set removes the repeats that serve as weights, so each common type is offered once before
  // chance decides.
  for (const type of new Set(COMMON)) yield lesserPlace(type, random);
  for (const under of DUNGEON_TYPES) yield { type: ENTRANCE[under], under, size: 1 };
  // With 6000 land pixels this is 100 - 38 - 19 = 43 further places. Up to 3420 pixels there are
  // none, and a fraction left over still gives one more.
  for (let left = area / PIXELS_A_PLACE - COMMON.length - DUNGEON_TYPES.length; left > 0; left--) {
    if (random() < 0.28) {
      const under = pick(random, DUNGEON_TYPES);
      yield { type: ENTRANCE[under], under, size: 1 };
    } else {
      yield lesserPlace(pick(random, COMMON), random);
    }
  }
}

/** The capital is named after its region, without "Isle of", "Hills" or "Moors". */
function capitalName(realm: Realm): string {
  // The spaces belong to the patterns, so none remain at the ends: "Isle of Balfiera" gives
  // "Balfiera" and "Ilessan Hills" gives "Ilessan".
  return realm.name.replace(/^Isle of | Hills$| Moors$/, '');
}

export interface Settlement {
  readonly regions: readonly RegionRecord[];
  readonly places: readonly LocationRecord[];
}

/**
 * Runs in a fixed order: named places, the first town and dungeon, generated places, the move to
 * roads, then the records. Each step takes sites that later ones must avoid. A named place without
 * a site stops the generation with an error, while a generated one is left out.
 */
export function settle(
  sites: Sites,
  borders: Borders,
  random: RandomSource,
  planPlace: (request: PlaceRequest) => PlacePlan,
  roadsBetween: (places: readonly RoadGoal[]) => Uint8Array,
): Settlement {
  let nextId = FIRST_ID;
  const settled = new Map<string, Settled[]>(REALMS.map(({ key }) => [key, []]));
  // Adds a place to its region. The site must already be reserved, since nothing is checked here.
  const found = (realm: Realm, plan: Plan, at: MapPixel) => {
    const known = settled.get(realm.key) ?? [];
    let name = plan.name ?? placeName(random, realm.tongue, plan.type, plan.under);
    // Names need to be unique only within a region. A fixed name keeps its beginning and gets a
    // new second word on each try; a generated one is replaced entirely.
    while (known.some((other) => other.name === name)) {
      name = plan.name
        ? `${plan.name} ${townName(random, realm.tongue)}`
        : placeName(random, realm.tongue, plan.type, plan.under);
    }
    known.push({ ...plan, name, at, id: plan.id ?? nextId });
    if (plan.id === undefined) nextId += 2;
  };

  // Places with fixed positions first, then the starting dungeon and its town.
  const byKey = new Map(REALMS.map((realm) => [realm.key, realm]));
  // Fixed positions come first because `reserve` does not check whether a site is free, so a
  // searched site could otherwise occupy one. The copy leaves the imported table unsorted.
  const named = [...NAMED_PLACES].sort((a, b) => Number(b.at !== undefined) - Number(a.at !== undefined));
  for (const row of named) {
    const realm = byKey.get(row.realm);
    if (!realm) throw new Error(`${row.name} lies in no region`);
    if (row.at) {
      const at = { x: row.at[0], y: row.at[1] };
      if (borders.regions[at.y * WORLD_WIDTH + at.x] !== realm.index)
        throw new Error(`${row.name} is not in ${realm.name}`);
      sites.reserve(at, levelFor(row.type));
      found(realm, row, at);
    } else {
      // `siteFor` reserves the site itself, unlike the branch above.
      found(realm, row, siteFor(sites, realm, row) ?? fail(`no room for ${row.name}`));
    }
  }
  const home = byKey.get(FIRST_DUNGEON.realm) ?? fail('the first dungeon lies in no region');
  // The town gets the western pixel, which has the view of the hills, and the dungeon the one
  // directly east of it.
  const [townSite, dungeonSite] = sites.findPair(home.index);
  found(home, { type: City, under: null, known: true, ...FIRST_TOWN }, townSite);
  found(home, { type: Ruin, size: 1, startingDungeon: true, known: true, ...FIRST_DUNGEON }, dungeonSite);

  for (const realm of REALMS) {
    const hasCapital = settled.get(realm.key)?.some(({ capital }) => capital) ?? false;
    // Plans are generated one at a time, between the placements. Names draw from the same random
    // source, so the order of both shapes the result.
    for (const plan of plansFor(
      realm,
      hasCapital,
      sites.hasHarbour(realm.index),
      sites.areaOf(realm.index),
      random,
    )) {
      const at = siteFor(sites, realm, plan);
      // A plan without a site uses up neither a name nor a number.
      if (at) found(realm, plan, at);
    }
  }
  // Roads need all cities in place, and the records copy positions, so the move belongs between
  // the two.
  moveToRoads(settled, sites, roadsBetween);
  return record(settled, borders, sites, planPlace);
}

/** Moves inns and farms next to roads, where there is one nearby. */
function moveToRoads(
  settled: ReadonlyMap<string, Settled[]>,
  sites: Sites,
  roadsBetween: (places: readonly RoadGoal[]) => Uint8Array,
): void {
  const cities = [...settled.values()].flat().filter(({ type }) => type === City);
  const roads = roadsBetween(
    cities.map(({ at, type }) => ({ mapPixel: at, mapTableData: { locationType: type } })),
  );
  for (const [key, places] of settled) {
    const region = REALMS.find((realm) => realm.key === key)!.index;
    for (const [index, place] of places.entries()) {
      const at = place.wayside ? sites.findOn(roads, place.at, region) : null;
      // Replacing the entry keeps its position in the list, its name and its number. Places with
      // no suitable road site nearby stay where they are.
      if (at) places[index] = { ...place, at };
    }
  }
}

function siteFor(sites: Sites, realm: Realm, plan: Plan): MapPixel | null {
  // A successful search also reserves and levels the site, so call this only for a place that will
  // be built.
  return sites.find({ region: realm.index, port: plan.port ?? false, level: levelFor(plan.type) });
}

/** How much level ground matters: towns need it, a cave can be on a slope. */
function levelFor(type: LocationType): number {
  // The value weights the slope in the search and then sets how far the ground is moved to its
  // average height. A corner at 40 m on a site averaging 60 m rises to 60 m with 1, but to 50 m
  // with 0.5.
  if (type === City || type === Hamlet || type === Village) return 1;
  return type === Labyrinth || type === Keep || type === Ruin ? 0.5 : 0.8;
}

function fail(message: string): never {
  throw new Error(message);
}

function record(
  settled: ReadonlyMap<string, readonly Settled[]>,
  borders: Borders,
  sites: Sites,
  planPlace: (request: PlaceRequest) => PlacePlan,
): Settlement {
  const places: LocationRecord[] = [];
  const regions: RegionRecord[] = [];
  // The highest index is 60, so 61 records are written. Unused indexes get empty ones, which keeps
  // each record's position equal to its region index.
  const count = Math.max(...REALMS.map(({ index }) => index)) + 1;
  for (let regionIndex = 0; regionIndex < count; regionIndex++) {
    const realm = REALMS.find(({ index }) => index === regionIndex);
    const own = (realm && settled.get(realm.key)) ?? [];
    const mapTable = own.map(({ at, id, type, under, known }) => ({
      mapId: at.y * WORLD_WIDTH + at.x,
      locationId: id,
      ...coordinatesOf(at),
      locationType: type,
      dungeonType: under,
      discovered: known ?? false,
    }));
    regions.push({
      index: regionIndex,
      storedName: realm?.name ?? '',
      factionId: realm?.factionId ?? 0,
      mapNames: own.map(({ name }) => name),
      mapTable,
    });
    // Both lists come from `own`, so `locationIndex` points to the same place in `mapNames`,
    // `mapTable` and `places`.
    for (const [locationIndex, mapTableData] of mapTable.entries()) {
      const place = own[locationIndex] ?? fail('a place was lost');
      // The place's number is the seed of its plan, so a changed number also changes the seed.
      places.push({
        regionIndex,
        locationIndex,
        storedName: place.name,
        mapPixel: place.at,
        mapTableData,
        ...planPlace({
          name: place.name,
          locationType: place.type,
          dungeonType: place.under,
          climate: borders.climates[mapTableData.mapId] as Climate,
          size: place.size,
          port: place.port ?? false,
          waterSide: place.port ? sites.waterSide(place.at) : null,
          walled: place.walled ?? false,
          capital: place.capital ?? false,
          startingDungeon: place.startingDungeon ?? false,
          seed: place.id,
        }),
      });
    }
  }
  return { regions, places };
}
