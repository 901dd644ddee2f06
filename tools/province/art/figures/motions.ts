/** Poses of everyone who walks upright: standing, walking, striking, hurt, dead and sitting. */

import { FIGURE_POSES, type FigurePose } from '../../../../src/core/codes/textures';
import { mix } from '../../../../src/core/maths/scalar';
import type { LimbPose, Pose } from './body';

/** Individual posture. Everything else is common to all. */
export interface Bearing {
  /** How the right arm attacks. */
  readonly fights: 'blade' | 'thrust' | 'bow' | 'spell' | 'claws' | 'none';
  /** Distance of the arms from the body. */
  readonly width?: number;
  /**
   * Added to the lean of standing, walking, striking and flinching. The dead and both sitting
   * poses set their own lean and ignore it.
   */
  readonly lean?: number;
  /** Length of the steps. */
  readonly stride?: number;
  /** Both arms hang or reach forward, as for undead. */
  readonly reaching?: boolean;
  /** Fixed positions of the arms. */
  readonly left?: Partial<LimbPose>;
  /**
   * Merged field by field over the resting arm, so a given swing also wins over `reaching`.
   * Walking still swings the arm around this position, while blows, flinching, death and sitting
   * on the floor replace it.
   */
  readonly right?: Partial<LimbPose>;
  /**
   * Defaults to 0.75 at rest and 0.4 for the dead. The blade, thrust and late spell key poses
   * bring their own wrist; bow and claws keep this one.
   */
  readonly wrist?: number;
  /** Never gets up: sits on the floor with the right leg stretched out. */
  readonly onFloor?: boolean;
}

/**
 * The order of arguments matters in all the tables below: swing, then out, then bend.
 */
const limb = (swing: number, out: number, bend: number): LimbPose => ({ swing, out, bend });

/**
 * The base that every pose except death starts from. It sets `calm`, which keeps long weapons
 * upright in the hand, so a pose with a moving weapon has to switch it off again.
 */
function rest(bearing: Bearing): Pose {
  const width = bearing.width ?? 0.14;
  // Reaching arms ignore `width`. The right arm then gets a swing of 0.8 against 1.1 on the left,
  // so the two don't look mirrored.
  const arm = bearing.reaching ? limb(1.1, 0.05, 0.35) : limb(0.02, width, 0.28);
  return {
    calm: true,
    lean: bearing.lean ?? 0,
    leftArm: { ...arm, ...bearing.left },
    rightArm: { ...arm, ...(bearing.reaching ? { swing: 0.8 } : {}), ...bearing.right },
    leftLeg: limb(0.06, 0.07, 0.06),
    rightLeg: limb(-0.04, 0.07, 0.05),
    wrist: bearing.wrist ?? 0.75,
  };
}

/**
 * `share` runs from 0 up to just below 1, and one full sine wave fits into it, so the last frame
 * leads back into the first. At a share of 0.25 breath is 1: the arms move out by 0.025, the body
 * rises by 0.006 and leans back by 0.015.
 */
function standing(bearing: Bearing, share: number): Pose {
  const breath = Math.sin(share * Math.PI * 2);
  const base = rest(bearing);
  const sway = (arm: LimbPose): LimbPose => ({
    ...arm,
    out: arm.out + breath * 0.025,
    bend: arm.bend + breath * 0.03,
  });
  return {
    ...base,
    lean: (base.lean ?? 0) - breath * 0.015,
    bob: breath * 0.006,
    leftArm: sway(base.leftArm),
    rightArm: sway(base.rightArm),
  };
}

/**
 * One cycle is two steps. The legs are half a cycle apart, and each arm runs opposite to the leg
 * on its own side. At a share of 0.25 with a stride of 0.52 the left leg swings to 0.6 and the
 * right one to -0.44, while the left arm goes back by 0.39. The body is lowest at that moment,
 * with the legs spread, and highest when they pass each other.
 */
function walking(bearing: Bearing, share: number): Pose {
  const turn = share * Math.PI * 2;
  const stride = bearing.stride ?? 0.52;
  // The bend is scaled with the stride, so short steps lift the foot less: the knee peaks at 1.25
  // for a stride of 0.52, but at about 0.76 for 0.3.
  const leg = (phase: number): LimbPose =>
    // The knee bends while the foot is off the ground and moves forward.
    limb(Math.sin(phase) * stride + 0.08, 0.04, 0.1 + Math.max(0, Math.cos(phase)) * 1.15 * (stride / 0.52));
  const base = rest(bearing);
  // Reaching arms stay stretched out and don't swing with the steps.
  const swing = (arm: LimbPose, phase: number): LimbPose =>
    bearing.reaching
      ? arm
      : { swing: arm.swing + Math.sin(phase) * stride * 0.75, out: arm.out * 0.8, bend: arm.bend + 0.18 };
  return {
    ...base,
    lean: (base.lean ?? 0) + 0.07,
    twist: Math.sin(turn) * 0.16,
    bob: Math.abs(Math.cos(turn)) * 0.03 - 0.035 * (stride / 0.52),
    leftArm: swing(base.leftArm, turn + Math.PI),
    rightArm: swing(base.rightArm, turn),
    leftLeg: leg(turn),
    rightLeg: leg(turn + Math.PI),
  };
}

