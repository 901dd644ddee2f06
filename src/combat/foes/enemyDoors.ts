/** Foes with hands open closed doors in their way. */

import type { Vec3 } from '../../core/units';

export const OPEN_DOOR_DISTANCE = 2;

export interface DoorAhead {
  readonly state: string;
  /** 0 is unlocked. */
  readonly currentLockValue: number;
  readonly center: Vec3;
}

/** Whether a door is closed, but not locked. */
export const isOpenable = ({ state, currentLockValue }: Omit<DoorAhead, 'center'>): boolean =>
  state === 'start' && currentLockValue <= 0;

/** Opens a closed and unlocked door within reach; true if it did. */
export function openDoorsStep(feet: Vec3, canOpen: boolean, door: DoorAhead, toggle: () => void): boolean {
  const { center } = door;
  if (!canOpen || !isOpenable(door)) return false;
  if (Math.hypot(center[0] - feet[0], center[1] - feet[1], center[2] - feet[2]) > OPEN_DOOR_DISTANCE)
    return false;
  toggle();
  return true;
}
