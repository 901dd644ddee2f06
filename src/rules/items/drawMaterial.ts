/** Draws the material of a found weapon or armour: higher levels give better ones. */

import { pickWeighted, type RandomSource } from '../../core/random';
import { formula } from '../combat/registry';
import { MATERIALS, type Material } from './materials';

/** Points of luck above or below the average that count as one level. */
const LUCK_PER_LEVEL = 20;
export const AVERAGE_LUCK = 50;

/** What a drawn material becomes. A mod may exchange it. */
const foundMaterial = formula('foundMaterial', (material: Material): Material => material);

/** Returns the code of a material. */
export function drawMaterial(
  use: 'weapon' | 'armour',
  level: number,
  random: RandomSource,
  luck: number = AVERAGE_LUCK,
): number {
  const reach = level + (luck - AVERAGE_LUCK) / LUCK_PER_LEVEL;
  const open = MATERIALS.filter((material) => material[use] !== null && material.level <= Math.max(1, reach));
  return foundMaterial(pickWeighted(random, open, (material) => material.odds))[use] ?? 0;
}
