/** The horse that players ride: a mesh made from the solids of its sprite, with its own bones and gaits. */

import type { Clip, Mount, Skeleton, SkinMesh } from '../../../src/assets/tarnwick/body';
import { clamp, mix, smoothstep } from '../../../src/core/maths/scalar';
import type { Vec3 } from '../../../src/core/units';
import { HORSE } from '../art/figures/animals';
import { restingBeast } from '../art/figures/beast';
import { cloth } from '../art/figures/materials';
import { RAMP } from '../art/palette';
import { Frame } from '../art/solids/frame';
import { ball } from '../art/solids/solid';
import type { BoneWeights } from './boneWeights';
import { toSkinMesh } from './skinMesh';
import { meshParts } from './surfaces/meshParts';

const { model, joints } = restingBeast(HORSE);
const middle: Vec3 = [0, (joints.hips[1] + joints.shoulders[1]) / 2, 0];

interface Joint {
  readonly name: string;
  readonly parent: number;
  readonly at: Vec3;
  /** End point and thickness, which determine the vertices that belong to this bone. */
  readonly end: Vec3;
  readonly thick: number;
}

const LEGS = ['frontLeft', 'frontRight', 'hindLeft', 'hindRight'] as const;
const [TRUNK, NECK, _HEAD, _TAIL, FIRST_LEG] = [0, 1, 2, 3, 4];
const away = ([x, y, z]: Vec3, by: Vec3): Vec3 => [x + by[0], y + by[1], z + by[2]];

const JOINTS: readonly Joint[] = [
  { name: 'trunk', parent: -1, at: middle, end: middle, thick: 0 },
  { name: 'neck', parent: TRUNK, at: joints.neck, end: joints.head, thick: 0.13 },
  { name: 'head', parent: NECK, at: joints.head, end: away(joints.head, [0, -0.14, 0.34]), thick: 0.12 },
  { name: 'tail', parent: TRUNK, at: joints.tail, end: away(joints.tail, [0, -0.62, -0.25]), thick: 0.06 },
  ...joints.legs.flatMap(([root, knee, foot], leg): Joint[] => [
    { name: `${LEGS[leg]}Upper`, parent: TRUNK, at: root, end: knee, thick: 0.09 },
    { name: `${LEGS[leg]}Lower`, parent: FIRST_LEG + leg * 2, at: knee, end: foot, thick: 0.06 },
  ]),
];

const skeleton: Skeleton = {
  bones: JOINTS.map(({ name, parent, at }) => {
    const [x, y, z] = JOINTS[parent]?.at ?? [0, 0, 0];
    return { name, parent, position: [at[0] - x, at[1] - y, at[2] - z], turn: [0, 0, 0, 1] };
  }),
};

// --- Bone weights

/** Width of the transition between two bones, in metres. */
const SOFT = 0.035;

/** Distance from the surface of a capsule between two points. */
function beside([px, py, pz]: Vec3, from: Vec3, to: Vec3, thick: number): number {
  const way = [to[0] - from[0], to[1] - from[1], to[2] - from[2]] as const;
  const [x, y, z] = [px - from[0], py - from[1], pz - from[2]];
  const long = way[0] ** 2 + way[1] ** 2 + way[2] ** 2 || 1;
  const share = clamp((x * way[0] + y * way[1] + z * way[2]) / long, 0, 1);
  return Math.hypot(x - way[0] * share, y - way[1] * share, z - way[2] * share) - thick;
}

function sharesAt(point: Vec3): BoneWeights {
  const apart = JOINTS.map(({ at, end, thick }, bone) =>
    bone === TRUNK
      ? beside(point, joints.hips, joints.shoulders, HORSE.belly * 0.85)
      : beside(point, at, end, thick),
  );
  const nearest = Math.min(...apart);
  const strongest = apart
    .map((metres, bone) => [bone, Math.exp((nearest - metres) / SOFT)] as const)
    .filter(([, weight]) => weight > 0.02)
    .sort(([, a], [, b]) => b - a)
    .slice(0, 4);
  const sum = strongest.reduce((all, [, weight]) => all + weight, 0);
  const shares = strongest.map(([bone, weight]): [number, number] => [
    bone,
    Math.round((weight / sum) * 255),
  ]);
  shares[0]![1] += 255 - shares.reduce((all, [, share]) => all + share, 0);
  return shares;
}

// --- Gaits

interface HorseGait {
  readonly seconds: number;
  /** Metres per second. */
  readonly pace: number;
  /** Fraction of the time that a hoof is on the ground, and when each one comes down. */
  readonly grounded: number;
  readonly falls: readonly [number, number, number, number];
  readonly lift: number;
  /** Metres by which the trunk is lowered, so that the legs can reach out, and by which it moves up and down. */
  readonly low: number;
  readonly bounce: number;
  /** Radians by which the trunk rocks and the head nods. */
  readonly rocks: number;
  readonly nods: number;
}

const MOMENTS = 31;

/** Offset from the hoof's resting position: forward, and above the ground. */
function hoofAt(gait: HorseGait, share: number): [ahead: number, up: number] {
  const reach = (gait.pace * gait.seconds * gait.grounded) / 2;
  if (share < gait.grounded) return [reach * (1 - (2 * share) / gait.grounded), 0];
  const done = (share - gait.grounded) / (1 - gait.grounded);
  return [mix(-reach, reach, smoothstep(0, 1, done)), Math.sin(done * Math.PI) * gait.lift];
}

