/** Who is in the rooms of a house at an hour: those who serve there at their place, the others on its seats. */

import type { Climate } from '../../core/codes/places';
import { SEAT_BEHIND_FEET } from '../../core/codes/textures';
import { seededRandom } from '../../core/random';
import { facing, type Vec3 } from '../../core/units';
import type { LivingTown } from '../../life/towns/livingTown';
import type { Resident } from '../../life/towns/residents';
import { type Part, partsOf } from '../people/standingPeople';
import type { BuildingSite, Scene } from '../scene';
import type { StagedGroup } from '../stagedGroup';

export interface Hour {
  readonly minutes: number;
  readonly wet: boolean;
}

interface Seat {
  readonly yaw: number;
  locate(): Vec3;
}

/** Whoever has nothing to do here but to be here takes a seat. */
const sitsDown = ({ job, look }: Resident): boolean =>
  job === 'elder' || job === 'child' || (job === 'guest' && !/bard|dancer|beggar/.test(look));

export function peopleOfRooms(
  scene: Scene,
  { key }: BuildingSite,
  group: StagedGroup,
  living: LivingTown,
  climate: Climate,
  { minutes, wet }: Hour,
): Map<string, Part> {
  const present = living.peopleIn(key, minutes, wet);
  const seats = seatsOf(group, key + Math.floor(minutes / 240));
  const parts = new Map<string, Part>();
  for (const [id, part] of partsOf(group, scene, climate)) {
    const res = present.find(({ place }) => place?.building === key && id.endsWith(`/${place.flat}`));
    // Strangers to the town's books, as in a house that stands alone, are always at home.
    const isStranger = living.find(`${key}.${id.slice(id.lastIndexOf('/') + 1)}`) === null;
    if (!res && !isStranger) continue;
    const seat = res && sitsDown(res) ? seats.pop() : undefined;
    parts.set(id, { ...part, ...(res ? { who: res } : {}), ...(seat ? { ...seat, sits: true } : {}) });
  }
  for (const res of present) {
    // Hired hands are busy at the back.
    if (res.place?.building === key || (res.work === key && res.home !== key)) continue;
    const seat = seats.pop();
    if (!seat) break;
    parts.set(res.id, {
      look: res.look,
      coat: res.coat,
      factionId: 0,
      nameSeed: res.seed,
      who: res,
      sits: true,
      ...seat,
    });
  }
  return parts;
}

/** In an order that changes every few hours: nobody owns a stool. */
function seatsOf(group: StagedGroup, seed: number): Seat[] {
  const random = seededRandom(seed);
  return group.parts
    .flatMap(({ part, place }) =>
      part.markers.flatMap(({ kind, position, yaw }) => {
        if (kind !== 'seat') return [];
        const [sin, , cos] = facing(yaw);
        const feet: Vec3 = [
          position[0] + sin * SEAT_BEHIND_FEET,
          position[1],
          position[2] + cos * SEAT_BEHIND_FEET,
        ];
        const seat: Seat = { yaw: place.yaw + yaw, locate: () => group.toScene(feet, place) };
        return { seat, at: random() };
      }),
    )
    .sort((a, b) => a.at - b.at)
    .map(({ seat }) => seat);
}
