/*
 * Exercises crafting from recipe to finished piece against the real recipe, station and power
 * tables, together with tempering, disenchanting, commissions and the balance of pay and
 * experience. A test usually builds a bench stocked for exactly one work, passes a fixed random
 * function so that quality is predictable, and then looks at what came out and what was taken. The
 * bench's work record, Stores, maker and pack are shared mutable objects, so successive calls
 * within a test build on each other and their order matters. The balance tests instead walk the
 * whole recipe table and expect an empty list of offenders, so that a failure names them.
 */
import { describe, expect, it } from 'vitest';
import { FOES } from '../foes/foeTable';
import { POWERS, powerType } from '../items/artifacts';
import { makeByName } from '../items/makeItem';
import { templateNamed } from '../items/templates';
import { isEnchantable, itemEnchantmentPower } from '../magic/enchanting';
import { powersOf } from '../magic/wornEffects';
import { worthOf } from '../online/worth';
import { sellingPrice } from '../shops/prices';
import { testCharacter } from '../testCharacter';
import {
  collectCommission,
  commission,
  fairPay,
  passCommissionDays,
  withdrawCommission,
} from './commissions';
import { craftXpText, pieceXp } from './craftXp';
import { disenchant, essenceIn } from './disenchant';
import { ORDER_DAYS } from './guildOffice';
import {
  type Bench,
  type BenchAt,
  type Hand,
  hasQuality,
  type Made,
  make,
  makeHere,
  pieceFor,
  pieceOf,
  professionOf,
  quickSeconds,
  staysAtBench,
} from './making';
import { isAtLimit, levelOfRank, MASTERWORK, PROFESSIONS, type Profession, xpAt } from './professions';
import { RECIPES, type Recipe } from './recipes';
import { STATIONS, stationOf } from './stations';
import { heldOn, put, STORES_CAPACITY } from './stores';
import { temper, temperable } from './temper';
import { newWork, type PathId, readWork, writeWork } from './workRecord';
import { madeFor, priceOfGoods } from './writs';

const indexOf = (name: string) => templateNamed(name).index;
/**
 * Finds the first recipe with that product. Names are not unique, as two recipes make a
 * `Chain:Cuirass`, and an unknown name gives undefined in spite of the `!`.
 */
const recipeFor = (made: string): Recipe => RECIPES.find(({ makes }) => makes.name === made)!;

/** A character at a station with everything for the recipe in the Stores. */
function benchFor(recipe: Recipe, skilled: Partial<Record<Profession, number>> = {}): Bench {
  const work = newWork();
  // Practice is stored as experience, so a rank is turned into its level and that into points.
  for (const [id, rank] of Object.entries(skilled)) work.practice[id as Profession] = xpAt(levelOfRank(rank));
  // Stocks exactly one work's worth, which is why a second `make` on the same bench is refused
  // with `needs`.
  for (const { index, count } of recipe.needs) put(work.goods.stores, index, { own: count });
  const maker = testCharacter();
  maker.gold = 10;
  maker.items = [];
  // `pack` is the same array as `maker.items`, and `goods` the same object as `work.goods`, so a
  // made item shows up in both places. The list must therefore be replaced before this line, not
  // after it.
  return { work, goods: work.goods, maker, pack: maker.items, nearStores: true, fee: 5 };
}

it('the page promises the experience that a dish brings in a town with a good apothecary', () => {
  const recipe = recipeFor('Grilled Fish');
  // The copy still shares `work` and the Stores with the original; only the apothecary's step is
  // added. For a cooked dish it raises `helped` from 1 to 1 + 1 × 0.2 = 1.2.
  const bench = { ...benchFor(recipe), apothecary: 1 };
  const promised = craftXpText(pieceFor(recipe, bench), 1, 'Cook');
  // With the recipe already marked as made, `first` is false in `make`, so the result has no
  // first-time bonus that the promised text would have to include.
  bench.work.made.add(recipe.key);
  const { result } = make(recipe, bench, { hand: 'quick' }, () => 0) as Made;
  expect(promised).toContain(`${result.xp} Cook XP`);
});

// With this random number, plain work gives a fine item and clean work a superior one.
const luck = () => 0.85;

