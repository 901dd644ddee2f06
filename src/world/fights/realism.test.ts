/*
 * Checks that settings of the two realism mods change the game's rules only while their mod is
 * enabled. Each row of the table names a mod, a setting, a value and a function that measures one
 * rule. The test measures that rule before, during and after the mod is on, so the helpers must
 * return the same result whenever the rules are the same. The last test covers the one switch that
 * stays personal under shared rules.
 */
import { afterEach, expect, it } from 'vitest';
import { FOE } from '../../core/codes/foes';
import { BUILDING } from '../../core/codes/places';
import { seededRandom } from '../../core/random';
import { exert, paceOf } from '../../rules/character/exertion';
import { damageEquipment, STRUCK_BODY_PARTS } from '../../rules/combat/body';
import { damageModifier } from '../../rules/combat/characterValues';
import { useCombatModules } from '../../rules/combat/overhaul';
import { createFoe } from '../../rules/foes/createFoe';
import { equipItem } from '../../rules/items/equip';
import { makeByName, makeGold } from '../../rules/items/makeItem';
import { itemWeight } from '../../rules/items/weight';
import { lootOfFoe } from '../../rules/loot/lootTables';
import { accountOf, maxLoan } from '../../rules/property/accounts';
import { sellingPrice } from '../../rules/shops/prices';
import { lessonTerms } from '../../rules/shops/services';
import { stockShop } from '../../rules/shops/stock';
import { switches } from '../../rules/switches';
import { testCharacter } from '../../rules/testCharacter';
import { featuresDefaults } from '../../systems/settings/featureTiles';
import { writeModSetting } from '../../systems/settings/modSettings';
import { playBySharedRules } from '../../systems/settings/sharedRules';
import { watchRealism } from './realism';

const [REALISM, ITEMS] = ['roleplayRealism', 'roleplayRealismItems'];

/**
 * The load has to exceed 0.6 of the maximum, since below that the strain formula stays at 1 and
 * the fatigue row would see no change.
 */
const laden = () => testCharacter({ items: [makeGold(1)], gold: 27_000 });
const breathOfALeap = () => {
  const ada = laden();
  const before = ada.fatigue;
  exert(ada, 'jump', 10);
  return before - ada.fatigue;
};
const worn = () => {
  const sword = makeByName('Steel:Longsword');
  return sellingPrice(testCharacter(), { ...sword, currentCondition: 1 }, 5);
};

/**
 * The blow lands on the feet, but the override names the chest as the part that wears, so the
 * cuirass shows the difference.
 */
const wornByAKick = () => {
  const ada = testCharacter({ items: [makeByName('Iron:Cuirass')] });
  const cuirass = ada.items[0]!;
  equipItem(ada, cuirass);
  damageEquipment(testCharacter(), ada, 20, STRUCK_BODY_PARTS.indexOf('feet'), null);
  return cuirass.currentCondition;
};
/**
 * A new generator with the same seed in each call keeps the random choices equal, so a different
 * list can only come from a changed rule.
 */
const armsOf = (foe: number) =>
  createFoe(foe, 9, seededRandom(3)).items.map(({ templateIndex }) => templateIndex);
const remainsOf = (foe: number) =>
  lootOfFoe(
    createFoe(foe, 1, () => 0),
    testCharacter(),
    seededRandom(2),
  );
/**
 * Matches group or name, because one row asks for a whole group and another for a single item.
 */
const soldBy = (shop: number, group: string) =>
  stockShop(shop, 9, seededRandom(4)).filter((item) => item.group === group || item.name === group).length;
/**
 * For a quality of 2, the override gives a condition of 0.4 + 2 * 0.05 = 0.5.
 */
const stateOfWares = () =>
  stockShop(BUILDING.WeaponSmith, 2, seededRandom(1)).map(({ currentCondition }) => currentCondition);

afterEach(() => {
  featuresDefaults();
  useCombatModules(() => false);
});

// The value in each row is the one that makes the mod depart from the usual rule, which is false
// where the game already has the feature. For example, classic strength gives (90 - 50) / 5 = 8
// damage, and a lesson at skill 40 and quality 4 takes 2 + 3 = 5 hours with a ceiling of 36 + 6 =
// 42.
it.each<[string, string, string, boolean | number, () => unknown]>([
  [
    'a heavy load does not slow the player down',
    REALISM!,
    'encumbranceEffects',
    false,
    () => paceOf(laden()),
  ],
  ['a heavy load costs more fatigue', REALISM!, 'encumbranceEffects', true, breathOfALeap],
  ['strength counts as it used to', REALISM!, 'classicStrengthDamageBonus', true, () => damageModifier(90)],
  ['banks lend more', REALISM!, 'loanAmountPerLevel', 9000, () => maxLoan(testCharacter(), accountOf([], 1))],
  [
    'alchemists mix nothing',
    ITEMS!,
    'alchemistPotions',
    false,
    () => soldBy(BUILDING.Alchemist, 'UselessItems1') > 0,
  ],
  ['nobody sells bandages', ITEMS!, 'bandaging', false, () => soldBy(BUILDING.GeneralStore, 'Bandage')],
  ['worn things are worth a new one’s price', ITEMS!, 'conditionBasedPrices', false, worn],
  ['armour wears by blows at any part', REALISM!, 'equipDamage', false, wornByAKick],
  ['people fight with what they find', REALISM!, 'enemyAppearance', false, () => armsOf(FOE.Archer)],
  [
    'a lesson minds who gives it',
    REALISM!,
    'RefinedTraining.refinedTraining',
    true,
    () => lessonTerms(40, 4),
  ],
  ['people wear what they fight in', ITEMS!, 'realisticEnemyEquipment', true, () => armsOf(FOE.Knight)],
  ['poor shops sell worn things', ITEMS!, 'storeQualityItemCondition', true, stateOfWares],
  ['foes leave whatever they like', ITEMS!, 'lootRebalance', false, () => remainsOf(FOE.GiantRat)],
  ['weapons differ more', ITEMS!, 'weaponBalance', true, () => itemWeight(makeByName('Steel:Dagger'))],
  ['nobody climbs with a blade in hand', REALISM!, 'climbingRestriction', true, () => switches.climbsArmed],
])('while the mod is on, %s', (_, mod, setting, value, rule) => {
  useCombatModules(() => true);
  // Must come before the first measurement, because it also sets the switches that some rows read.
  const stop = watchRealism();
  const usual = rule();
  writeModSetting(mod, setting, value);
  // The setting alone must change nothing while its mod is off.
  expect(rule()).toEqual(usual);
  writeModSetting(mod, 'Enabled', true);
  expect(rule()).not.toEqual(usual);
  // The setting keeps its value here, so disabling the mod has to remove the override by itself.
  writeModSetting(mod, 'Enabled', false);
  expect(rule()).toEqual(usual);
  stop();
});

it('together, each player still chooses how varied keepers look', () => {
  const stop = watchRealism();
  writeModSetting(REALISM!, 'variantNpcs', false);
  // With the mod off, the stored false is ignored and the game keeps its varied keepers.
  expect(switches.variedKeepers).toBe(true);
  playBySharedRules(true);
  // Under shared rules the setting is read directly, without asking whether the mod is on, so the
  // stored false now counts.
  expect(switches.variedKeepers).toBe(false);
  playBySharedRules(false);
  expect(switches.variedKeepers).toBe(true);
  stop();
});
