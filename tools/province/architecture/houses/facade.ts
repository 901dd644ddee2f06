/** The exterior of a house. Its front is at z = 0 and faces north; the origin is the middle of the front. */

import type { Vec3 } from '../../../../src/core/units';
import type { Surface } from '../../catalogue';
import type { MeshBuilder } from '../kit/mesh';
import { drawWall, type Opening } from '../kit/panel';
import { drawGabledRoof, drawHippedRoof, drawLeanTo } from '../kit/roofs';
import { drawBox } from '../kit/shapes';

export interface HouseLook {
  readonly ground: Surface;
  readonly upper: Surface;
  readonly gable: Surface;
  readonly roof: Surface;
  readonly trim: Surface;
  readonly plinth: Surface;
  readonly window: Surface;
  readonly door: Surface;
}

export interface HouseShape {
  readonly width: number;
  readonly depth: number;
  readonly storeys: number;
  /** How far the upper floors overhang the street, in metres. */
  readonly jetty?: number;
  readonly roof: 'gableToStreet' | 'eavesToStreet' | 'hipped' | 'flat';
  /** A flat roof with furniture. */
  readonly terrace?: boolean;
  /** Height of the roof relative to half of the width that it spans. */
  readonly pitch?: number;
  /** Position of the door: 0 is the left end of the front as seen from the street, 1 the right end. */
  readonly door?: number;
  readonly chimney?: 'left' | 'right' | 'none';
  readonly dormers?: number;
  readonly porch?: boolean;
  /** A cloth over the door. Only for houses with a terrace. */
  readonly awning?: boolean;
  /** A hanging sign, seen by people who walk along the street. */
  readonly sign?: Surface;
  /** A sign above the door, seen from across the street. */
  readonly board?: Surface;
  /** A low extension at the side: shed, kitchen or stable. */
  readonly annexe?: 'left' | 'right';
  /** Radius of towers at both ends of the front, in metres. The windows are between them. */
  readonly towers?: number;
}

export const STOREY = 3.1;
/** The ground floor is this far above the street. */
export const SILL = 0.3;
/** A door's sill is slightly above the base around it, to avoid z-fighting. */
export const THRESHOLD = 0.02;
export const DOOR = { width: 1.2, height: 2.2 } as const;

const WINDOW = { width: 0.95, height: 1.25, sill: 0.95 } as const;
const BAY = 2.3;
/** Half the width of a porch's roof, its depth, and the height that it rises towards the wall, below an inn's board. */
const PORCH = { half: 1.3, deep: 1.75, rise: 0.6 } as const;
const RECESS = 0.14;

/** x of the door's middle. */
export function doorX(shape: HouseShape): number {
  // Seen from the street, the left end is the eastern one.
  const room = shape.width / 2 - DOOR.width / 2 - 0.55;
  return (1 - 2 * (shape.door ?? 0.5)) * room;
}

export function wallTop(shape: HouseShape): number {
  return SILL + shape.storeys * STOREY;
}

function roofRise(shape: HouseShape): number {
  const span = shape.roof === 'eavesToStreet' ? shape.depth : Math.min(shape.width, shape.depth);
  return (span / 2) * (shape.pitch ?? 0.95);
}

/**
 * Evenly spaced windows along a wall, except in the range `avoid`. Only those beside the door are recessed: the others
 * are seen from far away, and a recess costs ten times the triangles.
 */
function windows(
  length: number,
  look: HouseLook,
  options: {
    readonly avoid?: readonly [from: number, to: number];
    readonly most?: number;
    readonly flat?: boolean;
    /** Width at each end that stays without windows. */
    readonly margin?: number;
  } = {},
): Opening[] {
  const { avoid, most, flat = most !== undefined, margin = 0 } = options;
  const room = length - 2 * margin;
  const count = Math.min(most ?? 99, Math.max(1, Math.floor((room - 0.6) / BAY)));
  const bay = room / count;
  const result: Opening[] = [];
  for (let i = 0; i < count; i++) {
    const left = margin + bay * (i + 0.5) - WINDOW.width / 2;
    if (avoid && left + WINDOW.width > avoid[0] && left < avoid[1]) continue;
    result.push({
      left,
      bottom: WINDOW.sill,
      width: WINDOW.width,
      height: WINDOW.height,
      fill: look.window,
      depth: flat ? 0 : RECESS,
      frame: look.trim,
    });
  }
  return result;
}

