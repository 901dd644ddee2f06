/** Trees and rocks, which hide fighters and stop missiles. The scene's collider does not have them. */

import { lengthOf } from '../../core/maths/scalar';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { ColliderQueries, RayHit } from '../../physics/collider';
import type { SoftBody } from '../../player/playerMotor';

/**
 * Answers rays against both a solid collider and a list of upright cylinders, and reports the
 * nearer hit. `update` has a callback refill the list at most every quarter of a second, and both
 * ray methods read the list as the last search left it.
 */
type Rays = Pick<ColliderQueries, 'raycast' | 'raycastHit'>;

/** Seconds between two searches. */
const SEARCH_INTERVAL_S = 0.25;

export class Cover implements Rays {
  readonly #bodies: SoftBody[] = [];
  #untilSearch = 0;
  readonly #way: MutableVec3 = [0, 0, 0];

  constructor(
    private readonly solid: Rays,
    private readonly search: (to: SoftBody[]) => void,
  ) {}

  update(seconds: number): void {
    this.#untilSearch -= seconds;
    if (this.#untilSearch > 0) return;
    this.#untilSearch = SEARCH_INTERVAL_S;
    this.#bodies.length = 0;
    this.search(this.#bodies);
  }

  /** The origin has moved: the next update searches again. */
  offsetOrigin(): void {
    this.#untilSearch = 0;
    // These positions belong to the old origin. Until the next search, rays meet only the solid
    // collider.
    this.#bodies.length = 0;
  }

  raycast(origin: Vec3, direction: Vec3, maxDistance: number): number {
    const dist = this.solid.raycast(origin, direction, maxDistance);
    return Math.min(dist, this.#toBody(origin, direction, maxDistance));
  }

  raycastHit(origin: Vec3, direction: Vec3, maxDistance: number): RayHit {
    const hit = this.solid.raycastHit(origin, direction, maxDistance);
    const dist = this.#toBody(origin, direction, maxDistance);
    // A tie goes to the solid collider. Past this line `dist` is finite, so `#toBody` has set
    // `#way` for this ray.
    if (!(dist < hit.dist)) return hit;
    const [x, y, z] = this.#way;
    return { dist, normal: [-x, -y, -z], key: null, back: false };
  }

  /** Metres to the next tree or rock; Infinity for none. One that contains the origin does not count. */
  #toBody([x, y, z]: Vec3, direction: Vec3, maxDistance: number): number {
    let nearest = Infinity;
    if (this.#bodies.length === 0) return nearest;
    const length = lengthOf(lengthOf(direction[0], direction[1]), direction[2]);
    const way = this.#way;
    for (const axis of [0, 1, 2] as const) way[axis] = direction[axis] / length;
    const flat = way[0] * way[0] + way[2] * way[2];
    // Almost vertical rays hit no body, as `flat` is a divisor below. The negated test also stops
    // the NaN of a zero direction.
    if (!(flat > 1e-6)) return nearest;
    for (let index = 0; index < this.#bodies.length; index++) {
      const { feet, radius, height } = this.#bodies[index]!;
      const dx = feet[0] - x;
      const dz = feet[2] - z;
      // Dividing by `flat` turns ground distance into distance along the ray. For a way of (0.6,
      // -0.8, 0), a body at dx 3, dz 0 and radius 0.6, `along` is 1.8 / 0.36 = 5 and `dist` is 5 -
      // 1 = 4.
      const along = (dx * way[0] + dz * way[2]) / flat;
      const across = (dx * way[2] - dz * way[0]) ** 2 / flat;
      if (across > radius * radius) continue;
      const dist = along - Math.sqrt((radius * radius - across) / flat);
      const above = y + way[1] * dist - feet[1];
      // The height counts at the point where the ray enters the cylinder's side.
      if (dist > 0 && dist <= maxDistance && dist < nearest && above >= 0 && above <= height) nearest = dist;
    }
    return nearest;
  }
}
