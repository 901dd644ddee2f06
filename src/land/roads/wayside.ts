/** Objects beside the roads of a map pixel, and the fields along them. They depend on the position only. */

import { GROUND } from '../../core/codes/ground';
import { CLIMATE } from '../../core/codes/places';
import { RoadDirectionBits } from '../../core/codes/roads';
import type { LandmarkKind, WaysideKind } from '../../core/codes/wayside';
import { groundHeightAt, heightIndex, tileIndex } from '../../core/groundGrid';
import { TILE_METRES, TILES_PER_PIXEL, type Vec3 } from '../../core/units';
import { hashPoint } from '../ground/noise';
import type { Stroke } from './layRoads';
import type { RoadMasks } from './roadMasks';

export interface WaysidePiece {
  readonly kind: WaysideKind | LandmarkKind;
  /** Metres from the map pixel's corner, and above the sea. */
  readonly position: Vec3;
  readonly yaw: number;
}

export interface RoadGround {
  readonly px: number;
  readonly py: number;
  readonly climate: number;
  readonly heights: Float32Array;
  readonly tiles: Uint8Array;
}

/** Chances on each map pixel with a road. */
const MILESTONE_CHANCE = 0.4;
const SHRINE_CHANCE = 0.1;
/** Distance in tiles from the middle of a road to objects beside it. */
const BESIDE_TILES = 1.2;
const FROM_CROSSING = 1.7;
/** Minimum height above the sea in metres. */
const MIN_HEIGHT_M = 2;

/** Size of a field and distance from the road in tiles; `steep` is the maximum difference in height in metres. */
const FIELD = { long: 12, deep: 8, away: 3, steep: 1.3 } as const;
const FIELDS_CHANCE = 0.75;
const TILLED: readonly number[] = [
  CLIMATE.Woodlands,
  CLIMATE.Highlands,
  CLIMATE.Steppe,
  CLIMATE.Moor,
  CLIMATE.Jungle,
];

export function planWayside(
  { roads, paths }: RoadMasks,
  strokes: readonly Stroke[],
  ground: RoadGround,
): WaysidePiece[] {
  const { px, py } = ground;
  const ways = RoadDirectionBits.filter(({ bit }) => (roads | paths) & bit);
  const dice = hashPoint(px, py, 741);
  if (ways.length > 2) return standing('signpost', besideCrossing(ways), ground);
  const [way] = strokes;
  if (!way || ways.length < 2 || way.points.length < 8) return [];
  if (dice < SHRINE_CHANCE) return standing('shrine', besideWay(way, 0.58), ground);
  return roads !== 0 && dice < SHRINE_CHANCE + MILESTONE_CHANCE
    ? standing('milestone', besideWay(way, 0.42), ground)
    : [];
}

interface Spot {
  /** In tiles. */
  readonly x: number;
  readonly z: number;
  readonly yaw: number;
}

/** A place beside the road, facing it. */
function besideWay({ points, radius }: Stroke, share: number): Spot {
  const at = Math.floor((points.length / 2 - 1) * share) * 2;
  const [east, north] = [points[at + 2]! - points[at]!, points[at + 3]! - points[at + 1]!];
  const length = Math.hypot(east, north) || 1;
  const aside = BESIDE_TILES + radius - 0.5;
  return {
    x: points[at]! + (north / length) * aside,
    z: points[at + 1]! - (east / length) * aside,
    yaw: Math.atan2(-north, east),
  };
}

/** A place at a crossing, in the widest angle between the roads. */
function besideCrossing(ways: readonly { readonly dx: number; readonly dy: number }[]): Spot {
  const angles = ways.map(({ dx, dy }) => Math.atan2(dx, -dy)).sort((a, b) => a - b);
  let yaw = 0;
  let widest = 0;
  for (const [index, from] of angles.entries()) {
    const to = angles[index + 1] ?? angles[0]! + Math.PI * 2;
    if (to - from <= widest) continue;
    widest = to - from;
    yaw = (from + to) / 2;
  }
  const middle = TILES_PER_PIXEL / 2;
  return { x: middle + Math.sin(yaw) * FROM_CROSSING, z: middle + Math.cos(yaw) * FROM_CROSSING, yaw };
}

function standing(kind: WaysideKind, { x, z, yaw }: Spot, { heights }: RoadGround): WaysidePiece[] {
  const [east, north] = [x * TILE_METRES, z * TILE_METRES];
  const high = groundHeightAt(heights, east, north);
  return high < MIN_HEIGHT_M ? [] : [{ kind, position: [east, high, north], yaw }];
}

/** Metres around signs and shrines that are kept free of bushes. */
const CLEARING_M = 4;

