/** Walking and running. Feet stay in place while they are on the ground. */

import { clamp, smoothstep } from '../../../../src/core/maths/scalar';
import type { Vec3 } from '../../../../src/core/units';
import { STANDING, type Stance } from './stance';

export interface Gait {
  /** Duration of two steps. */
  readonly seconds: number;
  /** Metres per second. */
  readonly pace: number;
  /** Fraction of the time that each foot is on the ground. */
  readonly grounded: number;
  /** Height of a foot on its way forward, in metres. */
  readonly lift: number;
  /** Metres by which the hips are lowered, and by which they move up and down. */
  readonly low: number;
  readonly bounce: number;
  readonly lean: number;
  /** Swing of the arms, and angle of the elbows. */
  readonly swing: number;
  readonly elbow: number;
  /** Largest angles of the foot: toes up when it comes down, heel up when it leaves. */
  readonly toes: number;
  readonly heel: number;
  /** Rotation of hips against shoulders. */
  readonly turn: number;
  readonly backwards?: boolean;
}

/** From the ankle to the ball of the foot and to the heel, the two points that a foot rolls over. */
const BALL = { ahead: 0.115, below: 0.075 };
const HEEL = { ahead: -0.045, below: 0.075 };

export function going(gait: Gait, share: number): Stance {
  const { low, bounce, lean, swing, elbow, turn, backwards } = gait;
  const left = stepping(gait, share);
  const right = stepping(gait, (share + 0.5) % 1);
  const cycle = share * Math.PI * 2;
  // The cycle starts when the left foot comes down, farthest ahead.
  const ahead = Math.cos(cycle) * (backwards ? -1 : 1);
  const middle = gait.grounded / 2;
  // Highest over the standing foot when walking, and in flight when running.
  const rise = Math.cos((share - middle) * Math.PI * 4) * (gait.grounded < 0.42 ? -1 : 1);
  const over = Math.cos((share - middle) * Math.PI * 2);
  const arm = (forward: number): Vec3 => [
    0.04 + forward * swing,
    0.14 + elbow * 0.05,
    elbow + Math.max(0, forward) * swing * 0.7,
  ];
  return {
    ...STANDING,
    place: [over * 0.016, -low + rise * bounce, 0],
    hips: [lean * 0.35, ahead * -turn, over * -0.05 * (turn / 0.12)],
    waist: [lean * 0.35, ahead * turn * 0.9, over * 0.04],
    chest: [lean * 0.3, ahead * turn * 1.1, over * 0.02],
    neck: [lean * -0.45, ahead * turn * -0.6, 0],
    head: [lean * -0.4, ahead * turn * -0.5, 0],
    leftArm: arm(-ahead),
    rightArm: arm(ahead),
    leftFoot: left.place,
    rightFoot: [-right.place[0], right.place[1], right.place[2]],
    leftSole: [left.heel, 0.08, 0],
    rightSole: [right.heel, 0.08, 0],
  };
}

function stepping(gait: Gait, share: number): { place: Vec3; heel: number } {
  const { seconds, pace, grounded, lift, backwards } = gait;
  const reach = (pace * seconds * grounded) / 2;
  const way = backwards ? -1 : 1;
  const inwards = -0.035;
  if (share < grounded) {
    const done = share / grounded;
    const heel = backwards
      ? gait.heel * smoothstep(0.35, 0, done) - gait.toes * smoothstep(0.7, 1, done)
      : gait.heel * smoothstep(0.5, 1, done) ** 1.4 - gait.toes * smoothstep(0.22, 0, done);
    return rolled(way * reach * (1 - 2 * done), 0, heel, inwards);
  }
  const done = (share - grounded) / (1 - grounded);
  // Leaves and lands at the speed of the ground, so that it does not slide.
  const speed = (-2 * reach * (1 - grounded)) / grounded;
  const z = hermite(-reach, reach, speed, speed, done);
  const up = Math.sin(Math.PI * clamp(done, 0, 1) ** 0.8) * lift;
  const heel = backwards
    ? -gait.toes * smoothstep(0.5, 0, done) + gait.heel * smoothstep(0.4, 1, done)
    : gait.heel * (1 + done * 1.2) * smoothstep(0.75, 0.15, done) - gait.toes * smoothstep(0.6, 1, done);
  return rolled(way * z, up, heel, inwards);
}

/** Rotates the foot around its ball or its heel, whichever is on the ground. */
function rolled(z: number, up: number, heel: number, inwards: number): { place: Vec3; heel: number } {
  const { ahead, below } = heel > 0 ? BALL : HEEL;
  const [c, s] = [Math.cos(heel), Math.sin(heel)];
  // From that point back to the ankle.
  return {
    place: [inwards, up + below * c + ahead * s - below, z + ahead - ahead * c + below * s],
    heel,
  };
}

function hermite(from: number, to: number, leaving: number, arriving: number, t: number): number {
  const [t2, t3] = [t * t, t * t * t];
  return (
    from * (2 * t3 - 3 * t2 + 1) + leaving * (t3 - 2 * t2 + t) + to * (3 * t2 - 2 * t3) + arriving * (t3 - t2)
  );
}
