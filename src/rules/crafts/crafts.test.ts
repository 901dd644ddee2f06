/*
 * Runs fletching, foraging and the craft experience texts on small hand-made inputs and compares
 * what comes back. Where foraging draws at random, a fixed function stands in for chance, so a
 * test picks its spot in the odds. The foraging expectations also depend on the rows of the forage
 * table, so a change to that data can break them without a change in code.
 */
import { describe, expect, it } from 'vitest';
import { CLIMATE } from '../../core/codes/places';
import { makeByName } from '../items/makeItem';
import { foodOf } from '../survival/food';
import { testCharacter } from '../testCharacter';
import { craftResultText, craftXpText } from './craftXp';
import { fletchArrows } from './fletching';
import { type ForageSite, findWith, forage, forageRefusal } from './foraging';

describe('fletching', () => {
  it('turns one piece of wood at a time into arrows, and refuses missing wood and quest items', () => {
    const wood = { ...makeByName('Firewood'), stackCount: 2 };
    // Two separate lists show that the wood leaves the pack while the arrows land in `localItems`.
    const [pack, wagon] = [[wood], [] as ReturnType<typeof makeByName>[]];
    expect(fletchArrows(wood, pack, { localItems: wagon })?.text).toBe(
      'You fletch 4 arrows from the Firewood.',
    );
    expect([pack.length, wood.stackCount, wagon[0]?.stackCount]).toEqual([1, 1, 4]);
    expect(fletchArrows({ ...wood, questItem: true }, pack)).toBeNull();
    // This wood is of the right kind but is not in the pack, so nothing can be taken.
    expect(fletchArrows(makeByName('Firewood'), pack)).toBeNull();
    expect(fletchArrows(makeByName('Bread'), pack)).toBeNull();
    // Without `localItems` the arrows go into the pack itself, and the last piece of wood is used
    // up.
    fletchArrows(wood, pack);
    expect(pack.map(({ name }) => name)).toEqual(['Arrow']);
  });
});

describe('foraging', () => {
  const site: ForageSite = {
    climate: CLIMATE.Woodlands,
    winter: false,
    hour: 12,
    inTown: false,
    inOpen: true,
    foesNear: false,
    byWater: false,
  };
  // Each row spoils one condition of a site that otherwise passes; the net needs no change, as the
  // site has no water.
  it.each<[Partial<ForageSite>, string, string]>([
    [{ inOpen: false }, 'Spade', 'indoors'],
    [{ inTown: true }, 'Spade', 'town'],
    [{ foesNear: true }, 'Spade', 'foes'],
    [{ hour: 22 }, 'Spade', 'night'],
    [{}, 'Fishing-Net', 'noWater'],
  ])('with %j a %s is refused: %s', (change, tool, why) => {
    expect(forageRefusal(testCharacter(), tool, { ...site, ...change })).toBe(why);
  });

  it('refuses work that costs more fatigue than the player has', () => {
    const ada = { ...testCharacter(), fatigue: 20 };
    // Cost 19 leaves one point of 20 and passes; cost 20 would leave none.
    expect([19, 20].map((cost) => forageRefusal(ada, 'Spade', site, cost))).toEqual([null, 'tired']);
  });

  it('finds what the climate and season offer, or nothing', () => {
    const ada = testCharacter();
    expect(forage(ada, 'Wood-Axe', site, () => 0)).toMatchObject({ name: 'Firewood' });
    expect([ada.items.length, ada.fatigue < ada.maxFatigue]).toEqual([1, true]);
    expect(findWith('Basket', site, () => 0)?.name).toBe('Apple');
    expect(findWith('Basket', { ...site, winter: true }, () => 0)?.name).not.toBe('Apple');
    expect(findWith('Sickle', { ...site, climate: CLIMATE.Desert }, () => 0)).toBeNull();
    // A draw of 99.9 must outlast the summed odds of the matching axe rows.
    expect(findWith('Wood-Axe', site, () => 0.999)).toBeNull();
  });

  it.each(['summer', 'winter'])(
    'finds food with a basket in every climate in %s, and nothing else',
    (season) => {
      const { Sea: _, ...climates } = CLIMATE;
      // Twenty draws from 0 to 0.95 step through the odds in fives.
      const draws = Array.from({ length: 20 }, (_, draw) => draw / 20);
      for (const climate of Object.values(climates)) {
        const found = draws.flatMap((draw) => {
          const thing = findWith('Basket', { climate, winter: season === 'winter' }, () => draw);
          return thing ?? [];
        });
        // Without this, the next check would pass on an empty list.
        expect(found).not.toEqual([]);
        expect(found.filter((thing) => !foodOf(thing))).toEqual([]);
      }
    },
  );

  it('finds firewood near every town, as people everywhere send for it', () => {
    const { Sea: _, ...climates } = CLIMATE;
    const found = Object.values(climates).map((climate) =>
      findWith('Wood-Axe', { ...site, climate }, () => 0),
    );
    expect(found.map((wood) => wood?.name)).toEqual(found.map(() => 'Firewood'));
  });
});

it('shows the experience for an item, with and without the bonus for the first', () => {
  // Tier 2 gives 20 * 2 = 40, and the first one doubles it to 80, hence 40 more.
  expect(craftXpText({ tier: 2 }, 1, 'Tailor')).toContain('and 40 more');
  expect(craftXpText({ tier: 2, shopClothOnly: true }, 1, 'Tailor')).toContain('no first-time bonus');
  expect(craftResultText(null, { xp: 9, first: true }, 'Tailor')).toBe('(+9 Tailor XP)');
  expect(craftResultText({ tier: 1 }, { first: true }, 'Tailor')).toBe(
    '(+0 Tailor XP, with the first-time bonus)',
  );
});
