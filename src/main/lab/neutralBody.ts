/** A plain body made of tubes, to try poses and proportions. It stands still with hanging arms until it is posed. */

import { GRAINS, type SkinMesh } from '../../assets/tarnwick/body';
import { RAMP, type Ramp } from '../../core/codes/ramps';
import type { Vec3 } from '../../core/units';

/**
 * Builds the mesh of a standing figure out of closed tubes, each a stack of elliptical rings.
 * `tubesOf` collects the tubes for a look, and `armOf` adds the arms, the only parts that follow
 * the pose. Each arm is laid out hanging straight down and carries a chain of turns, which
 * `neutralBody` applies while it makes the corners. The pose is thus baked into the positions, and
 * another pose needs another mesh. Heights and radii are in metres.
 */
export const HAIR = ['short', 'long', 'none'] as const;

export interface Tone {
  readonly name: string;
  readonly ramp: Ramp;
  readonly shade: number;
}

/** Angles in degrees, distances in centimetres. */
export const POSE_RANGES = {
  'arm pitch': [-180, 60, 0],
  'arm spread': [0, 120, 6],
  elbow: [0, 150, 8],
  'hand roll': [-90, 90, 0],
  'hand pitch': [-90, 90, 0],
  'hand yaw': [-90, 90, 0],
  'sword pitch': [-90, 90, 0],
  'sword forward': [-20, 20, 0],
  'sword up': [-20, 20, 0],
} as const;
/**
 * Each range above holds the minimum, the maximum and the starting value, in this order.
 */
export type PosePart = keyof typeof POSE_RANGES;
export type NeutralPose = Readonly<Record<PosePart, number>>;

export interface NeutralLook {
  readonly tone: Tone;
  readonly hair: (typeof HAIR)[number];
  readonly hasSword: boolean;
}

/** A cross-section of a tube: an ellipse, moved sideways by `x` and forward by `z`. */
type Ring = readonly [height: number, radiusX: number, radiusZ: number, z?: number, x?: number];
type Move = (point: Vec3) => Vec3;

/**
 * Rings must run from the lowest to the highest, because both the normals and the order of the
 * triangle corners are worked out from that direction. Without `move` the tube stays where its
 * rings are, and without `grain` it is smooth.
 */
interface Tube {
  readonly rings: readonly Ring[];
  readonly ramp: Ramp;
  readonly shade: number;
  readonly grain?: (typeof GRAINS)[number];
  readonly move?: Move;
}

const SIDES = 12;
/**
 * Heights of the joints while the arm hangs down. The turns use them as pivots, so they must fit
 * the rings of the arm.
 */
const [SHOULDER, ELBOW, WRIST] = [1.44, 1.2, 0.985];
const ARM_X = 0.215;
const HAND_SIZE = 1;
const THUMB_X = 0.052;
/**
 * Listed from the wrist down, as is the thumb; `handRings` reverses both lists.
 */
const PALM: readonly Ring[] = [
  [0.985, 0.036, 0.038],
  [0.95, 0.052, 0.03],
  [0.905, 0.054, 0.03],
  [0.86, 0.048, 0.026],
  [0.82, 0.036, 0.02],
];
const THUMB: readonly Ring[] = [
  [0.955, 0.016, 0.02, 0.01],
  [0.935, 0.02, 0.024, 0.018],
  [0.912, 0.014, 0.018, 0.014],
];
const TRUNK: readonly Ring[] = [
  [0.86, 0.15, 0.1],
  [0.96, 0.165, 0.115],
  [1.1, 0.13, 0.095],
  [1.3, 0.175, 0.115],
  [1.44, 0.175, 0.09],
  [1.5, 0.06, 0.055],
];
const HEAD: readonly Ring[] = [
  [1.47, 0.05, 0.05],
  [1.56, 0.055, 0.065, 0.01],
  [1.62, 0.075, 0.092, 0.015],
  [1.71, 0.08, 0.1],
  [1.78, 0.05, 0.065],
];
const HAIR_RINGS: Readonly<Record<NeutralLook['hair'], readonly Ring[]>> = {
  none: [],
  short: [
    [1.64, 0.083, 0.085, -0.028],
    [1.72, 0.088, 0.1, -0.014],
    [1.8, 0.05, 0.065],
  ],
  long: [
    [1.44, 0.09, 0.035, -0.08],
    [1.62, 0.09, 0.085, -0.03],
    [1.72, 0.09, 0.102, -0.014],
    [1.8, 0.05, 0.065],
  ],
};
const LEG: readonly Ring[] = [
  [0.06, 0.04, 0.05],
  [0.3, 0.055, 0.06],
  [0.5, 0.055, 0.06],
  [0.88, 0.085, 0.095],
];
const FOOT: readonly Ring[] = [
  [0, 0.045, 0.12, 0.05],
  [0.05, 0.042, 0.1, 0.035],
  [0.09, 0.038, 0.05],
];
/** Lies forward in the right hand, from the pommel to the point. */
const SWORD: readonly Ring[] = [
  [-0.1, 0.014, 0.014],
  [0.07, 0.014, 0.014],
  [0.08, 0.016, 0.09],
  [0.095, 0.016, 0.09],
  [0.1, 0.006, 0.026],
  [0.75, 0.005, 0.02],
  [0.86, 0.002, 0.002],
];

