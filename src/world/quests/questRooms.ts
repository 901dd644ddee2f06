/** The furniture around people in quests: finds room for it, and shows it. */

import { Lifetime } from '../../core/lifetime';
import { facing, type Vec3 } from '../../core/units';
import type { ColliderQueries } from '../../physics/collider';
import type { RoomThing } from '../../quests/roomThings';
import { furnishingOf, type PlacedPiece } from '../../rules/property/furnishings';
import { PlacedPieces, preparePieces, ROOM_PREFIX } from '../../scenes/interior/placedPieces';
import type { Place } from '../../scenes/placing';
import type { Scene } from '../../scenes/scene';
import type { ThingKind } from '../../scenes/things';
import type { Uses } from '../uses';

/** From this distance on, a thing stands at the wall. */
const TO_WALL_M = 4;
const FARTHEST_WALL_M = 9;
/** Heights at which the way is tested: the upper one is above tables. */
const [LOW_M, HIGH_M] = [0.5, 1.7];
/** Up to this difference between the two, it is a wall. It may have a window. */
const EVEN_M = 0.35;
/** Metres that a thing needs behind its middle. */
const MARGIN_M = 0.3;
const MAX_STEP_M = 0.12;
/** Metres around a door's hinge and around people that stay free. */
const KEPT_FREE_M: Partial<Record<ThingKind, number>> = { door: 1.5, portal: 1.5, person: 0.7 };
/** A seat within this distance is the person's own. */
const OWN_SEAT_M = 1;

/** What is in the room already. */
interface Other {
  readonly kind: ThingKind;
  readonly position: Vec3;
}

export interface FurnishedRoom {
  readonly spot: Place;
  /** Relative to the spot, but not rotated. */
  readonly pieces: readonly PlacedPiece[];
  /** Height of the person's own seat; null if they stand. */
  readonly seat: number | null;
  readonly sounds: readonly { readonly sound: number; readonly at: Vec3 }[];
}

/** How far a thing can go from a point along a direction; null if it does not fit. */
function wayFrom(
  collider: ColliderQueries,
  [x, y, z]: Vec3,
  direction: Vec3,
  distance: number,
  hangs: boolean,
): number | null {
  const way = (height: number, most: number) => collider.raycast([x, y + height, z], direction, most);
  if (distance < TO_WALL_M) return way(LOW_M, distance + MARGIN_M) === Infinity ? distance : null;
  const wall = way(HIGH_M, FARTHEST_WALL_M);
  const foot = hangs ? wall : way(LOW_M, FARTHEST_WALL_M);
  return wall < Infinity && Math.abs(foot - wall) < EVEN_M ? Math.min(foot, wall) : null;
}

/** Where a thing stands relative to the person; null if there is no room for it. */
function placeOf(
  thing: RoomThing,
  collider: ColliderQueries,
  others: readonly Other[],
  { position, yaw }: Place,
): Vec3 | null {
  const hangs = furnishingOf(thing.thing)?.stands === 'wall';
  const [px, py, pz] = position;
  let [x, z] = [0, 0];
  for (const [distance, turn] of [
    [thing.right, Math.PI / 2],
    [thing.ahead, 0],
  ] as const) {
    if (distance === 0) continue;
    const [dx, , dz] = facing(yaw + turn + (distance < 0 ? Math.PI : 0));
    const way = wayFrom(collider, [px + x, py, pz + z], [dx, 0, dz], Math.abs(distance), hangs);
    if (way === null) return null;
    [x, z] = [x + dx * way, z + dz * way];
  }
  const isInTheWay = others.some(
    ({ kind, position: [ox, oy, oz] }) =>
      Math.abs(oy - py) < 1 && Math.hypot(px + x - ox, pz + z - oz) < (KEPT_FREE_M[kind] ?? 0),
  );
  if (isInTheWay) return null;
  // A thing at a wall has its floor in front of it.
  const floor = collider.raycast([px + x * 0.97, py + 1, pz + z * 0.97], [0, -1, 0], 2) - 1;
  return Math.abs(floor) <= MAX_STEP_M ? [x, thing.up - floor, z] : null;
}

function furnishedAt(
  things: readonly RoomThing[],
  collider: ColliderQueries,
  others: readonly Other[],
  spot: Place,
): FurnishedRoom {
  const placed = things.flatMap((thing, id) => {
    const at = placeOf(thing, collider, others, spot);
    return at ? [{ thing, at, id }] : [];
  });
  const own = placed.find(
    ({ thing: { thing, right, ahead } }) =>
      Math.hypot(right, ahead) < OWN_SEAT_M && furnishingOf(thing)?.gives?.kind === 'seat',
  );
  return {
    spot,
    pieces: placed.map(({ thing: { thing, turn, size }, at, id }) => ({
      id,
      key: thing,
      item: null,
      position: at,
      yaw: spot.yaw + (turn * Math.PI) / 180,
      normal: [0, 1, 0],
      holds: [],
      size,
    })),
    seat: own ? ((furnishingOf(own.thing.thing)?.gives?.amount ?? 0) / 100) * own.thing.size : null,
    sounds: placed.flatMap(({ thing, at }) => (thing.sound === null ? [] : [{ sound: thing.sound, at }])),
  };
}

/** Furnishes the first of these spots where everything fits, otherwise the one where most does. */
export function furnish(
  things: readonly RoomThing[],
  collider: ColliderQueries,
  spots: Iterable<Place>,
  others: readonly Other[] = [],
): FurnishedRoom | null {
  let best: FurnishedRoom | null = null;
  for (const spot of spots) {
    const room = furnishedAt(things, collider, others, spot);
    if (room.pieces.length === things.length) return room;
    if (room.pieces.length > (best?.pieces.length ?? -1)) best = room;
  }
  return best;
}

/** Seconds between two sounds of a room. */
const [SHORTEST_PAUSE_S, LONGEST_PAUSE_S] = [7, 15];
const SOUND_REACH_M = 16;

/** Shows the furniture, and plays its sounds. Returns the function that removes it. */
export function showRoom(
  { origin, played }: Uses<'origin' | 'played'>,
  { stage }: Scene,
  key: string,
  { spot, pieces, sounds }: FurnishedRoom,
): () => void {
  const life = new Lifetime();
  const locate = origin.follow(spot.position);
  const toScene = ([x, y, z]: Vec3): Vec3 => {
    const [ox, oy, oz] = locate();
    return [ox + x, oy + y, oz + z];
  };
  if (pieces.length > 0)
    void life.after(preparePieces(stage.art, pieces), () => {
      const placed = new PlacedPieces(stage, toScene, origin, `${ROOM_PREFIX}${key}/`);
      placed.show(pieces);
      life.onEnd(() => placed.release());
    });
  for (const { sound, at } of sounds) {
    let left = 1;
    life.onEnd(
      played.on((seconds) => {
        left -= seconds;
        if (left > 0) return;
        left = SHORTEST_PAUSE_S + Math.random() * (LONGEST_PAUSE_S - SHORTEST_PAUSE_S);
        stage.services.playAt(sound, toScene(at), 1, SOUND_REACH_M);
      }),
    );
  }
  return () => life.end();
}
