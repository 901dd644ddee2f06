/** What the player's hands know of the fight that they are in. */

import type { Fighter } from '../../combat/battlefield';
import type { PlayerFighter } from '../../combat/playerFighter';
import type { FightStage } from '../../scenes/foes/fightStage';

export interface OwnFight {
  readonly player: PlayerFighter;
  /** None between two scenes. */
  readonly stage: FightStage | null;
  /** Whoever has given up or was told to wait is spoken to, and not struck in passing. */
  holdsStill(fighter: Fighter): boolean;
  /** Blows wear down what one holds and wears: what breaks is of no more use. */
  tellBroken(): void;
}
