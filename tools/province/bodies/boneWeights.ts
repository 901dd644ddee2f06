/** Bone weights of a vertex. */

import { clamp, mix, smoothstep } from '../../../src/core/maths/scalar';
import type { Vec3 } from '../../../src/core/units';
import type { Frame } from '../art/solids/frame';
import { type BoneName, boneAt, RESTING } from './skeleton';

/** Up to four bones, strongest first. The weights add up to 255. */
export type BoneWeights = readonly (readonly [bone: number, share: number])[];
export type WeightsAt = (point: Vec3) => BoneWeights;

/**
 * Must match the four bone slots per vertex that mesh consumers read.
 */
const MAX_BONES = 4;
const WHOLE = 255;

type Weights = Partial<Record<BoneName, number>>;

/**
 * Drops tiny weights, keeps the strongest and scales them to bytes, so callers need not pass a
 * total of 1. At least one weight must exceed 0.01, because the first entry is used without a
 * check.
 */
function settled(weights: Weights): BoneWeights {
  const strongest = Object.entries(weights)
    .filter(([, weight]) => weight > 0.01)
    .sort(([, a], [, b]) => b - a)
    .slice(0, MAX_BONES);
  const sum = strongest.reduce((all, [, weight]) => all + weight, 0);
  let left = WHOLE;
  const shares = strongest.map(([name, weight]): [number, number] => {
    const share = Math.round((weight / sum) * WHOLE);
    left -= share;
    return [boneAt(name as BoneName), share];
  });
  // Rounding can miss 255 by a little, and the strongest bone absorbs the difference. Weights
  // 0.46, 0.37 and 0.17 round to 117, 94 and 43, which is 254, so the first becomes 118.
  shares[0]![1] += left;
  return shares;
}

/** All weight on one bone. */
export const singleBone = (bone: BoneName): WeightsAt => {
  // Computed once; every point gets this same array, so it must not be changed.
  const alone = settled({ [bone]: 1 });
  return () => alone;
};

/** Distance along the bone from its joint, and distance from its axis. */
function beside({ origin, y }: Frame, [px, py, pz]: Vec3): [along: number, aside: number] {
  const [dx, dy, dz] = [px - origin[0], py - origin[1], pz - origin[2]];
  // The bone runs along its negative y axis, hence the minus: positive means beyond the joint,
  // negative before it. The distance aside follows from Pythagoras, and the lower limit of 0
  // absorbs rounding errors on the axis.
  const along = -(dx * y[0] + dy * y[1] + dz * y[2]);
  return [along, Math.sqrt(Math.max(0, dx * dx + dy * dy + dz * dz - along * along))];
}

const heightOf = (name: BoneName): number => RESTING[name].origin[1];

/** The trunk bends softly at every joint of the spine. */
function spine(y: number): Weights {
  const above = (name: BoneName, soft: number) => smoothstep(heightOf(name) - soft, heightOf(name) + soft, y);
  const waist = above('waist', 0.075);
  const chest = above('chest', 0.085);
  const neck = smoothstep(heightOf('neck') - 0.02, heightOf('neck') + 0.05, y);
  const head = smoothstep(heightOf('head') - 0.035, heightOf('head') + 0.03, y);
  // Each joint splits what the joint below passed on, so the total is exactly 1. With waist 1,
  // chest 0.5 and neck 0, waist and chest get half each.
  return {
    hips: 1 - waist,
    waist: waist * (1 - chest),
    chest: waist * chest * (1 - neck),
    neck: waist * chest * neck * (1 - head),
    head: waist * chest * neck * head,
  };
}

