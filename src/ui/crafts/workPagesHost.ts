/** What the pages of professions and Stores need from the world. */

import type { WorkRecord } from '../../rules/crafts/workRecord';
import type { Entity } from '../../rules/entity';

export interface WorkPagesHost {
  readonly work: WorkRecord;
  readonly player: Entity;
  /** The day of the player's own clock, and of the world's. */
  readonly today: number;
  readonly worldDay: number;
  /** Whether the Stores can be used here. */
  readonly inTown: boolean;
  /** If true, materials are carried in the pack; otherwise they move to and from the Stores automatically. */
  readonly carrying: boolean;
  /** Bonus steps from a good apothecary in this town. */
  readonly apothecary: number;
}
