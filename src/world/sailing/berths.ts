import type { Hull } from '../../life/sea/hulls';
import type { Berth } from './boat';
import type { Fleet } from './fleet';

/**
 * The nearest free water for a hull, searched in rings around a point (by default the player). Null if there
 * is none.
 */
export function findBerth(
  fleet: Fleet,
  hull: Hull,
  reach: number,
  step = 1.5,
  around = fleet.placeBeside(0, 0),
): Berth | null {
  for (let away = hull.beam + 1; away < reach; away += step) {
    const turns = Math.ceil((away * 2.4) / step) + 6;
    for (let turn = 0; turn < turns; turn++) {
      const angle = (turn / turns) * Math.PI * 2;
      const [x, z] = [around[0] + Math.sin(angle) * away, around[1] + Math.cos(angle) * away];
      const corner = fleet.waters.corner();
      if (!fleet.waters.isOpen(corner[0] + x, corner[2] + z)) continue;
      for (const yaw of [angle, angle + Math.PI / 2]) {
        if (fleet.obstacle(hull, x, z, yaw) === null && !fleet.berthTaken(x, z)) return { x, z, yaw };
      }
    }
  }
  return null;
}
