/** The people in a building at an hour: staff at their places, others on seats. */

import type { Climate } from '../../core/codes/places';
import { SEAT_BEHIND_FEET } from '../../core/codes/textures';
import { seededRandom } from '../../core/random';
import { facing, type Vec3 } from '../../core/units';
import type { LivingTown } from '../../life/towns/livingTown';
import type { Resident } from '../../life/towns/residents';
import { switches } from '../../rules/switches';
import { type Part, partsOf } from '../people/standingPeople';
import { AT_ORIGIN, type Place } from '../placing';
import type { BuildingSite, Scene, Spot } from '../scene';
import type { StagedGroup } from '../stagedGroup';

export interface Hour {
  /** The player's position, whose seat stays free; null before the player enters. */
  readonly kept: Vec3 | null;
  readonly minutes: number;
  readonly wet: boolean;
  /** Seats that the owner of the house has placed. */
  readonly seats: readonly Spot[];
}

interface Seat {
  readonly spot: string;
  readonly yaw: number;
  /** False for a standing position. */
  readonly sits: boolean;
  locate(): Vec3;
}

const LAP = 0.5;

/** Whether a resident without a task here takes a seat. */
const sitsDown = ({ job, look }: Resident): boolean =>
  job === 'elder' || job === 'child' || (job === 'guest' && !/bard|dancer|beggar/.test(look));

export function peopleOfRooms(
  scene: Scene,
  { key }: BuildingSite,
  group: StagedGroup,
  living: LivingTown,
  climate: Climate,
  { minutes, wet, kept, seats: own }: Hour,
): Map<string, Part> {
  const present = living.peopleIn(key, minutes, wet);
  const isFree = ({ locate }: Seat) => {
    const [x, , z] = locate();
    return !kept || Math.hypot(kept[0] - x, kept[2] - z) > LAP;
  };
  const seats = seatsOf(group, own, key + Math.floor(minutes / 240)).filter(isFree);
  const floor = standsOf(group).filter(isFree);
  const parts = new Map<string, Part>();
  for (const [id, part] of partsOf(group, scene, climate)) {
    const res = present.find(({ place }) => place?.building === key && id.endsWith(`/${place.flat}`));
    // Ships and other places outside the town's plan always have their people.
    if (!res && living.places.types.has(key)) continue;
    const seat = res && sitsDown(res) ? seats.pop() : undefined;
    parts.set(id, {
      ...part,
      ...(res ? { who: res } : {}),
      ...(res && (switches.variedKeepers || res.job !== 'keeper') ? { coat: res.coat } : {}),
      ...seat,
    });
  }
  const waits = (res: Resident) => living.waitsIn(res) === key;
  for (const res of present) {
    if (res.place?.building === key) continue;
    // Employees without a visible task are in another room.
    if (!waits(res) && res.work === key && res.home !== key) continue;
    if (!waits(res) && res.home === key && !switches.peopleAtHome && !res.homely) continue;
    // Guests only come if there is a seat. Residents, and people who wait for the player, may also stand.
    const seat = seats.pop() ?? (res.home === key || waits(res) ? floor.pop() : undefined);
    if (!seat) continue;
    parts.set(res.id, {
      look: res.look,
      coat: res.coat,
      factionId: 0,
      nameSeed: res.seed,
      who: res,
      ...seat,
    });
  }
  return parts;
}

const placed = (group: StagedGroup, what: string, { position, yaw }: Spot, place: Place): Seat => ({
  spot: what,
  yaw: place.yaw + yaw,
  sits: what.startsWith('seat'),
  locate: () => group.toScene(position, place),
});

/** Standing positions for people without a seat. */
const standsOf = (group: StagedGroup): Seat[] =>
  group.parts.flatMap(({ part, place }) =>
    part.markers.flatMap((marker, index) =>
      marker.kind === 'quest' ? placed(group, `floor${index}`, marker, place) : [],
    ),
  );

/** All seats, in an order that changes every few hours. */
function seatsOf(group: StagedGroup, own: readonly Spot[], seed: number): Seat[] {
  const random = seededRandom(seed);
  const sit = ({ position: [x, y, z], yaw }: Spot): Spot => {
    const [sin, , cos] = facing(yaw);
    return { position: [x + sin * SEAT_BEHIND_FEET, y, z + cos * SEAT_BEHIND_FEET], yaw };
  };
  const seats = [
    ...group.parts.flatMap(({ part, place }) =>
      part.markers.flatMap((marker, index) =>
        marker.kind === 'seat' ? placed(group, `seat${index}`, sit(marker), place) : [],
      ),
    ),
    ...own.map((chair, index) => placed(group, `seatOwn${index}`, sit(chair), AT_ORIGIN)),
  ];
  return seats
    .map((seat) => ({ seat, at: random() }))
    .sort((a, b) => a.at - b.at)
    .map(({ seat }) => seat);
}