/** Whether a plant at a point would hide no object along the road. */
export function leavesSight(pieces: readonly WaysidePiece[]): (x: number, z: number) => boolean {
  const seen = pieces.filter(({ kind }) => kind !== 'fence').map(({ position }) => position);
  return (x, z) => seen.every(([east, , north]) => Math.abs(east - x) + Math.abs(north - z) > CLEARING_M);
}

// --- Fields

/** Chance that a map pixel with mills has one. */
const MILL_CHANCE = 0.4;

/**
 * Adds fields on both sides of a road where the land is suitable. Changes the tiles, and returns the objects on the
 * fields.
 */
export function tillFields(strokes: readonly Stroke[], ground: RoadGround, hasMills = false): WaysidePiece[] {
  const { px, py, climate, tiles } = ground;
  const [way] = strokes;
  if (!way || way.points.length < 60 || !TILLED.includes(climate)) return [];
  const pieces: WaysidePiece[] = [];
  let wantsMill = hasMills && hashPoint(px, py, 743) < MILL_CHANCE;
  for (const [index, share] of [0.2, 0.42, 0.64, 0.8].entries()) {
    const at = Math.floor((way.points.length / 2) * share) * 2;
    for (const side of [-1, 1]) {
      const dice = hashPoint(px * 8 + index, py * 2 + side, 742);
      const field = dice < FIELDS_CHANCE ? fieldBeside(way, at, side) : null;
      if (!field || !isGood(field, strokes, ground)) continue;
      for (let column = field.west; column < field.east; column++) {
        for (let row = field.south; row < field.north; row++) tiles[tileIndex(column, row)] = GROUND.Field;
      }
      pieces.push(...fence(field, ground), ...standingIn(field, dice, ground, wantsMill));
      wantsMill = false;
    }
  }
  return pieces;
}

interface Field {
  readonly west: number;
  readonly east: number;
  readonly south: number;
  readonly north: number;
}

/** Aligned to the grid, with its long side to the road. */
function fieldBeside({ points }: Stroke, at: number, side: number): Field {
  const [x, z] = [points[at]!, points[at + 1]!];
  const alongX = Math.abs(points[at + 2]! - x) > Math.abs(points[at + 3]! - z);
  const [width, depth] = alongX ? [FIELD.long, FIELD.deep] : [FIELD.deep, FIELD.long];
  const off = FIELD.away + FIELD.deep / 2;
  const west = Math.round(x + (alongX ? 0 : side * off) - width / 2);
  const south = Math.round(z + (alongX ? side * off : 0) - depth / 2);
  return { west, east: west + width, south, north: south + depth };
}

/** Whether the field is inside the map pixel, off the roads, nearly level, dry and overlaps nothing. */
function isGood(field: Field, strokes: readonly Stroke[], { heights, tiles }: RoadGround): boolean {
  const { west, east, south, north } = field;
  if (Math.min(west, south) < 2 || Math.max(east, north) > TILES_PER_PIXEL - 2) return false;
  for (const { points } of strokes) {
    for (let at = 0; at < points.length; at += 2) {
      const [x, z] = [points[at]!, points[at + 1]!];
      if (x > west - 1.5 && x < east + 1.5 && z > south - 1.5 && z < north + 1.5) return false;
    }
  }
  for (let column = west; column < east; column++) {
    for (let row = south; row < north; row++) {
      const here = heights[heightIndex(column, row)]!;
      const rise = Math.max(
        Math.abs(heights[heightIndex(column + 1, row)]! - here),
        Math.abs(heights[heightIndex(column, row + 1)]! - here),
      );
      const tile = tiles[tileIndex(column, row)]!;
      if (here < MIN_HEIGHT_M || rise > FIELD.steep || tile === GROUND.Field || tile === GROUND.Stone)
        return false;
    }
  }
  return true;
}

/** Fences on two sides only, so that the field stays open towards the road. */
function fence({ west, east, south, north }: Field, ground: RoadGround): WaysidePiece[] {
  const pieces: WaysidePiece[] = [];
  for (let x = west; x < east; x++)
    pieces.push(...standing('fence', { x: x + 0.5, z: north, yaw: 0 }, ground));
  for (let z = south; z < north; z++) {
    pieces.push(...standing('fence', { x: west, z: z + 0.5, yaw: Math.PI / 2 }, ground));
  }
  return pieces;
}

function standingIn(
  { west, east, south, north }: Field,
  dice: number,
  ground: RoadGround,
  isMill: boolean,
): WaysidePiece[] {
  const kind = isMill ? 'windmill' : dice < FIELDS_CHANCE / 2 ? 'scarecrow' : 'haystack';
  const [x, z] = [west + (east - west) * (0.3 + dice * 0.4), south + (north - south) * 0.6];
  return standing(kind, { x, z, yaw: dice * 9 }, ground);
}
