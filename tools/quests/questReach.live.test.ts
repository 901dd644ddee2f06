/*
 * Checks quest places against the map files under `build/province`. The first test plans a journey
 * from each town to the rest of its region and counts what lies within the reach of quests; the
 * second compares the marker numbers in a quest script with where those markers lie in the
 * dungeon.
 */
import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { BlocksFile } from '../../src/assets/classic/blocksFile';
import { MapsFile } from '../../src/assets/classic/mapsFile';
import { mapPixelOf } from '../../src/assets/classic/mapTable';
import { MINUTES_PER_DAY } from '../../src/core/clock';
import { isTown } from '../../src/core/codes/places';
import { QUEST_REACH } from '../../src/quests/machine/journey';
import { planJourney } from '../../src/rules/travel/journey';

const CAUTIOUSLY = { speedCautious: true, sleepModeInn: true, travelShip: true };

it('each town has another town and a dungeon that quests can use without too long a journey', () => {
  const maps = new MapsFile(readFileSync('build/province/MAPS.QBA'));
  const land = { climateAt: (x: number, y: number) => maps.getClimateIndex(x, y), hasRoad: () => false };
  const lonely: string[] = [];
  for (const { storedName: name, mapTable } of maps.regions) {
    for (const town of mapTable.filter((row) => isTown(row.locationType))) {
      // Everything in the same region that can be reached within `QUEST_REACH` days, a journey of
      // exactly that length included.
      const near = mapTable.filter(
        (row) =>
          row !== town &&
          planJourney(mapPixelOf(town), mapPixelOf(row), land, CAUTIOUSLY).minutes <=
            QUEST_REACH * MINUTES_PER_DAY,
      );
      const towns = near.filter((row) => isTown(row.locationType));
      // Equal counts mean that nothing but towns is in reach: 5 places with 5 towns are reported,
      // 5 with 4 are not.
      if (towns.length === 0 || towns.length === near.length) lonely.push(`${name}, ${town.mapId}`);
    }
  }
  expect(lonely).toEqual([]);
});

it("the armorer's fort has its door guard at the entrance, and its captive out of sight", () => {
  const script = readFileSync('data/quests/roleplay/RRMSTARM1.txt', 'utf8');
  const markerOf = (who: string) => Number(new RegExp(`${who} at _fort_ marker (\\d+)`).exec(script)?.[1]);
  const maps = new MapsFile(readFileSync('build/province/MAPS.QBA'));
  const blocks = new BlocksFile(readFileSync('build/province/BLOCKS.QBA'));
  const { region, location } = maps.findLocation(0xc388)!;
  const first = maps.getLocation(region, location)!.dungeon!.blocks.find(({ start }) => start)!;
  const { markers, portals } = blocks.getDungeonBlock(first.name)!.scene;
  const [doorX, , doorZ] = portals.find(({ to }) => to === 'outside')!.position;
  const away = ({ position: [x, , z] }: (typeof markers)[number]) => Math.hypot(x - doorX, z - doorZ);
  // Nearest to the way out first, measured on the floor plan without the height, so `spots[0]` is
  // where an entering player is met.
  const spots = markers.filter(({ kind }) => kind === 'quest').sort((a, b) => away(a) - away(b));
  expect(spots[0]?.value).toBe(markerOf('_doorGuard_'));
  expect(spots.map(({ value }) => value)).not.toContain(markerOf('_armorer_'));
});
