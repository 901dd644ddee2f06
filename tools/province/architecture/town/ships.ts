/** Ships in harbours. The origin is in the centre at the waterline, and the bow points north. */

import type { Vec3 } from '../../../../src/core/units';
import { gunPlaces } from '../../../../src/life/sea/gunnery';
import type { Surface } from '../../catalogue';
import { type MeshBuilder, SURFACE_METRES, type Uv } from '../kit/mesh';
import { drawBox, drawColumn, drawStairs } from '../kit/shapes';

export interface Hull {
  readonly length: number;
  /** Half of the greatest width. */
  readonly beam: number;
  readonly deck: number;
  readonly draught: number;
  readonly rail: number;
  /** Length of the gap in the bulwark for boarding. */
  readonly gap?: number;
}

export const COG: Hull = { length: 24, beam: 3.6, deck: 1.9, draught: 2.2, rail: 0.95, gap: 4 };
export const BOAT: Hull = { length: 5.4, beam: 0.95, deck: -0.05, draught: 0.45, rail: 0.5 };

const STATIONS = 9;
/** Thickness of a cabin's walls in metres. */
const WALL = 0.1;

/** Half the width, and the height of the deck line, at a fraction of the length: 0 is the stern, 1 the bow. */
function section(hull: Hull, share: number): { half: number; sheer: number } {
  // Widest amidships, blunt at the stern, pointed at the bow.
  const half =
    hull.beam *
    (share < 0.45
      ? 0.74 + 0.26 * Math.sin((share / 0.45) * (Math.PI / 2))
      : Math.max(0, Math.cos(((share - 0.45) / 0.55) * (Math.PI / 2))) ** 0.6);
  return { half, sheer: (share - 0.45) ** 2 * hull.length * 0.09 };
}

export function drawHull(b: MeshBuilder, hull: Hull, planks: Surface): void {
  const z = (i: number): number => (i / STATIONS - 0.5) * hull.length;
  const ring = (i: number, open = false): Vec3[] => {
    const { half, sheer } = section(hull, i / STATIONS);
    const low = hull.deck * 0.4;
    const rim = hull.deck + hull.rail + sheer;
    const top = open ? hull.deck + 0.03 : rim;
    // The sides lean out evenly, so that low ones meet high ones without a slit.
    const flare = 1 + (0.02 * (top - low)) / (rim - low);
    return [
      [0, -hull.draught, z(i) * 0.86],
      [half * 0.72, -hull.draught * 0.45, z(i) * 0.93],
      [half, low, z(i)],
      [half * flare, top, z(i) * flare],
    ];
  };
  // Planks run along the hull, and across the stern. All textures but logs have them upright.
  const plank = (corners: readonly Vec3[], along: 0 | 2 = 2): void => {
    const uvs = corners.map((corner): Uv => {
      const [length, height] = [corner[along] / SURFACE_METRES, corner[1] / SURFACE_METRES];
      return planks === 'logs' ? [length, -height] : [height, length];
    });
    b.face(planks, corners, { uvs });
  };
  const mirror = ([x, y, depth]: Vec3): Vec3 => [-x, y, depth];
  const inside = (corner: Vec3, y: number): Vec3 => [Math.max(0, corner[0] - 0.12), y, corner[2]];
  /** The edge of the deck. Higher up, the sides lean out farther. */
  const edge = (i: number): Vec3 => inside(ring(i, true)[3]!, hull.deck);
  for (let i = 0; i < STATIONS; i++) {
    const open = i === hull.gap;
    const [a, c] = [ring(i, open), ring(i + 1, open)];
    for (let strake = 0; strake < 3; strake++) {
      const side: Vec3[] = [a[strake]!, c[strake]!, c[strake + 1]!, a[strake + 1]!];
      plank(side);
      plank(side.map(mirror).reverse());
    }
    // The deck between the bulwarks, and their inner sides.
    const [a0, c0] = [edge(i), edge(i + 1)];
    const [a1, c1] = [inside(a[3]!, a[3]![1]), inside(c[3]!, c[3]![1])];
    b.face('floorBoards', [mirror(a0), a0, c0, mirror(c0)]);
    const inner: Vec3[] = [c0, a0, a1, c1];
    plank(inner);
    plank(inner.map(mirror).reverse());
    const cap: Vec3[] = [a[3]!, c[3]!, c1, a1];
    b.face('woodLight', cap);
    b.face('woodLight', cap.map(mirror).reverse());
    if (!open) continue;
    // The bulwarks have end faces at the gap.
    for (const [station, flip] of [
      [i, false],
      [i + 1, true],
    ] as const) {
      const outer = ring(station)[3]!;
      const foot = ring(station, true)[3]!;
      const low = [foot[0], hull.deck, foot[2]] as const;
      const end: Vec3[] = [low, edge(station), inside(outer, outer[1]), outer];
      plank(flip ? [...end].reverse() : end, 0);
      plank(flip ? end.map(mirror) : end.map(mirror).reverse(), 0);
    }
  }
  const stern = ring(0);
  for (let strake = 0; strake < 3; strake++) {
    const [lower, upper] = [stern[strake]!, stern[strake + 1]!];
    plank(strake === 0 ? [lower, upper, mirror(upper)] : [lower, upper, mirror(upper), mirror(lower)], 0);
  }
  const [low, high] = [edge(0), inside(stern[3]!, stern[3]![1])].map(
    ([x, y, depth]): Vec3 => [x, y, depth + 0.01],
  );
  plank([low!, mirror(low!), mirror(high!), high!], 0);
}

