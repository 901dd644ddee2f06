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
  /** The player's place, for whoever might sit down on it; null while they are not here yet. */
  readonly kept: Vec3 | null;
  readonly minutes: number;
  readonly wet: boolean;
}

interface Seat {
  readonly spot: string;
  readonly yaw: number;
  locate(): Vec3;
}

const LAP = 0.5;

/** Whoever has nothing to do here but to be here takes a seat. */
const sitsDown = ({ job, look }: Resident): boolean =>
  job === 'elder' || job === 'child' || (job === 'guest' && !/bard|dancer|beggar/.test(look));

export function peopleOfRooms(
  scene: Scene,
  { key }: BuildingSite,
  group: StagedGroup,
  living: LivingTown,
  climate: Climate,
  { minutes, wet, kept }: Hour,
): Map<string, Part> {
  const present = living.peopleIn(key, minutes, wet);
  const isFree = ({ locate }: Seat) => {
    const [x, , z] = locate();
    return !kept || Math.hypot(kept[0] - x, kept[2] - z) > LAP;
  };
  const seats = seatsOf(group, key + Math.floor(minutes / 240)).filter(isFree);
  const parts = new Map<string, Part>();
  for (const [id, part] of partsOf(group, scene, climate)) {
    const res = present.find(({ place }) => place?.building === key && id.endsWith(`/${place.flat}`));
    // Whoever is aboard a ship or in a house that no town counts is always there.
    if (!res && living.places.types.has(key)) continue;
    const seat = res && sitsDown(res) ? seats.pop() : undefined;
    parts.set(id, {
      ...part,
      ...(res ? { who: res, coat: res.coat } : {}),
      ...(seat ? { ...seat, sits: true } : {}),
    });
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
      part.markers.flatMap(({ kind, position, yaw }, index) => {
        if (kind !== 'seat') return [];
        const [sin, , cos] = facing(yaw);
        const feet: Vec3 = [
          position[0] + sin * SEAT_BEHIND_FEET,
          position[1],
          position[2] + cos * SEAT_BEHIND_FEET,
        ];
        const seat: Seat = {
          spot: `seat${index}`,
          yaw: place.yaw + yaw,
          locate: () => group.toScene(feet, place),
        };
        return { seat, at: random() };
      }),
    )
    .sort((a, b) => a.at - b.at)
    .map(({ seat }) => seat);
}
