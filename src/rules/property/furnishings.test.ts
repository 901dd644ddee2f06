/*
 * Checks the furnishing rules through one shared sample house, built from pieces with default
 * fields. The sample is sold, written to JSON and read back, and asked for its next id, and none
 * of these steps changes it, so the cases do not depend on their order. Renting does write to its
 * house and therefore gets one of its own. The remaining cases call the placement, item and wall
 * rules directly with small inputs.
 */
import { describe, expect, it } from 'vitest';
import { readSaved } from '../../core/schema';
import type { Vec3 } from '../../core/units';
import { itemDecorPlacement } from '../items/decorItems';
import { makeByName } from '../items/makeItem';
import {
  clearHouse,
  emptyHouse,
  houseOf,
  isLarge,
  lodgerChance,
  nextPieceId,
  type PlacedPiece,
  SAVED_HOUSE,
  takeRent,
} from './furnishings';
import { goesOn, isInTheWay } from './placement';
import { retextureSets } from './retextureSets';

const piece = (id: number, wishes: Partial<PlacedPiece>): PlacedPiece => ({
  ...{ id, key: '', item: null, position: [1, 0, 2], yaw: 0, normal: [0, 1, 0], holds: [] },
  ...wishes,
});

describe('a furnished house', () => {
  const house = {
    ...emptyHouse(),
    rentHeld: 7,
    pieces: [
      piece(1, { key: 'chest', holds: [makeByName('Oats')] }),
      piece(4, { item: makeByName('Steel:Broadsword') }),
      piece(5, { key: 'chair' }),
    ],
  };

  // Own items come first, then what lies inside the pieces, so the sword precedes the oats from
  // the chest. Only the chest and the chair count as sold. Of the 44 gold, 7 is uncollected rent
  // and 37 is half the catalogue price of those two, rounded down.
  it("when sold, returns the player's own items and pays for the rest", () => {
    const { items, sold, gold } = clearHouse(house);
    expect(items.map(({ name }) => name)).toEqual(['Steel Broadsword', 'Oats']);
    expect([sold, gold]).toEqual([2, 44]);
  });

  // Ids are left out of the comparison because houseOf numbers the pieces again: 1, 4 and 5 become
  // 1, 2 and 3.
  it('is unchanged after saving, and loses no item if the save is damaged', () => {
    const read = (raw: unknown) => houseOf(readSaved(SAVED_HOUSE, raw, [])!);
    expect(read(JSON.parse(JSON.stringify(house)))).toMatchObject({
      rentHeld: 7,
      pieces: house.pieces.map(({ key, holds }) => ({ key, holds })),
    });
    // The bare 3 is dropped from the list, but a broken position only falls back to the origin, so
    // the item survives.
    const { pieces } = read({
      style: { w: 'keep', x: 'no' },
      pieces: [3, { item: house.pieces[1]!.item, position: [null, 1] }],
    });
    expect(pieces).toMatchObject([{ item: { name: 'Steel Broadsword' }, position: [0, 0, 0] }]);
    // One more than the highest id, 5; the gaps at 2 and 3 are not filled.
    expect(nextPieceId(house)).toBe(6);
  });

  it('is rented out by its value, if it has a bed, until a month of rent lies there', () => {
    const rich = {
      ...emptyHouse(),
      rent: 20,
      pieces: [piece(1, { key: 'bedRich' }), piece(2, { key: 'bedRich' })],
    };
    expect(lodgerChance({ ...emptyHouse(), rent: 20 })).toBeLessThan(lodgerChance(rich));
    // No rent means no lodger, and neither does a bare house without a bed. An unfurnished house
    // that is not bare still counts as having one.
    expect([lodgerChance(rich, 0), lodgerChance({ ...emptyHouse(), bare: true, rent: 20 })]).toEqual([0, 0]);
    // A random value of 0 lets every night succeed, so only the limit of 30 nights stops the loop
    // before 1000.
    takeRent(rich, 1000, () => 0);
    expect(rich.rentHeld).toBe(30 * 20);
  });

  it.each<[string, Parameters<typeof goesOn>, boolean]>([
    ['a bed on the floor', ['floor', 'up', false], true],
    ['a bed on a table', ['floor', 'up', true], false],
    ['a candle on a table', ['top', 'up', true], true],
    ['a bed aimed at a wall', ['floor', 'wall', false], true],
    ['a tapestry on the floor', ['wall', 'up', false], false],
    ['a chandelier under the ceiling', ['ceiling', 'down', false], true],
  ])('accepts %s: %s %s', (_, where, may) => expect(goesOn(...where)).toBe(may));

  it.each([
    ['rugRed', true],
    ['tableSmall', false],
  ])('a chair can stand on %s: %s', (key, may) => expect(goesOn('floor', 'up', isLarge(key))).toBe(may));

  it('keeps furniture away from people, but not from those on another storey', () => {
    const kept: Vec3[] = [[0, 0, 0]];
    // The distance of 0.8 itself is already free.
    expect([0.79, 0.8].map((x) => isInTheWay([x, 0, 0], kept))).toEqual([true, false]);
    expect(isInTheWay([0, 3.4, 0], kept)).toBe(false);
  });
});

describe('placed items', () => {
  const sword = makeByName('Steel:Broadsword');
  it.each([
    ['a sword', sword, true],
    ['a worn item', { ...sword, equipSlot: 3 }, false],
    ['a quest item', { ...sword, questItem: true }, false],
    ['money', makeByName('Gold Pieces'), false],
  ])('%s', (_, item, may) => expect(itemDecorPlacement(item) !== null).toBe(may));

  it('are one of a stack, and need a valid sprite', () => {
    expect(itemDecorPlacement({ ...makeByName('Oats'), stackCount: 4 })?.item.stackCount).toBe(1);
    expect(itemDecorPlacement(sword, [220, 512])).toBeNull();
  });
});

describe('new walls', () => {
  it('change only what was chosen, and rooms of one style share the map', () => {
    expect(retextureSets(null, {}, true)).toBeNull();
    const walls = retextureSets(null, { w: 'keep' }, true)!;
    expect([walls.get('10_11'), walls.get('10_20')]).toEqual(['10_10', undefined]);
    // Identity matters here: both calls return the same map object, so a caller that changed it
    // would change it for other rooms too.
    expect(retextureSets(null, { w: 'keep', f: '' }, true)).toBe(walls);
    expect(retextureSets('cart', { o: 'red' }, false)?.get('12_26')).toBe('11_14');
  });
});
