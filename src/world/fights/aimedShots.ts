/** The player's shots at people who do not fight. Only the person aimed at can be hit, never a bystander. */

import { type Missile, meetsBody } from '../../combat/missiles';
import type { FightStage } from '../../scenes/foes/fightStage';
import type { Creature } from '../../scenes/people/creatures';

interface Shot {
  readonly missile: Missile;
  readonly mark: Creature;
  strike(): void;
}

export class AimedShots {
  #flying: readonly Shot[] = [];

  /** Aims the missile that the player has just fired at a person. */
  follow(stage: FightStage, mark: Creature, strike: () => void): void {
    const missile = stage.missiles.flying.at(-1);
    if (missile?.owner === stage.player && missile.age === 0)
      this.#flying = [...this.#flying, { missile, mark, strike }];
  }

  update(stage: FightStage | null, seconds: number): void {
    if (this.#flying.length === 0) return;
    const { flying = [] } = stage?.missiles ?? {};
    this.#flying = this.#flying.filter(({ missile, mark, strike }) => {
      const at = flying.indexOf(missile);
      if (at < 0 || mark.dead) return false;
      const speed = Math.hypot(...missile.velocity);
      const [x, y, z] = missile.velocity;
      const way = [x / speed, y / speed, z / speed] as const;
      if (meetsBody(missile.position, way, speed * seconds, mark, 0.1) === Infinity) return true;
      flying.splice(at, 1);
      strike();
      return false;
    });
  }
}
