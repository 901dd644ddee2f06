/** Metres ahead within which a door is found. */

import { middleOf } from '../../combat/battlefield';
import type { EnemyAI } from '../../combat/foes/enemyAI';
import { openDoorsStep } from '../../combat/foes/enemyDoors';
import type { SolidWorld } from '../../physics/solidWorld';
import type { Stage } from '../stage';

const DOOR_DISTANCE_M = 1.4;

/** A foe with hands opens a door that it runs into. */
export function openDoorBefore(ai: EnemyAI, doors: Stage['doors'], solid: SolidWorld): void {
  if (!ai.opensDoors || !ai.collidedSides || doors.size === 0) return;
  const hit = solid.raycastHit(middleOf(ai), [Math.sin(ai.yaw), 0, Math.cos(ai.yaw)], DOOR_DISTANCE_M);
  const door = hit.key === null ? undefined : doors.get(hit.key);
  ai.doorKey = door ? hit.key : null;
  if (!door) return;
  const { state, currentLockValue } = door.entry;
  openDoorsStep(ai.feet, true, { state, currentLockValue, center: door.position }, door.toggle);
}
