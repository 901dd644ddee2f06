/** The water that boats float on where the player is: the open sea, or what has filled the rooms of a dungeon. */

import type { MutableVec3 } from '../../core/units';
import { WORLD_HEIGHT } from '../../core/units';
import type { Uses } from '../uses';

/** Metres down to which one looks for a bed. */
const DEEPEST = 40;
const DOWN = [0, -1, 0] as const;

export class Waters {
  readonly #corner: MutableVec3 = [0, 0, 0];

  constructor(private readonly world: Uses<'controller' | 'streamer'>) {}

  /** Names the rooms that it stands in, as their scene is called; empty for the sea. */
  get rooms(): string {
    return this.world.controller.inner?.plan.key ?? '';
  }

  /** Its height in the scene, 0 for the sea; null where there is none. */
  level(): number | null {
    const { inner } = this.world.controller;
    return inner ? inner.waterAt() : 0;
  }

  /** The point of the scene that a boat's place counts from; the answer is used again at the next call. */
  corner(): MutableVec3 {
    const { controller, streamer } = this.world;
    if (!controller.inner) return streamer.pixelTranslation(0, WORLD_HEIGHT - 1, this.#corner);
    const [x, y, z] = controller.inner.toScene([0, 0, 0]);
    this.#corner[0] = x;
    this.#corner[1] = y;
    this.#corner[2] = z;
    return this.#corner;
  }

  /** Whether a point of the scene lies over water, and not in the rock between two rooms. */
  isOpen(x: number, z: number): boolean {
    const { controller } = this.world;
    const level = controller.inner?.waterAt();
    if (typeof level !== 'number') return true;
    const { dist, back } = controller.scene.stage.collider.raycastHit([x, level, z], DOWN, DEEPEST);
    return Number.isFinite(dist) && !back;
  }

  /** Height of the ground under it, however that was made. */
  bed(x: number, z: number): number {
    const { controller } = this.world;
    const { collider } = controller.scene.stage;
    const level = controller.inner?.waterAt();
    if (typeof level !== 'number') return collider.groundHeight(x, z);
    return level - collider.raycast([x, level, z], DOWN, DEEPEST);
  }
}