/** Weights for the body and tight clothes. */
export const bodyWeights: WeightsAt = (point) => {
  const side = point[0] > 0 ? 'left' : 'right';
  const weights: Weights = spine(point[1]);
  // Hands over a share of the existing weights to other bones. The total stays 1 as long as
  // `bones` adds up to 1: at share 0.25, hips 1 becomes 0.75 and the new bones receive 0.25.
  const carry = (bones: Weights, share: number) => {
    for (const name of Object.keys(weights) as BoneName[]) weights[name]! *= 1 - share;
    for (const name of Object.keys(bones) as BoneName[])
      weights[name] = (weights[name] ?? 0) + bones[name]! * share;
  };
  const [arm, off] = beside(RESTING[`${side}UpperArm`], point);
  // Near the shoulder, the ribs are very close to the arm.
  const near = 0.09 + clamp(arm - 0.1, 0, 0.35) * 0.4;
  const armShare = smoothstep(-0.055, 0.06, arm) * (1 - smoothstep(near, near + 0.05, off));
  if (armShare > 0) {
    const elbow = smoothstep(-0.035, 0.035, beside(RESTING[`${side}Forearm`], point)[0]);
    const wrist = smoothstep(-0.022, 0.018, beside(RESTING[`${side}Hand`], point)[0]);
    carry(
      {
        [`${side}UpperArm`]: 1 - elbow,
        [`${side}Forearm`]: elbow * (1 - wrist),
        [`${side}Hand`]: elbow * wrist,
      },
      armShare,
    );
  }
  // Skipped for hands, which hang at the height of the hips.
  else if (point[1] < heightOf('waist')) carry(legShares(point), smoothstep(-0.045, 0.11, legAt(point)));
  return settled(weights);
};

const legAt = (point: Vec3): number => beside(RESTING[point[0] > 0 ? 'leftThigh' : 'rightThigh'], point)[0];

function legShares(point: Vec3): Weights {
  // Blends both legs across 4 centimetres at the middle; a hard switch would tear the mesh between
  // the thighs.
  const left = smoothstep(-0.02, 0.02, point[0]);
  const side = point[0] > 0 ? 'left' : 'right';
  const knee = smoothstep(-0.045, 0.045, beside(RESTING[`${side}Shin`], point)[0]);
  // Adding part of z makes points in front of the ankle turn into foot sooner than those at the
  // heel.
  const ankle = smoothstep(-0.03, 0.03, beside(RESTING[`${side}Foot`], point)[0] + point[2] * 0.4);
  return {
    leftThigh: left * (1 - knee),
    rightThigh: (1 - left) * (1 - knee),
    leftShin: left * knee * (1 - ankle),
    rightShin: (1 - left) * knee * (1 - ankle),
    leftFoot: left * knee * ankle,
    rightFoot: (1 - left) * knee * ankle,
  };
}

/** Shoulder plates follow the arm only partly. */
export const shoulderWeights: WeightsAt = ([x]) =>
  settled({ chest: 0.45, [x > 0 ? 'leftUpperArm' : 'rightUpperArm']: 0.55 });

/** Skirts follow both legs, with a soft transition between them. */
export const skirtWeights: WeightsAt = (point) => {
  const hips = heightOf('hips');
  // The edges are given high to low, so the result grows downwards: 0 above the hips, full 16
  // centimetres below. The factor 0.94 leaves the hips a small hold on the cloth.
  const follows = smoothstep(hips + 0.04, hips - 0.16, point[1]) * 0.94;
  const left = smoothstep(-0.11, 0.11, point[0]);
  const knee = smoothstep(0.12, -0.28, point[1] - heightOf('leftShin')) * 0.8;
  const waist = smoothstep(heightOf('waist') - 0.06, heightOf('waist') + 0.09, point[1]);
  return settled({
    waist,
    hips: (1 - waist) * (1 - follows),
    leftThigh: (1 - waist) * follows * left * (1 - knee),
    rightThigh: (1 - waist) * follows * (1 - left) * (1 - knee),
    leftShin: (1 - waist) * follows * left * knee,
    rightShin: (1 - waist) * follows * (1 - left) * knee,
  });
};

/** Cloaks hang from the shoulders. Below the hips the legs push them a little. */
export const cloakWeights: WeightsAt = (point) => {
  const below = smoothstep(heightOf('hips') + 0.1, heightOf('leftShin') - 0.1, point[1]);
  const left = smoothstep(-0.16, 0.16, point[0]);
  const hang = smoothstep(heightOf('chest') + 0.12, heightOf('hips'), point[1]);
  // Chest and hips share one total, from which the thighs take up to 0.3. At the hem that leaves
  // about 0.04 for the chest and 0.66 for the hips.
  return settled({
    chest: mix(1, 0.06, hang) * (1 - below * 0.3),
    hips: mix(0, 0.94, hang) * (1 - below * 0.3),
    leftThigh: below * 0.3 * left,
    rightThigh: below * 0.3 * (1 - left),
  });
};
