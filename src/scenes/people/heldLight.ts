/** A light in a person's left hand or at the belt: always upright, with a flame that faces the camera. */

import { flameFoot, flicker, OWN_BONES } from '../../assets/tarnwick/ownTarnAssets';
import { copyPoint } from '../../core/maths/points';
import type { Vec3 } from '../../core/units';
import type { Renderer } from '../../render/renderer';
import type { Body, BodyMesh } from '../../render/types';

export class HeldLight {
  readonly #body: Body;
  readonly #foot: number;

  constructor(
    renderer: Pick<Renderer, 'createBody'>,
    readonly name: string,
    mesh: BodyMesh,
  ) {
    this.#body = renderer.createBody(mesh, OWN_BONES);
    this.#foot = flameFoot(name);
  }

  /** Copies position and visibility from its carrier. Called in each frame. */
  follow(carrier: Body): void {
    const body = this.#body;
    body.visible = carrier.visible && !carrier.onlyShade;
    body.opacity = carrier.opacity;
    body.scale = carrier.scale;
    body.yaw = carrier.yaw;
    copyPoint(body.position, carrier.position);
  }

  /** `place` is relative to the carrier; `seconds` animate the flame. */
  hold(place: Vec3, eye: Vec3, seconds: number): void {
    const { matrices, position, yaw } = this.#body;
    // Yaw increases to the right, rotation around the body's own axis to the left.
    const turn = yaw - Math.atan2(position[0] - eye[0], position[2] - eye[2]);
    const [sin, cos] = [Math.sin(turn), Math.cos(turn)];
    const grows = flicker(seconds);
    for (let bone = 0; bone < OWN_BONES; bone++) {
      const taller = bone === 0 ? 0 : grows;
      const at = bone * 12;
      matrices.fill(0, at, at + 12);
      matrices[at] = cos;
      matrices[at + 2] = sin;
      matrices[at + 5] = 1 + taller;
      matrices[at + 8] = -sin;
      matrices[at + 10] = cos;
      for (let axis = 0; axis < 3; axis++) matrices[at + axis * 4 + 3] = place[axis]!;
      matrices[at + 7]! -= taller * this.#foot;
    }
  }

  release(): void {
    this.#body.release();
  }
}
