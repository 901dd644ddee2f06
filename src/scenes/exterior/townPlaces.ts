/** Positions of doors in a town, and of places where people meet. */

import type { PlacedFlat } from '../../assets/records';
import { FACTION } from '../../core/codes/factions';
import { seededRandom } from '../../core/random';
import { buildingKey } from '../../land/places/buildingKey';
import type { TownDoor, TownPlaces } from '../../life/towns/livingTown';
import { isOrderHall } from '../../life/towns/orderHalls';
import type { Meeting, StreetSpot } from '../../life/towns/outings';
import type { TownHouse } from '../../life/towns/residents';
import { placedIn, placedPoint } from '../placing';
import type { PlannedBlock, TownPlan } from './townPlan';

/** Metres from the door at which somebody who leaves a house appears. */
const DOORSTEP_M = 1.3;

/**
 * Keys are built from column, row and index exactly as in `placesOf`, so a house can be matched
 * with its door and type. The index must therefore be the building's place in the unfiltered list.
 */
export function housesOf({ blocks }: TownPlan): TownHouse[] {
  return blocks.flatMap(({ block, column, row }) =>
    block.buildings.map((building, index) => ({ key: buildingKey(column, row, index), building })),
  );
}

/**
 * `types` has an entry for every building, but `doors` only for those with a portal to an
 * interior, so a lookup in `doors` can come back empty. Positions are in metres from the map
 * pixel's corner, like those of the blocks.
 */
export function placesOf({ blocks }: TownPlan): TownPlaces {
  let orderHall = 0;
  const types = new Map<number, number>();
  const doors = new Map<number, TownDoor>();
  for (const { block, column, row, x, z } of blocks) {
    for (const [index, building] of block.buildings.entries()) {
      const key = buildingKey(column, row, index);
      types.set(key, building.data.buildingType);
      // The first hall in block order wins, and 0 means that none was found.
      if (isOrderHall(building.data)) orderHall ||= key;
      const way = building.exterior.portals.find(({ to }) => to === 'interior');
      if (!way) continue;
      const { position, yaw } = placedIn(way, building);
      // The yaw's sine and cosine point out of the house: at yaw 0 the spot lies 1.3 m further
      // along z than the door.
      doors.set(key, {
        building: key,
        x: x + position[0] + Math.sin(yaw) * DOORSTEP_M,
        z: z + position[2] + Math.cos(yaw) * DOORSTEP_M,
        yaw,
      });
    }
  }
  return { types, doors, orderHall };
}

/** Metres from the stallkeeper to the customers, and between two customers. */
const [STALL_DISTANCE_M, CUSTOMER_GAP_M] = [2.3, 0.95];
/** Radius in metres of a group of people who talk. */
const GROUP_RADIUS_M = 0.62;

/** `open` returns whether there is room at a position. */
export function meetingsOf({ blocks }: TownPlan, open: (x: number, z: number) => boolean): Meeting[] {
  // Stalls come first, then groups of talkers. A meeting is kept only if it has at least two
  // places and all of them are open, so one blocked customer drops the whole stall. This also
  // removes the empty meetings that `groupIn` returns when it finds no room.
  return blocks.flatMap((planned) => {
    const stalls = planned.block.scenery.flats.filter(
      ({ person }) => person?.factionId === FACTION.Merchants,
    );
    // Without stalls a block tries 5 groups; with 3 it tries 5 + 5 = 10, as 4.8 is rounded up.
    const knots = 5 + Math.ceil(stalls.length * 1.6);
    return [
      ...stalls.map((keeper) => customersOf(keeper, planned)),
      ...Array.from({ length: knots }, (_, number) => groupIn(planned, number, stalls, open)),
    ].filter(({ places }) => places.length > 1 && places.every(({ x, z }) => open(x, z)));
  });
}

function customersOf({ position, person }: PlacedFlat, { x, z }: PlannedBlock): Meeting {
  const place = { position, yaw: person?.yaw ?? 0 };
  return {
    market: true,
    places: [0, -1, 1].map((aside): StreetSpot => {
      // The middle customer stands 2.3 m in front of the keeper, the outer two 0.95 m to the sides
      // and 0.2 m further back.
      const [px, , pz] = placedPoint(
        [aside * CUSTOMER_GAP_M, 0, STALL_DISTANCE_M + Math.abs(aside) * 0.2],
        place,
      );
      return { x: x + px, z: z + pz, yaw: place.yaw + Math.PI - aside * 0.3 };
    }),
  };
}

/** A random position in the block's streets, near a stall if it has any. */
function groupIn(
  { block, x, z, column, row }: PlannedBlock,
  number: number,
  stalls: readonly PlacedFlat[],
  open: (x: number, z: number) => boolean,
): Meeting {
  // The seed depends only on the block and the group's number, so the same town gets the same
  // candidates each time. An added, removed or reordered call of `random` changes the results that
  // follow it.
  const random = seededRandom(column * 131 + row * 7919 + number * 977 + block.name.length);
  for (let tries = 0; tries < 60; tries++) {
    // Without stalls the index is 0 and finds nothing, so `near` is undefined and the position is
    // drawn from the whole square below.
    const near = stalls[Math.floor(random() * stalls.length)]?.position;
    const away = 4 + random() * 9;
    const angle = random() * Math.PI * 2;
    const at = near
      ? [near[0] + Math.sin(angle) * away, near[2] + Math.cos(angle) * away]
      : [random() * 102.4, random() * 102.4];
    const middle = { x: x + at[0]!, z: z + at[1]! };
    // Gives 2 or 3 people, and 4 only when the draw is above about 0.91.
    const size = 2 + Math.floor(random() * 2.2);
    const places = Array.from({ length: size }, (_, index): StreetSpot => {
      // People stand evenly spaced on the circle: two are half a turn apart, 1.24 m from each
      // other. The added half turn in `yaw` makes each face the middle.
      const turn = angle + (index / size) * Math.PI * 2;
      const px = middle.x + Math.sin(turn) * GROUP_RADIUS_M;
      const pz = middle.z + Math.cos(turn) * GROUP_RADIUS_M;
      return { x: px, z: pz, yaw: turn + Math.PI };
    });
    // The first attempt where everybody has room is taken; a single blocked place discards the
    // attempt, including its size and angle.
    if (places.every((place) => open(place.x, place.z))) return { market: false, places };
  }
  return { market: false, places: [] };
}
