/** Draws what a found weapon or piece of armour is made of: the deeper the danger, the finer the metal. */

import { pickWeighted, type RandomSource } from '../../core/random';
import { MATERIALS } from './materials';

/** Luck away from average shifts the level that finds are drawn for: so many points for one level. */
const LUCK_PER_LEVEL = 20;
const AVERAGE_LUCK = 50;

/** The code of a material, for a danger of a level and a finder's luck. */
export function drawMaterial(
  use: 'weapon' | 'armour',
  level: number,
  random: RandomSource,
  luck: number = AVERAGE_LUCK,
): number {
  const reach = level + (luck - AVERAGE_LUCK) / LUCK_PER_LEVEL;
  const open = MATERIALS.filter((material) => material[use] !== null && material.level <= Math.max(1, reach));
  return pickWeighted(random, open, (material) => material.odds)[use] ?? 0;
}