/** Key poses of a blow: drawn back, high, coming down, hit, past. */
const BLOWS: Record<Exclude<Bearing['fights'], 'none'>, readonly Partial<Pose>[]> = {
  blade: [
    { rightArm: limb(0.9, 0.5, 1.5), twist: -0.4, lean: -0.06, wrist: -0.3 },
    { rightArm: limb(2.3, 0.35, 1.2), twist: -0.6, lean: -0.12, wrist: -0.2 },
    { rightArm: limb(2.1, 0.1, 0.6), twist: -0.1, lean: 0.08, wrist: 0.2 },
    { rightArm: limb(1.25, -0.15, 0.2), twist: 0.4, lean: 0.28, wrist: 0.9 },
    { rightArm: limb(0.55, -0.4, 0.35), twist: 0.6, lean: 0.3, wrist: 1.1 },
  ],
  thrust: [
    { rightArm: limb(0.2, 0.35, 1.6), twist: -0.4, lean: 0, wrist: 0.1 },
    { rightArm: limb(-0.2, 0.3, 1.7), twist: -0.6, lean: 0.04, wrist: 0.1 },
    { rightArm: limb(0.7, 0.1, 1.2), twist: 0, lean: 0.16, wrist: 0.5 },
    { rightArm: limb(1.4, -0.05, 0.1), twist: 0.45, lean: 0.3, wrist: 1.5 },
    { rightArm: limb(1.1, 0, 0.5), twist: 0.3, lean: 0.2, wrist: 1.2 },
  ],
  bow: [
    { leftArm: limb(0.8, 0.2, 0.3), rightArm: limb(0.8, -0.3, 1.2), twist: 0.1 },
    { leftArm: limb(1.45, 0.15, 0.05), rightArm: limb(1.35, -0.35, 1.1), twist: -0.4 },
    { leftArm: limb(1.5, 0.15, 0.02), rightArm: limb(1.2, 0.3, 2.1), twist: -0.9 },
    { leftArm: limb(1.5, 0.15, 0.02), rightArm: limb(1.2, 0.45, 2.4), twist: -1 },
    { leftArm: limb(1.45, 0.15, 0.05), rightArm: limb(1, 0.7, 1.9), twist: -0.8 },
  ],
  spell: [
    { leftArm: limb(0.6, 0.3, 1.5), rightArm: limb(0.6, 0.3, 1.5), lean: -0.04 },
    { leftArm: limb(1.2, 0.5, 1.5), rightArm: limb(1.2, 0.5, 1.5), lean: -0.14 },
    { leftArm: limb(2.3, 0.4, 0.7), rightArm: limb(2.3, 0.4, 0.7), lean: -0.16 },
    { leftArm: limb(1.6, 0.1, 0.1), rightArm: limb(1.6, 0.1, 0.1), lean: 0.2, wrist: 1.4 },
    { leftArm: limb(1.4, 0.3, 0.3), rightArm: limb(1.4, 0.3, 0.3), lean: 0.14, wrist: 1.3 },
  ],
  claws: [
    { rightArm: limb(1, 0.6, 1.2), leftArm: limb(0.6, 0.4, 1.2), twist: -0.3, lean: 0 },
    { rightArm: limb(2.2, 0.6, 0.8), leftArm: limb(0.8, 0.4, 1.3), twist: -0.5, lean: -0.08 },
    { rightArm: limb(1.7, 0.1, 0.4), leftArm: limb(1.2, 0.5, 1.1), twist: 0.1, lean: 0.2 },
    { rightArm: limb(0.9, -0.3, 0.3), leftArm: limb(2, 0.5, 0.7), twist: 0.5, lean: 0.34 },
    { rightArm: limb(0.6, -0.2, 0.6), leftArm: limb(1, -0.1, 0.3), twist: 0.1, lean: 0.3 },
  ],
};

/**
 * `frame` picks the key pose and must be from 0 to 4, because each kind of blow has five.
 */
function striking(bearing: Bearing, frame: number): Pose {
  const base = rest(bearing);
  // Without an attack, all frames are the same resting pose.
  if (bearing.fights === 'none') return base;
  const blow = BLOWS[bearing.fights][frame]!;
  // Progress of the lunge from 0 to 1. At frame 2 it is 0.5, so the left leg has swung from 0.1 to
  // 0.325 while the body sinks by 0.03.
  const into = frame / 4;
  // The order of the spreads counts. The blow replaces only the fields it names, and `lean` must
  // come after it, or the blow would overwrite the posture instead of adding to it: a lean of 0.1
  // becomes 0.38 at the blade's hit.
  return {
    ...base,
    ...blow,
    calm: false,
    lean: (base.lean ?? 0) + (blow.lean ?? 0),
    leftLeg: limb(mix(0.1, 0.55, into), 0.08, mix(0.1, 0.45, into)),
    rightLeg: limb(mix(-0.05, -0.38, into), 0.1, 0.16),
    bob: mix(0, -0.06, into),
  };
}

