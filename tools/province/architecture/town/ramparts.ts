/**
 * City walls with a walk on top. Drawn from west to east along z = 0, with the outer side in the south. That line is
 * the middle of the wall.
 */

import { CITY_GATE_LEAF } from '../../../../src/core/codes/models';
import type { Vec3 } from '../../../../src/core/units';
import type { Surface } from '../../catalogue';
import { drawBattlements, drawTower } from '../houses/landmarks';
import type { MeshBuilder } from '../kit/mesh';
import { drawPanel, type Opening } from '../kit/panel';
import { drawBox, drawStairs } from '../kit/shapes';
import type { ModelStore, Stage } from '../stage';

const WALL: Surface = 'castleStone';
/**
 * Half the wall's thickness: it reaches from z = -1.6 to z = 1.6.
 */
const HALF = 1.6;
/**
 * The wall starts below y = 0, so its lower edge is sunk into level ground.
 */
const FOOT = -0.8;
/** Height of the walk. */
const WALK = 6;
const PARAPET = 1;
/**
 * Shared by the opening and the leaves, so that a change of size keeps them fitting.
 */
const GATE = { width: 4.8, height: 4.3 } as const;
/**
 * Half a bastion's width. It is also the half width of the gap in the outer parapet.
 */
const BASTION = 3.4;

/**
 * All values are x in the wall's own coordinates, not distances from `from`. `from` must be less
 * than `to`.
 */
export interface Rampart {
  readonly from: number;
  readonly to: number;
  /** x of the middle of each bastion; `gate` is the gate's. */
  readonly bastions?: readonly number[];
  readonly gate?: number;
  /** x at which stairs begin. They rise eastwards on the inner side. */
  readonly stairs?: number;
}

/**
 * The run of the steps alone. A landing of 1.6 follows, so stairs beginning at 4 end at 15.2 and
 * need that much wall.
 */
const STAIRS_LENGTH = 9.6;
const STAIRS_WIDTH = 1.5;

export function drawRampart(b: MeshBuilder, wall: Rampart): void {
  const { from, to } = wall;
  // The panel measures from its own lower left corner, so `from` is subtracted and -FOOT lifts the
  // sill to y = 0. With `from` -51.2 and the gate at 0, `left` is 48.8.
  const gate: Opening[] =
    wall.gate === undefined
      ? []
      : [
          {
            left: wall.gate - GATE.width / 2 - from,
            bottom: -FOOT,
            ...GATE,
            depth: 2 * HALF,
            frame: 'ashlar',
          },
        ];
  drawPanel(b, {
    surface: WALL,
    origin: [from, FOOT, -HALF],
    right: [1, 0, 0],
    up: [0, 1, 0],
    width: to - from,
    height: WALK - FOOT,
    openings: gate,
  });
  // The inner face runs from east to west, so the opening's `left` is mirrored to stay opposite
  // the outer one. The depth is 0 because the outer opening already spans the whole thickness.
  drawPanel(b, {
    surface: WALL,
    origin: [to, FOOT, HALF],
    right: [-1, 0, 0],
    up: [0, 1, 0],
    width: to - from,
    height: WALK - FOOT,
    openings: gate.map((hole) => ({ ...hole, left: to - from - hole.left - hole.width, depth: 0 })),
  });
  b.face('flagstones', [
    [from, WALK, -HALF],
    [to, WALK, -HALF],
    [to, WALK, HALF],
    [from, WALK, HALF],
  ]);
  // The outer parapet has gaps for the bastions, the inner one for the stairs.
  const gaps = (wall.bastions ?? []).map((x) => [x - BASTION, x + BASTION] as const);
  // With a wall from -51.2 to 51.2 and bastions at -25.6 and 25.6, the pieces are -51.2 to -29,
  // -22.2 to 22.2 and 29 to 51.2.
  for (const [x0, x1] of between(from, to, gaps)) {
    drawBox(b, WALL, [x0, WALK, -HALF - 0.1], [x1, WALK + PARAPET, -HALF + 0.5]);
    drawBattlements(b, WALL, [x0, x1], WALK + PARAPET, [-HALF - 0.1, -HALF + 0.5]);
  }
  // Only the landing needs a gap. Beside the rising steps the inner parapet stays closed.
  const top =
    wall.stairs === undefined
      ? []
      : [[wall.stairs + STAIRS_LENGTH, wall.stairs + STAIRS_LENGTH + 1.6] as const];
  for (const [x0, x1] of between(from, to, top)) {
    drawBox(b, WALL, [x0, WALK, HALF - 0.3], [x1, WALK + 0.9, HALF], { hidden: ['bottom'] });
  }
  for (const x of wall.bastions ?? []) drawBastion(b, x);
  if (wall.gate !== undefined) {
    for (const side of [-1, 1]) {
      drawTower(b, WALL, [wall.gate + side * 5, -3.6], 2.3, 10.5, 'slate');
      // As near to the tower as its sloping wall allows.
      drawBanner(b, wall.gate + side * 5, -5.73);
    }
  }
  if (wall.stairs !== undefined) drawWallStairs(b, wall.stairs);
}

