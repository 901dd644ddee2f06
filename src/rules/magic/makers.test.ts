/*
 * Checks brewing and spell making on fresh test characters, mostly by what is left in the pack,
 * the bag or the purse afterwards. The brewing cases all build on the first potion of the table,
 * so they follow its recipe rather than fixed ingredients. The spell cases start from one small
 * damage spell and change single fields, so that a difference in cost or refusal comes from that
 * field. Several cases put calls that change the character into one array, where their order
 * matters.
 */
import { describe, expect, it } from 'vitest';
import { heldOn, put, type Shelf } from '../crafts/stores';
import type { SpellRecord } from '../entity';
import { makeItem } from '../items/makeItem';
import { itemsOfBag } from '../shops/trade';
import { testCharacter } from '../testCharacter';
import { brew, makeRecipe, recipesOf } from './brewing';
import { effectType } from './effects';
import { POTIONS } from './potions';
import { spellPointCost } from './spellCost';
import { figuresOf, makeSpell, makingPrice, newEffect, withFigure } from './spellMaker';

describe('brewing', () => {
  const [potion] = POTIONS;
  // Looks in the pack anew at each call and returns the pack's own items, not copies. Call it
  // again after brewing, as the stacks have changed.
  const offeredBy = (ada: ReturnType<typeof testCharacter>) =>
    potion!.recipe.ingredients.map(
      (index) => ada.items.find(({ templateIndex }) => templateIndex === index)!,
    );

  it('makes a potion from the right ingredients, and uses up wrong ones as well', () => {
    const ada = testCharacter();
    ada.items = potion!.recipe.ingredients.map((index) => makeItem(index, 2));
    expect(brew(ada, offeredBy(ada))?.name).toBe(potion!.name);
    expect(brew(ada, offeredBy(ada).slice(1))).toBeNull();
    // The first brew takes one of each pair, and the second takes the last of all but the first
    // ingredient, so one is left. The filter leaves out the finished potion, which is in the pack
    // too.
    expect(
      ada.items.filter(({ templateIndex }) => potion!.recipe.ingredients.includes(templateIndex)),
    ).toHaveLength(1);
  });

  it('uses nothing if an ingredient is missing or there are too few', () => {
    const ada = testCharacter();
    const first = makeItem(potion!.recipe.ingredients[0]!);
    ada.items = [first];
    // The first attempt offers a single item twice, the second an item that is not in the pack.
    // The length is read last, so it covers both.
    expect([brew(ada, [first, first]), brew(ada, [makeItem(8)]), ada.items.length]).toEqual([null, null, 1]);
  });

  it('takes gathered herbs, too', () => {
    const ada = testCharacter();
    const [first, ...others] = potion!.recipe.ingredients as [number, ...number[]];
    ada.items = others.map((index) => makeItem(index));
    const bag: Shelf = new Map();
    put(bag, first, { own: 2 });
    expect(brew(ada, [...ada.items, ...itemsOfBag(bag)], bag)?.name).toBe(potion!.name);
    // One of the two herbs in the bag is used. The single item in the pack is the new potion, as
    // the other ingredients are gone.
    expect([heldOn(bag, first), ada.items.length]).toEqual([1, 1]);
  });

  it('knows the recipes in the pack', () => {
    const ada = testCharacter();
    ada.items = [makeRecipe(potion!), makeItem(8)];
    expect(recipesOf(ada)).toEqual([potion]);
  });
});

describe('a custom spell', () => {
  const spell = (changes: Partial<SpellRecord> = {}): SpellRecord => ({
    name: 'Warm Hands',
    element: 0,
    rangeType: 2,
    icon: 0,
    effects: [newEffect(effectType('damage'))],
    ...changes,
  });

  it('costs more the stronger it is, and its values stay within their limits', () => {
    const ada = testCharacter();
    const [weak] = spell().effects;
    // 5000 is held to the limit of 100, and the minimum becomes half of that, 50.
    const strong = spell({ effects: [withFigure(weak!, 'magnitude', 5000)] });
    expect(strong.effects[0]).toMatchObject({ magnitudeMin: 50, magnitudeMax: 100 });
    expect(makingPrice(ada, strong)).toBeGreaterThan(makingPrice(ada, spell()));
    expect(spellPointCost(ada, spell({ rangeType: 4 }))).toBeGreaterThan(spellPointCost(ada, spell()));
    expect(figuresOf(newEffect(effectType('light')))).toEqual(['duration']);
    // Recall has no figures, but is not free.
    expect(spellPointCost(ada, spell({ effects: [newEffect(effectType('recall'))] }))).toBeGreaterThan(20);
  });

  it('is added once, with a name, for gold', () => {
    const ada = testCharacter({ gold: 5000 });
    // The entries run from top to bottom: the third call buys the spell, so the fourth finds its
    // name taken. Gold is read last and shows that only one purchase was paid for.
    expect([
      makeSpell(ada, spell({ effects: [] })),
      makeSpell(ada, spell({ name: ' ' })),
      makeSpell(ada, spell()),
      makeSpell(ada, spell()),
      ada.gold,
    ]).toEqual(['empty', 'nameless', null, 'known', 5000 - makingPrice(ada, spell())]);
  });
});
