/** Houses of the player, and what they put into them. */

import { answeredBy } from '../../core/query';
import type { BuildingSite, HouseLook } from '../../scenes/scene';

export class Homes {
  readonly owns = answeredBy<[site: BuildingSite], boolean>()('holdings');
  /** Whether what lies about in a scene is never cleared away. */
  readonly keepsScene = answeredBy<[sceneKey: string], boolean>()('holdings');
  /** What the player has made of the rooms of a house; null for any other. */
  readonly look = answeredBy<[site: BuildingSite], HouseLook | null>()('furnishing');
  /** The player uses a piece of furniture to work at: false if it is none. */
  readonly workAt = answeredBy<[piece: string], boolean>()('stations');
  /** The player lies down on a bed of their own. */
  readonly lieDown = answeredBy<[], void>()('resting');
}