// A null quality marks recipes for which `hasQuality` is false, or furniture, which has no item at
// all. Materials land in the Stores because the bench is near them; other items go to the pack.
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
])('%s by a %s hand has quality %s and goes to the right place', (name, hand, quality, pack, stored) => {
  const recipe = recipeFor(name);
  const bench = benchFor(recipe);
  const made = make(recipe, bench, { hand }, luck) as Made;
  expect(made.quality).toBe(quality);
  expect(bench.pack.map((item) => item.name)).toEqual(pack);
  // An empty key list also shows that a material that is used up loses its entry instead of
  // staying there with a count of zero.
  expect([...bench.goods.stores.keys()]).toEqual(stored === null ? [] : [indexOf(stored)]);
  // The fee is taken once: 10 − 5 = 5. That would still pay for a second work, so the refusal
  // below comes from the materials alone.
  expect(bench.maker.gold).toBe(5);
  // No materials are left for a second one.
  expect(make(recipe, bench, { hand }, luck)).toBe('needs');
});

// The plain ring has room for 300 points. The goldsmith's silver makes that 300 × 1.25 = 375,
// while the lapidary adds a quality step and leaves the room alone. The gemcutter's figure
// includes the points of the gems in the recipe.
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
  // Heartwood, which only carpentry uses.
  put(bench.goods.stores, indexOf('Heartwood'), { own: 1 });
  // A random number of 0 gives the lowest quality, so a 1 can only come from a path's step.
  // Heartwood is asked for, but `takesHeartwood` is false away from the carpenter's bench, so it
  // must stay in the Stores.
  const made = make(recipe, bench, { hand: 'plain', heartwood: true }, () => 0) as Made;
  expect([made.quality, made.item?.enchantmentPoints]).toEqual([quality, room]);
  expect(heldOn(bench.goods.stores, indexOf('Heartwood'))).toBe(1);
});

it('uses no material if the item cannot be made', () => {
  const longsword = recipeFor('Ebony:Longsword');
  const bench = benchFor(longsword);
  expect(make(longsword, bench, { hand: 'clean' }, luck)).toBe('rank');
  // Enough rank and materials get this bench past the earlier checks of `makeRefusal`, so that
  // only the fee of 50 against 10 gold is left to refuse it.
  const poor = { ...benchFor(longsword, { smithing: 6 }), fee: 50 };
  expect(make(longsword, poor, { hand: 'clean' }, luck)).toBe('fee');
  for (const { goods, maker } of [bench, poor])
    expect([heldOn(goods.stores, indexOf('Ebony Bar')), maker.gold, maker.items]).toEqual([3, 10, []]);
});

it('tempers any crafted item up to superior, and takes nothing if that is not possible', () => {
  const bench = benchFor(recipeFor('Iron:Longsword'));
  const sword = (make(recipeFor('Iron:Longsword'), bench, { hand: 'plain' }, () => 0) as Made).item!;
  const enchanting = 1000;
  // Stands for value gained by enchanting. Tempering has to raise the crafted part of the value
  // and carry this sum along, as checked at the end.
  sword.value += enchanting;
  bench.maker.gold = 100;
  // Asked anew each time, since the row changes with the sword's quality and is gone once the
  // sword is superior.
  const better = () => temperable('anvil', { ...bench, fee: 1 })[0];
  // Making the sword used up every bar, so tempering is refused first and the quality stays at 0.
  expect([sword.made?.quality, temper(better()!, bench)]).toEqual([0, 'needs']);
  put(bench.goods.stores, indexOf('Iron Bar'), { own: 5 });
  for (const quality of [1, 2]) {
    expect(temper(better()!, bench)).toBeNull();
    expect(sword.made?.quality).toBe(quality);
  }
  expect(sword.value).toBe(pieceOf(recipeFor('Iron:Longsword'), 2, '', undefined)!.value + enchanting);
  // Both steps together used 4 of the 5 bars, and a superior sword is no longer offered.
  expect([better(), heldOn(bench.goods.stores, indexOf('Iron Bar'))]).toEqual([undefined, 1]);
});

