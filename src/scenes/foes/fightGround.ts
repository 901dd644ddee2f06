/** What the parts of a fight see of the place they work in: the whole stage is known only to those who run it. */

import type { Battlefield, Fighter } from '../../combat/battlefield';
import type { EnemyAI } from '../../combat/foes/enemyAI';
import type { Missiles } from '../../combat/missiles';
import type { Vec3 } from '../../core/units';
import type { Stage } from '../stage';
import type { Bursts } from './bursts';
import type { Foe } from './foe';

export interface FightGround extends Battlefield {
  readonly stage: Stage;
  readonly fighters: readonly EnemyAI[];
  readonly missiles: Missiles;
  readonly bursts: Bursts;
  /** Whoever lives here, the player first. */
  everybody(): Iterable<Fighter>;
  playAt(sound: number, at: Vec3, volume?: number): void;
  /** Ends a life at one blow. */
  kill(foe: Foe, killer: Fighter): void;
  /** Takes a foe off the stage, with whatever it left. */
  remove(foe: Foe): void;
}
