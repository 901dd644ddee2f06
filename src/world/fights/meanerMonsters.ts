/** Meaner Monsters: many that one meets are harder to kill and to withstand, and a few are no longer worth the name. */

import monstersSource from '../../../data/tables/meanerMonsters.csv?raw';
import { number, readTable, whole } from '../../core/table';
import { registerFormulaOverride, setPlayerStruckHook } from '../../rules/combat/registry';
import { modEnabled, watchMod } from '../../systems/settings/modSettings';

const MOD = 'meanerMonsters';
const OVERHAUL = 'pcaao';
/** Part of the difference that is left where armour softens blows instead of turning them away. */
const SOFTENED = 0.5;

const MONSTERS = new Map(
  readTable('meanerMonsters', monstersSource, {
    id: whole,
    health: number,
    damage: number,
    size: number,
  }).map((row) => [row.id, row]),
);

const asMuch = (figure: number) => 1 + (figure - 1) * (modEnabled(OVERHAUL) ? SOFTENED : 1);

/** Lets loose whoever is meant to be meaner, now and after every change, until the answer is called. */
export function watchMeanerMonsters(): () => void {
  const choose = () => {
    const works = modEnabled(MOD);
    const buildOf = (id: number) => {
      const { health, size } = MONSTERS.get(id) ?? { health: 1, size: 1 };
      return { health: asMuch(health), size };
    };
    registerFormulaOverride('buildOfFoe', works ? buildOf : null);
    setPlayerStruckHook(
      works
        ? ({ attacker, damage }) => damage * asMuch(MONSTERS.get(attacker.careerIndex)?.damage ?? 1)
        : null,
    );
  };
  choose();
  return watchMod(MOD, choose);
}
