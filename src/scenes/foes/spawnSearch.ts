/** Finds positions for new foes: on solid ground, with enough room, free, and out of sight. */

import type { FightCollider } from '../../combat/battlefield';
import type { RandomSource } from '../../core/random';
import type { MutableVec3, Vec3 } from '../../core/units';

export interface SpawnWishes {
  readonly minDistance: number;
  readonly maxDistance: number;
  /** The position must not be visible from the player's. */
  readonly lineOfSightCheck: boolean;
}

/** Metres above the feet at which the search looks. */
export const SPAWN_EYE = 0.9;
const ROOM = 0.45;
const MAX_DROP_M = 6;
const FROM_WALL = 0.7;
/** Maximum number of attempts. */
const MAX_TRIES = 12;

export class SpawnSearch {
  constructor(
    private readonly collider: FightCollider,
    /** The player's feet, raised by `SPAWN_EYE`. */
    private readonly eye: Vec3,
    private readonly yaw: number,
    /** Degrees in front of the player that are excluded. */
    private readonly fieldOfView: number,
    private readonly isTaken: (x: number, y: number, z: number) => boolean,
    private readonly random: RandomSource,
  ) {}

  /** A single attempt. */
  next({ minDistance, maxDistance, lineOfSightCheck }: SpawnWishes): MutableVec3 | null {
    const { eye, collider, random } = this;
    const view = (this.fieldOfView * Math.PI) / 180;
    const angle = this.yaw + view / 2 + random() * (Math.PI * 2 - view);
    const way: Vec3 = [Math.sin(angle), 0, Math.cos(angle)];
    const wanted = minDistance + random() * (maxDistance - minDistance);
    const free = collider.raycast(eye, way, wanted + FROM_WALL) - FROM_WALL;
    // A hidden position can be behind the next wall; others are in front of it.
    const distance = lineOfSightCheck ? wanted : Math.min(wanted, free);
    if (distance < minDistance) return null;
    const x = eye[0] + way[0] * distance;
    const z = eye[2] + way[2] * distance;
    const down = collider.raycast([x, eye[1] + 0.4, z], [0, -1, 0], MAX_DROP_M);
    if (!Number.isFinite(down)) return null;
    const y = eye[1] + 0.4 - down;
    if (collider.sphereOverlaps([x, y + ROOM + 0.35, z], ROOM).length > 0) return null;
    if (lineOfSightCheck && !(free < distance)) return null;
    return this.isTaken(x, y, z) ? null : [x, y, z];
  }

  find(wishes: SpawnWishes, tries = MAX_TRIES): MutableVec3 | null {
    for (let left = tries; left > 0; left--) {
      const found = this.next(wishes);
      if (found) return found;
    }
    return null;
  }
}