function flinching(bearing: Bearing, frame: number): Pose {
  const base = rest(bearing);
  // The first frame recoils fully, later ones hold 0.55 of it: the backward lean goes from 0.36 to
  // about 0.2.
  const back = frame === 0 ? 1 : 0.55;
  return {
    ...base,
    lean: (base.lean ?? 0) - 0.36 * back,
    tip: 0.12 * back,
    nod: 0.5 * back,
    twist: 0.45 * back,
    leftArm: limb(0.9 * back, 0.5, 1.5),
    rightArm: limb(0.3, 0.6 * back + 0.2, 0.9),
    leftLeg: limb(0.3, 0.12, 0.35),
    rightLeg: limb(-0.2, 0.1, 0.3),
    bob: -0.04,
  };
}

/**
 * Setting `fall` does more than lay the body down: the code that places weapons and shields treats
 * any pose with `fall` as one where they were dropped. `calm` stays unset for the same pose.
 */
function dead(bearing: Bearing): Pose {
  return {
    fall: Math.PI / 2,
    lean: -0.08,
    nod: 0.1,
    look: 0.9,
    leftArm: limb(-0.1, 1.15, 0.5),
    rightArm: limb(0.1, 0.75, 0.2),
    leftLeg: limb(0.12, 0.28, 0.5),
    rightLeg: limb(-0.05, 0.16, 0.05),
    wrist: bearing.wrist ?? 0.4,
  };
}

/** Sits on a stool at a table and looks around now and then. */
function sitting(bearing: Bearing, frame: number): Pose {
  const base = rest(bearing);
  // The fixed arm positions are laid over the table posture here, not over the resting arm, so a
  // partial one keeps the remaining values of this line.
  const hand = (arm: Partial<LimbPose> | undefined): LimbPose => ({ ...limb(0.5, 0.1, 1.05), ...arm });
  // Alternates between 0 and 1, so the lean switches between 0.06 and 0.075. The head turns only
  // in frame 2.
  const breath = frame % 2;
  return {
    ...base,
    sits: true,
    bob: -0.385,
    lean: 0.06 + breath * 0.015,
    look: frame === 2 ? 0.45 : 0,
    leftArm: hand(bearing.left),
    rightArm: hand(bearing.right),
    leftLeg: limb(1.42, 0.12, 1.36),
    rightLeg: limb(1.42, 0.12, 1.5),
  };
}

/**
 * The bearing's arm positions have no effect here, since both arms are set anew. The left knee is
 * drawn up with a bend of 2, the right leg lies straight with 0.
 */
function sittingOnFloor(bearing: Bearing, share: number): Pose {
  const breath = Math.sin(share * Math.PI * 2);
  return {
    ...rest(bearing),
    sits: true,
    bob: -0.74,
    lean: -0.08 + breath * 0.015,
    nod: 0.06,
    leftArm: limb(1, 0.12, 0.5 + breath * 0.03),
    rightArm: limb(0.35, 0.3, 0.8 + breath * 0.03),
    leftLeg: limb(2.05, 0.16, 2),
    rightLeg: limb(1.5, 0.2, 0),
  };
}

/**
 * `time` is the share of the loop already passed: with four frames 0, 0.25, 0.5 and 0.75, never 1.
 */
export function posesOf(pose: FigurePose, bearing: Bearing): Pose[] {
  return Array.from({ length: FIGURE_POSES[pose].frames }, (_, frame) => ({
    ...poseAt(pose, bearing, frame),
    time: frame / FIGURE_POSES[pose].frames,
  }));
}

function poseAt(pose: FigurePose, bearing: Bearing, frame: number): Pose {
  // This comes before the switch so that someone on the floor keeps sitting whatever pose is asked
  // for, and only death gets through.
  if (bearing.onFloor && pose !== 'dead') return sittingOnFloor(bearing, frame / FIGURE_POSES[pose].frames);
  switch (pose) {
    case 'stand':
      return standing(bearing, frame / FIGURE_POSES.stand.frames);
    case 'walk':
      return walking(bearing, frame / FIGURE_POSES.walk.frames);
    case 'strike':
      return striking(bearing, frame);
    case 'hurt':
      return flinching(bearing, frame);
    case 'dead':
      return dead(bearing);
    case 'sit':
      return sitting(bearing, frame);
    case 'cast':
      // Casting borrows the spell blow whatever the bearing fights with, even `none`. It skips the
      // first key pose and starts with the raised arms, so frame 0 uses row 1 and frame 3 the last
      // row.
      return striking({ ...bearing, fights: 'spell' }, frame + 1);
  }
}
