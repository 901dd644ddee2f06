/** A captain's shout: whoever hears it comes for whom he has seen. */

import type { Fighter } from '../../combat/battlefield';
import { areAllies } from '../../combat/foes/enemyTargets';
import { flatDistance } from '../../core/maths/points';
import { RANK } from '../../rules/foes/captains';
import type { FightGround } from './fightGround';

/** Metres from which one hears one's captain. */
const HEARD_FROM = 18;

/** Does nothing for whoever is no captain, or has seen nobody. */
export function rally(stage: FightGround, captain: Fighter): void {
  if ((captain.entity.rank ?? 0) < RANK.captain) return;
  const target = stage.fighters.find((ai) => ai === captain)?.target;
  if (!target) return;
  for (const ai of stage.fighters) {
    const hears = flatDistance(ai.feet, captain.feet) < HEARD_FROM && areAllies(ai, captain);
    if (hears && ai !== captain && !ai.detected && !ai.calmed && !ai.ourSide) ai.struckBy(target, 0, stage);
  }
}