/** A step before a door, half as high as its sill. */
export function drawDoorstep(b: MeshBuilder, x: number, width: number, z: number): void {
  const half = width / 2 + 0.35;
  drawBox(b, 'flagstones', [x - half, -0.1, z], [x + half, SILL / 2, z + 0.55], {
    hidden: ['bottom', 'south'],
  });
}

export function drawHouse(b: MeshBuilder, shape: HouseShape, look: HouseLook): void {
  const half = shape.width / 2;
  const back = -shape.depth;
  const jetty = shape.storeys > 1 ? (shape.jetty ?? 0) : 0;
  const entrance = doorX(shape);

  drawBox(b, look.plinth, [-half - 0.07, -0.6, back - 0.07], [half + 0.07, SILL, 0.07], {
    hidden: ['bottom'],
  });
  drawDoorstep(b, entrance, DOOR.width, 0.07);

  for (let storey = 0; storey < shape.storeys; storey++) {
    const out = storey > 0 ? jetty : 0;
    const bottom = SILL + storey * STOREY;
    const top = bottom + STOREY;
    const surface = storey === 0 ? look.ground : look.upper;
    const x = half + out * 0.5;
    const front = out;
    const rear = back - out * 0.5;
    const width = 2 * x;
    const depth = front - rear;
    // The front is seen from the north, so its left end lies in the east.
    const doorLeft = x - entrance - DOOR.width / 2;
    const openings = windows(width, look, {
      ...(storey === 0 ? { avoid: [doorLeft - 0.25, doorLeft + DOOR.width + 0.25] } : { flat: true }),
      margin: shape.towers ?? 0,
    });
    if (storey === 0) {
      openings.push({
        left: doorLeft,
        bottom: THRESHOLD,
        ...DOOR,
        fill: look.door,
        depth: 0.2,
        frame: look.trim,
      });
    }
    drawWall(b, surface, [x, front], [-x, front], bottom, top, openings);
    drawWall(
      b,
      surface,
      [-x, rear],
      [x, rear],
      bottom,
      top,
      windows(width, look, { most: shape.width > 9 ? 2 : 1 }),
    );
    const sideWindows = windows(depth, look, { most: depth > 7 && !shape.terrace ? 2 : 1 });
    drawWall(
      b,
      surface,
      [-x, front],
      [-x, rear],
      bottom,
      top,
      shape.annexe === 'right' && storey === 0 ? [] : sideWindows,
    );
    drawWall(
      b,
      surface,
      [x, rear],
      [x, front],
      bottom,
      top,
      shape.annexe === 'left' && storey === 0 ? [] : sideWindows,
    );
    if (out > 0 && storey === 1) {
      drawBox(b, look.trim, [-x - 0.05, bottom - 0.22, -0.02], [x + 0.05, bottom, front + 0.05]);
      b.face(look.trim, [
        [-x, bottom, 0],
        [x, bottom, 0],
        [x, bottom, rear],
        [-x, bottom, rear],
      ]);
    }
  }
  drawTop(b, shape, look, jetty);
  if (shape.porch) drawPorch(b, entrance, look);
  if (shape.annexe) drawAnnexe(b, shape, look);
  if (shape.board) drawBoard(b, shape.board, entrance, jetty);
  if (shape.sign) {
    const aside = shape.porch ? PORCH.half + 0.3 : 1.35;
    drawSign(b, shape.sign, entrance + (entrance > 0 ? -aside : aside), jetty);
  }
}

