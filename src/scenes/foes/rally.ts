/** Makes allies join a fight: those of a captain who shouts, and the player's when the player is hurt. */

import type { Fighter } from '../../combat/battlefield';
import { areAllies } from '../../combat/foes/enemyTargets';
import { flatDistance } from '../../core/maths/points';
import { RANK } from '../../rules/foes/captains';
import type { FightGround } from './fightGround';

/** Range of the shout in metres. */
const SHOUT_RANGE_M = 18;

/** Does nothing if the foe is not a captain or has no target. */
export function rally(stage: FightGround, captain: Fighter): void {
  if ((captain.entity.rank ?? 0) < RANK.captain) return;
  const target = stage.fighters.find((ai) => ai === captain)?.target;
  if (!target) return;
  for (const ai of stage.fighters) {
    const hears = flatDistance(ai.feet, captain.feet) < SHOUT_RANGE_M && areAllies(ai, captain);
    if (hears && ai !== captain && !ai.detected && !ai.calmed && !ai.ourSide) ai.struckBy(target, 0, stage);
  }
}

/**
 * Makes the player's allies attack a fighter who has hurt the player, even if they cannot see it. `Company` does the same
 * for companions.
 */
export function callHelpers(stage: FightGround, attacker: Fighter): void {
  for (const ai of stage.fighters) {
    const hears = flatDistance(ai.feet, stage.player.feet) < SHOUT_RANGE_M && ai.ourSide && !ai.companion;
    if (hears && !ai.detected && !ai.isPeaceful) ai.struckBy(attacker, 0, stage);
  }
}