it.each([
  ['bought', true],
  ['loose', false],
  ['own', false],
] as const)(
  'without the craft that makes them, materials that are "%s" stay at the bench: %s',
  (from, stays) => {
    // A new record has no practice in the craft that makes the bars, so only their origin decides.
    // Three bought ones leave own + loose at 0 and stay; one of the player's own or a loose one is
    // enough to free them.
    const work = newWork();
    put(work.goods.stores, indexOf('Iron Bar'), { [from]: 3 });
    expect(staysAtBench(work, indexOf('Iron Bar'))).toBe(stays);
  },
);

it('tells a cuirass of mail from one of hardened leather', () => {
  const cuirasses = RECIPES.filter(({ makes }) => makes.name === 'Chain:Cuirass');
  const pieces = cuirasses.map((recipe) => pieceOf(recipe, 0, 'Bo', undefined)!);
  // Relies on the order in `RECIPES`, where the mail cuirass comes before the leather one.
  const [mail, leather] = pieces;
  const fitting = cuirasses.map((recipe) => madeFor({ recipe, quality: 0 }, pieces, 'Bo'));
  expect(fitting).toEqual([[mail], [leather]]);
  const bench = { ...benchFor(cuirasses[0]!), pack: pieces };
  const tempered = (['anvil', 'loom'] as const).map((station) => temperable(station, bench));
  expect(tempered.map((rows) => rows.map(({ item }) => item))).toEqual([[mail], [leather]]);
  // A piece is recognised by what it is and who made it, so a new name must not hide it from a
  // writ.
  const renamed = { ...leather!, name: "Bo's Pride" };
  expect(madeFor({ recipe: cuirasses[1]!, quality: 0 }, [renamed], 'Bo')).toEqual([renamed]);
});

it('turns bought materials into no more gold than dungeons bring in the same time', () => {
  const sold = new Set(STATIONS.flatMap(({ sells }) => sells));
  const seller = testCharacter();
  // Profit of one work, scaled to an hour of quick work. A gain of 5 gold on a recipe of 2 strokes
  // takes 2.7 seconds and gives about 6667 an hour, which is over the limit below. Furniture has
  // no piece and counts as unpaid.
  const goldPerHour = (recipe: Recipe) => {
    const piece = pieceOf(recipe, hasQuality(recipe) ? 0 : null, '', undefined);
    const cost = recipe.needs.reduce(
      (sum, { index, count }) => sum + priceOfGoods(index) * count,
      stationOf(recipe.station).fee,
    );
    const paid = piece ? sellingPrice(seller, { ...piece, stackCount: recipe.count }, 8) : 0;
    return ((paid - cost) / quickSeconds(recipe)) * 3600;
  };
  const bought = RECIPES.filter(({ needs }) => needs.every(({ index }) => sold.has(index)));
  // Without this, an empty selection would let the next check pass without testing anything.
  expect(bought.length).toBeGreaterThan(0);
  expect(bought.filter((recipe) => goldPerHour(recipe) > 6000).map(({ key }) => key)).toEqual([]);
});

it('every craft takes about as many works to master', () => {
  const masterwork = (recipe: Recipe) =>
    hasQuality(recipe) ? pieceOf(recipe, MASTERWORK, '', undefined) : null;
  // Experience that each recipe open at this rank teaches the craft, without the first-time bonus.
  // Enchanting learns by disenchanting, so it is measured on Masterworks; recipes that teach a
  // craft nothing count as 0.
  const lessons = (craft: Profession, rank: number) =>
    RECIPES.filter((recipe) => recipe.rank <= rank).map((recipe) => {
      if (craft === professionOf(recipe)) return pieceXp(pieceFor(recipe), rank, false);
      const piece = craft === 'enchanting' ? masterwork(recipe) : null;
      return (piece && essenceIn(piece, newWork())?.xp) ?? 0;
    });
  // Adds up, rank by rank, the missing experience divided by the best lesson: 1000 points at 20 a
  // work are 50 works. A rank without any lesson divides by 0, and the infinite sum falls outside
  // the range below.
  const worksToMaster = (craft: Profession) =>
    [1, 2, 3, 4, 5].reduce((works, rank) => {
      const missing = xpAt(levelOfRank(rank + 1)) - xpAt(levelOfRank(rank));
      return works + missing / Math.max(...lessons(craft, rank));
    }, 0);
  const crafts = PROFESSIONS.filter(({ kind }) => kind === 'crafting').map(
    ({ id }) => [id, Math.round(worksToMaster(id))] as const,
  );
  expect(crafts.filter(([, works]) => works < 300 || works > 900)).toEqual([]);
});