function drawTop(b: MeshBuilder, shape: HouseShape, look: HouseLook, jetty: number): void {
  const top = wallTop(shape);
  const x = shape.width / 2 + jetty * 0.5;
  const front = jetty;
  const rear = -shape.depth - jetty * 0.5;
  const rise = roofRise(shape);
  const frame = {
    surface: look.roof,
    x: [-x, x],
    z: [rear, front],
    eaves: top,
    rise,
    overhang: 0.5,
  } as const;
  if (shape.roof === 'flat') {
    drawParapet(b, look, x, rear, front, top);
    if (shape.terrace) drawTerrace(b, shape, look, top);
  } else if (shape.roof === 'hipped') {
    drawHippedRoof(b, { ...frame, ridge: x * 2 >= front - rear ? 'x' : 'z' });
  } else {
    drawGabledRoof(b, { ...frame, ridge: shape.roof === 'gableToStreet' ? 'z' : 'x' }, look.gable);
    if (shape.roof === 'gableToStreet' && rise > 2.4) drawAtticWindow(b, look, top, front);
  }
  for (let i = 0; i < (shape.dormers ?? 0); i++) {
    const at = ((i + 0.5) / shape.dormers! - 0.5) * 2 * x * 0.8;
    drawDormer(b, look, at, top, rise, (front - rear) / 2, front);
  }
  if (shape.chimney !== 'none' && shape.roof !== 'flat') {
    const side = shape.chimney === 'left' ? 1 : -1;
    const at: Vec3 = [side * (x - 0.9), 0, (front + rear) / 2 - 1.1];
    const height = top + rise + 0.9;
    drawBox(b, 'brick', [at[0] - 0.38, top - 0.2, at[2] - 0.38], [at[0] + 0.38, height, at[2] + 0.38], {
      hidden: ['bottom', 'top'],
    });
    drawBox(
      b,
      'fieldstone',
      [at[0] - 0.47, height, at[2] - 0.47],
      [at[0] + 0.47, height + 0.16, at[2] + 0.47],
    );
  }
}

function drawParapet(
  b: MeshBuilder,
  look: HouseLook,
  x: number,
  rear: number,
  front: number,
  top: number,
): void {
  const high = top + 0.7;
  const thick = 0.3;
  drawBox(b, look.upper, [-x, top, front - thick], [x, high, front], { hidden: ['bottom'] });
  drawBox(b, look.upper, [-x, top, rear], [x, high, rear + thick], { hidden: ['bottom'] });
  drawBox(b, look.upper, [-x, top, rear + thick], [-x + thick, high, front - thick], {
    hidden: ['bottom', 'north', 'south'],
  });
  drawBox(b, look.upper, [x - thick, top, rear + thick], [x, high, front - thick], {
    hidden: ['bottom', 'north', 'south'],
  });
  b.face(look.roof, [
    [-x, top + 0.02, rear],
    [x, top + 0.02, rear],
    [x, top + 0.02, front],
    [-x, top + 0.02, front],
  ]);
}

/** Parts of southern houses: beam ends below the roof's edge, a room on the roof, and an awning over the door. */
function drawTerrace(b: MeshBuilder, shape: HouseShape, look: HouseLook, top: number): void {
  const half = shape.width / 2;
  const beams = Math.floor(shape.width / 2.3);
  for (let i = 0; i < beams; i++) {
    const x = ((i + 0.5) / beams - 0.5) * shape.width;
    drawBox(b, look.trim, [x - 0.09, top - 0.5, -0.02], [x + 0.09, top - 0.32, 0.42], { hidden: ['south'] });
  }
  for (const x of [-half, half - 0.9]) {
    drawBox(b, look.upper, [x, top + 0.7, -0.9], [x + 0.9, top + 1.15, 0], { hidden: ['bottom'] });
  }
  const side = (shape.door ?? 0.5) < 0.5 ? -1 : 1;
  const from = side < 0 ? -half + 0.3 : half - 0.3 - shape.width * 0.42;
  const to = from + shape.width * 0.42;
  const [rear, front] = [-shape.depth + 0.3, -shape.depth * 0.45];
  drawBox(b, look.upper, [from, top, rear], [to, top + 2.6, front], { hidden: ['bottom'], top: look.roof });
  const middle = (from + to) / 2;
  b.picture(look.window, [
    [middle + 0.45, top + 0.9, front + 0.03],
    [middle - 0.45, top + 0.9, front + 0.03],
    [middle - 0.45, top + 2.1, front + 0.03],
    [middle + 0.45, top + 2.1, front + 0.03],
  ]);
  if (shape.awning) drawAwning(b, shape, look);
}

