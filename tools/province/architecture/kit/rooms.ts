/** Builds rooms and the passages between them as one closed shell, seen from inside. */

import type { Vec3 } from '../../../../src/core/units';
import type { Surface } from '../../catalogue';
import { type MeshBuilder, SURFACE_METRES } from './mesh';
import { drawPanel, drawWall, type Opening } from './panel';
import { drawBox, drawStairs } from './shapes';

export interface RoomLook {
  readonly wall: Surface;
  readonly floor: Surface;
  readonly ceiling: Surface;
  /** Material of door and window frames. */
  readonly trim: Surface;
}

export type WallSide = 'north' | 'east' | 'south' | 'west';

export interface Room {
  readonly x: readonly [number, number];
  readonly z: readonly [number, number];
  readonly floor: number;
  /** Height of the walls. */
  readonly height: number;
  readonly look: RoomLook;
  /** Height of a barrel vault above the walls. It runs along the longer side. */
  readonly vault?: number;
}

/** An opening, positioned by the scene's x or z along the wall. */
interface WallHole extends Omit<Opening, 'left' | 'bottom'> {
  readonly at: number;
  /** Height above the room's floor. */
  readonly above: number;
}

/** A doorway of a room, by its middle along the wall. */
export interface RoomWay {
  readonly side: WallSide;
  readonly at: number;
  readonly width: number;
}

interface FlatHole {
  readonly x: readonly [number, number];
  readonly z: readonly [number, number];
  readonly depth: number;
}

interface RoomHoles {
  readonly walls: Record<WallSide, WallHole[]>;
  readonly floor: FlatHole[];
  readonly ceiling: FlatHole[];
}

interface Way {
  readonly from: Vec3;
  readonly yaw: number;
  readonly length: number;
  readonly rise: number;
  readonly width: number;
  readonly height: number;
  readonly look: RoomLook;
  readonly arched: boolean;
}

export interface WayOptions {
  readonly width?: number;
  readonly height?: number;
  /** Position along the shared wall. Default: the middle of the part that both rooms share. */
  readonly at?: number;
  readonly arched?: boolean;
  readonly look?: RoomLook;
}

/** A doorway: the middle of its threshold, and the direction from the first room to the second. */
export interface Doorway {
  readonly position: Vec3;
  readonly yaw: number;
  readonly width: number;
  readonly height: number;
  readonly length: number;
  /** The second room is higher or lower, so that stairs begin behind the threshold. */
  readonly hasStairs: boolean;
}

const YAW: Record<WallSide, number> = { north: 0, east: Math.PI / 2, south: Math.PI, west: -Math.PI / 2 };
const OPPOSITE: Record<WallSide, WallSide> = { north: 'south', east: 'west', south: 'north', west: 'east' };
const ARC = 6;
/** Adjacent faces overlap by this much, so that no light leaks through. */
const SEAM = 0.002;

function touches(a: Room, b: Room): { side: WallSide; gap: number } {
  const gaps: [WallSide, number][] = [
    ['north', b.z[0] - a.z[1]],
    ['south', a.z[0] - b.z[1]],
    ['east', b.x[0] - a.x[1]],
    ['west', a.x[0] - b.x[1]],
  ];
  const found = gaps.find(([, gap]) => gap >= -1e-6);
  if (!found) throw new Error('[rooms] two rooms overlap and cannot be joined by a way');
  return { side: found[0], gap: Math.max(0, found[1]) };
}

/** A point on a wall, by the position along it and the height. */
export function onWall(room: Room, side: WallSide, at: number, y = room.floor): Vec3 {
  if (side === 'north') return [at, y, room.z[1]];
  if (side === 'south') return [at, y, room.z[0]];
  return [side === 'east' ? room.x[1] : room.x[0], y, at];
}

/** Height of the ceiling at a point, including vaults. */
export function ceilingAt(room: Room, x: number, z: number): number {
  const top = room.floor + room.height;
  if (!room.vault) return top;
  const [width, depth] = [room.x[1] - room.x[0], room.z[1] - room.z[0]];
  const [at, [from, to]] = width > depth ? [z, room.z] : [x, room.x];
  const aside = (2 * at - from - to) / (to - from);
  return top + room.vault * Math.sqrt(Math.max(0, 1 - aside * aside));
}

export class RoomShell {
  readonly #rooms = new Map<Room, RoomHoles>();
  readonly #ways: Way[] = [];

  room(room: Room): Room {
    this.#rooms.set(room, { walls: { north: [], east: [], south: [], west: [] }, floor: [], ceiling: [] });
    return room;
  }

