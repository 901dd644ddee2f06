/** Landmarks of towns: temples, palace, guild tower, and fronts with columns. Same coordinates as for houses. */

import type { Vec3 } from '../../../../src/core/units';
import type { Surface } from '../../catalogue';
import type { MeshBuilder } from '../kit/mesh';
import { drawWall, type Opening } from '../kit/panel';
import { drawGabledRoof, drawHippedRoof } from '../kit/roofs';
import { drawBox, drawColumn, drawCone, drawStairs } from '../kit/shapes';
import { drawDoorstep, THRESHOLD } from './facade';

/**
 * Builds large town structures from walls, boxes, columns and roofs, and adds them to the mesh
 * builder that is passed in, the one piece of state the functions share. Temple and palace are
 * whole buildings that place the caller's door themselves, whereas the portico and the mage tower
 * draw only additions to a house. The temple hands its door on to the steeple; the palace sets
 * battlements, a keep and round towers on and around its walls. Many heights are fixed numbers
 * repeated between parts, so a changed wall top or base must be followed through whatever stands
 * on it.
 */
type Range = readonly [number, number];

/** Battlements on a wall that runs from west to east. */
export function drawBattlements(b: MeshBuilder, surface: Surface, x: Range, y: number, z: Range): void {
  const count = Math.max(2, Math.round((x[1] - x[0]) / 1.9));
  // Stretching the pitch to fit the length exactly leaves half a gap at both ends. A wall of 19 m
  // gets 10 blocks at a pitch of 1.9, each 1.06 wide with 0.84 between them.
  const pitch = (x[1] - x[0]) / count;
  for (let i = 0; i < count; i++) {
    const from = x[0] + i * pitch + pitch * 0.22;
    drawBox(b, surface, [from, y, z[0]], [from + pitch * 0.56, y + 0.85, z[1]], { hidden: ['bottom'] });
  }
}

const TOWER_SIDES = 10;
/** Radius below a tower's wider top, as a share of the radius at its foot. */
const TOWER_TAPER = 0.95;

/** A round tower with a pointed roof or battlements. */
export function drawTower(
  b: MeshBuilder,
  surface: Surface,
  middle: readonly [x: number, z: number],
  radius: number,
  height: number,
  roof: Surface | null,
  base = -0.6,
): void {
  const sides = TOWER_SIDES;
  const neck = radius * TOWER_TAPER;
  const head = radius * 1.16;
  // The shaft narrows to `neck`, the next piece flares from there to `head`, and the last stays at
  // `head`. Each starts at the radius and height where the one below ends, so no ring of the wall
  // stays open.
  drawColumn(b, surface, middle, base, height, radius, { sides, topRadius: neck });
  drawColumn(b, surface, middle, height, height + 0.8, neck, { sides, topRadius: head });
  drawColumn(b, surface, middle, height + 0.8, height + 1.7, head, { sides, capped: true });
  if (roof) {
    drawCone(b, roof, middle, height + 1.7, height + 1.7 + radius * 2.6, radius * 1.35, sides);
  } else {
    // The outer faces of the battlements continue the wall below.
    const half = 0.22;
    // The flat sides of a ten-sided column are nearer to its middle than its corners are, hence
    // the cosine. Subtracting half the thickness puts a block's outer face on that flat side.
    const out = head * Math.cos(Math.PI / sides) - half;
    // Every second side gets a block. This alternates all the way round only while the number of
    // sides is even.
    for (let i = 0; i < sides; i += 2) {
      const angle = ((i + 0.5) / sides) * 2 * Math.PI;
      const at: Vec3 = [middle[0] + Math.cos(angle) * out, 0, middle[1] + Math.sin(angle) * out];
      // The turn points the block's thin direction away from the tower's middle.
      b.within(at, -angle + Math.PI / 2, () => {
        drawBox(b, surface, [-0.45, height + 1.7, -half], [0.45, height + 2.5, half], { hidden: ['bottom'] });
      });
    }
  }
}

const LANCET = { width: 1.3, height: 3.4, fill: 'windowArched' } as const;

