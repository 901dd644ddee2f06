/** Foes in a town without a target attack the townspeople, who run away. Raiders also search for the player. */

import type { Leader } from '../../combat/battlefield';
import { flatDistance } from '../../core/maths/points';
import { foeRow } from '../../rules/foes/foeTable';
import type { Creature } from '../people/creatures';
import type { FightStage } from './fightStage';
import type { Foe } from './foe';

/** Check interval in seconds, sight radius, and the distance at which a foe attacks, both in metres. */
const CHECK_INTERVAL_S = 1;
const SIGHT_RADIUS_M = 16;
const ATTACK_DISTANCE_M = 3.2;

/** Foes that can talk do not hunt townspeople, unless they belong to a raid. */
export const huntsCivilians = ({ owner, entity }: Pick<Foe, 'owner' | 'entity'>): boolean =>
  owner === 'raid' || (owner === 'wanderer' && foeRow(entity.careerIndex).kind !== 'humanoid');

export class StreetHunt {
  #left = CHECK_INTERVAL_S;
  /** The current prey of each foe. */
  readonly #prey = new WeakMap<Foe, Leader>();

  constructor(private readonly stage: FightStage) {}

  update(seconds: number): void {
    this.#left -= seconds;
    if (this.#left > 0) return;
    this.#left = CHECK_INTERVAL_S;
    for (const foe of this.stage.foes) this.#hunt(foe);
  }

  #hunt(foe: Foe): void {
    const { ai } = foe;
    const hunts = foe.isHostile && !ai.isPeaceful && !ai.target && huntsCivilians(foe);
    const victim = hunts ? this.#nearest(foe) : null;
    // Raiders who have lost sight of the player go on to them: a raid ends when enough of them are beaten.
    const prey = victim ?? (hunts && foe.owner === 'raid' ? this.stage.player : null);
    if (!prey) {
      if (foe.leader && foe.leader === this.#prey.get(foe)) foe.leader = null;
      return;
    }
    foe.leader = prey;
    this.#prey.set(foe, prey);
    if (!victim || flatDistance(foe.feet, victim.feet) > ATTACK_DISTANCE_M) return;
    this.stage.cry(ai, 2);
    victim.struck?.(false);
  }

  #nearest({ feet }: Foe): Creature | null {
    let found: Creature | null = null;
    let least = SIGHT_RADIUS_M;
    for (const creature of this.stage.stage.creatures.all) {
      if (!creature.living || !creature.struck || creature.dead) continue;
      const away = flatDistance(creature.feet, feet);
      if (away >= least) continue;
      least = away;
      found = creature;
    }
    return found;
  }
}
