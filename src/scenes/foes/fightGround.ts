/** The part of `FightStage` that its helpers use. */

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
  /** All fighters, the player first and other players last. */
  everybody(): Iterable<Fighter>;
  playAt(sound: number, at: Vec3, volume?: number): void;
  /**
   * Whether an attacker's blow, shot or explosion can hit a target. During a fight, the player's attacks pass through
   * allies, as it is hard to aim past them in a melee.
   */
  mayHit(attacker: Fighter, target: Fighter): boolean;
  /** Ends a fighter's part in the fight: no other fighter attacks it. */
  endFight(fighter: Fighter): void;
  /** Kills a foe at once. */
  kill(foe: Foe, killer: Fighter): void;
  /** Whether the player cannot see that a foe is removed. */
  isUnseen(foe: Foe): boolean;
  /** Removes a foe and its remains. */
  remove(foe: Foe): void;
}