const tilt = (radians: number): readonly number[] => [Math.sin(radians / 2), 0, 0, Math.cos(radians / 2)];
/** Forward angle of a line between two points; 0 is straight down. */
const leanOf = (from: Vec3, to: Vec3): number => Math.atan2(to[2] - from[2], from[1] - to[1]);

/** Angles of both halves of a leg that bring the hoof to its position. Knees bend forwards, hocks backwards. */
function legTurns(leg: number, trunk: Frame, hoof: Vec3): [upper: number, lower: number] {
  const [root, knee, foot] = joints.legs[leg]!;
  const lengthOf = (a: Vec3, b: Vec3) => Math.hypot(a[1] - b[1], a[2] - b[2]);
  const [upper, lower] = [lengthOf(root, knee), lengthOf(knee, foot)];
  const from = trunk.point(root[0], root[1] - middle[1], root[2]);
  const far = clamp(lengthOf(from, hoof), Math.abs(upper - lower) + 0.01, upper + lower - 0.001);
  const bend = Math.acos(clamp((upper * upper + far * far - lower * lower) / (2 * upper * far), -1, 1));
  const thigh = leanOf(from, hoof) + (leg < 2 ? bend : -bend);
  const joint: Vec3 = [0, from[1] - Math.cos(thigh) * upper, from[2] + Math.sin(thigh) * upper];
  return [leanOf(root, knee) - thigh, leanOf(knee, foot) - leanOf(joint, hoof)];
}

function moment(gait: HorseGait | null, share: number): { turns: readonly number[]; place: Vec3 } {
  const cycle = share * Math.PI * 2;
  const rocks = gait ? Math.sin(cycle) * gait.rocks : 0;
  const rise = gait ? Math.cos(cycle * 2) * gait.bounce - gait.low : Math.sin(cycle) * 0.004 - 0.004;
  const place: Vec3 = [0, middle[1] + rise, 0];
  const trunk = new Frame(place).pitch(rocks);
  const nods = gait ? Math.sin(cycle * 2 + 0.6) * gait.nods : Math.sin(cycle) * 0.05;
  const legs = joints.legs.flatMap(([, , foot], leg) => {
    const [ahead, up] = gait ? hoofAt(gait, (share + 1 - gait.falls[leg]!) % 1) : [0, 0];
    const [upper, lower] = legTurns(leg, trunk, [0, foot[1] + up, foot[2] + ahead]);
    return [tilt(upper - rocks), tilt(lower - upper)];
  });
  const tail = gait ? -0.1 - gait.rocks * 4 : Math.sin(cycle) * 0.08;
  const turns = [tilt(rocks), tilt(nods - rocks * 0.5), tilt(-nods * 0.6), tilt(tail), ...legs].flat();
  return { turns, place };
}

function clip(name: string, seconds: number, gait: HorseGait | null): Clip {
  const moments = Array.from({ length: MOMENTS }, (_, at) => moment(gait, at / (MOMENTS - 1)));
  return {
    name,
    seconds,
    repeats: true,
    pace: gait?.pace ?? 0,
    moments: MOMENTS,
    turns: Float32Array.from(moments.flatMap(({ turns }) => turns)),
    places: Float32Array.from(moments.flatMap(({ place }) => place)),
  };
}
const gait = (name: string, how: HorseGait): Clip => clip(name, how.seconds, how);

const clips = [
  clip('idle', 4, null),
  gait('walk', {
    seconds: 0.86,
    pace: 1.6,
    grounded: 0.5,
    falls: [0.25, 0.75, 0, 0.5],
    lift: 0.12,
    low: 0.055,
    bounce: 0.012,
    rocks: 0.015,
    nods: 0.05,
  }),
  gait('trot', {
    seconds: 0.6,
    pace: 3.75,
    grounded: 0.32,
    falls: [0.5, 0, 0, 0.5],
    lift: 0.2,
    low: 0.085,
    bounce: 0.02,
    rocks: 0.01,
    nods: 0.03,
  }),
  gait('gallop', {
    seconds: 0.46,
    pace: 8.5,
    grounded: 0.2,
    falls: [0.42, 0.55, 0, 0.12],
    lift: 0.3,
    low: 0.1,
    bounce: 0.02,
    rocks: 0.05,
    nods: 0.09,
  }),
];

const SADDLE = ball(new Frame([0, HORSE.shoulder + 0.02, 0.08]), [0.2, 0.08, 0.27], cloth(RAMP.wood, 4));
/** On the sprites, eyes are just dots. */
const EYES = (model.marks ?? []).map(({ at, ramp, tone }) =>
  ball(new Frame(at), [0.016, 0.018, 0.018], { ramp, tone }),
);

export const HORSE_MOVES: Omit<Mount, 'mesh'> = {
  skeleton,
  clips: new Map(clips.map((one) => [one.name, one])),
};
export const horseMesh = (): SkinMesh =>
  toSkinMesh(meshParts([...model.parts, SADDLE, ...EYES], { within: 0.003 }), sharesAt);
