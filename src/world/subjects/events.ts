/** What has just happened, for every feature that follows it. */

import type { Fighter } from '../../combat/battlefield';
import { Emitter } from '../../core/emitter';
import type { SoftBody } from '../../player/playerMotor';
import type { Entity, SpellRecord } from '../../rules/entity';
import type { Foe } from '../../scenes/foes/foe';
import type { Creature } from '../../scenes/people/creatures';
import type { Aim } from '../../scenes/things';

export class Events {
  /** The player has struck at a foe; `lost` is the health that it took, 0 for a miss. */
  readonly foeStruck = new Emitter<[foe: Fighter, lost: number]>();
  readonly foeDied = new Emitter<[foe: Foe, byPlayer: boolean, killer: Foe | null]>();
  /** A blow of the player's has met nothing but walls and doors within its reach, in metres. */
  readonly wallStruck = new Emitter<[reach: number]>();
  /** A spell of the player's has reached its target, or nobody: for effects that only the world can carry out. */
  readonly spellCast = new Emitter<[spell: SpellRecord, target: Entity | null]>();
  /** The player has killed a person who did not fight. */
  readonly personSlain = new Emitter<[creature: Creature]>();
  /** The player has broken a law, here or in another region. */
  readonly crime = new Emitter<[crime: string, region?: number]>();
  /** The town that the player is in is free of raiders, and the player had a part in it. */
  readonly townFreed = new Emitter();
  /** The lord of a breach has fallen, by whoever it was. */
  readonly breachClosed = new Emitter();
  /** The player has taken something from the land by the work of their hands. */
  readonly gathered = new Emitter();
  /** The player goes to sleep, in a bed or by a fire. */
  readonly liesDown = new Emitter<[hours: number]>();
  /** Before each step of the player: adds what they may bump into, beside people and the trees of the ground. */
  readonly seeksObstacles = new Emitter<[to: SoftBody[]]>();
  /** What the player looks at, several times a second; null for nothing in view. */
  readonly aimed = new Emitter<[aim: Aim | null, inReach: boolean]>();
}
