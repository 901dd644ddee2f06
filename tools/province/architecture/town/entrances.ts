/** Dungeon entrances. Each has its origin in its centre and opens to the north. */

import type { Vec3 } from '../../../../src/core/units';
import type { Surface } from '../../catalogue';
import { drawBattlements, drawTower } from '../houses/landmarks';
import type { MeshBuilder } from '../kit/mesh';
import { drawWall } from '../kit/panel';
import { drawBoulder, drawMound } from '../kit/rock';
import { drawBox, drawColumn } from '../kit/shapes';

/**
 * An entry pairs a draw function with the size and place of the doorway it draws. The two must
 * agree: ruinedGate gives 2 by 2.8 at the origin, the same opening it cuts into its wall.
 */
export interface Entrance {
  readonly draw: (b: MeshBuilder) => void;
  /** Middle of the threshold. */
  readonly at: Vec3;
  readonly width: number;
  readonly height: number;
}

/** The frame's front, slightly in front of the hill, and the depth of its doorway. */
const FRAME_Z = 11.5;
/**
 * Also used by hill to work out where the mound has to stop, so both the recess and the hill
 * follow a change here.
 */
const DOORWAY_DEPTH = 0.9;

/** A frame in a hillside, with a door or darkness behind it. */
function portalFrame(
  b: MeshBuilder,
  surface: Surface,
  fill: Surface,
  z: number,
  size: { readonly width: number; readonly height: number; readonly arched: boolean },
): void {
  const half = size.width / 2;
  const thick = 0.7;
  // The opening starts 0.5 above the origin, since the wall starts at -0.5 and the opening 1 above
  // that. With a height of 2.6 it ends at 3.1, and the wall at 3.4 leaves 0.3 above it.
  const top = size.height + 0.8;
  // The sides and roof run 4 m back, to z 7.5 for the hills here. No back wall is drawn, because
  // that end lies well inside the mound's radius of 11.
  const back = z - 4;
  // The wall runs from +x to -x so that it faces north. It is wider than the opening by one
  // thickness on both sides, so left: thick centres the door.
  drawWall(b, surface, [half + thick, z], [-half - thick, z], -0.5, top, [
    { left: thick, bottom: 1, ...size, fill, depth: DOORWAY_DEPTH, frame: surface },
  ]);
  drawWall(b, surface, [-half - thick, z], [-half - thick, back], -0.5, top);
  drawWall(b, surface, [half + thick, back], [half + thick, z], -0.5, top);
  // A step in front of the door. Its top at 0.25 is half way up to the threshold at 0.5, and its
  // south side is hidden because it touches the wall.
  drawBox(b, 'flagstones', [-half - 0.3, -0.3, z], [half + 0.3, 0.25, z + 0.9], {
    hidden: ['bottom', 'south'],
  });
  b.face(surface, [
    [-half - thick, top, back],
    [half + thick, top, back],
    [half + thick, top, z],
    [-half - thick, top, z],
  ]);
}

/**
 * Draws nothing itself: it returns the draw function, so that the table of entrances can hold
 * hills with different surfaces, sizes and seeds.
 */
function hill(
  surface: Surface,
  frame: Surface,
  fill: Surface,
  size: { readonly width: number; readonly height: number; readonly arched: boolean },
  seed: number,
): (b: MeshBuilder) => void {
  return (b) => {
    // The recess ends at 11.5 - 0.9 = 10.6, so the mound's front is set to 10.5, just behind it. A
    // larger value would bring the hill into the doorway.
    const front = FRAME_Z - DOORWAY_DEPTH - 0.1;
    drawMound(b, { radius: 11, height: 8.5, surface, seed, sides: 18, rings: 5, front });
    portalFrame(b, frame, fill, FRAME_Z, size);
    for (const [x, z, s] of [
      [-4.6, 11, 1.3],
      [5, 10.2, 1.7],
      [-7.6, 8.4, 1],
      [8.4, 6.6, 1.2],
    ] as const) {
      // The x position serves as the angle in radians too, and is added to the seed, so the four
      // boulders differ without more numbers in the list.
      b.within([x, 0, z], x, () => drawBoulder(b, surface, [s, s * 0.9, s * 1.1], seed + x));
    }
  };
}