/** Nave, choir and a steeple over the door. */
export function drawTemple(b: MeshBuilder, width: number, depth: number, door: Opening): void {
  const half = width / 2;
  const wall: Surface = 'ashlar';
  const top = 7;
  const nave = -3;
  const back = -depth + 4;
  drawBox(b, 'marble', [-half - 0.2, -0.6, back - 0.2], [half + 0.2, 0.3, 0.2], { hidden: ['bottom'] });
  // The nave is `depth` - 7 long and needs at least one bay, so the depth must be 11 or more; with
  // no bays, the division for the buttresses below gives NaN. A depth of 30 gives 23 m and 5 bays
  // of 4.6 m.
  const bays = Math.floor((nave - back) / 4);
  const windows = Array.from({ length: bays }, (_, i): Opening => {
    const left = ((i + 0.5) / bays) * (nave - back) - 0.65;
    return { left, bottom: 1.9, ...LANCET };
  });
  // Ends go from left to right as seen from outside, because openings are measured from the left.
  // The row of windows is symmetrical, so one list serves both long sides although they run in
  // opposite directions.
  drawWall(b, wall, [half, nave], [-half, nave], 0.3, top);
  drawWall(b, wall, [-half, back], [half, back], 0.3, top);
  drawWall(b, wall, [-half, nave], [-half, back], 0.3, top, windows);
  drawWall(b, wall, [half, back], [half, nave], 0.3, top, windows);
  // One buttress more than there are bays, so that they stand at the ends and between windows.
  // Their inner faces reach 0.05 into the wall.
  for (let i = 0; i <= bays; i++) {
    const z = back + (i / bays) * (nave - back);
    for (const side of [-1, 1]) {
      const x = side * (half + 0.35);
      drawBox(b, wall, [x - 0.4, -0.5, z - 0.35], [x + 0.4, 5, z + 0.35], { hidden: ['bottom'] });
    }
  }
  const rise = half * 1.25;
  drawGabledRoof(
    b,
    {
      surface: 'copperRoof',
      x: [-half, half],
      z: [back, nave],
      eaves: top,
      rise,
      ridge: 'z',
      overhang: 0.5,
      trim: 'ashlar',
    },
    wall,
  );
  // The choir is lower and ends in three sides.
  const c = half * 0.62;
  const end = back - 3.4;
  // Runs from west to east around the back, which is left to right for someone behind the temple.
  // The first and last points touch the nave's rear wall.
  const outline: readonly (readonly [number, number])[] = [
    [-c, back],
    [-c, back - 1.6],
    [-c * 0.5, end],
    [c * 0.5, end],
    [c, back - 1.6],
    [c, back],
  ];
  for (let i = 1; i < outline.length; i++) {
    const [a, d] = [outline[i - 1]!, outline[i]!];
    const middle = Math.hypot(d[0] - a[0], d[1] - a[1]) / 2 - 0.5;
    // Only the three end sides get a window; the short walls next to the nave stay blank.
    const lancet = i > 1 && i < 5 ? [{ left: middle, bottom: 1.8, ...LANCET, width: 1, height: 2.4 }] : [];
    drawWall(b, wall, a, d, -0.3, 5.2, lancet);
    // All five triangles meet at one point on the nave's rear wall. The outer corners are pushed
    // out as eaves, except in z where the choir joins the nave. Neighbours move their common
    // corner equally, so the roof has no cracks.
    const slope: Vec3[] = [
      [a[0] * 1.1, 5.2, a[1] - (i > 1 ? 0.3 : 0)],
      [d[0] * 1.1, 5.2, d[1] - (i < 5 ? 0.3 : 0)],
      [0, 8, back],
    ];
    b.face('copperRoof', slope);
    b.face('woodDark', slope.toReversed());
  }
  drawSteeple(b, door);
}

function drawSteeple(b: MeshBuilder, door: Opening): void {
  const w = 3;
  const wall: Surface = 'ashlar';
  const top = 14;
  const bell: Opening = {
    left: w - 0.9,
    bottom: 10.2,
    width: 1.8,
    height: 2.6,
    arched: true,
    fill: 'iron',
    depth: 0.4,
  };
  const rose: Opening = {
    left: w - 1,
    bottom: 5.6,
    width: 2,
    height: 2.2,
    arched: true,
    fill: 'windowArched',
    depth: 0.2,
    frame: 'marble',
  };
  drawDoorstep(b, 0, door.width, 0.2);
  // Position and sill of the caller's door are replaced; its size and look are kept.
  const front: Opening = { ...door, left: w - door.width / 2, bottom: THRESHOLD };
  drawWall(b, wall, [w, 0], [-w, 0], 0.3, top, [front, rose, bell]);
  // The lower part would be inside the nave, so this wall starts at 5. Openings count from the
  // bottom of their wall: 5 + 5.5 equals 0.3 + 10.2, which keeps all four bell openings at 10.5.
  drawWall(b, wall, [-w, -6], [w, -6], 5, top, [{ ...bell, bottom: 5.5 }]);
  drawWall(b, wall, [-w, 0], [-w, -6], 0.3, top, [bell]);
  drawWall(b, wall, [w, -6], [w, 0], 0.3, top, [bell]);
  drawBox(b, 'marble', [-w - 0.25, top, -6.25], [w + 0.25, top + 0.4, 0.25]);
  const cap = top + 0.4;
  const peak: Vec3 = [0, top + 9.5, -3];
  const corners: Vec3[] = [
    [-w - 0.1, cap, -6.1],
    [w + 0.1, cap, -6.1],
    [w + 0.1, cap, 0.1],
    [-w - 0.1, cap, 0.1],
  ];
  // The remainder leads from the last corner back to the first and closes the fourth side.
  corners.forEach((corner, i) => {
    b.face('copperRoof', [corner, corners[(i + 1) % 4]!, peak]);
  });
  // Starts 0.3 below the peak, so that it grows out of the spire without a gap.
  drawColumn(b, 'gold', [0, -3], top + 9.2, top + 10.6, 0.09, { sides: 4 });
}

