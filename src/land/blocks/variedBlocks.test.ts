/*
 * Checks that a selected variant changes what variedBlock returns, and that taking it back yields
 * the untouched block again. changeBlock stores the choice in state shared by the whole module,
 * keyed by region, location and block; variedBlock reads it later, so the calls must come in that
 * order. The blocks and the town are small fixtures, but the variant rows come from the real CSV
 * tables, so expected values such as quality 20 depend on that data.
 */
import { afterEach, expect, it } from 'vitest';
import type { LocationRecord, TownBlock } from '../../assets/records';
import { lookOfPicture } from '../../core/codes/people';
import { BUILDING, LOCATION } from '../../core/codes/places';
import { setWorldDataVariants } from './variants';
import { changeBlock, variedBlock } from './variedBlocks';

const NO_PART = { models: [], flats: [], doors: [], portals: [], lights: [], markers: [], actions: [] };
const spot = { kind: 'quest', position: [1, 0, 2], yaw: 0, value: 0 } as const;
/**
 * Deck objects are placed relative to this marker; with yaw 0, `right` adds to x and `ahead` to z.
 */
const deck = { kind: 'start', position: [10, 0, 5], yaw: 0, value: 0 } as const;

/** Cells of the town map: a house of three cells, and another house beside it. */
const [HOUSE, NEIGHBOUR] = [[130, 131, 195], [133]] as const;
/**
 * Cells hold the building type plus one, so 0 remains for cells without a house.
 */
const mapOf = (house: number, neighbour: number) => {
  const map = new Uint8Array(64 * 64);
  for (const cell of HOUSE) map[cell] = house + 1;
  for (const cell of NEIGHBOUR) map[cell] = neighbour + 1;
  return map;
};

/**
 * The name doubles as model and flat, so an expectation can tell which block an exterior or
 * interior was taken from.
 */
const block = (name: string, buildingType: number): TownBlock =>
  ({
    name,
    fldHeader: { autoMapData: mapOf(buildingType, buildingType) },
    buildings: [
      {
        position: [4, 0, 4],
        exterior: { ...NO_PART, models: [name] },
        data: { buildingType, quality: 9, factionId: 0 },
        interior: { ...NO_PART, flats: [name], markers: [spot] },
      },
    ],
    scenery: { ...NO_PART, markers: [deck] },
  }) as unknown as TownBlock;
const BLOCKS = [
  block('SMITH', BUILDING.Armorer),
  block('ROW', BUILDING.House1),
  block('ONE', BUILDING.House2),
];
const blocks = {
  townBlockNames: BLOCKS.map(({ name }) => name),
  // Hands out the same object on every call, which lets `toBe` prove that a block was returned
  // without a copy.
  getTownBlock: (wanted: string) => BLOCKS.find(({ name }) => name === wanted) ?? null,
};

/**
 * ROW occurs twice and is passed over as a replacement; ONE is the first block that occurs once,
 * so its house is chosen.
 */
const town = {
  regionIndex: 39,
  locationIndex: 0,
  mapTableData: { locationType: LOCATION.Hamlet },
  exterior: { exteriorData: { blockNames: ['ROW', 'ROW', 'ONE', 'SMITH'] } },
} as unknown as LocationRecord;
const maps = {
  getLocation: (region: number, location: number) => (region === 39 && location === 0 ? town : null),
  // Region 52, location 240 is unknown to getLocation, so the places table must translate it to
  // 50058, which leads here to region 39, location 0.
  findLocation: (id: number) => (id === 50058 ? { region: 39, location: 0 } : null),
};

// Selections outlive a test, so they are cleared to keep one test's variants out of the next.
afterEach(() => setWorldDataVariants({ blockVariants: {}, buildingVariants: {} }));

it('a variant made for a town with another number changes one house in the matching town, with its master', () => {
  const change = { block: 'ARMRAM03.RMB', record: 14, region: 52, location: 240, variant: '_master' };
  expect(changeBlock(change, maps, blocks, null)).toBe(town);
  const { buildings, fldHeader } = variedBlock(town, 'ONE', blocks)!;
  expect(fldHeader.autoMapData).toEqual(mapOf(BUILDING.Armorer, BUILDING.House2));
  const [shop] = buildings;
  expect(shop).toMatchObject({
    data: { buildingType: BUILDING.Armorer, quality: 20, factionId: 1001 },
    // With the sign of the town's other armourer
    exterior: { models: ['SMITH'] },
    // Orthus Dharjen
    interior: { flats: ['SMITH', { position: [1, 0, 2], person: { factionId: 1001 } }] },
  });
  // Without a picture of a person, scenes would show a flat beside his figure.
  const { archive, record } = shop!.interior.flats[1]!;
  expect(lookOfPicture(archive, record)).not.toBeNull();
  expect(variedBlock(town, 'ROW', blocks)).toBe(BLOCKS[1]);
  expect(variedBlock({ ...town, regionIndex: 0 }, 'ONE', blocks)).toBe(BLOCKS[2]);

  changeBlock({ ...change, variant: 'NoVariant' }, maps, blocks, null);
  expect(variedBlock(town, 'ONE', blocks)).toBe(BLOCKS[2]);
});

it("adds objects to the ship decks of the player's harbour, and removes them again", () => {
  const change = { block: 'SHIPAA00.RMB', record: null, region: 31, location: 1, variant: '_raid' };
  expect(changeBlock(change, maps, blocks, null)).toBeNull();
  const ship = {
    ...town,
    exterior: { exteriorData: { blockNames: ['SHIPAA00.RMB'] } },
  } as unknown as LocationRecord;
  const fleet = { ...maps, getLocation: () => ship };
  // Without a harbour the named place must contain the block itself; with one, the harbour wins
  // even though the named place matches.
  expect([null, town].map((aboard) => changeBlock(change, fleet, blocks, aboard))).toEqual([ship, town]);
  changeBlock(change, maps, blocks, town);
  // The block has one start marker and no flats of its own, so the count equals the number of deck
  // rows for `_raid`.
  expect(variedBlock(town, 'ONE', blocks)?.scenery.flats.length).toBeGreaterThan(2);
  changeBlock({ ...change, variant: 'NoVariant' }, maps, blocks, town);
  expect(variedBlock(town, 'ONE', blocks)).toBe(BLOCKS[2]);
});