/** A long banner in front of a gate's tower, on a pole. */
function drawBanner(b: MeshBuilder, x: number, z: number): void {
  drawBox(b, 'woodDark', [x - 0.8, 8.3, z - 0.05], [x + 0.8, 8.38, z + 0.03]);
  // The smaller cloth hangs 0.03 further out, so the two surfaces do not lie in one plane. Each
  // ends in a point 0.5 below its `foot`.
  for (const [surface, half, out, foot] of [
    ['clothRed', 0.62, 0, 4.3],
    ['tapestryRed', 0.46, 0.03, 4.7],
  ] as const) {
    b.face(surface, [
      [x - half, foot, z - 0.1 - out],
      [x, foot - 0.5, z - 0.1 - out],
      [x + half, foot, z - 0.1 - out],
      [x + half, 8.3, z - out],
      [x - half, 8.3, z - out],
    ]);
  }
}

/** The parts of a range between the gaps. */
function between(from: number, to: number, gaps: readonly (readonly [number, number])[]): [number, number][] {
  // Gaps are sorted in a copy, leaving the caller's list as it was. They may touch but must not
  // contain one another, since `at` takes the end of the latest one. A gap at either end of the
  // range leaves no empty piece there.
  const result: [number, number][] = [];
  let at = from;
  for (const [start, end] of [...gaps].sort((a, b) => a[0] - b[0])) {
    if (start > at) result.push([at, start]);
    at = end;
  }
  if (at < to) result.push([at, to]);
  return result;
}

