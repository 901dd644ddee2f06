import type { MutableVec3, Vec3 } from '../../core/units';
import type { Uses } from '../uses';
import type { Boat } from './boat';
import type { Fleet } from './fleet';

/**
 * Metres around the hull in which a place ashore is looked for, and how far it may be above or below the
 * deck.
 */
const SHORE_REACH = 3.4;
const [STEP_UP, STEP_DOWN] = [2.2, 4.6];

/**
 * The nearest place beside the boat where the player can stand, at most 0.5 m under water. Null if there is
 * none.
 */
export function shoreBeside(world: Uses<'body' | 'controller'>, fleet: Fleet, boat: Boat): Vec3 | null {
  const { collider } = world.controller.scene.stage;
  const { hull } = boat;
  const sea = fleet.waters.level() ?? 0;
  const point: MutableVec3 = [0, 0, 0];
  let best: Vec3 | null = null;
  let nearest = Infinity;
  for (let away = 0.8; away <= SHORE_REACH; away += 0.65) {
    for (let turn = 0; turn < 24; turn++) {
      const angle = (turn / 24) * Math.PI * 2;
      fleet.pointOf(
        boat,
        [Math.sin(angle) * (hull.beam + away), 0, Math.cos(angle) * (hull.length / 2 + away)],
        point,
      );
      const from: Vec3 = [point[0], sea + hull.helm[1] + STEP_UP, point[2]];
      const fall = collider.raycast(from, [0, -1, 0], STEP_UP + STEP_DOWN);
      const y = from[1] - fall;
      if (!Number.isFinite(fall) || y < sea - 0.5 || !world.body.hasRoom([from[0], y + 0.05, from[2]], 1.75))
        continue;
      // A broad stern reaches into the search.
      if (fleet.isOver(boat, [from[0], y, from[2]])) continue;
      const far = Math.hypot(from[0] - world.body.pos[0], y - world.body.pos[1], from[2] - world.body.pos[2]);
      if (far >= nearest) continue;
      nearest = far;
      best = [from[0], y + 0.05, from[2]];
    }
  }
  return best;
}
