/**
 * The player's shots at those who are not fighters of the scene. Other players who fight the player are hit wherever a
 * shot meets them; a person who does not fight, only if the player aimed at them.
 */

import { type Missile, meetsBody } from '../../combat/missiles';
import type { PositionHolder } from '../../core/floatingOrigin';
import type { MutableVec3 } from '../../core/units';
import type { FightStage } from '../../scenes/foes/fightStage';
import type { Creature } from '../../scenes/people/creatures';

interface Shot {
  readonly missile: Missile;
  /** The person that the player aimed at. */
  readonly mark: Creature | null;
  /** Where the missile was at the last check. */
  readonly from: MutableVec3;
  readonly land: (on: Creature) => void;
}

/** Additional radius of a body in metres. */
const EXTRA_RADIUS_M = 0.1;

export class AimedShots implements PositionHolder {
  #flying: readonly Shot[] = [];

  constructor(
    /** The other players whom the player fights. */
    private readonly rivals: () => readonly Creature[],
  ) {}

  /** Follows the missile that the player has just fired. `land` is called if it hits somebody. */
  follow(stage: FightStage, mark: Creature | null, land: (on: Creature) => void): void {
    const missile = stage.missiles.flying.at(-1);
    if (missile?.owner === stage.player && missile.age === 0)
      this.#flying = [...this.#flying, { missile, mark, from: [...missile.position], land }];
  }

  offsetOrigin(dx: number, dz: number): void {
    for (const { from } of this.#flying) {
      from[0] += dx;
      from[2] += dz;
    }
  }

  /**
   * Checks the way since the last call, which ends where the missile met a wall or a foe. A slow frame may be the whole
   * flight.
   */
  update(stage: FightStage | null): void {
    if (this.#flying.length === 0) return;
    const { flying = [] } = stage?.missiles ?? {};
    const rivals = this.rivals();
    this.#flying = this.#flying.filter(({ missile, mark, from, land }) => {
      const [x, y, z] = missile.position;
      const [dx, dy, dz] = [x - from[0], y - from[1], z - from[2]];
      const length = Math.hypot(dx, dy, dz);
      const at = flying.indexOf(missile);
      if (length > 0) {
        const way = [dx / length, dy / length, dz / length] as const;
        let nearest = length;
        let met: Creature | null = null;
        for (const body of mark ? [mark, ...rivals] : rivals) {
          const away = body.dead ? Infinity : meetsBody(from, way, nearest, body, EXTRA_RADIUS_M);
          if (away > nearest) continue;
          nearest = away;
          met = body;
        }
        if (met) {
          if (at >= 0) flying.splice(at, 1);
          land(met);
          return false;
        }
        from[0] = x;
        from[1] = y;
        from[2] = z;
      }
      return at >= 0;
    });
  }
}