/** A hill of stone with a steel front, and pipes that lead into it. */
function works(b: MeshBuilder): void {
  // The trailing call runs the returned function at once, so the pipes below are added to a
  // finished hill.
  hill('fieldstone', 'workshopWall', 'doorIron', SHAFT, 5)(b);
  for (const [x, z, top] of [
    [-3.4, 9.4, 5.6],
    [3.6, 9, 7.4],
    [5.2, 7, 6.2],
  ] as const) {
    drawColumn(b, 'copperRoof', [x, z], 0, top, 0.34, { sides: 10, capped: true });
    // Two collars to a pipe, 0.08 wider than it. For the pipe with top 5.6 they start at 1.2 and
    // 5.1.
    for (const y of [1.2, top - 0.5])
      drawColumn(b, 'iron', [x, z], y, y + 0.2, 0.42, { sides: 10, capped: true });
  }
  // One pipe runs along the front, above the door.
  drawBox(b, 'gold', [-3.6, 4.1, FRAME_Z - 0.2], [3.8, 4.5, FRAME_Z + 0.25]);
  // Branches at the x of the first two copper pipes, starting behind them at 8.8 and ending flush
  // with the front pipe, so the three appear joined.
  for (const x of [-3.4, 3.6]) drawBox(b, 'gold', [x - 0.2, 4.1, 8.8], [x + 0.2, 4.5, FRAME_Z + 0.25]);
  // The chimney starts at 5, inside the hill of height 8.5, and has no cap. The gold cone above
  // starts at radius 1.25, slightly more than the 1.2 here, and so covers the open top.
  drawColumn(b, 'workshopWall', [0, 3], 5, 10.4, 1.5, { sides: 12, topRadius: 1.2 });
  drawColumn(b, 'gold', [0, 3], 10.4, 11.6, 1.25, { sides: 12, topRadius: 0.3, capped: true });
}

/** A ruined wall with parts of different heights. */
function brokenWall(
  b: MeshBuilder,
  surface: Surface,
  x0: number,
  x1: number,
  z: number,
  heights: readonly number[],
): void {
  // The heights share the length equally and are read from x0 towards x1, so x0 must be the
  // smaller. From 3 to 14 with seven heights a part is about 1.57 wide, and a fourth height of 0
  // leaves a gap from about 7.7 to 9.3.
  const step = (x1 - x0) / heights.length;
  heights.forEach((height, i) => {
    const from = x0 + i * step;
    if (height > 0)
      drawBox(b, surface, [from, -0.4, z - 0.45], [from + step, height, z + 0.45], { hidden: ['bottom'] });
  });
}

function ruinedGate(b: MeshBuilder): void {
  const wall: Surface = 'mossyStone';
  // The north side is left out because the wall with the door takes its place in the same plane.
  drawBox(b, wall, [-3, -0.4, -5], [3, 4.4, 0], { hidden: ['bottom', 'north'] });
  drawWall(b, wall, [3, 0], [-3, 0], 0, 4.4, [
    {
      left: 2,
      bottom: 0,
      width: 2,
      height: 2.8,
      arched: true,
      fill: 'doorIron',
      depth: 0.6,
      frame: 'ashlar',
    },
  ]);
  brokenWall(b, wall, 3, 14, -0.6, [4.1, 3.2, 1.6, 0, 0.9, 2.4, 2.9]);
  brokenWall(b, wall, -14, -3, -0.6, [2.7, 1.2, 0.5, 0, 2.1, 3, 3.9]);
  // The turn makes the wall run south from the corner. It starts at 0.46 because the front wall is
  // 0.45 thick on either side of its middle line; from 0 the two would overlap.
  b.within([-14, 0, -0.6], Math.PI / 2, () =>
    brokenWall(b, wall, 0.46, 14, 0, [2.6, 3.4, 2.2, 0.8, 0, 1.4, 2.8]),
  );
  b.within([14, 0, -0.6], Math.PI / 2, () =>
    brokenWall(b, wall, 0.46, 14, 0, [2.9, 1.6, 0, 0.7, 1.9, 3.3, 2.4]),
  );
  for (const [x, z, top] of [
    [-8, -9, 3.4],
    [-3.4, -11, 1.3],
    [3.6, -10.4, 4],
    [8.2, -8.6, 2],
  ] as const) {
    drawColumn(b, 'ashlar', [x, z], -0.3, top, 0.42, { sides: 8, capped: true });
  }
  // Raised by 0.36, the box reaches from -0.04 to 0.7, so its missing bottom stays just below the
  // ground.
  b.within([-5.4, 0.36, 4.4], 0.5, () => {
    // A fallen column.
    drawBox(b, 'ashlar', [-1.7, -0.4, -0.36], [1.7, 0.34, 0.36], { hidden: ['bottom'] });
  });
}

function castleGate(b: MeshBuilder): void {
  const wall: Surface = 'castleStone';
  const top = 8;
  // The wall starts at -0.4 and the opening 0.4 above that, which puts the threshold at 0, as the
  // table states. 3.6 + 2.8 + 3.6 fills the 10 m, so the gate is centred.
  drawWall(b, wall, [5, 0], [-5, 0], -0.4, top, [
    {
      left: 3.6,
      bottom: 0.4,
      width: 2.8,
      height: 3.4,
      arched: true,
      fill: 'cityGate',
      depth: 1,
      frame: 'ashlar',
    },
  ]);
  // The four walls follow one another round the block in one direction. That keeps their outer
  // sides outwards; swapping the two ends of a wall would turn it inwards.
  drawWall(b, wall, [-5, -9], [5, -9], -0.4, top);
  drawWall(b, wall, [-5, 0], [-5, -9], -0.4, top);
  drawWall(b, wall, [5, -9], [5, 0], -0.4, top);
  b.face('flagstones', [
    [-5, top, -9],
    [5, top, -9],
    [5, top, 0],
    [-5, top, 0],
  ]);
  for (const [x, z, yaw, length] of [
    [0, 0, 0, 10],
    [0, -9, Math.PI, 10],
    [5, -4.5, Math.PI / 2, 9],
    [-5, -4.5, -Math.PI / 2, 9],
  ] as const) {
    // The row is drawn as if for the front and then turned. Its depth from -0.45 to 0 lies inwards
    // from the wall's face, and on the east side a length of 9 covers z -9 to 0.
    b.within([x, 0, z], yaw, () => drawBattlements(b, wall, [-length / 2, length / 2], top, [-0.45, 0]));
  }
  for (const x of [-5, 5]) drawTower(b, wall, [x, 0], 1.9, 9.5, 'slate');
}

