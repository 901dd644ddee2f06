/** Front gardens: flowers in front of houses, an optional feature. */

import type { PlacedFlat, Portal, ScenePart } from '../../assets/records';
import { BLOCK_NATURE_ARCHIVE } from '../../core/codes/textures';
import { FIRST_BUSH } from '../../core/codes/trees';
import { lwRng } from '../../core/maths/seed';

/** Plant records that flower in most climates. A bush ends the row. */
const FLOWERS = [3, 5, 6, 3];
const BUSHES = [FIRST_BUSH + 1, FIRST_BUSH + 3];
/** Metres between two plants, from the door frame to the first one, and from the wall. */
const [PLANT_GAP_M, FROM_DOOR, FROM_WALL] = [0.62, 0.75, 0.4];

function besideDoor({ position: [x, , z], yaw, width }: Portal, random: () => number): PlacedFlat[] {
  const [sin, cos] = [Math.sin(yaw), Math.cos(yaw)];
  return [-1, 1].flatMap((side) =>
    [...FLOWERS, BUSHES[Math.floor(random() * BUSHES.length)]!].map((record, place): PlacedFlat => {
      const along = side * (width / 2 + FROM_DOOR + place * PLANT_GAP_M + random() * 0.2);
      const out = FROM_WALL + random() * 0.2;
      return {
        archive: BLOCK_NATURE_ARCHIVE,
        record,
        // Height of the street; the door's threshold is higher.
        position: [x + cos * along + sin * out, 0, z - sin * along + cos * out],
      };
    }),
  );
}

/** Returns the house with a garden. The flowers depend on `key` and always stay the same. */
export function withGarden(exterior: ScenePart, key: string): ScenePart {
  const random = lwRng('garden', key);
  const doors = exterior.portals.filter(({ to }) => to === 'interior');
  return { ...exterior, flats: [...exterior.flats, ...doors.flatMap((door) => besideDoor(door, random))] };
}
