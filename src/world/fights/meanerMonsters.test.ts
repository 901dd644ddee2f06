/*
 * Checks two mods that change foes and loot through hooks in the rules. Each test starts a
 * watcher, takes results before and after the mod is switched on, and stops the watcher at the
 * end. Every random roll is fixed at 0.5, so the mod is the only cause of a difference.
 */
import { afterEach, expect, it } from 'vitest';
import { FOE } from '../../core/codes/foes';
import { throughHooks } from '../../rules/combat/registry';
import { createFoe } from '../../rules/foes/createFoe';
import { rollLoot } from '../../rules/loot/lootTables';
import { testCharacter } from '../../rules/testCharacter';
import { featuresDefaults } from '../../systems/settings/featureTiles';
import { writeModSetting } from '../../systems/settings/modSettings';
import { watchMeanerMonsters } from './meanerMonsters';
import { watchUnleveledLoot } from './unleveledLoot';

afterEach(featuresDefaults);

it.each([
  ['a bear', FOE.GrizzleyBear, 13, [1.3, 1.4, undefined]],
  ['a rat', FOE.GiantRat, 10, [0.75, 0.8, undefined]],
  ['a werewolf', FOE.Werewolf, 10, [1.5, 1.5, 1.2]],
  ['an imp', FOE.Imp, 10, [1, 1, undefined]],
])('%s gets health, damage and size from the mod', (_, id, damage, [health, harm, stature]) => {
  const stop = watchMeanerMonsters();
  const usual = createFoe(id, 1, () => 0.5);
  // The watcher is already running, so writing the setting has to be enough to replace the hooks.
  // `usual` was created before and keeps the unchanged health.
  writeModSetting('meanerMonsters', 'Enabled', true);
  const foe = createFoe(id, 1, () => 0.5);
  const blow = { attacker: foe, target: testCharacter(), blow: { weapon: null }, damage };
  // The margin leaves room for rounding to whole health points.
  expect(Math.abs(foe.maxHealth - usual.maxHealth * health!)).toBeLessThan(1);
  // For the bear, 13 * 1.4 = 18.2, so a damage of 18 is expected.
  expect([throughHooks(blow), foe.stature]).toEqual([Math.round(damage * harm!), stature]);
  stop();
});

it('with the mod, loot depends on danger and luck instead of level', () => {
  const stop = watchUnleveledLoot();
  // Size of the first stack in the chest, or 0 if the chest is empty.
  const gold = (level: number, luck = 50, danger = 0) =>
    rollLoot('chest', { level, luck, danger }, () => 0.5)[0]?.stackCount ?? 0;
  expect(gold(20)).toBeGreaterThan(gold(1));
  writeModSetting('unleveledLoot', 'Enabled', true);
  expect(gold(20)).toBe(gold(1));
  expect(gold(1, 90)).toBeGreaterThan(gold(1));
  expect(gold(1, 50, 2)).toBeGreaterThan(gold(1));
  stop();
});
