/** The tools of the gathering professions. */

import { templateNamed } from '../items/templates';
import type { Profession } from './professions';

/** The profession of each tool, by template index. */
export const TOOLS: ReadonlyMap<number, Profession> = new Map(
  (
    [
      ['Wood-Axe', 'logging'],
      ['Pick-Axe', 'mining'],
      ['Sickle', 'herbalism'],
      ['Basket', 'herbalism'],
      ['Fishing-Net', 'fishing'],
      ['Skinning Knife', 'hunting'],
    ] as const
  ).map(([name, profession]) => [templateNamed(name).index, profession]),
);