/** A billowing square sail, visible from both sides. */
export function drawSail(b: MeshBuilder, half: number, low: number, high: number, z: number): void {
  const rows = 4;
  const corner = (side: number, row: number): Vec3 => {
    const up = row / rows;
    const belly = Math.sin(up * Math.PI) * 1.1 + 0.2;
    return [side * half * (0.92 + 0.08 * up), low + (high - low) * up, z + belly];
  };
  for (let row = 0; row < rows; row++) {
    const face: Vec3[] = [corner(-1, row), corner(1, row), corner(1, row + 1), corner(-1, row + 1)];
    b.face('sailcloth', face);
    b.face('sailcloth', face.reverse());
  }
}

/** A trading ship with one large sail and a cabin behind the mast. */
export function drawCog(b: MeshBuilder, sails: boolean): void {
  drawShipHull(b, COG, 'logs', [1], 0);
  b.within([0, YARD, 1], 0, () => {
    drawCogSpar(b);
    drawCogSail(b, sails);
    for (const flip of [false, true]) {
      const pennant = [
        [0.1, 0.9, 0],
        [2.9, 1.2, 0.5],
        [0.1, 1.9, 0],
      ] as const;
      b.face('clothRed', flip ? [...pennant].reverse() : pennant);
    }
  });
}

/** Height of a cog's yard above the waterline, in metres. */
const YARD = 15.2;

export const drawCogSpar = (b: MeshBuilder): void =>
  drawBox(b, 'woodDark', [-5.4, -0.12, 0.18], [5.4, 0.12, 0.42]);

/** The sail, with its origin at the yard: set, or rolled up below it. */
export function drawCogSail(b: MeshBuilder, set: boolean): void {
  if (set) drawSail(b, 5, -9.2, -0.1, 0.3);
  else drawBox(b, 'sailcloth', [-5, -0.8, 0.05], [5, -0.1, 0.6]);
}

/** Radius of the steering wheel's rim, its width, and half its thickness, in metres. */
const RIM = { radius: 0.31, wide: 0.05, half: 0.025 } as const;
/** Distances from the hub and half widths of a spoke: it is turned, and its handle is beyond the rim. */
const SPOKE = [
  [0.05, 0.014],
  [0.16, 0.021],
  [0.27, 0.012],
  [0.37, 0.012],
  [0.42, 0.022],
  [0.47, 0.01],
] as const;

