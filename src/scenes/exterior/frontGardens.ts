/** Flowers along the fronts of houses, for whoever likes their towns in bloom. */

import type { PlacedFlat, Portal, ScenePart } from '../../assets/records';
import { BLOCK_NATURE_ARCHIVE } from '../../core/codes/textures';
import { FIRST_BUSH } from '../../core/codes/trees';
import { lwRng } from '../../core/maths/seed';

/** Low plants that flower in most lands; a bush ends the row. */
const FLOWERS = [3, 5, 6, 3];
const BUSHES = [FIRST_BUSH + 1, FIRST_BUSH + 3];
/** Metres between two plants, from the door's post to the first, and from the wall. */
const [APART, FROM_DOOR, FROM_WALL] = [0.62, 0.75, 0.4];

function besideDoor({ position: [x, , z], yaw, width }: Portal, random: () => number): PlacedFlat[] {
  const [sin, cos] = [Math.sin(yaw), Math.cos(yaw)];
  return [-1, 1].flatMap((side) =>
    [...FLOWERS, BUSHES[Math.floor(random() * BUSHES.length)]!].map((record, place): PlacedFlat => {
      const along = side * (width / 2 + FROM_DOOR + place * APART + random() * 0.2);
      const out = FROM_WALL + random() * 0.2;
      return {
        archive: BLOCK_NATURE_ARCHIVE,
        record,
        // The threshold lies a step higher than the street.
        position: [x + cos * along + sin * out, 0, z - sin * along + cos * out],
      };
    }),
  );
}

/** The same house with a garden before it; `key` tells it from others, so that its flowers stay the same. */
export function withGarden(exterior: ScenePart, key: string): ScenePart {
  const random = lwRng('garden', key);
  const doors = exterior.portals.filter(({ to }) => to === 'interior');
  return { ...exterior, flats: [...exterior.flats, ...doors.flatMap((door) => besideDoor(door, random))] };
}
