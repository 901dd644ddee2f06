/** The trees around the player as one bumps into them. */

import type { MutableVec3, Vec3 } from '../../core/units';
import { PLANT_NUMBERS } from '../../land/ground/plants';
import type { SoftBody } from '../../player/playerMotor';

/** Records of a climate's plants from here on are trees. */
const FIRST_TREE = 24;
const TRUNK_RADIUS = 0.22;
const TRUNK_HEIGHT = 4;

interface Trunk extends SoftBody {
  readonly feet: MutableVec3;
  radius: number;
}

export class Trunks {
  /** Used again by each call. */
  readonly #trunks: Trunk[] = [];

  /** Adds the trunks within a distance of a point to a list; plants count from the corner of their map pixel. */
  addNear(plants: Float32Array, corner: Vec3, [x, , z]: Vec3, distance: number, to: SoftBody[]): void {
    let count = 0;
    for (let at = 0; at < plants.length; at += PLANT_NUMBERS) {
      const px = plants[at]! + corner[0];
      const pz = plants[at + 2]! + corner[2];
      if (Math.abs(px - x) > distance || Math.abs(pz - z) > distance || plants[at + 3]! < FIRST_TREE)
        continue;
      const trunk = this.#trunks[count] ?? { feet: [0, 0, 0], radius: 0, height: TRUNK_HEIGHT, dead: false };
      this.#trunks[count++] = trunk;
      trunk.feet[0] = px;
      trunk.feet[1] = plants[at + 1]! + corner[1];
      trunk.feet[2] = pz;
      trunk.radius = TRUNK_RADIUS * plants[at + 4]!;
      to.push(trunk);
    }
  }
}