const toRadians = (degrees: number): number => (degrees * Math.PI) / 180;

/** Turns around an axis through a point. */
function turnAt(pivot: Vec3, axis: 0 | 1 | 2, degrees: number): Move {
  const [sin, cos] = [Math.sin(toRadians(degrees)), Math.cos(toRadians(degrees))];
  // The two axes that change, in cyclic order: axis 0 gives 1 and 2, axis 2 gives 0 and 1. Around
  // axis 0, -90 degrees brings a point 1 below the pivot to 1 in front of it, so a negative 'arm
  // pitch' lifts the arm forward.
  const [a, b] = [(axis + 1) % 3, (axis + 2) % 3] as const;
  return (point) => {
    const out: [number, number, number] = [...point];
    const [da, db] = [point[a]! - pivot[a]!, point[b]! - pivot[b]!];
    out[a] = pivot[a]! + da * cos - db * sin;
    out[b] = pivot[b]! + da * sin + db * cos;
    return out;
  };
}

/**
 * Applies the moves from left to right: the first one listed acts on the point first.
 */
const inTurn =
  (...moves: readonly Move[]): Move =>
  (point) =>
    moves.reduce((moved, move) => move(moved), point);

/** `side` is 1 for the left arm, -1 for the right one. */
function armOf(side: 1 | -1, look: NeutralLook, pose: NeutralPose): readonly Tube[] {
  const skin = look.tone;
  const x = side * ARM_X;
  // Pitch comes first, then spread. Multiplying by `side` mirrors the spread, so a positive angle
  // leads away from the body on both sides.
  const shoulder = inTurn(
    turnAt([x, SHOULDER, 0], 0, pose['arm pitch']),
    turnAt([x, SHOULDER, 0], 2, side * pose['arm spread']),
  );
  // The elbow bends while the arm still hangs at rest, and only then does the shoulder carry the
  // result along. That is why the pivot can be a fixed point; in the other order it would have to
  // move with the upper arm.
  const forearm = inTurn(turnAt([x, ELBOW, 0], 0, -pose.elbow), shoulder);
  const wrist: Vec3 = [x, WRIST, 0];
  const hand = inTurn(
    turnAt(wrist, 1, side * pose['hand roll']),
    turnAt(wrist, 0, -pose['hand pitch']),
    turnAt(wrist, 2, side * pose['hand yaw']),
    forearm,
  );
  // Turns the list round and scales it about the wrist height, so that a hand of another size
  // still joins the forearm. `out` shifts the rings away from the body.
  const handRings = (rings: readonly Ring[], out: number) =>
    rings.toReversed().map(([height, radiusX, radiusZ, z = 0]): Ring => {
      const size = HAND_SIZE;
      return [
        WRIST + (height - WRIST) * size,
        radiusX * size,
        radiusZ * size,
        z * size,
        x + side * out * size,
      ];
    });
  // Neighbouring tubes overlap so that no gap opens at a bent joint: the upper arm starts 2 cm
  // below the elbow and the forearm ends 2 cm above it.
  const tubes: Tube[] = [
    {
      ...skin,
      rings: [
        [ELBOW - 0.02, 0.042, 0.044, 0, x],
        [1.34, 0.05, 0.055, 0, x],
        [SHOULDER + 0.03, 0.05, 0.055, 0, x],
      ],
      move: shoulder,
    },
    {
      ...skin,
      rings: [
        [WRIST - 0.01, 0.03, 0.032, 0, x],
        [1.12, 0.042, 0.044, 0, x],
        [ELBOW + 0.02, 0.042, 0.044, 0, x],
      ],
      move: forearm,
    },
    { ...skin, rings: handRings(PALM, 0), move: hand },
    { ...skin, rings: handRings(THUMB, THUMB_X), move: hand },
  ];
  if (side === 1 || !look.hasSword) return tubes;
  const grip: Vec3 = [x, 0.89, 0];
  // Lays the sword forward by swapping height and depth: its tip at height 0.86 comes to lie 0.86
  // in front of the grip, at the grip's height of 0.89. The two offsets are in centimetres, hence
  // the division. Afterwards the sword tilts around the grip and follows the hand.
  const held = inTurn(
    ([px, py, pz]) => [px + x, grip[1] + pz + pose['sword up'] / 100, py + pose['sword forward'] / 100],
    turnAt(grip, 0, -pose['sword pitch']),
    hand,
  );
  return [...tubes, { rings: SWORD, ramp: RAMP.steel, shade: 9, grain: 'metal', move: held }];
}

