/** The player's position in a save: relative to the map, because the scene's origin moves. */

import * as v from 'valibot';
import { readSaved, within } from '../core/schema';
import { isBeyondMap, isOnMap, type MapPixel, type Vec3 } from '../core/units';
import type { Uses } from './uses';

export interface SavedPlace {
  readonly pixel: MapPixel;
  /**
   * Metres east, up and north of the pixel's south-west corner: the player's position, or that of the door
   * outside.
   */
  readonly outside: Vec3;
  readonly yaw: number;
  readonly pitch: number;
  /** The player hangs from a ledge or clings to a wall. */
  readonly holds?: boolean;
  readonly crouches?: boolean;
  /** Metres of the camera behind the player, in third person. */
  readonly behind?: number;
  readonly inside: {
    /** Key of the building. 0 for the dungeon under the place. */
    readonly buildingKey: number;
    /** In the coordinates of the rooms. */
    readonly position: Vec3;
    /** Yaw after leaving. */
    readonly outsideYaw: number;
    /** The stored name of the town or dungeon, which a later version may move. Missing in old saves. */
    readonly town?: string;
  } | null;
}

/** The player's current position. */
export function placeOf(world: Uses<'control' | 'controller' | 'streamer'>): SavedPlace {
  const { controller, streamer, control } = world;
  const feet = control.sitter.standingPlace;
  const { inner, scene } = controller;
  const at = inner ? controller.outsidePosition : feet;
  const pixel = streamer.pixelAt(at[0], at[2]);
  const corner = streamer.pixelTranslation(pixel.x, pixel.y);
  return {
    pixel,
    outside: [at[0] - corner[0], at[1] - corner[1], at[2] - corner[2]],
    yaw: control.camera.yaw,
    pitch: control.camera.pitch,
    ...(control.climber.isHolding ? { holds: true } : {}),
    ...(control.crouches ? { crouches: true } : {}),
    ...(control.behind > 0 ? { behind: control.behind } : {}),
    inside: inner && {
      buildingKey: inner.plan.savedAs,
      position: inner.fromScene(inner.afterLift(feet)),
      outsideYaw: controller.outsideYaw,
      ...(scene.location ? { town: scene.location.storedName } : {}),
    },
  };
}

const COORDINATE = within(-1e5, 1e5);
const POINT = v.tuple([COORDINATE, COORDINATE, COORDINATE]);

export const SAVED_PLACE = v.object({
  pixel: v.pipe(
    v.object({ x: v.number(), y: v.number() }),
    v.check(({ x, y }) => isOnMap(x, y) || isBeyondMap(x, y)),
  ),
  outside: POINT,
  yaw: v.optional(v.number(), 0),
  pitch: v.optional(v.number(), 0),
  holds: v.exactOptional(v.boolean()),
  crouches: v.exactOptional(v.boolean()),
  behind: v.exactOptional(within(0, 100)),
  inside: v.nullable(
    v.object({
      buildingKey: v.optional(v.number(), 0),
      position: POINT,
      outsideYaw: v.optional(v.number(), 0),
      town: v.exactOptional(v.string()),
    }),
  ),
});

/** Null if the save has no valid position. */
export const readPlace = (raw: unknown): SavedPlace | null => readSaved(SAVED_PLACE, raw, []) ?? null;
