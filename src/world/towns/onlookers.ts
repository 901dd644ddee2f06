/** Whether anybody sees what the player does. */

import type { Vec3 } from '../../core/units';
import type { ColliderQueries } from '../../physics/collider';
import { isAffected } from '../../rules/character/attributes';
import type { Entity } from '../../rules/entity';
import type { Foe } from '../../scenes/foes/foe';
import type { WorldRuntime } from '../worldRuntime';

const EYE_HEIGHT = 1.5;
/** Metres within which a killing is seen. */
const WITNESS_RANGE_M = 24;

/** Whether nothing blocks the view from a point to the eyes of a person at `feet`. */
export function hasSight(collider: ColliderQueries, from: Vec3, feet: Vec3): boolean {
  const way = [feet[0] - from[0], feet[1] + EYE_HEIGHT - from[1], feet[2] - from[2]] as const;
  const far = Math.hypot(...way);
  return far < 0.01 || collider.raycast(from, [way[0] / far, way[1] / far, way[2] / far], far) >= far;
}

/** Whether a person within `within` metres has a clear line of sight to a scene point. */
function isSeen({ controller }: WorldRuntime, point: Vec3, within: number): boolean {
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

/** Whether a person, or one of the guards among those who fight, has seen the death of somebody at `feet`. */
export function isDeathSeen(world: WorldRuntime, [x, y, z]: Vec3, fighters: readonly Foe[] = []): boolean {
  const isWitness = ({ owner, dead, feet }: Foe) =>
    owner === 'watch' && !dead && Math.hypot(feet[0] - x, feet[2] - z) <= WITNESS_RANGE_M;
  return fighters.some(isWitness) || isSeen(world, [x, y + 1, z], WITNESS_RANGE_M);
}

/** Whether people can see the player at all. */
export const isVisible = (player: Entity): boolean => !isAffected(player, 'invisibility');

/** Whether a person within `within` metres sees the player. */
export const isPlayerSeen = (world: WorldRuntime, within: number): boolean =>
  isVisible(world.player) && isSeen(world, world.body.eye, within);
