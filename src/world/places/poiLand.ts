/**
 * Converts between points of a player's place and scene positions. Points are stored with their height above
 * the ground, and follow it if it changes.
 */

import { groundHeightAt } from '../../core/groundGrid';
import { MAP_PIXEL_METRES, type MapPixel, type MutableVec3, type Vec3 } from '../../core/units';
import type { Poi, PoiPoint } from '../../rules/property/poi';
import type { WorldStreamer } from '../streaming/worldStreamer';

type Middle = Pick<Poi, 'pixel' | 'middle'>;

/** The map pixel of a point, and its metres east and north of the pixel's corner. */
function onMap(
  { pixel, middle }: Middle,
  [x, , z]: PoiPoint,
): { pixel: MapPixel; east: number; north: number } {
  const [east, north] = [middle[0] + x, middle[1] + z];
  const [column, row] = [Math.floor(east / MAP_PIXEL_METRES), Math.floor(north / MAP_PIXEL_METRES)];
  return {
    pixel: { x: pixel.x + column, y: pixel.y - row },
    east: east - column * MAP_PIXEL_METRES,
    north: north - row * MAP_PIXEL_METRES,
  };
}

/**
 * Height of the ground below a point, in metres above the scene's zero level. Null while the land is not
 * loaded.
 */
function groundUnder(streamer: WorldStreamer, poi: Middle, point: PoiPoint): number | null {
  const { pixel, east, north } = onMap(poi, point);
  const ground = streamer.at(pixel.x, pixel.y)?.ground;
  return ground ? groundHeightAt(ground.heights, east, north) : null;
}

/**
 * A point relative to the place's middle, with its height above the scene's zero level. Null while the land
 * is not loaded.
 */
export function levelled(streamer: WorldStreamer, poi: Middle, point: PoiPoint): Vec3 | null {
  const ground = groundUnder(streamer, poi, point);
  return ground === null ? null : [point[0], ground + point[1], point[2]];
}

/** Scene position of the place's middle, at the zero level. */
export function middleOf(streamer: WorldStreamer, { pixel, middle }: Middle): MutableVec3 {
  const [x, y, z] = streamer.pixelTranslation(pixel.x, pixel.y);
  return [x + middle[0], y, z + middle[1]];
}

export function inScene(streamer: WorldStreamer, poi: Middle, point: PoiPoint): MutableVec3 | null {
  const level = levelled(streamer, poi, point);
  const [x, y, z] = middleOf(streamer, poi);
  return level && [x + level[0], y + level[1], z + level[2]];
}

/** The inverse of `inScene`, rounded to centimetres. */
export function fromScene(streamer: WorldStreamer, poi: Middle, [sx, sy, sz]: Vec3): PoiPoint {
  const [x, y, z] = middleOf(streamer, poi);
  const point: PoiPoint = [sx - x, 0, sz - z];
  const above = sy - y - (groundUnder(streamer, poi, point) ?? sy - y);
  return [toCentimetres(point[0]), toCentimetres(above), toCentimetres(point[2])];
}

const toCentimetres = (metres: number): number => Math.round(metres * 100) / 100;

/** Horizontal distance in metres from the place's middle. */
export function awayFrom(streamer: WorldStreamer, poi: Middle, [x, , z]: Vec3): number {
  const [mx, , mz] = middleOf(streamer, poi);
  return Math.hypot(mx - x, mz - z);
}

/** Distance in map pixels between the player and a point. */
export function pixelsAway(streamer: WorldStreamer, poi: Middle, point: PoiPoint): number {
  const { pixel } = onMap(poi, point);
  return Math.max(Math.abs(pixel.x - streamer.current.x), Math.abs(pixel.y - streamer.current.y));
}
