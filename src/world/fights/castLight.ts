/** The light of a spell between the player's hands, until it is released. */

import { CAST_AT } from '../../combat/weapon/playerArm';
import { copyPoint } from '../../core/maths/points';
import type { Vec3 } from '../../core/units';
import type { Renderer } from '../../render/renderer';
import type { Light } from '../../render/types';
import { spellLight } from '../../scenes/foes/missileSprites';

const RADIUS_M = 6;

export class CastLight {
  #light: Light | null = null;

  constructor(private readonly renderer: Pick<Renderer, 'createLight'>) {}

  /** `share` is the part of the cast that has passed. */
  update(share: number, element: number, at: Vec3): void {
    if (share > CAST_AT) {
      this.end();
      return;
    }
    this.#light ??= spellLight(this.renderer, element, at, RADIUS_M);
    copyPoint(this.#light.position, at);
    this.#light.radius = (RADIUS_M * share) / CAST_AT;
  }

  end(): void {
    this.#light?.release();
    this.#light = null;
  }
}
