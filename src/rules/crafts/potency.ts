/** Potent potions: better brewers and undamaged herbs raise the chance of a stronger potion. */

import type { SpellEffect } from '../entity';
import { POTIONS } from '../magic/potions';

export const POTENT = 50;
const MIN_CHANCE = 5;
const LEVELS_PER_PERCENT = 4;
/** Percent for each undamaged ingredient. */
export const UNBRUISED = 5;

/** Percent for each step of the town's apothecary. */
export const APOTHECARYS = 5;

export const potentChance = (level: number, unbruised: number, apothecary = 0): number =>
  MIN_CHANCE + Math.floor(level / LEVELS_PER_PERCENT) + unbruised * UNBRUISED + apothecary * APOTHECARYS;

const has = (effects: readonly SpellEffect[], field: 'magnitudeMin' | 'durationBase'): boolean =>
  effects.some((effect) => (effect[field] ?? 0) > 0);

/** What potency improves; null if the potion has neither strength nor duration. */
export function gainOf(potion: string): 'strength' | 'duration' | 'any' | null {
  const effects = POTIONS.find(({ key }) => key === potion)?.effects ?? [];
  const [strength, duration] = [has(effects, 'magnitudeMin'), has(effects, 'durationBase')];
  if (strength && duration) return 'any';
  return strength ? 'strength' : duration ? 'duration' : null;
}
