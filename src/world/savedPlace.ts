/** Where the player is, as a save keeps it: on the map and not in the scene, whose origin moves. */

import * as v from 'valibot';
import { readSaved, within } from '../core/schema';
import { isBeyondMap, isOnMap, type MapPixel, type Vec3 } from '../core/units';
import type { Uses } from './uses';

export interface SavedPlace {
  readonly pixel: MapPixel;
  /** Metres east, up and north of the pixel's south-west corner: where one stands or comes out. */
  readonly outside: Vec3;
  readonly yaw: number;
  readonly pitch: number;
  readonly inside: {
    /** What its plan calls them: 0 for the dungeon under the place. */
    readonly buildingKey: number;
    /** In the rooms' own frame. */
    readonly position: Vec3;
    /** Where one looks after coming out. */
    readonly outsideYaw: number;
  } | null;
}

/** Where the player is now. */
export function placeOf(world: Uses<'body' | 'control' | 'controller' | 'streamer'>): SavedPlace {
  const { controller, streamer, control, body } = world;
  const at = controller.outsidePosition;
  const pixel = streamer.pixelAt(at[0], at[2]);
  const corner = streamer.pixelTranslation(pixel.x, pixel.y);
  const { inner } = controller;
  return {
    pixel,
    outside: [at[0] - corner[0], at[1] - corner[1], at[2] - corner[2]],
    yaw: control.camera.yaw,
    pitch: control.camera.pitch,
    inside: inner && {
      buildingKey: inner.plan.savedAs,
      position: inner.fromScene(body.pos),
      outsideYaw: controller.outsideYaw,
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
  inside: v.nullable(
    v.object({
      buildingKey: v.optional(v.number(), 0),
      position: POINT,
      outsideYaw: v.optional(v.number(), 0),
    }),
  ),
});

/** Null if the save does not say where the player can stand. */
export const readPlace = (raw: unknown): SavedPlace | null => readSaved(SAVED_PLACE, raw, []) ?? null;
