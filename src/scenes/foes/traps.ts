/** Effects of traps: fire and darts in front of the player, wherever they look. */

import { SOUND } from '../../core/codes/sounds';
import { facing, type Vec3 } from '../../core/units';
import { makeArrows, makeByName } from '../../rules/items/makeItem';
import { EFFECT } from './bursts';
import type { FightStage } from './fightStage';

const DARTS = 3;
/** Speed in metres per second, and metres between two darts. */
const SPEED = 13;
const DART_GAP_M = 0.3;
/** Metres in front of the player and above the floor at which darts cross. */
const CROSSING_DISTANCE_M = 1.3;
const CROSSING_HEIGHT_M = 1.2;
/** Maximum distance of the wall they come from, and their distance to it at the start, in metres. */
const MAX_WALL_M = 9;
const OUT_OF_WALL = 0.25;
/** Angles of the flames, in an arc in front of the player. */
const FLAMES: readonly number[] = [-0.9, -0.45, 0, 0.45, 0.9];
const FLAMES_AWAY = 1.7;
const FLAME_SIZE = 1.7;
const FLAME_HEIGHT = 0.9;

export function showFlames({ bursts, player }: FightStage, yaw: number): void {
  const [x, y, z] = player.feet;
  for (const turn of FLAMES) {
    const [dx, , dz] = facing(yaw + turn);
    bursts.show(EFFECT.burst, [x + dx * FLAMES_AWAY, y + FLAME_HEIGHT, z + dz * FLAMES_AWAY], FLAME_SIZE);
  }
}

/** Shows darts that fly from the nearer wall to the other one. The damage is already done. */
export function showDarts(stage: FightStage, yaw: number): void {
  const { collider, player, missiles } = stage;
  const [fx, , fz] = facing(yaw);
  const [x, y, z] = player.feet;
  const middle: Vec3 = [x + fx * CROSSING_DISTANCE_M, y + CROSSING_HEIGHT_M, z + fz * CROSSING_DISTANCE_M];
  const [side, far] = [facing(yaw + Math.PI / 2), facing(yaw - Math.PI / 2)]
    .map((way) => [way, Math.min(MAX_WALL_M, collider.raycast(middle, way, MAX_WALL_M))] as const)
    .reduce((nearer, other) => (other[1] < nearer[1] ? other : nearer));
  const begin = Math.max(0, far - OUT_OF_WALL);
  const bow = makeByName('Short Bow');
  for (let dart = 0; dart < DARTS; dart++) {
    const ahead = dart * DART_GAP_M;
    missiles.add({
      position: [
        middle[0] + side[0] * begin + fx * ahead,
        middle[1] + ahead / 2,
        middle[2] + side[2] * begin + fz * ahead,
      ],
      velocity: [-side[0] * SPEED, 0, -side[2] * SPEED],
      owner: player,
      load: { kind: 'arrow', bow, arrow: makeArrows(1), draw: 1 },
      age: 0,
      spent: false,
    });
  }
  stage.playAt(SOUND.ArrowShoot, middle);
}
