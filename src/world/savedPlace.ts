/** Where the player is, as a save keeps it: on the map and not in the scene, whose origin moves. */

import { numberOf, recordOf } from '../core/loose';
import type { Json } from '../core/saveSection';
import { isBeyondMap, isOnMap, type MapPixel, type Vec3 } from '../core/units';
import type { WorldRuntime } from './worldRuntime';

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
export function placeOf(world: WorldRuntime): SavedPlace {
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

export function writePlace(place: SavedPlace): Json {
  return place as unknown as Json;
}

/** Null when there is nothing that one could stand on. */
export function readPlace(raw: Json | undefined): SavedPlace | null {
  const record = recordOf(raw);
  const pixel = recordOf(record['pixel']);
  const outside = vectorOf(record['outside']);
  const x = numberOf(pixel['x'], Number.NaN);
  const y = numberOf(pixel['y'], Number.NaN);
  if (!(isOnMap(x, y) || isBeyondMap(x, y)) || !outside) return null;
  const inside = recordOf(record['inside']);
  const position = vectorOf(inside['position']);
  return {
    pixel: { x, y },
    outside,
    yaw: numberOf(record['yaw'], 0),
    pitch: numberOf(record['pitch'], 0),
    inside: position && {
      buildingKey: numberOf(inside['buildingKey'], 0),
      position,
      outsideYaw: numberOf(inside['outsideYaw'], 0),
    },
  };
}

function vectorOf(raw: unknown): Vec3 | null {
  if (!Array.isArray(raw) || raw.length !== 3) return null;
  const [x, y, z] = raw as readonly unknown[];
  const sound = [x, y, z].every((part) => typeof part === 'number' && Math.abs(part) < 1e5);
  return sound ? [x as number, y as number, z as number] : null;
}