/** The steering wheel, with its origin at the hub. Its user stands to the south. */
export function drawWheel(b: MeshBuilder): void {
  const ring = (parts: number, inner: number, outer: number, half: number, surface: Surface): void => {
    for (let part = 0; part < parts; part++) {
      const at = (step: number, out: number, z: number): Vec3 => {
        const angle = ((part + step) / parts) * Math.PI * 2;
        return [Math.cos(angle) * out, Math.sin(angle) * out, z];
      };
      b.face(surface, [at(0, inner, -half), at(0, outer, -half), at(1, outer, -half), at(1, inner, -half)]);
      b.face(surface, [at(1, inner, half), at(1, outer, half), at(0, outer, half), at(0, inner, half)]);
      b.face(surface, [at(0, outer, -half), at(0, outer, half), at(1, outer, half), at(1, outer, -half)]);
      if (inner > 0)
        b.face(surface, [at(0, inner, half), at(0, inner, -half), at(1, inner, -half), at(1, inner, half)]);
    }
  };
  ring(16, RIM.radius, RIM.radius + RIM.wide, RIM.half, 'woodLight');
  ring(8, 0, 0.06, 0.045, 'bronze');
  const spokes = 8;
  for (let spoke = 0; spoke < spokes; spoke++) {
    const angle = (spoke / spokes) * Math.PI * 2;
    const at = ([out, half]: readonly [number, number], corner: number): Vec3 => {
      const turn = ((corner + 0.5) / 4) * Math.PI * 2;
      const aside = Math.cos(turn) * half * Math.SQRT2;
      return [
        Math.cos(angle) * out - Math.sin(angle) * aside,
        Math.sin(angle) * out + Math.cos(angle) * aside,
        Math.sin(turn) * half * Math.SQRT2,
      ];
    };
    for (const [piece, end] of SPOKE.slice(1).entries()) {
      const start = SPOKE[piece]!;
      for (let side = 0; side < 4; side++)
        b.face('woodDark', [at(start, side), at(end, side), at(end, side + 1), at(start, side + 1)]);
    }
    const tip = SPOKE.at(-1)!;
    b.face(
      'woodDark',
      [3, 2, 1, 0].map((corner) => at(tip, corner)),
    );
  }
}

/** The post that carries the wheel, from the deck to its hub. */
export function drawWheelPost(b: MeshBuilder, [x, y, z]: Vec3, deck: number): void {
  drawBox(b, 'woodDark', [x - 0.09, deck, z + 0.08], [x + 0.09, y + 0.1, z + 0.24], { hidden: ['bottom'] });
  drawBox(b, 'iron', [x - 0.025, y - 0.025, z], [x + 0.025, y + 0.025, z + 0.08], {
    hidden: ['north', 'south'],
  });
}

/** A two-sided cabin door, with its hinge at the left edge. */
export function drawCabinDoor(b: MeshBuilder): void {
  const leaf = (x0: number, x1: number) =>
    b.picture('doorPanelled', [
      [x0, 0, 0],
      [x1, 0, 0],
      [x1, 1.95, 0],
      [x0, 1.95, 0],
    ]);
  leaf(1, 0);
  leaf(0, 1);
}

/** Ends and radii of a gun's barrel, from the breech to the muzzle. The origin is below the rail, and it points north. */
const BARREL = [
  [-1.5, 0],
  [-1.4, 0.17],
  [-0.7, 0.16],
  [-0.65, 0.13],
  [0.35, 0.1],
  [0.4, 0.14],
  [0.5, 0.14],
] as const;
const BARREL_SIDES = 8;

/** A gun on its carriage, which lifts it over the rail. */
function drawGun(b: MeshBuilder, rail: number): void {
  const axis = rail + 0.16;
  const ring = (at: number): Vec3[] => {
    const [z, radius] = BARREL[at]!;
    return Array.from({ length: BARREL_SIDES }, (_, side): Vec3 => {
      const angle = (side / BARREL_SIDES) * 2 * Math.PI;
      return [Math.cos(angle) * radius, axis + Math.sin(angle) * radius, z];
    });
  };
  for (let at = 1; at < BARREL.length; at++) {
    const [back, front] = [ring(at - 1), ring(at)];
    for (let side = 0; side < BARREL_SIDES; side++) {
      const next = (side + 1) % BARREL_SIDES;
      b.face('iron', [back[next]!, back[side]!, front[side]!, front[next]!]);
    }
  }
  b.face('darkness', ring(BARREL.length - 1).reverse());
  // Two cheeks on a block with wheels.
  drawBox(b, 'woodDark', [-0.3, 0.12, -1.35], [0.3, 0.4, -0.45]);
  for (const side of [-1, 1]) {
    const [x0, x1] = [Math.min(side * 0.16, side * 0.26), Math.max(side * 0.16, side * 0.26)];
    drawBox(b, 'woodDark', [x0, 0.4, -1.25], [x1, axis, -0.5]);
    for (const z of [-1.2, -0.6])
      drawBox(b, 'woodLight', [side * 0.36 - 0.06, 0, z - 0.12], [side * 0.36 + 0.06, 0.24, z + 0.12]);
  }
}

