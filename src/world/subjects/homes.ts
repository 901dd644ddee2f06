/** The player's houses and their furniture. */

import { answeredBy, query } from '../../core/query';
import type { BuildingSite, HouseLook } from '../../scenes/scene';

export class Homes {
  readonly owns = answeredBy<[site: BuildingSite], boolean>()('holdings');
  /** Whether the player's family lives there. The player may enter at night, and sleep there. */
  readonly isOfFamily = query<[site: BuildingSite], true>()('household');
  /** Whether piles in a scene are never cleared. */
  readonly keepsScene = answeredBy<[sceneKey: string], boolean>()('holdings');
  /** The player's changes to a house. Null for houses of others. */
  readonly look = answeredBy<[site: BuildingSite], HouseLook | null>()('furnishing');
  /** The player uses a piece of furniture as a crafting station. False if it is none. */
  readonly workAt = answeredBy<[piece: string], boolean>()('stations');
  /** The player lies down on a bed of their own. With `hours`, sleep starts at once. */
  readonly lieDown = answeredBy<[hours?: number], void>()('resting');
}
