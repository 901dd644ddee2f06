/** Ranks of foes above others of their kind: seasoned ones, and captains. */

import type { Entity } from '../entity';

export const RANK = { seasoned: 1, captain: 2 } as const;
export type FoeRank = keyof typeof RANK;

/** What each rank adds: levels, points of every skill, and a fraction of the health. */
const PER_RANK = { levels: 1, skill: 6, health: 0.35 } as const;

/** Gives a new foe a rank. */
export function giveRank(entity: Entity, rank: FoeRank): Entity {
  const steps = RANK[rank];
  const health = Math.round(entity.maxHealth * (1 + PER_RANK.health * steps));
  for (const [skill, value] of Object.entries(entity.skills) as [keyof Entity['skills'], number][])
    if (value > 0) entity.skills[skill] = Math.min(100, value + PER_RANK.skill * steps);
  return Object.assign(entity, {
    rank: steps,
    level: entity.level + PER_RANK.levels * steps,
    maxHealth: health,
    health,
  });
}
