/** What the pages of professions and Stores are handed. */

import type { WorkRecord } from '../../rules/crafts/workRecord';
import type { Entity } from '../../rules/entity';

export interface WorkPagesHost {
  readonly work: WorkRecord;
  readonly player: Entity;
  /** The player's own day, and whether a town keeps the Stores here. */
  readonly today: number;
  readonly inTown: boolean;
  /** Goods are carried about; else they go to the Stores and come from there by themselves. */
  readonly carrying: boolean;
  /** Steps that a good apothecary of the town lends. */
  readonly apothecary: number;
}
