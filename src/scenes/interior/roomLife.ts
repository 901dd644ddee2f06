/** The people in a building at an hour: staff at their places, others on seats. */

import { BUILDING, type Climate } from '../../core/codes/places';
import { SEAT_BEHIND_FEET } from '../../core/codes/textures';
import { seededRandom } from '../../core/random';
import { facing, type Vec3 } from '../../core/units';
import type { LivingTown } from '../../life/towns/livingTown';
import { type Resident, worksUnseen } from '../../life/towns/residents';
import { furnishingOfModel } from '../../rules/property/furnishings';
import { switches } from '../../rules/switches';
import { type Lying, type Part, partsOf } from '../people/standingPeople';
import { AT_ORIGIN, type Place, placedPoint } from '../placing';
import type { BuildingSite, OwnBed, Scene, Spot } from '../scene';
import type { StagedGroup } from '../stagedGroup';
import { sidesOf } from './sleeper';

export interface Hour {
  /** The player's position, which stays free. */
  readonly kept: Vec3;
  readonly minutes: number;
  readonly wet: boolean;
  /** Seats and beds that the owner of the house has placed. */
  readonly seats: readonly Spot[];
  readonly beds: readonly OwnBed[];
}

interface Seat {
  readonly spot: string;
  readonly yaw: number;
  /** False for a standing position. */
  readonly sits: boolean;
  readonly bed?: Lying;
  locate(): Vec3;
}

const LAP = 0.5;

/** Whether a resident without a task here takes a seat. */
const sitsDown = ({ job, look }: Resident): boolean =>
  job === 'elder' || job === 'child' || (job === 'guest' && !/bard|dancer|beggar/.test(look));

export function peopleOfRooms(
  scene: Scene,
  { key, building }: BuildingSite,
  group: StagedGroup,
  living: LivingTown,
  climate: Climate,
  { minutes, wet, kept, seats: own, beds: ownBeds }: Hour,
): Map<string, Part> {
  const present = living.peopleIn(key, minutes, wet);
  const isFree = ({ locate }: Seat) => {
    const [x, , z] = locate();
    return Math.hypot(kept[0] - x, kept[2] - z) > LAP;
  };
  const seats = seatsOf(group, own, key + Math.floor(minutes / 240)).filter(isFree);
  const floor = standsOf(group).filter(isFree);
  // Players who rent a room have the first bed of the inn.
  const rented = building.data.buildingType === BUILDING.Tavern ? 1 : 0;
  const beds = bedsOf(group, ownBeds).slice(rented).filter(isFree);
  const waits = (res: Resident) => living.waitsIn(res) === key;
  const sleeps = (res: Resident) => living.isInBed(res, { key, data: building.data }, minutes, wet);
  const parts = new Map<string, Part>();
  for (const [id, part] of partsOf(group, scene, climate)) {
    const res = present.find(({ place }) => place?.building === key && id.endsWith(`/${place.flat}`));
    // Ships and other places outside the town's plan always have their people.
    if (!res && living.places.types.has(key)) continue;
    const bed = res && sleeps(res) ? beds.pop() : undefined;
    // Without a visible bed, people sleep in another room.
    if (res && !bed && sleeps(res)) continue;
    const seat = bed ?? (res && sitsDown(res) ? seats.pop() : undefined);
    parts.set(id, {
      ...part,
      // The player's spouse has another seed than the figure behind the counter.
      ...(res ? { who: res, nameSeed: res.seed } : {}),
      ...(res && (switches.variedKeepers || res.job !== 'keeper') ? { coat: res.coat } : {}),
      ...seat,
    });
  }
  for (const res of present) {
    if (res.place?.building === key) continue;
    if (!waits(res) && res.work === key && worksUnseen(res)) continue;
    if (!waits(res) && res.home === key && !switches.peopleAtHome && !res.homely) continue;
    // Guests only come if there is a seat. Residents, and people who wait for the player, may also stand.
    const bed = sleeps(res) ? beds.pop() : undefined;
    if (!bed && sleeps(res) && !res.homely) continue;
    const seat = bed ?? seats.pop() ?? (res.home === key || waits(res) ? floor.pop() : undefined);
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

/** Metres from a bed's head end: to its middle, and to the floor at its foot. Then the height of its mattress. */
export const BED_MIDDLE_M = 1.1;
const [BED_FOOT, BED_HEIGHT] = [2.5, 0.42];

/** Places in all beds, of the house and of its owner. */
function bedsOf(group: StagedGroup, own: readonly OwnBed[]): Seat[] {
  const rooms = group.parts.flatMap(({ part, place }) =>
    part.models
      .filter(({ modelId }) => furnishingOfModel(modelId)?.type === 'beds')
      .map((bed) => ({ bed, place })),
  );
  const beds = [...rooms, ...own.map((bed) => ({ bed, place: AT_ORIGIN }))];
  return beds.flatMap(({ bed, place }, index) =>
    sidesOf(group.meshOf(bed.modelId)).map((side): Seat => {
      const at = (along: number, height: number) =>
        group.toScene(placedPoint([side, height, along], bed), place);
      return {
        spot: `bed${index}/${side}`,
        yaw: place.yaw + bed.yaw,
        sits: false,
        bed: {
          model: bed.modelId,
          side,
          locate: () => group.toScene(bed.position, place),
          bedside: () => at(BED_FOOT, 0),
        },
        locate: () => at(BED_MIDDLE_M, BED_HEIGHT),
      };
    }),
  );
}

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
