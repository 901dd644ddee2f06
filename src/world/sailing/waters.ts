/** The water that boats float on at the player's place: the sea, or a flooded dungeon. */

import type { MutableVec3 } from '../../core/units';
import { WORLD_HEIGHT } from '../../core/units';
import type { Uses } from '../uses';

/** Greatest depth in metres that is measured. */
const DEEPEST = 40;
const DOWN = [0, -1, 0] as const;

export class Waters {
  readonly #corner: MutableVec3 = [0, 0, 0];

  constructor(private readonly world: Uses<'controller' | 'streamer'>) {}

  /** Scene key of the interior that the water is in; empty for the sea. */
  get rooms(): string {
    return this.world.controller.inner?.plan.key ?? '';
  }

  /** Height of the surface in the scene, 0 for the sea. Null if there is no water. */
  level(): number | null {
    const { inner } = this.world.controller;
    return inner ? inner.waterAt() : 0;
  }

  /**
   * Scene position of the origin of boat coordinates. Returns a shared array that the next call overwrites.
   */
  corner(): MutableVec3 {
    const { controller, streamer } = this.world;
    if (!controller.inner) return streamer.pixelTranslation(0, WORLD_HEIGHT - 1, this.#corner);
    const [x, y, z] = controller.inner.toScene([0, 0, 0]);
    this.#corner[0] = x;
    this.#corner[1] = y;
    this.#corner[2] = z;
    return this.#corner;
  }

  /** Whether a scene point is above water, not in the rock between two rooms. */
  isOpen(x: number, z: number): boolean {
    const { controller } = this.world;
    const level = controller.inner?.waterAt();
    if (typeof level !== 'number') return true;
    const { dist, back } = controller.scene.stage.collider.raycastHit([x, level, z], DOWN, DEEPEST);
    return Number.isFinite(dist) && !back;
  }

  /** Height of the ground below the water. */
  bed(x: number, z: number): number {
    const { controller } = this.world;
    const { collider } = controller.scene.stage;
    const level = controller.inner?.waterAt();
    if (typeof level !== 'number') return collider.groundHeight(x, z);
    return level - collider.raycast([x, level, z], DOWN, DEEPEST);
  }
}
