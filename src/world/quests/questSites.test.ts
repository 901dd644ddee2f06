/*
 * Checks how `QuestSites` picks places for quests, moves quest people after a town has changed,
 * and lists the residents of a house. The worlds are stubs that hold just what the called methods
 * read. Most tests with buildings replace `buildings` and `of` on the instance, which works
 * because the class calls both through `this`. Some tests also run the quest engine, with
 * functions of its host replaced by ones that lead back to the sites.
 */
import { expect, test, vi } from 'vitest';
import { FACTION } from '../../core/codes/factions';
import { BUILDING, CLIMATE, DUNGEON } from '../../core/codes/places';
import { seededRandom } from '../../core/random';
import { mapIdOf } from '../../core/units';
import { start } from '../../quests/machine/testQuest';
import type { QuestSite } from '../../quests/questHost';
import type { BuildingSite } from '../../scenes/scene';
import { testWorld } from '../testWorld';
import { QuestSites } from './questSites';

test('after a change of the town, people of a quest live in a building that exists', () => {
  const people = `Place _house_ local house2
Person _host_ group Resident1 lives _house_
Person _guest_ group Resident1 local
`;
  const { quest } = start('create npc _host_\ncreate npc _guest_\n', { people });
  // Read anew at each call, because `rehouse` gives a person another home object instead of
  // changing the old one.
  const homes = () => ['_host', '_guest'].map((symbol) => quest.getPerson(symbol)!.home!);
  const before = homes();
  const world = testWorld({
    data: { maps: { atMapId: () => ({ region: 0, location: 0 }), getLocation: () => ({}) } },
  } as never);
  const sites = new QuestSites(world);
  // Houses without a faction, since those with one count as dens and are not offered as
  // replacements.
  const town = [7001, 7002, 7003].map(
    (key) => ({ key, building: { data: { buildingType: BUILDING.House1, factionId: 0 } } }) as BuildingSite,
  );
  vi.spyOn(sites, 'buildings').mockReturnValue(town);
  // Keeps the map and all else of the old home, so that only the building key tells the houses
  // apart.
  vi.spyOn(sites, 'of').mockImplementation(({ key }) => ({ ...before[0]!, buildingKey: key }));
  // The quest itself says what is taken, while its places and people are being moved one after
  // another.
  sites.rehouse([quest], (mapId, key) => quest.usesSite(mapId, key));
  const [host, guest] = homes();
  expect(town.map(({ key }) => key)).toContain(guest!.buildingKey);
  // `rehouse` keeps one answer per old map and key, so a person and a place that shared a building
  // still share one.
  expect(host!.buildingKey).toBe(quest.getPlace('_house')!.siteDetails.buildingKey);
  expect(guest!.buildingKey).not.toBe(host!.buildingKey);
});

/** The sites of a world with these maps, for a player in the open. */
const sitesIn = (maps: object): QuestSites =>
  new QuestSites(
    testWorld({
      controller: { scene: { location: null } },
      // With no location in the scene either, `here` returns null, and distances are measured from
      // the streamer's pixel.
      location: () => null,
      streamer: { current: { x: 100, y: 101 } },
      data: { maps },
    } as never),
  );

test('a quest that begins at sea uses places of the nearest region', () => {
  // Seen from the player at (100, 101), the regions are about 200, 20 and 400 pixels away, so
  // index 1 is the nearest. It is neither first nor last, so the order of the list cannot give the
  // right answer by chance.
  const regions = [300, 120, 500].map((x, index) => ({
    index,
    storedName: `Region ${index}`,
    mapTable: [{ mapId: mapIdOf({ x, y: 100 }) }],
  }));
  const maps = {
    regions,
    // No region at this point, as at sea, which makes the search fall back on distances.
    getRegionIndex: () => null,
    getRegion: (index: number) => regions[index] ?? null,
    getLocation: (regionIndex: number) => ({
      regionIndex,
      mapTableData: regions[regionIndex]!.mapTable[0]!,
      mapPixel: { x: 0, y: 0 },
    }),
    getClimateIndex: () => CLIMATE.Sea,
  };
  const site = sitesIn(maps).find({
    scope: 'remote',
    kind: 'exterior',
    type: -1,
    detail: 0,
    farAfield: false,
    random: () => 0,
    isTaken: () => false,
  });
  expect(site?.regionName).toBe('Region 1');
});

test("a quest that is restarted elsewhere still uses houses of its giver's town", () => {
  const sites = sitesIn({
    // The map number doubles as the location index, so `getLocation` can hand it back as the
    // town's own number.
    atMapId: (mapId: number) => ({ region: 0, location: mapId }),
    getLocation: (_: number, mapId: number) => ({ mapTableData: { mapId } }),
  });
  const building = { data: { buildingType: BUILDING.House2, factionId: 0 } };
  // The location is passed through, because `of` below reads from it which town was searched.
  vi.spyOn(sites, 'buildings').mockImplementation((location) => [
    { key: 1, location, building } as unknown as BuildingSite,
  ]);
  const siteIn = (mapId: number) => ({ siteType: 'Building', mapId, buildingKey: 1 }) as QuestSite;
  vi.spyOn(sites, 'of').mockImplementation(({ location }) => siteIn(location.mapTableData.mapId));
  const { engine } = start('', { people: 'Place _house_ local house2\n' });
  // The engine now asks the real search. The player is in no town here, so a local building is
  // found only if the query names the giver's town.
  engine.host.findSite = (query) => sites.find(query);
  const giver = { npc: 'weaver', name: 'Ann Fenn', sex: 'female', faction: 41, site: siteIn(7) } as const;
  expect(engine.setUp('T', giver)?.getPlace('_house')?.siteDetails.mapId).toBe(7);
});

