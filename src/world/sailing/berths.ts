import type { Hull } from '../../life/sea/hulls';
import type { Berth } from './boat';
import type { Fleet } from './fleet';

/** Metres ahead at which a good berth has free water, and metres by which it may be farther away than a narrow one. */
const ROOM_AHEAD: readonly number[] = [12, 30, 60, 100, 150];
const FARTHER = 15;
const QUARTERS = [0, 1, 2, 3] as const;

/**
 * The nearest free water for a hull, searched in rings around a point (by default the player). If possible, she can
 * leave it without going astern. Null if there is no free water.
 */
export function findBerth(
  fleet: Fleet,
  hull: Hull,
  reach: number,
  step = 1.5,
  around = fleet.placeBeside(0, 0),
): Berth | null {
  const isFree = ({ x, z, yaw }: Berth) => fleet.obstacle(hull, x, z, yaw) === null;
  const roomAhead = ({ x, z, yaw }: Berth) => {
    const ends = ROOM_AHEAD.findIndex(
      (far) => !isFree({ x: x + Math.sin(yaw) * far, z: z + Math.cos(yaw) * far, yaw }),
    );
    return ends < 0 ? ROOM_AHEAD.length : ends;
  };
  let best: Berth | null = null;
  let most = -1;
  let farthest = reach;
  for (let away = hull.beam + 1; away < farthest; away += step) {
    const turns = Math.ceil((away * 2.4) / step) + 6;
    for (let turn = 0; turn < turns; turn++) {
      const angle = (turn / turns) * Math.PI * 2;
      const [x, z] = [around[0] + Math.sin(angle) * away, around[1] + Math.cos(angle) * away];
      const corner = fleet.waters.corner();
      if (!fleet.waters.isOpen(corner[0] + x, corner[2] + z) || fleet.berthTaken(x, z)) continue;
      for (const quarter of QUARTERS) {
        const berth = { x, z, yaw: angle + (quarter * Math.PI) / 2 };
        const room = isFree(berth) ? roomAhead(berth) : -1;
        if (room === ROOM_AHEAD.length) return berth;
        if (room <= most) continue;
        if (!best) farthest = Math.min(reach, away + FARTHER);
        best = berth;
        most = room;
      }
    }
  }
  return best;
}