  /** Adds a doorway, passage or stairs between two adjacent rooms. */
  join(a: Room, b: Room, options: WayOptions = {}): Doorway {
    const { side, gap } = touches(a, b);
    const axis = side === 'north' || side === 'south' ? 'x' : 'z';
    const shared = [Math.max(a[axis][0], b[axis][0]), Math.min(a[axis][1], b[axis][1])] as const;
    const width = Math.min(options.width ?? 1.2, shared[1] - shared[0]);
    const height = options.height ?? 2.2;
    const at = options.at ?? (shared[0] + shared[1]) / 2;
    if (shared[1] - shared[0] < 0.8) throw new Error('[rooms] two rooms share too little wall for a way');
    const arched = options.arched ?? false;
    const hole = { at, above: 0, width, height, arched };
    this.opening(a, side, hole);
    this.opening(b, OPPOSITE[side], hole);
    const look = options.look ?? a.look;
    const upwards = b.floor >= a.floor;
    const [low, lowSide] = upwards ? [a, side] : [b, OPPOSITE[side]];
    if (gap > 0) {
      this.#ways.push({
        from: onWall(low, lowSide, at),
        yaw: YAW[lowSide],
        length: gap,
        rise: Math.abs(b.floor - a.floor),
        width,
        height,
        look,
        arched,
      });
    }
    return {
      position: onWall(a, side, at),
      yaw: YAW[side],
      width,
      height,
      length: gap,
      hasStairs: a.floor !== b.floor,
    };
  }

  /** Adds a window, a closed door or an exit from this shell. */
  opening(room: Room, side: WallSide, hole: WallHole): void {
    const [from, to] = side === 'north' || side === 'south' ? room.x : room.z;
    const fits = hole.at - hole.width / 2 > from - 1e-6 && hole.at + hole.width / 2 < to + 1e-6;
    if (!fits || hole.above + hole.height > room.height + 1e-6) {
      throw new Error(
        `[rooms] the ${side} wall from ${from} to ${to} is too small for its opening at ${hole.at}`,
      );
    }
    this.#rooms.get(room)!.walls[side].push(hole);
  }

  rooms(): IterableIterator<Room> {
    return this.#rooms.keys();
  }

  /** All doorways of a room. */
  waysOf(room: Room): RoomWay[] {
    const { walls } = this.#rooms.get(room)!;
    return (Object.keys(walls) as WallSide[]).flatMap((side) =>
      walls[side].filter(({ above }) => above === 0).map(({ at, width }) => ({ side, at, width })),
    );
  }

  /** A hole in the upper room's floor and in the lower room's ceiling. */
  well(upper: Room, lower: Room, x: readonly [number, number], z: readonly [number, number]): void {
    this.#rooms.get(upper)!.floor.push({ x, z, depth: upper.floor - lower.floor - lower.height });
    this.#rooms.get(lower)!.ceiling.push({ x, z, depth: 0 });
  }

  draw(b: MeshBuilder): void {
    for (const [room, holes] of this.#rooms) drawRoom(b, room, holes);
    for (const way of this.#ways) drawWay(b, way);
  }
}

function drawRoom(b: MeshBuilder, room: Room, holes: RoomHoles): void {
  const [x0, x1] = room.x;
  const [z0, z1] = room.z;
  const { floor, look } = room;
  const top = floor + room.height;
  const width = x1 - x0;
  const height = z1 - z0;
  const flat = (hole: FlatHole, left: number): Opening => ({
    left,
    bottom: hole.z[0] - z0,
    width: hole.x[1] - hole.x[0],
    height: hole.z[1] - hole.z[0],
    depth: hole.depth,
    frame: look.trim,
  });
  drawPanel(b, {
    surface: look.floor,
    origin: [x0, floor, z0],
    right: [1, 0, 0],
    up: [0, 0, 1],
    width,
    height,
    openings: holes.floor.map((hole) => flat(hole, hole.x[0] - x0)),
  });
  if (room.vault) {
    drawVault(b, room, room.vault);
  } else {
    drawPanel(b, {
      surface: look.ceiling,
      origin: [x1, top, z0],
      right: [-1, 0, 0],
      up: [0, 0, 1],
      width,
      height,
      openings: holes.ceiling.map((hole) => flat(hole, x1 - hole.x[1])),
    });
  }
  const wall = (side: WallSide, left: readonly [number, number], right: readonly [number, number]): void => {
    const start = side === 'north' || side === 'south' ? left[0] : left[1];
    const openings = holes.walls[side].map(({ at, above, ...hole }) => ({
      frame: look.trim,
      ...hole,
      left: Math.abs(at - start) - hole.width / 2,
      bottom: above,
    }));
    drawWall(b, look.wall, left, right, floor, top, openings);
  };
  wall('north', [x0, z1], [x1, z1]);
  wall('east', [x1, z1], [x1, z0]);
  wall('south', [x1, z0], [x0, z0]);
  wall('west', [x0, z0], [x0, z1]);
}

/** A barrel vault over the shorter side, with its two ends. */
function drawVault(b: MeshBuilder, room: Room, rise: number): void {
  const sizeX = (room.x[1] - room.x[0]) / 2;
  const sizeZ = (room.z[1] - room.z[0]) / 2;
  const alongX = sizeX > sizeZ;
  const [half, long] = alongX ? [sizeZ, sizeX] : [sizeX, sizeZ];
  const spring = room.floor + room.height;
  const middle: Vec3 = [(room.x[0] + room.x[1]) / 2, 0, (room.z[0] + room.z[1]) / 2];
  b.within(middle, alongX ? Math.PI / 2 : 0, () => {
    const point = (step: number, z: number): Vec3 => {
      const angle = (step / ARC) * Math.PI;
      return [Math.cos(angle) * half, spring + Math.sin(angle) * rise, z];
    };
    const normal = (step: number): Vec3 => {
      const angle = (step / ARC) * Math.PI;
      const x = -Math.cos(angle) / half;
      const y = -Math.sin(angle) / rise;
      return [x / Math.hypot(x, y), y / Math.hypot(x, y), 0];
    };
    const length = (half * 2 + rise) / SURFACE_METRES;
    for (let step = 0; step < ARC; step++) {
      const u = [(step / ARC) * length, ((step + 1) / ARC) * length] as const;
      b.face(
        room.look.ceiling,
        [point(step, long), point(step, -long), point(step + 1, -long), point(step + 1, long)],
        {
          normals: [normal(step), normal(step), normal(step + 1), normal(step + 1)],
          uvs: [
            [-long / SURFACE_METRES, -u[0]],
            [long / SURFACE_METRES, -u[0]],
            [long / SURFACE_METRES, -u[1]],
            [-long / SURFACE_METRES, -u[1]],
          ],
        },
      );
    }
    const end = Array.from({ length: ARC + 1 }, (_, step) => point(step, 0));
    // Starts slightly below the wall's top, so that no light leaks through.
    const closed = (z: number, corners: readonly Vec3[]): void =>
      b.face(
        room.look.wall,
        corners.map(([x, y]): Vec3 => [x, y === spring ? y - SEAM : y, z]),
      );
    closed(long, end);
    closed(-long, [...end].reverse());
  });
}

/** Width of the beams around both ends of a staircase, and how far they stand out from the wall, in metres. */
const STAIR_FRAME = { width: 0.12, deep: 0.045 } as const;

function drawStairFrames(b: MeshBuilder, { width, height, rise, length, look }: Way): void {
  const { width: beam, deep } = STAIR_FRAME;
  const half = width / 2;
  const ends = [
    { y: 0, near: -deep, far: 0, hidden: 'north' },
    { y: rise, near: length, far: length + deep, hidden: 'south' },
  ] as const;
  for (const { y, near, far, hidden } of ends) {
    for (const side of [-1, 1]) {
      const [x0, x1] = side < 0 ? [-half - beam, -half] : [half, half + beam];
      drawBox(b, look.trim, [x0, y, near], [x1, y + height, far], { hidden: ['bottom', 'top', hidden] });
    }
    drawBox(b, look.trim, [-half - beam, y + height, near], [half + beam, y + height + beam, far], {
      hidden: [hidden],
    });
  }
}

function drawWay(b: MeshBuilder, way: Way): void {
  const { length, rise, width, height, look } = way;
  const half = width / 2;
  b.within(way.from, way.yaw, () => {
    if (rise > 0) {
      drawStairs(b, look.floor, -half, half, rise, length);
      if (!way.arched) drawStairFrames(b, way);
    } else {
      b.face(look.floor, [
        [-half, 0, -SEAM],
        [half, 0, -SEAM],
        [half, 0, length + SEAM],
        [-half, 0, length + SEAM],
      ]);
    }
    // The ceiling's outline from the right side over the top to the left one.
    const radius = way.arched ? half : 0;
    const outline: (readonly [x: number, y: number])[] = [[half, 0]];
    const steps = way.arched ? ARC : 1;
    for (let step = 0; step <= steps; step++) {
      const angle = (step / steps) * Math.PI;
      outline.push([Math.cos(angle) * half, height - radius + Math.sin(angle) * radius]);
    }
    outline.push([-half, 0]);
    const sides = length > 1.2 ? look.wall : look.trim;
    for (let i = 1; i < outline.length; i++) {
      const [x0, y0] = outline[i - 1]!;
      const [x1, y1] = outline[i]!;
      if (Math.hypot(x1 - x0, y1 - y0) < 1e-6) continue;
      const surface = i === 1 || i === outline.length - 1 ? sides : length > 1.2 ? look.ceiling : look.trim;
      b.face(
        surface,
        [
          [x0, y0, length + SEAM],
          [x0, y0, -SEAM],
          [x1, y1, -SEAM],
          [x1, y1, length + SEAM],
        ].map(([x, y, z]): Vec3 => [x!, y! + (z! > 0 && y! > 0 ? rise : 0), z!]),
      );
    }
  });
}
