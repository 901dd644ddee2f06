/** Calming foes by talking: which language skill works, and whether it succeeds. */

import type { RandomSource } from '../../core/random';
import { attributeOf, skillOf, totalOf } from '../character/attributes';
import { practise } from '../character/practise';
import { type Entity, SKILLS, type Skill } from '../entity';
import { foeRow } from '../foes/foeTable';
import { dice100 } from './hitRules';
import { formula } from './registry';

/** The language skill that can calm a foe; null for animals and undead. */
export function enemyLanguageSkill(foe: Entity): Skill | null {
  const language = foeRow(foe.careerIndex).language;
  return SKILLS.find((skill) => skill === language) ?? null;
}

/** These skills are also useful in town, so they count less in a fight. */
const TOWN_TONGUES: readonly Skill[] = ['Streetwise', 'Etiquette'];

/** Whether a foe that has just noticed the player stays peaceful. Rolled once per foe. */
export const calculateEnemyPacification = formula(
  'calculateEnemyPacification',
  (player: Entity, foe: Entity, random: RandomSource = Math.random): boolean => {
    const skill = enemyLanguageSkill(foe);
    if (!skill) return false;
    const share = TOWN_TONGUES.includes(skill) ? 0.2 : 0.7;
    const chance =
      (skillOf(player, skill) + totalOf(player, 'tongues')) * share +
      (attributeOf(player, 'personality') - 50) / 5 -
      foe.level / 2;
    const calm = dice100(random) <= chance;
    practise(player, skill, calm ? 3 : 1);
    return calm;
  },
);
