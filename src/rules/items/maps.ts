/** Hand-drawn maps: each reveals one place. */

import type { ItemRecord } from './item';
import { templateNamed } from './templates';

/**
 * Looked up once on loading, where templateNamed throws if the table lacks either name.
 */
const MAPS = ['Map', 'Treasure Map'].map((name) => templateNamed(name).index);

export const isMap = ({ templateIndex }: Pick<ItemRecord, 'templateIndex'>): boolean =>
  MAPS.includes(templateIndex);
