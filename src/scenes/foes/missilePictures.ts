/** Shows what flies: a picture that follows each missile, and the light of a spell. */

import type { Missile } from '../../combat/missiles';
import { MISSILES_ARCHIVE } from '../../core/codes/textures';
import type { Vec3 } from '../../core/units';
import type { Renderer } from '../../render/renderer';
import type { BillboardBatch, Light } from '../../render/types';

/** Record of the missiles archive after the five elements. */
export const ARROW_RECORD = 5;
/**
 * The frame is the age times this, rounded down: age 0.5 gives frame 6.
 */
const PER_SECOND = 12;
/** The light of each element. */
export const ELEMENT_COLOURS: readonly Vec3[] = [
  [1, 0.55, 0.2],
  [0.45, 0.7, 1],
  [0.5, 0.9, 0.35],
  [1, 0.95, 0.6],
  [0.8, 0.5, 1],
];

interface Shown {
  readonly batch: BillboardBatch;
  readonly light: Light | null;
  readonly size: number;
}

export class MissilePictures {
  readonly #shown = new Map<Missile, Shown>();

  constructor(private readonly renderer: Renderer) {}

  #begin({ load, position }: Missile): Shown {
    const { renderer } = this;
    const isArrow = load.kind === 'arrow';
    // Elements outside 0 to 4 are clamped, 7 to 4 and -1 to 0, so that a spell cannot get the
    // arrow's record 5 and has an entry in `ELEMENT_COLOURS`.
    const element = isArrow ? ARROW_RECORD : Math.min(4, Math.max(0, load.spell.element));
    const size = isArrow ? 0.5 : 0.55;
    const batch = renderer.createBillboardBatch(MISSILES_ARCHIVE, element, size, [position]);
    const light = isArrow ? null : renderer.createLight(position, ELEMENT_COLOURS[element]!, 7, false);
    return { batch, light, size };
  }

  show(flying: readonly Missile[]): void {
    for (const missile of flying) {
      let shown = this.#shown.get(missile);
      if (!shown) {
        shown = this.#begin(missile);
        this.#shown.set(missile, shown);
      }
      const { batch, light, size } = shown;
      const [x, y, z] = missile.position;
      const place = batch.positions[0]!;
      place[0] = x;
      // The picture goes half its size below the missile: with size 0.55 and y = 2 it is at 1.725,
      // while the light stays at 2.
      place[1] = y - size / 2;
      place[2] = z;
      batch.frame = Math.floor(missile.age * PER_SECOND);
      if (light) {
        light.position[0] = x;
        light.position[1] = y;
        light.position[2] = z;
      }
    }
    // By now each listed missile has an entry, so with no duplicates in the list, equal counts
    // mean that nothing is left over. Otherwise an entry goes only if its missile is `spent`.
    if (this.#shown.size === flying.length) return;
    for (const [missile, shown] of this.#shown) if (missile.spent) this.#end(missile, shown);
  }

  /**
   * Callers are looping over the map meanwhile, which a Map allows when the current entry is
   * deleted.
   */
  #end(missile: Missile, { batch, light }: Shown): void {
    this.#shown.delete(missile);
    this.renderer.destroyBillboardBatch(batch);
    if (light) this.renderer.releaseLight(light);
  }

  /**
   * Also ends missiles that are not spent; `show` would give them new pictures.
   */
  clear(): void {
    for (const [missile, shown] of this.#shown) this.#end(missile, shown);
  }
}