/** A tower that is open towards the walk, with its floor at the same height. */
function drawBastion(b: MeshBuilder, x: number): void {
  // Runs from west to east around the outer side, beginning and ending on the wall's outer face.
  // The side between the last point and the first gets no wall, which leaves the tower open to the
  // walk.
  const outline: readonly (readonly [number, number])[] = [
    [x - BASTION, -HALF],
    [x - BASTION, -HALF - 2],
    [x - BASTION * 0.5, -HALF - 4],
    [x + BASTION * 0.5, -HALF - 4],
    [x + BASTION, -HALF - 2],
    [x + BASTION, -HALF],
  ];
  // Shrinks the outline towards x and towards the wall's outer face, so the end points stay on
  // that face. The front moves from z = -5.6 to -5.08, which makes the parapet about half a unit
  // thick.
  const inner = outline.map(([px, pz]) => [x + (px - x) * 0.86, -HALF + (pz + HALF) * 0.87] as const);
  const high = WALK + PARAPET;
  for (let i = 1; i < outline.length; i++) {
    const [a, c] = [outline[i - 1]!, outline[i]!];
    const [d, e] = [inner[i - 1]!, inner[i]!];
    b.face(WALL, [
      [a[0], FOOT, a[1]],
      [c[0], FOOT, c[1]],
      [c[0], high, c[1]],
      [a[0], high, a[1]],
    ]);
    // The inner face takes its points in the opposite direction to the outer one, because it is
    // seen from the other side. It starts at the walk, not at the foot.
    b.face(WALL, [
      [e[0], WALK, e[1]],
      [d[0], WALK, d[1]],
      [d[0], high, d[1]],
      [e[0], high, e[1]],
    ]);
    b.face(WALL, [
      [a[0], high, a[1]],
      [c[0], high, c[1]],
      [e[0], high, e[1]],
      [d[0], high, d[1]],
    ]);
    // Turns the local x axis along the edge. The front edge runs due east, so atan2 gives a
    // quarter turn and the yaw becomes 0. The merlon is then centred on the edge and covers 60
    // percent of it.
    const yaw = Math.atan2(c[0] - a[0], c[1] - a[1]) - Math.PI / 2;
    const length = Math.hypot(c[0] - a[0], c[1] - a[1]);
    b.within([(a[0] + c[0]) / 2, 0, (a[1] + c[1]) / 2], yaw, () => {
      drawBox(b, WALL, [-length * 0.3, high, 0], [length * 0.3, high + 0.85, 0.45], { hidden: ['bottom'] });
    });
  }
  for (const end of [0, outline.length - 1]) {
    // The ends of the parapet, where it meets the wall.
    const [a, d] = [outline[end]!, inner[end]!];
    const corners: Vec3[] = [
      [a[0], WALK, a[1]],
      [d[0], WALK, d[1]],
      [d[0], high, d[1]],
      [a[0], high, a[1]],
    ];
    // The two ends mirror each other, so one needs its points reversed to face the right way.
    b.face(WALL, end === 0 ? corners.reverse() : corners);
  }
  b.face(
    'flagstones',
    [...outline]
      .reverse()
      .map(([px, pz]): Vec3 => [px, WALK, pz])
      .reverse(),
  );
}

function drawWallStairs(b: MeshBuilder, at: number): void {
  const end = at + STAIRS_LENGTH;
  // The quarter turn points the stairs' own z axis east. Half their width is added to HALF so that
  // they stand against the inner face without entering it.
  b.within([at, 0, HALF + STAIRS_WIDTH / 2], Math.PI / 2, () => {
    drawStairs(b, 'flagstones', -STAIRS_WIDTH / 2, STAIRS_WIDTH / 2, WALK, STAIRS_LENGTH, { sides: WALL });
  });
  drawBox(b, WALL, [end, -0.4, HALF], [end + 1.6, WALK, HALF + STAIRS_WIDTH], {
    hidden: ['bottom', 'south'],
    top: 'flagstones',
  });
}

/** The gate's two leaves, which open inwards. */
export function hangCityGate(stage: Stage, x: number): void {
  // `x` is the middle of the gate. The hinges are half its width to either side, the eastern leaf
  // is turned round to reach back west, and the opposite swings take both leaves to the same side
  // of the wall.
  const half = GATE.width / 2;
  const leaf = cityGateLeaf(stage.store);
  for (const side of [-1, 1]) {
    stage.door({
      modelId: leaf,
      hinge: [x + side * half, 0.02, -0.4],
      yaw: side < 0 ? 0 : Math.PI,
      swing: (side * Math.PI) / 2,
      lock: 0,
    });
  }
}

function cityGateLeaf(store: ModelStore): number {
  return store.named(
    'city gate leaf',
    (b) => {
      // Each leaf is 0.02 narrower than half the opening, which leaves a gap of 0.04 where they
      // meet. The pictures cover the two broad sides, so the box leaves those out.
      const [w, h, t] = [GATE.width / 2 - 0.02, GATE.height - 0.04, 0.09];
      drawBox(b, 'beam', [0, 0, -t], [w, h, t], { hidden: ['north', 'south', 'bottom'] });
      b.picture('cityGate', [
        [0, 0, -t],
        [w, 0, -t],
        [w, h, -t],
        [0, h, -t],
      ]);
      b.picture('cityGate', [
        [w, 0, t],
        [0, 0, t],
        [0, h, t],
        [w, h, t],
      ]);
    },
    CITY_GATE_LEAF,
  );
}