it("a Masterwork's own enchantment leaves room for an enchanter's", () => {
  const ring = pieceOf(recipeFor('Ring'), MASTERWORK, 'Bo', undefined)!;
  const [own] = powersOf(ring);
  expect([powersOf(ring).length, isEnchantable(ring)]).toEqual([1, true]);
  const strongestSoul = Math.max(...FOES.map(({ soul }) => soul));
  // Hides the random function of the same name. The parameter is rounded down to the largest
  // enchantment that the ring's power and the strongest soul can carry together.
  const luck = {
    type: powerType('Luck'),
    param: Math.floor((itemEnchantmentPower(ring) + strongestSoul) / POWERS[powerType('Luck')]!.points),
  };
  const enchanted = { ...ring, enchantments: [luck] };
  // The enchanter's powers come first and the Masterwork's own after them; neither replaces the
  // other.
  expect(powersOf(enchanted)).toEqual([luck, own]);
  expect(worthOf(enchanted)).toBeLessThan(Number.POSITIVE_INFINITY);
});

it('disenchants only crafted items, once, and only if the Stores have room for the essence', () => {
  const recipe = recipeFor('Ring');
  const bench = benchFor(recipe, { jewelcrafting: 6 });
  const { work, maker } = bench;
  const ring = (make(recipe, bench, { hand: 'plain' }, luck) as Made).item!;
  ring.enchantments = [
    { type: POWERS.findIndex(({ kind, points }) => kind !== 'cast' && points > 0), param: 200 },
  ];
  // A copy without the maker's mark, as a found item would be; it must yield no essence.
  const { made: _, ...found } = ring;
  // Full Stores must refuse before the ring is touched, because the same ring is disenchanted
  // successfully further down.
  maker.forge = { essence: STORES_CAPACITY, patterns: [] };
  expect([essenceIn(found, work), disenchant(maker, ring, work, 0)]).toEqual([null, null]);
  maker.forge.essence = 0;
  const left = disenchant(maker, ring, work, 0);
  expect([left?.essence, maker.items, disenchant(maker, ring, work, 0)]).toEqual([
    maker.forge.essence,
    [],
    null,
  ]);
  // Enchanting had no practice before, so its whole experience equals what this one ring gave.
  expect([maker.forge.essence > 0, work.practice.enchanting]).toEqual([true, left?.xp]);
});

describe('a commission', () => {
  const recipe = recipeFor('Iron:Longsword');
  const region = 4;
  // Posts an order at a share of the fair pay. The pay leaves the player's gold at once, and a
  // null answer means that the order was accepted.
  const posted = (share: number) => {
    const { work, maker } = benchFor(recipe);
    maker.gold = 1000;
    const pay = Math.round(fairPay(recipe, 1) * share);
    expect(commission(work, maker, { region, recipe, quality: 1, pay, day: 10 })).toBeNull();
    return { work, maker, pay, row: work.commissions[0]! };
  };

  it('is filled for a fair pay, and collected once', () => {
    const { work, maker, row, pay } = posted(1);
    passCommissionDays(work, 10 + ORDER_DAYS);
    expect([row.state, maker.gold, work.goods.silver]).toEqual(['filled', 1000 - pay, 0]);
    // The piece bears the name of the crafter who took the order, not that of the player.
    expect(collectCommission(work, row)?.made).toEqual({ by: row.crafter, quality: 1 });
    expect([collectCommission(work, row), withdrawCommission(work, row)]).toEqual([null, false]);
  });

  it('is refunded if nobody takes it or the player withdraws it, also after a save', () => {
    const cheap = posted(0.5);
    const read = readWork(writeWork(cheap.work));
    passCommissionDays(read, 10 + ORDER_DAYS);
    // A further day must not refund a second time: the silver has to equal the pay exactly.
    passCommissionDays(read, 11 + ORDER_DAYS);
    expect([read.commissions[0]?.state, read.goods.silver]).toEqual(['expired', cheap.pay]);
    const { work, row, pay } = posted(1);
    expect([withdrawCommission(work, row), withdrawCommission(work, row)]).toEqual([true, false]);
    expect(work.goods.silver).toBe(pay);
  });
});

