/** What the pages of professions and Stores need from the world. */

import type { WorkRecord } from '../../rules/crafts/workRecord';
import type { Entity } from '../../rules/entity';

export interface WorkPagesHost {
  readonly work: WorkRecord;
  readonly player: Entity;
  /** The player's own day, and whether the Stores can be used here. */
  readonly today: number;
  readonly inTown: boolean;
  /** If true, materials are carried in the pack; otherwise they move to and from the Stores automatically. */
  readonly carrying: boolean;
  /** Bonus steps from a good apothecary in this town. */
  readonly apothecary: number;
}
