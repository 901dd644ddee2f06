/** Mod Meaner Monsters: changes the health, damage and size of many foes. */

import monstersSource from '../../../data/tables/meanerMonsters.csv?raw';
import { number, readTable, whole } from '../../core/table';
import { registerFormulaOverride, setPlayerStruckHook } from '../../rules/combat/registry';
import { isActive, watchMod } from '../../systems/settings/modSettings';

const MOD = 'meanerMonsters';
const OVERHAUL = 'pcaao';
/**
 * Fraction of the change that is applied together with the combat overhaul, where armour reduces damage
 * instead of preventing hits.
 */
const SOFTENED_FRACTION = 0.5;

const MONSTERS = new Map(
  readTable('meanerMonsters', monstersSource, {
    id: whole,
    health: number,
    damage: number,
    size: number,
  }).map((row) => [row.id, row]),
);

const factorOf = (figure: number) => 1 + (figure - 1) * (isActive(OVERHAUL) ? SOFTENED_FRACTION : 1);

/** Applies the mod now and after every settings change. Returns the unsubscribe function. */
export function watchMeanerMonsters(): () => void {
  const choose = () => {
    const works = isActive(MOD);
    const buildOf = (id: number) => {
      const { health, size } = MONSTERS.get(id) ?? { health: 1, size: 1 };
      return { health: factorOf(health), size };
    };
    registerFormulaOverride('buildOfFoe', works ? buildOf : null);
    setPlayerStruckHook(
      works
        ? ({ attacker, damage }) => damage * factorOf(MONSTERS.get(attacker.careerIndex)?.damage ?? 1)
        : null,
    );
  };
  choose();
  return watchMod(MOD, choose);
}
