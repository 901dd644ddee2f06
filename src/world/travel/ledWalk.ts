/** Walks the player along given points, with a time limit. */

import { yawBetween } from '../../core/maths/scalar';
import type { Vec3 } from '../../core/units';
import type { LedWalkWish } from '../../scenes/arena/pitEscort';
import type { Uses } from '../uses';

const ARRIVED_M = 0.5;

/**
 * Two callbacks share the index of the next point: the pilot steers towards it, and the listener
 * on played moves it on and watches the time. They are set and removed together.
 */
export class LedWalk {
  #stop: (() => void) | null = null;

  constructor(private readonly world: Uses<'body' | 'control' | 'played'>) {}

  get under(): boolean {
    return this.#stop !== null;
  }

  /** Returns false if the player is already being led. On timeout the player is placed at the destination. */
  begin({ to, points, timeoutMs }: LedWalkWish): boolean {
    const { control, body, played } = this.world;
    // A pilot set by someone else also counts, so a walk never takes over a player who is already
    // steered.
    if (this.#stop || control.pilot) return false;
    let next = 0;
    let left = timeoutMs / 1000;
    const end = () => {
      this.#stop?.();
      this.#stop = null;
      control.pilot = null;
    };
    control.pilot = (wish, camera, seconds) => {
      const at: Vec3 = points[next] ?? to;
      const [x, , z] = body.pos;
      const yaw = Math.atan2(at[0] - x, at[2] - z);
      const turn = yawBetween(camera.yaw, yaw);
      // Turns by a share of the remaining angle, a tenth at 0.02 seconds. The cap at 1 keeps
      // frames longer than 0.2 seconds from turning too far.
      camera.yaw += turn * Math.min(1, seconds * 5);
      wish.x = Math.sin(yaw);
      wish.z = Math.cos(yaw);
      wish.gait = 'walk';
      wish.jump = false;
      wish.crouch = false;
    };
    this.#stop = played.on((seconds) => {
      left -= seconds;
      const at = points[next] ?? to;
      if (Math.hypot(at[0] - body.pos[0], at[2] - body.pos[2]) < ARRIVED_M) next++;
      if (next < points.length && left > 0) return;
      if (left <= 0) body.place([...to]);
      end();
    });
    return true;
  }

  /**
   * Breaks the walk off where the player stands, without placing them at the destination.
   */
  end(): void {
    this.#stop?.();
    this.#stop = null;
    this.world.control.pilot = null;
  }
}
