/**
 * The pictures of the classic travel map: one of the province, and for each region as many as its land needs. A data
 * folder may lack them.
 */

import { WORLD_HEIGHT, WORLD_WIDTH } from '../../core/units';

export interface MapSheet {
  /** The picture's file, without its ending. */
  readonly name: string;
  /** The part of the world that it shows, in map pixels. */
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

export const PROVINCE_SHEET: MapSheet = {
  name: 'PROV00I0',
  left: 0,
  top: 0,
  width: WORLD_WIDTH,
  height: WORLD_HEIGHT,
};
/** Size of a region's picture in map pixels. */
const WIDTH = 180;
const HEIGHT = 150;

export const isOnSheet = ({ left, top, width, height }: MapSheet, x: number, y: number): boolean =>
  x >= left && x < left + width && y >= top && y < top + height;

/** Starts of as many pictures as cover the land from `first` to `last`: side by side, or overlapping. */
function starts(first: number, last: number, size: number, world: number): readonly number[] {
  const land = last + 1 - first;
  const count = Math.ceil(land / size);
  const spare = count === 1 ? (land - size) / 2 : 0;
  const step = count === 1 ? 0 : (land - size) / (count - 1);
  return Array.from({ length: count }, (_, index) =>
    Math.min(world - size, Math.max(0, Math.round(first + spare + step * index))),
  );
}

/** The pictures of a region, from the north-west. None if it has no land. `regions` has an owner for each map pixel. */
export function regionSheets(regions: Uint8Array, region: number): readonly MapSheet[] {
  let [west, east, north, south] = [WORLD_WIDTH, -1, WORLD_HEIGHT, -1];
  for (let place = regions.indexOf(region); place >= 0; place = regions.indexOf(region, place + 1)) {
    const x = place % WORLD_WIDTH;
    const y = Math.floor(place / WORLD_WIDTH);
    west = Math.min(west, x);
    east = Math.max(east, x);
    north = Math.min(north, y);
    south = Math.max(south, y);
  }
  if (east < 0) return [];
  return starts(north, south, HEIGHT, WORLD_HEIGHT)
    .flatMap((top) => starts(west, east, WIDTH, WORLD_WIDTH).map((left) => ({ left, top })))
    .map((corner, index) => ({
      name: `REG${String(region).padStart(3, '0')}I${index}`,
      ...corner,
      width: WIDTH,
      height: HEIGHT,
    }));
}