test("a quest's person has another first name than the residents of the same house", () => {
  const sites = sitesIn({
    atMapId: () => ({ region: 0, location: 0 }),
    getLocation: () => ({ mapPixel: { x: 0, y: 0 } }),
    getClimateIndex: () => CLIMATE.Woodlands,
  });
  const data = { nameSeed: 97, factionId: 0, buildingType: BUILDING.House1 };
  const town = [1, 2].map((key) => ({ key, building: { data, interior: { flats: [] } } }) as never);
  vi.spyOn(sites, 'buildings').mockReturnValue(town);
  const home = { siteType: 'Building', mapId: 7, buildingKey: 1 } as QuestSite;
  // Names come from the same method that the engine asks below, so the first drawn name is sure to
  // belong to someone in the house.
  const [resident, neighbour] = [1, 2].map(
    (buildingKey) => sites.residentsOf({ ...home, buildingKey })[0]!.name,
  );
  const { engine } = start('', { people: 'Person _friend_ group Resident1 local\n' });
  const drawn = [resident!, neighbour!];
  // The first draw is the resident's name and the second the neighbour's. Ending up with the
  // neighbour's shows that the engine drew again after the clash.
  Object.assign(engine.host, {
    findSite: () => home,
    drawName: () => drawn.shift()!,
    residentsOf: (site: QuestSite) => sites.residentsOf(site),
  });
  expect(engine.setUp('T', null)?.getPerson('_friend')?.name).toBe(neighbour);
});

test.each([
  ['the Mantellan Crux', { locationId: 0xc350 }],
  ['the caves of a coven', { dungeonType: DUNGEON.Coven }],
  ['a known place, if the way there is the reward,', { discovered: true }],
])('no errand leads into %s while there are other dungeons', (_, special) => {
  // Four dungeons side by side that differ only in their numbers, names and the special trait of
  // the first. The `dungeon` object must be there, or the search passes over the place.
  const places = [0, 1, 2, 3].map((at) => ({
    regionIndex: 0,
    storedName: `Cave ${at}`,
    mapTableData: {
      mapId: mapIdOf({ x: 100 + at, y: 100 }),
      locationId: 7000 + at,
      dungeonType: DUNGEON.VolcanicCaves,
      ...(at === 0 ? special : {}),
    },
    mapPixel: { x: 100 + at, y: 100 },
    dungeon: {},
  }));
  const region = { index: 0, storedName: 'Region', mapTable: places.map(({ mapTableData }) => mapTableData) };
  const maps = {
    regions: [region],
    atMapId: (mapId: number) => ({
      region: 0,
      location: places.findIndex(({ mapTableData }) => mapTableData.mapId === mapId),
    }),
    getRegionIndex: () => 0,
    getRegion: () => region,
    getLocation: (_: number, at: number) => places[at],
    getClimateIndex: () => CLIMATE.Woodlands,
  };
  const sites = sitesIn(maps);
  const kind = { kind: 'dungeon', type: -1, detail: 0, isReward: true } as const;
  const query = { ...kind, scope: 'remote', farAfield: false } as const;
  // Within reach, a place ranks by a random number from 0 to below 1, and an unwanted one gets 1
  // added: 0.2 becomes 1.2 and still comes after 0.9. If all four had equal chances, 40 seeds
  // would miss the first only about once in 100,000 runs.
  const found = Array.from({ length: 40 }, (_, seed) =>
    sites.find({ ...query, random: seededRandom(seed), isTaken: () => false }),
  );
  expect(found.map((site) => site?.locationName)).not.toContain('Cave 0');
  const isOther = (mapId: number) => mapId !== places[0]!.mapTableData.mapId;
  // With the other three taken, the unwanted place is used after all: it comes last but is not
  // ruled out. The random numbers do not matter here.
  expect(sites.find({ ...query, random: Math.random, isTaken: isOther })?.locationName).toBe('Cave 0');
});

test("a town's guild hall is found from afar", () => {
  const location = { mapTableData: { mapId: 5 }, mapPixel: { x: 0, y: 0 } };
  const world = testWorld({
    data: { maps: { findLocation: () => ({ region: 0, location: 0 }), getLocation: () => location } },
  } as never);
  const sites = new QuestSites(world);
  // Both halls have the same building type and the wanted one is second, so a search by type alone
  // would return the wrong guild.
  const halls = [FACTION.MagesGuild, FACTION.FightersGuild].map(
    (factionId) =>
      ({
        key: factionId,
        building: { data: { buildingType: BUILDING.GuildHall, factionId } },
      }) as BuildingSite,
  );
  vi.spyOn(sites, 'buildings').mockReturnValue(halls);
  vi.spyOn(sites, 'of').mockImplementation(({ key }) => ({ buildingKey: key }) as QuestSite);
  // The third number selects the guild; the stub finds the same town whatever the first one is.
  expect(sites.permanent([0xc386, 1, FACTION.FightersGuild])?.buildingKey).toBe(FACTION.FightersGuild);
});