function crypt(b: MeshBuilder): void {
  drawBox(b, 'mossyStone', [-3.2, -0.4, -6], [3.2, 0.25, 1.2], { hidden: ['bottom'] });
  // The sill is 0.02 above the slab, so the two surfaces do not share a plane.
  drawWall(b, 'cryptWall', [2.6, 0], [-2.6, 0], 0.25, 3.6, [
    { left: 1.8, bottom: 0.02, width: 1.6, height: 2.5, fill: 'doorIron', depth: 0.4, frame: 'ashlar' },
  ]);
  drawWall(b, 'cryptWall', [-2.6, -5.6], [2.6, -5.6], 0.25, 3.6);
  // The walls end at 3.6, above the ceiling at 3.5 but below the slope, which is about 3.77 high
  // at x 2.6. A higher wall would come through the roof.
  drawWall(b, 'cryptWall', [-2.6, 0], [-2.6, -5.6], 0.25, 3.6);
  drawWall(b, 'cryptWall', [2.6, -5.6], [2.6, 0], 0.25, 3.6);
  for (const yaw of [0, Math.PI]) {
    b.within([0, 0, 0], yaw, () => {
      // Half a turn negates z, so the limits are swapped and negated for the second slope. 6 and
      // -0.7 become -6 and 0.7 again, and both halves end at the same gables.
      const [near, far] = yaw === 0 ? [0.7, -6] : [6, -0.7];
      b.face('slate', [
        [3.1, 3.5, far],
        [3.1, 3.5, near],
        [0, 5.2, near],
        [0, 5.2, far],
      ]);
      // The flat ceiling under this half of the roof. Its corners go round the other way from the
      // slope's, so it is seen from below.
      b.face('ashlar', [
        [3.1, 3.5, near],
        [3.1, 3.5, far],
        [0, 3.5, far],
        [0, 3.5, near],
      ]);
    });
  }
  for (const [z, flip] of [
    [0.7, false],
    [-6, true],
  ] as const) {
    const corners: Vec3[] = [
      [3.1, 3.5, z],
      [-3.1, 3.5, z],
      [0, 5.2, z],
    ];
    // The south gable needs the opposite corner order to face outwards. Reversing in place is
    // harmless, as the array is made anew in each pass.
    b.face('ashlar', flip ? corners.reverse() : corners);
  }
  for (const x of [-2.5, 2.5]) drawColumn(b, 'ashlar', [x, 0.6], 0.25, 3.5, 0.22);
}

/**
 * The two sizes must stay above the table, which reads them while the module loads. The function
 * works reads SHAFT only when it is called, so it may stand earlier.
 */
const SHAFT = { width: 2, height: 2.6, arched: false } as const;
const MOUTH = { width: 2.6, height: 3, arched: true } as const;

/**
 * The hills and the laboratory have their threshold at 0.5, the height at which portalFrame starts
 * its opening. Spreading the same size into the entry that hill draws with keeps the two equal.
 */
export const ENTRANCES = {
  caveMouth: { draw: hill('caveRock', 'caveRock', 'darkness', MOUTH, 3), at: [0, 0.5, FRAME_Z], ...MOUTH },
  mineShaft: { draw: hill('caveRock', 'beam', 'darkness', SHAFT, 5), at: [0, 0.5, FRAME_Z], ...SHAFT },
  barrow: { draw: hill('leaves', 'mossyStone', 'doorIron', SHAFT, 7), at: [0, 0.5, FRAME_Z], ...SHAFT },
  laboratory: { draw: works, at: [0, 0.5, FRAME_Z], ...SHAFT },
  volcano: { draw: hill('lava', 'caveRock', 'darkness', MOUTH, 4), at: [0, 0.5, FRAME_Z], ...MOUTH },
  nest: { draw: hill('hive', 'caveRock', 'darkness', MOUTH, 8), at: [0, 0.5, FRAME_Z], ...MOUTH },
  ruinedGate: { draw: ruinedGate, at: [0, 0, 0], width: 2, height: 2.8 },
  castleGate: { draw: castleGate, at: [0, 0, 0], width: 2.8, height: 3.4 },
  crypt: { draw: crypt, at: [0, 0.25, 0], width: 1.6, height: 2.5 },
} as const satisfies Record<string, Entrance>;
/**
 * The names stay exact because the table is checked with satisfies; a plain Record annotation
 * would widen them to string.
 */
export type EntranceName = keyof typeof ENTRANCES;
