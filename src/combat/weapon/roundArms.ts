/** The player's arms in the round: takes what the rig knows of the hands, and says where each of them is. */

import type { Skeleton } from '../../assets/tarnwick/body';
import type { Vec3 } from '../../core/units';
import type { Swing } from '../../rules/combat/blow';
import type { ItemRecord } from '../../rules/items/item';
import { isTwoHanded } from '../../rules/items/weapons';
import {
  BLADE,
  between,
  FISTS,
  LEDGE,
  LEFT_FIST,
  SHIELD_CARRIED,
  SHIELD_RAISED,
  setHold,
  strikeAt,
} from './armMoves';
import type { HandOffset } from './climbHands';
import { type ArmView, FpArm, type HandHold, type Side } from './fpArm';
import type { HeldShield } from './shieldHand';

export interface HandsNow {
  /** Null is a fist. */
  readonly weapon: ItemRecord | null;
  /** The hand that strikes is not down. */
  readonly isUp: boolean;
  readonly swing: Swing;
  /** From 0, ready, over the turning points of a blow to 5, ready again. */
  readonly moment: number;
  /** What moves the hand beside its blow, in heights of the view. */
  readonly x: number;
  readonly y: number;
  /** Null while none is seen. */
  readonly shield: HeldShield | null;
}

/** Metres at a hand's distance that the view is high. */
const HIGH = 0.66;
/** Both hands share a long grip nearer to the middle; metres between them. */
const [INWARDS, APART] = [0.78, 0.17];
const SECOND_ELBOW: Vec3 = [-0.2, -0.14, -0.13];
const SHIELD_FACES: Vec3 = [0.05, 0.1, 1];

export class RoundArms {
  readonly #arms: FpArm;

  constructor(skeleton: Skeleton) {
    this.#arms = new FpArm(skeleton);
  }

  /** Whether anything of them is to be seen. */
  pose({ weapon, isUp, swing, moment, x, y, shield }: HandsNow): boolean {
    const { right, left } = this.#arms.hands;
    const both = weapon !== null && isTwoHanded(weapon);
    right.isSeen = isUp;
    left.isSeen = shield !== null || (isUp && (both || !weapon));
    left.faces = shield ? SHIELD_FACES : null;
    if (isUp) {
      strikeAt(right, weapon ? BLADE : FISTS, swing, moment);
      if (both) right.place[0]! *= INWARDS;
      move(right, x, y);
    }
    if (shield) {
      setHold(left, between(SHIELD_CARRIED, SHIELD_RAISED, shield.up));
      move(left, shield.x, shield.y);
    } else if (both) this.#joinGrip(right, left);
    else {
      setHold(left, between(LEFT_FIST, LEFT_FIST, 0));
      move(left, x, y);
    }
    return right.isSeen || left.isSeen;
  }

  /** Both hands hold an edge: where each is from its place, in heights of the view. */
  hang(hands: Readonly<Record<Side, HandOffset>>, risen: number): void {
    for (const side of ['right', 'left'] as const) {
      const hand = this.#arms.hands[side];
      hand.isSeen = true;
      hand.faces = null;
      setHold(hand, between(LEDGE, LEDGE, 0));
      if (side === 'left') for (const way of [hand.place, hand.tip, hand.elbow]) way[0] *= -1;
      move(hand, hands[side].x, hands[side].y - risen);
    }
  }

  #joinGrip({ place, tip }: HandHold, left: HandHold): void {
    const long = Math.hypot(...tip);
    for (let axis = 0; axis < 3; axis++) {
      left.place[axis] = place[axis]! - (tip[axis]! / long) * APART;
      left.tip[axis] = tip[axis]!;
      left.elbow[axis] = SECOND_ELBOW[axis]!;
    }
  }

  pack(out: Float32Array, view: ArmView): void {
    this.#arms.pack(out, view);
  }
}

function move({ place }: HandHold, x: number, y: number): void {
  place[0] += x * HIGH;
  place[1] += y * HIGH;
}