/** Radius of the towers at a palace's corners, and of the two at its door; these are `aside` from its middle. */
const CORNER_TOWER = 2.7;
const GUARD_TOWER = { radius: 1.25, aside: 3.1 } as const;

/** Windows at equal distances between two points of a palace's wall. */
function windowRow(from: number, to: number, bottom: number, depth = 0): Opening[] {
  // There is at least one window, even if the range is too short for it, so callers must leave 1.2
  // m or more. A range of 7.95 m gets one, in its middle.
  const count = Math.max(1, Math.floor((to - from) / 4.4));
  return Array.from({ length: count }, (_, i) => ({
    left: from + ((i + 0.5) / count) * (to - from) - 0.6,
    bottom,
    width: 1.2,
    height: 2.2,
    arched: depth > 0,
    fill: 'windowArched',
    depth,
    frame: 'ashlar',
  }));
}

/** Keep, wings and four towers around them. */
export function drawPalace(b: MeshBuilder, width: number, depth: number, door: Opening): void {
  const half = width / 2;
  const wall: Surface = 'castleStone';
  // Windows are between the towers.
  const between = (length: number) => windowRow(CORNER_TOWER, length - CORNER_TOWER, 5.8);
  const { aside, radius } = GUARD_TOWER;
  // Measured along the front from its left end, between a corner tower and a guard tower. A width
  // of 30 gives 2.7 to 10.65 and 19.35 to 27.3. Each wing has room for its window from a width of
  // 16.5 upwards.
  const wings = [
    [CORNER_TOWER, half - aside - radius],
    [half + aside + radius, width - CORNER_TOWER],
  ] as const;
  const top = 10;
  drawBox(b, wall, [-half - 0.2, -0.6, -depth - 0.2], [half + 0.2, 0.3, 0.2], { hidden: ['bottom'] });
  drawDoorstep(b, 0, door.width, 0.2);
  const entrance: Opening = { ...door, left: half - door.width / 2, bottom: THRESHOLD };
  // Wings have a recessed, arched row near the street and a flat row above it. Between the guard
  // towers there is only the upper row, because the door is below.
  drawWall(b, wall, [half, 0], [-half, 0], 0.3, top, [
    entrance,
    ...wings.flatMap(([from, to]) => [...windowRow(from, to, 1.6, 0.2), ...windowRow(from, to, 5.8)]),
    ...windowRow(half - aside + radius, half + aside - radius, 5.8),
  ]);
  drawWall(b, wall, [-half, -depth], [half, -depth], 0.3, top, between(width));
  drawWall(b, wall, [-half, 0], [-half, -depth], 0.3, top, between(depth));
  drawWall(b, wall, [half, -depth], [half, 0], 0.3, top, between(depth));
  b.face('flagstones', [
    [-half, top, -depth],
    [half, top, -depth],
    [half, top, 0],
    [-half, top, 0],
  ]);
  // Each yaw turns local z outwards, so 0.12 projects beyond the wall and 0.5 lies on the roof.
  // The sides are 1 m shorter because the front and rear parapets already fill the corners.
  for (const [x, z, yaw, length] of [
    [0, 0, 0, width],
    [0, -depth, Math.PI, width],
    [half, -depth / 2, Math.PI / 2, depth - 1],
    [-half, -depth / 2, -Math.PI / 2, depth - 1],
  ] as const) {
    b.within([x, 0, z], yaw, () => {
      drawBox(b, wall, [-length / 2, top, -0.5], [length / 2, top + 0.5, 0.12]);
      drawBattlements(b, wall, [-length / 2, length / 2], top + 0.5, [-0.5, 0.12]);
    });
  }
  // The keep is `depth` - 12 long, so the palace must be deeper than that.
  drawKeep(b, half * 0.5, [-depth + 5, -7], top);
  for (const x of [-half, half]) {
    for (const z of [0, -depth]) drawTower(b, wall, [x, z], CORNER_TOWER, z === 0 ? 14 : 12, 'slate');
  }
  // Two slim towers guard the door.
  for (const side of [-1, 1]) drawTower(b, wall, [side * aside, 0.2], radius, 11, null);
}

