/**
 * Sway of held items while walking, and their lag when the view turns. Each hand has its own style: it
 * follows the head, or a mod defines another movement.
 */

import { clamp, yawBetween } from '../../core/maths/scalar';

export type BobShape = 'u' | 'invertedU' | 'sideways8';

export interface SwayStyle {
  /** The movement with each stride; null if it follows the head. */
  readonly bob: {
    readonly shape: BobShape;
    /** Factors: strides per cycle, width and height. */
    readonly length: number;
    readonly sizeX: number;
    readonly sizeY: number;
    /** Start of the cycle, from 0 to 1. */
    readonly offset: number;
    /** Factors on the speed of the cycle, and on how fast it starts and stops. */
    readonly speedMove: number;
    readonly speedState: number;
    readonly idle: boolean;
  } | null;
  /** Factors: amount of lag and speed of recovery, when turning and when walking forwards. 1 is normal. */
  readonly lag: number;
  readonly lagSpeed: number;
  readonly depth: number;
  readonly depthSpeed: number;
  /** Step size in view heights for a stepped movement; 0 for a smooth one. */
  readonly step: number;
  /** Steps only while the arm is busy or the weapon is being drawn or put away. */
  readonly stepsBusy: boolean;
}

export const USUAL_SWAY: SwayStyle = {
  bob: null,
  lag: 1,
  lagSpeed: 1,
  depth: 0,
  depthSpeed: 1,
  step: 0,
  stepsBusy: false,
};

export interface HandView {
  /** Head bob in metres. */
  readonly bobRight: number;
  readonly bobUp: number;
  readonly yaw: number;
  readonly pitch: number;
  /** Metres per second over the ground. */
  readonly speed: number;
}

const STRIDE = 2.7;
/** Amplitude in view heights at a run, sideways and upwards. */
const [SWAY_WIDTH, SWAY_HEIGHT] = [0.022, 0.016];
const RUN = 5;
/** Breathing while standing: fraction of the running amplitude, and cycles per second. */
const BREATH = { share: 0.2, pace: 0.22 } as const;
const LAG = { share: 0.28, fades: 9, most: 0.06 } as const;
/** Lag at a run in view heights. */
const RUN_LAG = 0.035;

/** Height of the movement at a point of its cycle, from -1 to 1. `across` is the sideways position there. */
const HEIGHT_OF: Readonly<Record<BobShape, (round: number, across: number) => number>> = {
  u: (_, across) => across * across,
  invertedU: (_, across) => -across * across,
  sideways8: (round) => Math.sin(round * 2) / 2,
};

export class HandSway {
  /** View heights to the right and upwards. */
  x = 0;
  y = 0;
  style = USUAL_SWAY;
  #lagX = 0;
  #lagY = 0;
  #yaw = 0;
  #pitch = 0;
  #round = 0;
  #strength = 0;
  #behind = 0;

  /** `follows` is the fraction of the head bob for a hand that follows the head. */
  update(seconds: number, view: HandView, follows: number): void {
    const { bob, lag, lagSpeed, depth, depthSpeed } = this.style;
    const turned = yawBetween(this.#yaw, view.yaw);
    const fades = Math.exp(-seconds * LAG.fades * lagSpeed);
    const most = LAG.most * Math.max(1, lag);
    this.#lagX = clamp((this.#lagX - turned * LAG.share * lag) * fades, -most, most);
    this.#lagY = clamp((this.#lagY - (view.pitch - this.#pitch) * LAG.share * lag) * fades, -most, most);
    this.#yaw = view.yaw;
    this.#pitch = view.pitch;
    const pace = Math.min(1, view.speed / RUN);
    this.#behind += (pace - this.#behind) * (1 - Math.exp(-seconds * 5 * depthSpeed));
    this.x = this.#lagX;
    this.y = this.#lagY - this.#behind * depth * RUN_LAG;
    if (!bob) {
      this.x += view.bobRight * follows;
      this.y += view.bobUp * follows;
      return;
    }
    const rests = pace < 0.05;
    const rounds = rests ? BREATH.pace * seconds : (view.speed * seconds) / (STRIDE * bob.length);
    this.#round = (this.#round + rounds * bob.speedMove) % 1;
    const wanted = rests ? Number(bob.idle) * BREATH.share : pace;
    this.#strength += (wanted - this.#strength) * (1 - Math.exp(-seconds * 6 * bob.speedState));
    const round = (this.#round + bob.offset) * Math.PI * 2;
    const across = Math.sin(round);
    this.x += across * SWAY_WIDTH * bob.sizeX * this.#strength;
    this.y += HEIGHT_OF[bob.shape](round, across) * SWAY_HEIGHT * bob.sizeY * this.#strength;
  }

  /** Rounds a position to the style's steps. */
  snap(place: number, busy: boolean): number {
    const { step, stepsBusy } = this.style;
    return step === 0 || (stepsBusy && !busy) ? place : Math.round(place / step) * step;
  }
}
