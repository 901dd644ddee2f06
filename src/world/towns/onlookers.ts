/** Whether anybody sees what the player does. */

import type { Vec3 } from '../../core/units';
import type { WorldRuntime } from '../worldRuntime';

const EYE_HEIGHT = 1.5;

/** Whether a person within `within` metres has a clear line of sight to a scene point. */
export function isSeen({ controller }: WorldRuntime, [x, y, z]: Vec3, within: number): boolean {
  const { things, collider } = controller.scene.stage;
  return [...things].some(({ kind, position }) => {
    if (kind !== 'person') return false;
    const way = [position[0] - x, position[1] + EYE_HEIGHT - y, position[2] - z] as const;
    const far = Math.hypot(...way);
    if (far > within || far < 0.01) return false;
    return collider.raycast([x, y, z], [way[0] / far, way[1] / far, way[2] / far], far) >= far;
  });
}
