/** The flame that the player carries where there is no daylight: dungeons are explored, not groped through. */

import type { MutableVec3 } from '../core/units';
import type { Light } from '../render/types';
import type { WorldRuntime } from './worldRuntime';

const COLOUR = [1, 0.74, 0.46] as const;
const REACH = 9;

export class CarriedLight {
  #light: Light | null = null;
  readonly #undo: (() => void)[];

  constructor(private readonly world: WorldRuntime) {
    const { controller, drawing } = world;
    this.#undo = [
      controller.entered.on(({ mode }) => (mode === 'dungeon' ? this.#kindle() : this.#snuff())),
      controller.left.on(() => this.#snuff()),
      drawing.on(() => this.#follow()),
    ];
  }

  #kindle(): void {
    this.#snuff();
    this.#light = this.world.renderer.createLight(this.world.control.camera.position, COLOUR, REACH, true);
    this.#light.carried = true;
  }

  /** Held out to the left, a little ahead of the eye. */
  #follow(): void {
    if (!this.#light) return;
    const { position, yaw } = this.world.control.camera;
    const at: MutableVec3 = this.#light.position;
    at[0] = position[0] + Math.sin(yaw) * 0.5 - Math.cos(yaw) * 0.45;
    at[1] = position[1] - 0.1;
    at[2] = position[2] + Math.cos(yaw) * 0.5 + Math.sin(yaw) * 0.45;
  }

  #snuff(): void {
    if (this.#light) this.world.renderer.releaseLight(this.#light);
    this.#light = null;
  }

  end(): void {
    for (const undo of this.#undo) undo();
    this.#snuff();
  }
}
