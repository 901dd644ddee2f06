import { afterEach, expect, it } from 'vitest';
import { exert, paceOf } from '../../rules/character/exertion';
import { damageModifier } from '../../rules/combat/characterValues';
import { useCombatModules } from '../../rules/combat/overhaul';
import { makeByName, makeGold } from '../../rules/items/makeItem';
import { accountOf, mostLent } from '../../rules/property/accounts';
import { sellingPrice } from '../../rules/shops/prices';
import { switches } from '../../rules/switches';
import { testCharacter } from '../../rules/testCharacter';
import { resetMods, writeModSetting } from '../../systems/settings/modSettings';
import { watchRealism } from './realism';

const [REALISM, ITEMS] = ['roleplayRealism', 'roleplayRealismItems'];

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

afterEach(() => {
  resetMods();
  useCombatModules(() => false);
});

it.each<[string, string, string, boolean | number, () => unknown]>([
  ['a load no longer slows', REALISM!, 'encumbranceEffects', false, () => paceOf(laden())],
  ['a load takes one’s breath', REALISM!, 'encumbranceEffects', true, breathOfALeap],
  ['strength counts as it used to', REALISM!, 'classicStrengthDamageBonus', true, () => damageModifier(90)],
  [
    'banks lend more',
    REALISM!,
    'loanAmountPerLevel',
    9000,
    () => mostLent(testCharacter(), accountOf([], 1)),
  ],
  ['worn things are worth a new one’s price', ITEMS!, 'conditionBasedPrices', false, worn],
  ['nobody climbs with a blade in hand', REALISM!, 'climbingRestriction', true, () => switches.climbsArmed],
])('while the mod is on, %s', (_, mod, setting, value, rule) => {
  useCombatModules(() => true);
  const stop = watchRealism();
  const usual = rule();
  writeModSetting(mod, setting, value);
  expect(rule()).toEqual(usual);
  writeModSetting(mod, 'Enabled', true);
  expect(rule()).not.toEqual(usual);
  writeModSetting(mod, 'Enabled', false);
  expect(rule()).toEqual(usual);
  stop();
});