/** Rises out of the middle of a palace under a steep roof. `k` is half its width. */
function drawKeep(b: MeshBuilder, k: number, keep: Range, top: number): void {
  const high = 17;
  const long = keep[1] - keep[0];
  // The walls stand on the palace's flat roof at `top`, and the windows start 2 m above it.
  drawWall(b, 'ashlar', [k, keep[1]], [-k, keep[1]], top, high, windowRow(0, 2 * k, 2));
  drawWall(b, 'ashlar', [-k, keep[0]], [k, keep[0]], top, high, windowRow(0, 2 * k, 2));
  drawWall(b, 'ashlar', [-k, keep[1]], [-k, keep[0]], top, high, windowRow(0, long, 2));
  drawWall(b, 'ashlar', [k, keep[0]], [k, keep[1]], top, high, windowRow(0, long, 2));
  drawHippedRoof(b, {
    surface: 'slate',
    x: [-k, k],
    z: keep,
    eaves: high,
    rise: 6,
    ridge: 2 * k > long ? 'x' : 'z',
    overhang: 0.5,
    trim: 'ashlar',
  });
}

/** A stone house with a tower at one corner, which marks the Mages Guild. */
export function drawMageTower(b: MeshBuilder, width: number, depth: number): void {
  const [radius, height] = [2.4, 17];
  drawTower(b, 'ashlar', [-width / 2, 0.4], radius, height, 'copperRoof');
  // Each window is on one of the tower's flat sides.
  const wallAt = (y: number) =>
    radius * (1 - ((1 - TOWER_TAPER) * y) / height) * Math.cos(Math.PI / TOWER_SIDES) + 0.04;
  // Pairs of height and side: 0 faces the street, 1 is the next side towards the house. The upper
  // corners use the smaller radius at their own height, so a picture leans with the tapering wall.
  for (const [y, side] of [
    [4, 1],
    [8, 0],
    [12, 1],
  ] as const) {
    b.within([-width / 2, 0, 0.4], (side / TOWER_SIDES) * 2 * Math.PI, () => {
      b.picture('windowArched', [
        [0.4, y, wallAt(y)],
        [-0.4, y, wallAt(y)],
        [-0.4, y + 1.8, wallAt(y + 1.8)],
        [0.4, y + 1.8, wallAt(y + 1.8)],
      ]);
    });
  }
  // Its foot is at 9.5, so the house's roof must cover that height here, or the column would hang
  // in the air.
  drawColumn(b, 'ashlar', [width / 2 - 1.6, -depth / 2], 9.5, 13.4, 0.5, { sides: 6, capped: true });
}

/** Steps, columns and a gable of stone before the front. */
export function drawPortico(b: MeshBuilder, width: number, top: number, sill: number, sign?: Surface): void {
  const half = width / 2;
  const out = 2.6;
  drawBox(b, 'marble', [-half, -0.4, 0.07], [half, sill, out], { hidden: ['bottom', 'south'] });
  // The origin lies in front of the base by the same 0.7 that is passed to the stairs, and the
  // half turn points them back at the house.
  b.within([0, 0, out + 0.7], Math.PI, () =>
    drawStairs(b, 'marble', -half + 0.4, half - 0.4, sill, 0.7, { sides: 'marble' }),
  );
  // The minimum also keeps `count - 1` above zero in the spacing below, which sets the outer
  // columns 0.45 in from the ends.
  const count = Math.max(4, Math.round(width / 2.4));
  for (let i = 0; i < count; i++) {
    const x = -half + 0.45 + (i / (count - 1)) * (width - 0.9);
    // The way to the door stays open.
    drawColumn(b, 'marble', [x, out - 0.45], sill, top, 0.26, { topRadius: 0.22 });
  }
  drawBox(b, 'marble', [-half, top, 0], [half, top + 0.55, out], { hidden: ['south'] });
  drawGabledRoof(
    b,
    {
      surface: 'slate',
      x: [-half, half],
      z: [-0.6, out],
      eaves: top + 0.55,
      rise: half * 0.42,
      ridge: 'z',
      overhang: 0.15,
      trim: 'marble',
    },
    'marble',
  );
  if (!sign) return;
  // Both values follow the width, so the sign stays inside the sloping gable. A width of 12 puts
  // its middle 1.62 above `top` with a half size of 0.62, well below the peak at 3.07.
  const middle = top + 0.6 + half * 0.17;
  const size = Math.min(0.62, half * 0.13);
  b.picture(sign, [
    [size, middle - size, out + 0.03],
    [-size, middle - size, out + 0.03],
    [-size, middle + size, out + 0.03],
    [size, middle + size, out + 0.03],
  ]);
}