/** A pole along its edge hangs from two ropes. */
function drawAwning(b: MeshBuilder, shape: HouseShape, look: HouseLook): void {
  const cloth = (['clothRed', 'clothBlue', 'clothGreen', 'clothWhite'] as const)[
    Math.round(shape.width * 2) % 4
  ]!;
  const door = doorX(shape);
  const [low, out] = [2.45, 1.3];
  const [west, east] = [door - 1.1, door + 1.1];
  const awning = [
    [east, 2.9, 0.02],
    [west, 2.9, 0.02],
    [west, low, out],
    [east, low, out],
  ] as const;
  b.face(cloth, awning);
  b.face(cloth, [...awning].reverse());
  drawBox(b, look.trim, [west - 0.06, low - 0.04, out - 0.02], [east + 0.06, low, out + 0.02]);
  for (const x of [west, east]) {
    const rope = [
      [x, 3.3, 0],
      [x, 3.34, 0],
      [x, low + 0.04, out],
      [x, low, out],
    ] as const;
    b.face('rope', rope);
    b.face('rope', [...rope].reverse());
  }
}

/** A small window in the gable, on a slightly wider board. */
function drawAtticWindow(b: MeshBuilder, look: HouseLook, top: number, front: number): void {
  const bottom = top + 0.55;
  b.face(look.trim, [
    [0.58, bottom - 0.08, front + 0.04],
    [-0.58, bottom - 0.08, front + 0.04],
    [-0.58, bottom + 1.18, front + 0.04],
    [0.58, bottom + 1.18, front + 0.04],
  ]);
  b.picture(look.window, [
    [0.5, bottom, front + 0.07],
    [-0.5, bottom, front + 0.07],
    [-0.5, bottom + 1.1, front + 0.07],
    [0.5, bottom + 1.1, front + 0.07],
  ]);
}

/** A dormer on a roof slope that faces the street. */
function drawDormer(
  b: MeshBuilder,
  look: HouseLook,
  at: number,
  eaves: number,
  rise: number,
  half: number,
  front: number,
): void {
  const z = front - 0.7;
  const bottom = eaves + (rise * 0.7) / half - 0.05;
  const top = bottom + 1.25;
  const backAt = (y: number): number => front - ((y - eaves) / rise) * half - 0.3;
  const w = 0.62;
  b.face(look.gable, [
    [at + w, bottom, z],
    [at - w, bottom, z],
    [at - w, top, z],
    [at, top + 0.5, z],
    [at + w, top, z],
  ]);
  b.picture(look.window, [
    [at + 0.42, bottom + 0.14, z + 0.04],
    [at - 0.42, bottom + 0.14, z + 0.04],
    [at - 0.42, top - 0.06, z + 0.04],
    [at + 0.42, top - 0.06, z + 0.04],
  ]);
  b.face(look.gable, [
    [at - w, bottom, z],
    [at - w, top, backAt(top)],
    [at - w, top, z],
  ]);
  b.face(look.gable, [
    [at + w, top, backAt(top)],
    [at + w, bottom, z],
    [at + w, top, z],
  ]);
  const peak = top + 0.58;
  const out = w + 0.16;
  const low = top - 0.06;
  const slopes: readonly Vec3[][] = [
    [
      [at + out, low, backAt(low)],
      [at + out, low, z + 0.2],
      [at, peak, z + 0.2],
      [at, peak, backAt(peak)],
    ],
    [
      [at - out, low, z + 0.2],
      [at - out, low, backAt(low)],
      [at, peak, backAt(peak)],
      [at, peak, z + 0.2],
    ],
  ];
  for (const slope of slopes) {
    b.face(look.roof, slope);
    // From the street, only the underside is visible.
    b.face('woodDark', slope.toReversed());
  }
}

