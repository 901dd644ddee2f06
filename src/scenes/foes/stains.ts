/** Blood stains on the ground. The oldest ones are removed first. */

import { EFFECTS_ARCHIVE } from '../../core/codes/textures';
import type { RandomSource } from '../../core/random';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { ColliderQueries } from '../../physics/collider';
import type { DecalMark } from '../../render/passes/decals';
import type { Renderer } from '../../render/renderer';
import { readSetting } from '../../systems/settings/settings';
import { EFFECT } from './bursts';

/** Factor on the spread after an overkill. */
const OVERKILL_SPREAD = 3;
/** Maximum fall of a drop in metres. */
const MAX_FALL_M = 5;

interface Stain extends DecalMark {
  readonly position: MutableVec3;
}

export class Stains {
  readonly #stains: Stain[] = [];

  constructor(
    private readonly collider: Pick<ColliderQueries, 'raycastHit'>,
    private readonly random: RandomSource,
  ) {}

  /** Adds stains for a wound: larger ones for more damage, and a wide spray for an overkill. */
  spill(middle: Vec3, lost: number, isOverkill: boolean): void {
    const amount = readSetting('Video', 'BloodAmount');
    const sprays = isOverkill && readSetting('Video', 'BloodOverkill');
    // At half of the slider, a wound leaves one stain.
    const drops = Math.ceil(amount * 2 * (sprays ? OVERKILL_SPREAD * 2 : 1));
    for (let drop = 0; drop < drops; drop++) this.#drip(middle, lost, sprays ? OVERKILL_SPREAD : 1);
    const most = readSetting('Video', 'BloodMarks');
    if (this.#stains.length > most) this.#stains.splice(0, this.#stains.length - most);
  }

  #drip([x, y, z]: Vec3, lost: number, reach: number): void {
    const { random } = this;
    const from: Vec3 = [x + (random() - 0.5) * 0.7 * reach, y, z + (random() - 0.5) * 0.7 * reach];
    const hit = this.collider.raycastHit(from, [0, -1, 0], MAX_FALL_M);
    if (!Number.isFinite(hit.dist)) return;
    const up = hit.normal[1] < 0 ? -1 : 1;
    this.#stains.push({
      position: [from[0], y - hit.dist + 0.012, from[2]],
      normal: [hit.normal[0] * up, hit.normal[1] * up, hit.normal[2] * up],
      size: Math.min(0.9, 0.25 + lost * 0.03),
      turn: random() * Math.PI * 2,
      opacity: 0.7,
    });
  }

  offsetOrigin(dx: number, dz: number): void {
    for (const { position } of this.#stains) {
      position[0] += dx;
      position[2] += dz;
    }
  }

  draw(renderer: Renderer): void {
    if (this.#stains.length > 0) renderer.decals.add(this.#stains, EFFECTS_ARCHIVE, EFFECT.blood);
  }
}
