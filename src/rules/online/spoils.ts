/** What the winner of a duel for gear may claim. */

import { isArrow, keepsCondition } from '../items/condition';
import type { ItemRecord } from '../items/item';
import { isUnlisted } from './market';

/** Things that are worn or wielded. */
export const isSpoils = (item: ItemRecord): boolean =>
  keepsCondition(item) && !isArrow(item) && !isUnlisted(item);