function drawPorch(b: MeshBuilder, entrance: number, look: HouseLook): void {
  const { half, deep, rise } = PORCH;
  const eaves = SILL + DOOR.height + 0.15;
  const [inner, outer] = [1.3, 1.46];
  // The underside of the sloping roof, where it is highest above the post.
  const top = eaves + rise * (1 - inner / deep);
  for (const side of [-1, 1]) {
    const x = entrance + side * 1.05;
    drawBox(b, look.trim, [x - 0.08, -0.1, inner], [x + 0.08, top, outer], { hidden: ['bottom', 'top'] });
  }
  b.within([entrance, 0, 0], Math.PI, () => {
    drawLeanTo(b, look.roof, -half, half, [0, eaves, -deep], [0, eaves + rise, 0]);
  });
}

function drawAnnexe(b: MeshBuilder, shape: HouseShape, look: HouseLook): void {
  const side = shape.annexe === 'left' ? 1 : -1;
  const wide = 2.8;
  const deep = Math.min(4.6, shape.depth - 1);
  const low = 2;
  const high = 3;
  // Drawn as if leaning against a wall in the north, then rotated to its side.
  b.within([(side * shape.width) / 2, 0, -shape.depth / 2 - 0.4], (-side * Math.PI) / 2, () => {
    const x = deep / 2;
    drawWall(b, 'boards', [-x, -wide], [x, -wide], -0.5, low);
    for (const end of [-1, 1]) {
      const corners: Vec3[] = [
        [end * x, -0.5, -wide],
        [end * x, -0.5, 0],
        [end * x, high, 0],
        [end * x, low, -wide],
      ];
      b.face('boards', end > 0 ? corners : corners.reverse());
    }
    drawLeanTo(b, look.roof, -x - 0.25, x + 0.25, [0, low - 0.14, -wide - 0.4], [0, high, 0]);
  });
}

/** It fits between the door and the windows of the upper floor. */
function drawBoard(b: MeshBuilder, board: Surface, x: number, z: number): void {
  const half = 0.45;
  const low = SILL + STOREY + 0.05;
  const high = low + 2 * half;
  drawBox(b, 'woodDark', [x - half - 0.06, low - 0.06, z], [x + half + 0.06, high + 0.06, z + 0.06], {
    hidden: ['south'],
  });
  const front = z + 0.065;
  b.picture(board, [
    [x + half, low, front],
    [x - half, low, front],
    [x - half, high, front],
    [x + half, high, front],
  ]);
}

function drawSign(b: MeshBuilder, sign: Surface, x: number, jetty: number): void {
  const top = SILL + STOREY - 0.32;
  const out = 1.25 + jetty;
  drawBox(b, 'iron', [x - 0.025, top, 0], [x + 0.025, top + 0.05, out], { hidden: ['south'] });
  const board = { x: 0.03, z0: out - 0.95, z1: out - 0.05, y0: top - 0.98, y1: top - 0.08 };
  for (const z of [board.z0 + 0.12, board.z1 - 0.12]) {
    drawBox(b, 'iron', [x - 0.012, board.y1, z - 0.012], [x + 0.012, top, z + 0.012], {
      hidden: ['top', 'bottom'],
    });
  }
  drawBox(b, 'woodDark', [x - board.x, board.y0, board.z0], [x + board.x, board.y1, board.z1], {
    hidden: ['east', 'west'],
  });
  b.picture(sign, [
    [x + board.x, board.y0, board.z0],
    [x + board.x, board.y0, board.z1],
    [x + board.x, board.y1, board.z1],
    [x + board.x, board.y1, board.z0],
  ]);
  b.picture(sign, [
    [x - board.x, board.y0, board.z1],
    [x - board.x, board.y0, board.z0],
    [x - board.x, board.y1, board.z0],
    [x - board.x, board.y1, board.z1],
  ]);
}
