/** Front gardens: flowers in front of houses, an optional feature. */

import type { CpuMesh, PlacedFlat, Portal, ScenePart } from '../../assets/records';
import { BLOCK_NATURE_ARCHIVE } from '../../core/codes/textures';
import { FIRST_BUSH } from '../../core/codes/trees';
import { lwRng } from '../../core/maths/seed';

/** Plant records that flower in most climates. A bush ends the row. */
const FLOWERS = [3, 5, 6, 3];
const BUSHES = [FIRST_BUSH + 1, FIRST_BUSH + 3];
/** Metres between two plants, from the door frame to the first one, and from the wall. */
const [PLANT_GAP_M, FROM_DOOR, FROM_WALL] = [0.62, 0.75, 0.4];

/** Vertices up to this height and this distance from the door's plane, in metres, are those of its wall. */
const [WALL_FOOT_M, WALL_DEPTH_M] = [1, 0.5];

type MeshOf = (modelId: number) => Pick<CpuMesh, 'positions'>;

/** Metres from the middle of a door to both ends of the wall that plants can grow along. */
function wallBeside({ position: [x, , z], yaw, width }: Portal, { models }: ScenePart, meshOf: MeshOf) {
  const [sin, cos] = [Math.sin(yaw), Math.cos(yaw)];
  let [from, to] = [0, 0];
  for (const { modelId, position, yaw: turn } of models) {
    const { positions } = meshOf(modelId);
    const [s, c] = [Math.sin(turn), Math.cos(turn)];
    for (let at = 0; at < positions.length; at += 3) {
      if (positions[at + 1]! + position[1] > WALL_FOOT_M) continue;
      const east = positions[at]! * c + positions[at + 2]! * s + position[0] - x;
      const north = positions[at + 2]! * c - positions[at]! * s + position[2] - z;
      const out = east * sin + north * cos;
      const along = east * cos - north * sin;
      // A portico covers the ground.
      if (out > WALL_DEPTH_M && Math.abs(along) > width / 2 + FROM_DOOR) return [0, 0];
      if (Math.abs(out) > WALL_DEPTH_M) continue;
      from = Math.min(from, along);
      to = Math.max(to, along);
    }
  }
  return [from, to] as const;
}

function besideDoor(door: Portal, exterior: ScenePart, meshOf: MeshOf, random: () => number): PlacedFlat[] {
  const { position, yaw, width } = door;
  const [sin, cos] = [Math.sin(yaw), Math.cos(yaw)];
  const [from, to] = wallBeside(door, exterior, meshOf);
  return [-1, 1].flatMap((side) =>
    [...FLOWERS, BUSHES[Math.floor(random() * BUSHES.length)]!].flatMap((record, place): PlacedFlat[] => {
      const along = side * (width / 2 + FROM_DOOR + place * PLANT_GAP_M + random() * 0.2);
      const out = FROM_WALL + random() * 0.2;
      if (along < from || along > to) return [];
      const [x, z] = [position[0] + cos * along + sin * out, position[2] - sin * along + cos * out];
      // Height of the street; the door's threshold is higher.
      return [{ archive: BLOCK_NATURE_ARCHIVE, record, position: [x, 0, z] }];
    }),
  );
}

/** Returns the house with a garden. The flowers depend on `key` and always stay the same. */
export function withGarden(exterior: ScenePart, key: string, meshOf: MeshOf): ScenePart {
  const random = lwRng('garden', key);
  const doors = exterior.portals.filter(({ to }) => to === 'interior');
  const flowers = doors.flatMap((door) => besideDoor(door, exterior, meshOf, random));
  return { ...exterior, flats: [...exterior.flats, ...flowers] };
}