/** Guns along both sides, with their muzzles above the rail. */
function drawGuns(b: MeshBuilder, hull: Hull, guns: number): void {
  for (const share of gunPlaces(guns)) {
    const z = share * hull.length;
    const { half } = section(hull, share + 0.5);
    for (const side of [-1, 1]) {
      b.within([side * half, hull.deck, z], (side * Math.PI) / 2, () => drawGun(b, hull.rail));
    }
  }
}

/** A cabin with a deck on its roof, and stairs up to it. `back` is the z of its stern wall. */
function drawCabin(b: MeshBuilder, deck: number, back: number): void {
  const front = back + 5.6;
  const roof = deck + 2.3;
  const [inner, lintel] = [front - WALL, deck + 1.95];
  const walls: readonly (readonly [Vec3, Vec3])[] = [
    [
      [-2.5, deck, back],
      [2.5, roof, back + WALL],
    ],
    [
      [-2.5, deck, back + WALL],
      [-2.5 + WALL, roof, inner],
    ],
    [
      [2.5 - WALL, deck, back + WALL],
      [2.5, roof, inner],
    ],
    [
      [-2.5, deck, inner],
      [-0.5, roof, front],
    ],
    [
      [0.5, deck, inner],
      [2.5, roof, front],
    ],
    [
      [-0.5, lintel, inner],
      [0.5, roof, front],
    ],
  ];
  for (const [from, to] of walls) drawBox(b, 'boards', from, to, { hidden: ['top'] });
  // A bunk, and a table under the stern.
  drawBox(b, 'woodDark', [-2.3, deck, back + 0.5], [-1.3, deck + 0.45, back + 2.6], { hidden: ['bottom'] });
  drawBox(b, 'clothRed', [-2.25, deck + 0.45, back + 0.55], [-1.35, deck + 0.55, back + 2.55], {
    hidden: ['bottom'],
  });
  drawBox(b, 'woodLight', [0.4, deck + 0.72, back + 0.4], [2.1, deck + 0.8, back + 1.3]);
  drawBox(b, 'woodDark', [0.6, deck, back + 0.6], [1.9, deck + 0.72, back + 1.1], {
    hidden: ['bottom', 'top'],
  });
  drawBox(b, 'floorBoards', [-2.8, roof, back - 0.2], [2.8, roof + 0.12, front + 0.2]);
  for (const x of [-1.35, 0.65]) {
    const window = (left: number, right: number, z: number) =>
      b.picture('windowLeaded', [
        [left, deck + 0.9, z],
        [right, deck + 0.9, z],
        [right, deck + 1.7, z],
        [left, deck + 1.7, z],
      ]);
    window(x + 0.7, x, front + 0.03);
    window(x, x + 0.7, inner - 0.03);
  }
  b.within([2, deck, front + 2.9], Math.PI, () =>
    drawStairs(b, 'woodLight', -0.45, 0.45, 2.42, 2.7, { sides: 'woodDark' }),
  );
  // Fills the space between the stairs and the cabin.
  drawBox(b, 'woodDark', [1.55, deck, front], [2.45, roof, front + 0.2], {
    hidden: ['top', 'bottom', 'north', 'south'],
  });
  for (const side of [-1, 1]) {
    drawBox(b, 'woodDark', [side * 2.7 - 0.05, roof + 0.12, back], [side * 2.7 + 0.05, roof + 0.95, front], {
      hidden: ['bottom'],
    });
  }
  drawBox(b, 'woodDark', [-2.7, roof + 0.12, back - 0.05], [2.7, roof + 0.95, back + 0.05], {
    hidden: ['bottom'],
  });
}

/** A ship's hull with her cabin, and masts without sails. */
export function drawShipHull(
  b: MeshBuilder,
  hull: Hull,
  planks: Surface,
  masts: readonly number[],
  guns: number,
): void {
  const { deck, length } = hull;
  drawHull(b, hull, planks);
  for (const mast of masts) drawMast(b, mast, hull);
  drawGuns(b, hull, guns);
  drawCabin(b, deck, -length / 2 + 0.5);
  drawBox(b, 'woodDark', [-0.7, deck, 3.6], [0.7, deck + 0.35, 5], { hidden: ['bottom'] });
  deckGrateMesh(b, [0.6, 0.06, 0.6], [0, deck + 0.41, 4.3]);
}

