/** Whether anybody sees what the player does. */

import type { Vec3 } from '../../core/units';
import type { ColliderQueries } from '../../physics/collider';
import { isAffected } from '../../rules/character/attributes';
import type { Entity } from '../../rules/entity';
import type { WorldRuntime } from '../worldRuntime';

const EYE_HEIGHT = 1.5;

/** Whether nothing blocks the view from a point to the eyes of a person at `feet`. */
export function hasSight(collider: ColliderQueries, from: Vec3, feet: Vec3): boolean {
  const way = [feet[0] - from[0], feet[1] + EYE_HEIGHT - from[1], feet[2] - from[2]] as const;
  const far = Math.hypot(...way);
  return far < 0.01 || collider.raycast(from, [way[0] / far, way[1] / far, way[2] / far], far) >= far;
}

/** Whether a person within `within` metres has a clear line of sight to a scene point. */
export function isSeen({ controller }: WorldRuntime, point: Vec3, within: number): boolean {
  const { things, collider } = controller.scene.stage;
  return [...things].some(({ kind, isPlayer, position }) => {
    if (kind !== 'person' || isPlayer) return false;
    const far = Math.hypot(
      position[0] - point[0],
      position[1] + EYE_HEIGHT - point[1],
      position[2] - point[2],
    );
    return far <= within && far >= 0.01 && hasSight(collider, point, position);
  });
}

/** Whether people can see the player at all. */
export const isVisible = (player: Entity): boolean => !isAffected(player, 'invisibility');

/** Whether a person within `within` metres sees the player. */
export const isPlayerSeen = (world: WorldRuntime, within: number): boolean =>
  isVisible(world.player) && isSeen(world, world.body.eye, within);
