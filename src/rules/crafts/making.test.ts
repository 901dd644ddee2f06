import { expect, it } from 'vitest';
import { makeByName } from '../items/makeItem';
import { templateNamed } from '../items/templates';
import { testCharacter } from '../testCharacter';
import { type Bench, type Hand, type Made, make } from './making';
import { levelOfRank, type Profession, xpAt } from './professions';
import { RECIPES, type Recipe } from './recipes';
import { heldOn, put } from './stores';
import { newWork, type PathId } from './workRecord';

const indexOf = (name: string) => templateNamed(name).index;
const recipeFor = (made: string): Recipe => RECIPES.find(({ makes }) => makes.name === made)!;

/** Somebody at a station with all that a recipe needs in the Stores. */
function benchFor(recipe: Recipe, skilled: Partial<Record<Profession, number>> = {}): Bench {
  const work = newWork();
  for (const [id, rank] of Object.entries(skilled)) work.practice[id as Profession] = xpAt(levelOfRank(rank));
  for (const { index, count } of recipe.needs) put(work.goods.stores, index, { own: count });
  const maker = testCharacter();
  maker.gold = 10;
  maker.items = [];
  return { work, goods: work.goods, maker, pack: maker.items, nearStores: true, fee: 5 };
}

// With this draw the same maker makes a fine piece plainly, and a superior one cleanly.
const luck = () => 0.85;

it.each<[made: string, hand: Hand, quality: number | null, pack: string[], stored: string | null]>([
  ['Iron Bar', 'quick', null, [], 'Iron Bar'],
  ['Iron:Dagger', 'plain', 1, ['Iron Dagger'], null],
  ['Iron:Dagger', 'clean', 2, ['Iron Dagger'], null],
  ['Short Bow', 'quick', 1, ['Short Bow'], null],
  ['Short Bow', 'clean', 2, ['Short Bow'], null],
  ['Linen Shirt', 'clean', 2, ['Linen Shirt'], null],
  ['Cut Stone', 'clean', null, [], 'Cut Stone'],
  ['Ring', 'clean', 2, ['Ring'], null],
  ['healing', 'quick', null, ['Potion of Healing'], null],
  ['Grilled Fish', 'clean', null, ['Grilled Fish'], null],
  ['bedPoor', 'clean', null, [], null],
])('%s by a %s hand has quality %s and lies where it belongs', (name, hand, quality, pack, stored) => {
  const recipe = recipeFor(name);
  const bench = benchFor(recipe);
  const made = make(recipe, bench, { hand }, luck) as Made;
  expect(made.quality).toBe(quality);
  expect(bench.pack.map((item) => item.name)).toEqual(pack);
  expect([...bench.goods.stores.keys()]).toEqual(stored === null ? [] : [indexOf(stored)]);
  expect(bench.maker.gold).toBe(5);
  // Nothing is left to make a second one of.
  expect(make(recipe, bench, { hand }, luck)).toBe('needs');
});

it.each<[path: PathId | null, made: string, quality: number, room: number]>([
  [null, 'Ring', 0, 300],
  ['lapidary', 'Ring', 1, 300],
  ['goldsmith', 'Ring', 0, 375],
  ['goldsmith', 'Torc', 0, 450],
  ['gemcutter', 'Mark', 0, 530],
])('a jeweller of the path %s makes a %s of quality %s that holds %s points', (path, name, quality, room) => {
  const recipe = recipeFor(name);
  const bench = benchFor(recipe, { jewelcrafting: 6 });
  if (path) bench.work.choices.jewelcrafting = { path, next: null, changed: false };
  // Beside the heartwood that only a joiner has a use for.
  put(bench.goods.stores, indexOf('Heartwood'), { own: 1 });
  const made = make(recipe, bench, { hand: 'plain', heartwood: true }, () => 0) as Made;
  expect([made.quality, made.item?.enchantmentPoints]).toEqual([quality, room]);
  expect(heldOn(bench.goods.stores, indexOf('Heartwood'))).toBe(1);
});

it('uses nothing up where it cannot be made', () => {
  const longsword = recipeFor('Ebony:Longsword');
  const bench = benchFor(longsword);
  expect(make(longsword, bench, { hand: 'clean' }, luck)).toBe('rank');
  const poor = { ...benchFor(longsword, { smithing: 6 }), fee: 50 };
  expect(make(longsword, poor, { hand: 'clean' }, luck)).toBe('fee');
  for (const { goods, maker } of [bench, poor])
    expect([heldOn(goods.stores, indexOf('Ebony Bar')), maker.gold, maker.items]).toEqual([3, 10, []]);
});

it('counts a thing of the pack as material, unless it is a quest’s', () => {
  const recipe = recipeFor('Basket');
  const bench = { ...benchFor(recipe), nearStores: false };
  bench.pack.push({ ...makeByName('Pine Plank'), questItem: true });
  expect(make(recipe, bench, { hand: 'quick' }, luck)).toBe('needs');
  bench.pack.push(makeByName('Pine Plank'));
  expect(make(recipe, bench, { hand: 'quick' }, luck)).toMatchObject({ count: 1 });
  expect(bench.pack.map(({ name }) => name)).toEqual(['Pine Plank', 'Basket']);
});

it('teaches more the first time, and a journeyman of too many crafts no more', () => {
  const recipe = recipeFor('Basket');
  const { work, ...rest } = benchFor(recipe, { smithing: 4, outfitting: 4, provisioning: 4 });
  const bench = { ...rest, work, fee: 0 };
  const again = () => {
    put(work.goods.stores, indexOf('Pine Plank'), { own: 1 });
    return (make(recipe, bench, { hand: 'plain' }, luck) as Made).result.xp;
  };
  expect(again()).toBe(again() * 2);
  work.practice.carpentry = xpAt(levelOfRank(4)) - 1;
  expect(again()).toBe(0);
});