it('counts items in the pack as material, except quest items', () => {
  const recipe = recipeFor('Basket');
  // Away from the Stores, the plank that `benchFor` put there is out of reach, so only the pack
  // counts.
  const bench = { ...benchFor(recipe), nearStores: false };
  bench.pack.push({ ...makeByName('Pine Plank'), questItem: true });
  expect(make(recipe, bench, { hand: 'quick' }, luck)).toBe('needs');
  bench.pack.push(makeByName('Pine Plank'));
  expect(make(recipe, bench, { hand: 'quick' }, luck)).toMatchObject({ count: 1 });
  expect(bench.pack.map(({ name }) => name)).toEqual(['Pine Plank', 'Basket']);
});

it('gives more experience the first time, and none to a journeyman with too many advanced crafts', () => {
  const recipe = recipeFor('Basket');
  const { work, ...rest } = benchFor(recipe, { smithing: 4, outfitting: 4, provisioning: 4 });
  // Without a fee, the repeated works cannot run out of the maker's 10 gold.
  const bench = { ...rest, work, fee: 0 };
  const again = () => {
    put(work.goods.stores, indexOf('Pine Plank'), { own: 1 });
    return (make(recipe, bench, { hand: 'plain' }, luck) as Made).result.xp;
  };
  // The operands run from left to right, so the first work, with its bonus, must bring exactly
  // twice as much as the second.
  expect([again() === again() * 2, isAtLimit(work.practice, 'carpentry')]).toEqual([true, false]);
  // One point short of rank 4, with three other crafts already there: the next work would cross
  // the limit, so it teaches nothing.
  work.practice.carpentry = xpAt(levelOfRank(4)) - 1;
  expect([again(), isAtLimit(work.practice, 'carpentry')]).toEqual([0, true]);
});

/** A smith's forge and anvil with 5 gold fee each, and this much iron in the Stores. */
function smithy(iron: number, gold: number): { readonly bench: Bench; readonly at: BenchAt } {
  const bench = benchFor(recipeFor('Iron Bar'));
  // Takes away what the recipe for bars put in, so that the given iron is the only material.
  bench.goods.stores.clear();
  put(bench.goods.stores, indexOf('Iron'), { own: iron });
  bench.maker.gold = gold;
  // Forge and anvil share one bench, so smelting and smithing draw on the same iron and gold.
  // Other stations answer null, which rules out recipes that need them.
  return { bench, at: (station) => (['forge', 'anvil'].includes(station) ? bench : null) };
}

// The sword needs two smeltings and the smithing, so three fees of 5, and 4 iron in all: 5 iron
// and 20 gold leave 1 and 5. With 3 iron the bars fall short, and 14 gold do not cover the 15, so
// nothing is started.
it.each<[made: string, iron: number, gold: number, result: string, left: [iron: number, gold: number]]>([
  ['Iron:Shortsword', 5, 20, 'Iron Shortsword', [1, 5]],
  // Nothing is used up if only a part can be made or paid for.
  ['Iron:Shortsword', 3, 20, 'needs', [3, 20]],
  ['Iron:Shortsword', 5, 14, 'fee', [5, 14]],
  // Planks are sawn at another place.
  ['Wood-Axe', 5, 20, 'needs', [5, 20]],
])('a %s out of %i iron and %i gold: %s', (name, iron, gold, result, left) => {
  const { bench, at } = smithy(iron, gold);
  const made = makeHere(recipeFor(name), at, { hand: 'quick' }, () => 0);
  expect(typeof made === 'string' ? made : made.item?.name).toBe(result);
  expect([heldOn(bench.goods.stores, indexOf('Iron')), bench.maker.gold]).toEqual(left);
});

it('the professions page names every rank that opens new pieces', () => {
  // A rank counts as named when one of the profession's `opens` entries ends with its number.
  const isNamed = (recipe: Recipe) =>
    PROFESSIONS.find(({ id }) => id === professionOf(recipe))!.opens.some((word) =>
      word.endsWith(String(recipe.rank)),
    );
  const unnamed = RECIPES.filter((recipe) => hasQuality(recipe) && !isNamed(recipe));
  expect(unnamed.map(({ makes }) => makes.name)).toEqual([]);
});