function tubesOf(look: NeutralLook, pose: NeutralPose): readonly Tube[] {
  const { tone, hair } = look;
  // Gives every ring the same sideways position, so one list serves both legs.
  const sided = (rings: readonly Ring[], x: number): readonly Ring[] =>
    rings.map(([height, radiusX, radiusZ, z = 0]) => [height, radiusX, radiusZ, z, x]);
  return [
    { ...tone, rings: TRUNK },
    { ...tone, rings: HEAD },
    { rings: HAIR_RINGS[hair], ramp: RAMP.wood, shade: 4, grain: 'hair' },
    ...[0.095, -0.095].flatMap((x) => [
      { ...tone, rings: sided(LEG, x) },
      { ...tone, rings: sided(FOOT, x) },
    ]),
    ...armOf(1, look, pose),
    ...armOf(-1, look, pose),
  ];
}

export function neutralBody(look: NeutralLook, pose: NeutralPose): SkinMesh {
  const positions: number[] = [];
  const normals: number[] = [];
  const looks: number[] = [];
  const triangles: number[] = [];
  for (const { rings, ramp, shade, grain = 'smooth', move = (point: Vec3) => point } of tubesOf(look, pose)) {
    // Where the move takes the zero point. Subtracting it from a moved normal removes the shift
    // and leaves only the turn.
    const origin = move([0, 0, 0]);
    const [first, last] = [rings[0], rings.at(-1)];
    // Hair of the kind 'none' has no rings.
    if (!first || !last) continue;
    // Points at both ends close the tube.
    const closed: readonly Ring[] = [
      [first[0], 0, 0, first[3] ?? 0, first[4] ?? 0],
      ...rings,
      [last[0], 0, 0, last[3] ?? 0, last[4] ?? 0],
    ];
    for (const [at, [height, radiusX, radiusZ, z = 0, x = 0]] of closed.entries()) {
      // An end has only one neighbour and stands in for the other itself.
      const [below, above] = [closed[at - 1] ?? closed[at]!, closed[at + 1] ?? closed[at]!];
      // The normal follows the slope between the neighbouring rings. For the trunk at 1.1 these
      // are 0.34 apart in height and the radius grows by 0.01, so the normal points outwards and
      // very slightly down. At a closing point the height does not change, which turns the normal
      // straight down or up.
      const [out, up] = [above[0] - below[0], below[1] - above[1]];
      const long = Math.hypot(out, up) || 1;
      // Runs one step past the last side, so the first corner of a ring is repeated at its end: 13
      // corners for 12 sides.
      for (let side = 0; side <= SIDES; side++) {
        const turn = (side / SIDES) * Math.PI * 2;
        const [cos, sin] = [Math.cos(turn), Math.sin(turn)];
        positions.push(...move([x + cos * radiusX, height, z + sin * radiusZ]));
        const normal = move([(cos * out) / long, up / long, (sin * out) / long]);
        normals.push(...normal.map((part, axis) => part - origin[axis]!));
        // Four bytes for each corner. Ramp and grain share the first one, and the shade must stay
        // below 16 to fit the second: 12 becomes 192.
        looks.push(ramp + 16 * GRAINS.indexOf(grain), shade * 16, 255, grain === 'metal' ? 150 : 0);
        // The lowest ring has nothing beneath it, and the repeated corner only ends the side
        // before it.
        if (at === 0 || side === SIDES) continue;
        // `here + 1` is pushed in the next round of the loop. `under` is the same corner one ring
        // lower, 13 places back.
        const here = positions.length / 3 - 1;
        const under = here - SIDES - 1;
        triangles.push(here, here + 1, under, under, here + 1, under + 1);
      }
    }
  }
  const corners = positions.length / 3;
  // Every corner hangs fully on bone 0: only the first of its four shares is set. Indices have 16
  // bits, which is ample: long hair and a sword make 96 rings of 13 corners, 1248 in all.
  return {
    positions: Float32Array.from(positions),
    normals: Float32Array.from(normals),
    looks: Uint8Array.from(looks),
    bones: new Uint8Array(corners * 4),
    shares: Uint8Array.from({ length: corners * 4 }, (_, at) => (at % 4 === 0 ? 255 : 0)),
    triangles: Uint16Array.from(triangles),
  };
}