/** A grate over a hatch, with its top at y: rails on two sides, and a ring to lift it. */
export function deckGrateMesh(b: MeshBuilder, [rx, ry, rz]: Vec3, [x, y, z]: Vec3): void {
  const open = { hidden: ['bottom'] } as const;
  drawBox(b, 'woodLight', [x - rx, y - ry * 2, z - rz], [x + rx, y, z + rz], open);
  for (let bar = 1; bar < 5; bar++) {
    const at = z - rz + (bar / 5) * rz * 2;
    drawBox(b, 'darkness', [x - rx * 0.85, y, at - 0.05], [x + rx * 0.85, y + 0.004, at + 0.05], open);
  }
  for (const side of [-1, 1]) {
    const rail = z + side * (rz - 0.08);
    drawBox(b, 'woodDark', [x - rx + 0.04, y, rail - 0.08], [x + rx - 0.04, y + 0.04, rail + 0.08], open);
  }
  drawColumn(b, 'iron', [x - rx + 0.25, z], y, y + 0.06, 0.09, { sides: 6, capped: true });
}

/** Heights of the mast's top, and of the topmast that is fixed to it. */
const [MAST_TOP, TOPMAST] = [17, { foot: 15.6, top: 21.5, footR: 0.11, headR: 0.05 }] as const;

/** The topmast, its iron band and its cap. */
export function mastHeadMesh(b: MeshBuilder, mast: number): void {
  const { foot, top, footR, headR } = TOPMAST;
  drawColumn(b, 'woodLight', [0, mast], foot, top, footR, { topRadius: headR, sides: 8 });
  drawColumn(b, 'iron', [0, mast], MAST_TOP - 0.06, MAST_TOP + 0.1, 0.15, {
    sides: 8,
    capped: true,
    footed: true,
  });
  drawColumn(b, 'woodDark', [0, mast], top, top + 0.06, 0.1, { sides: 8, capped: true, footed: true });
}

/** Metres from a mast to its shrouds. */
const SHROUDS = [0.9, 1.7, 2.5] as const;

/** A mast with a crow's nest, and shrouds down to the rail. */
function drawMast(b: MeshBuilder, mast: number, hull: Hull): void {
  const { deck, length, rail, gap } = hull;
  drawColumn(b, 'woodLight', [0, mast], deck, MAST_TOP, 0.24, { topRadius: 0.12, sides: 7 });
  mastHeadMesh(b, mast);
  drawColumn(b, 'woodLight', [0, mast], 13.2, 14.2, 0.3, {
    topRadius: 0.85,
    sides: 8,
    capped: true,
    footed: true,
  });
  // They end on the bulwark, which has a gap amidships for boarding.
  const isOpen = (z: number) => gap !== undefined && Math.abs(z) < length / STATIONS / 2 + 0.1;
  const aft = SHROUDS.some((away) => isOpen(mast + away)) ? -1 : 1;
  for (const side of [-1, 1]) {
    for (const away of SHROUDS) {
      const z = mast + aft * away;
      const { half, sheer } = section(hull, z / length + 0.5);
      const [x, y] = [side * (half - 0.05), deck + rail + sheer];
      const rope: Vec3[] = [
        [x, y, z],
        [x, y, z + 0.07],
        [0, 13.6, mast + 0.04],
        [0, 13.6, mast - 0.03],
      ];
      b.face('rope', rope);
      b.face('rope', rope.reverse());
    }
  }
}

/** A bench from side to side. Its ends are inside the planks. */
export function drawThwart(b: MeshBuilder, hull: Hull, top: number, z: number): void {
  const half = section(hull, z / hull.length + 0.5).half - 0.06;
  drawBox(b, 'woodLight', [-half, top - 0.06, z - 0.14], [half, top, z + 0.14]);
}

export function drawBoat(b: MeshBuilder): void {
  drawHull(b, BOAT, 'woodLight');
  for (const z of [-1.07, 0.43]) drawThwart(b, BOAT, 0.2, z);
}
