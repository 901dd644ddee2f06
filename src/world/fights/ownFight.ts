/** The part of `Fights` that the player's weapon needs. */

import type { Fighter } from '../../combat/battlefield';
import type { PlayerFighter } from '../../combat/playerFighter';
import type { FightStage } from '../../scenes/foes/fightStage';

export interface OwnFight {
  readonly player: PlayerFighter;
  /** Null between two scenes. */
  readonly stage: FightStage | null;
  /** Foes that have yielded or wait: the use button talks to them and does not attack. */
  holdsStill(fighter: Fighter): boolean;
}
