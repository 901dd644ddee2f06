/** The player's 3D arms: poses them from the state of the weapon rig. */

import type { Skeleton } from '../../assets/tarnwick/body';
import { flameFoot, flicker, hasOwnModel } from '../../assets/tarnwick/ownTarnAssets';
import { copyPoint } from '../../core/maths/points';
import { mix, smoothstep } from '../../core/maths/scalar';
import type { Vec3 } from '../../core/units';
import type { Swing } from '../../rules/combat/blow';
import type { ItemRecord } from '../../rules/items/item';
import { templateOf } from '../../rules/items/templates';
import { isTwoHanded } from '../../rules/items/weapons';
import { layerOf } from '../../rules/online/wornLook';
import {
  BLADE,
  BOW_AIMS,
  BOW_LOW,
  blendKeyframes,
  FISTS,
  GATHERS,
  LANTERN,
  LEDGE,
  LEFT_FIST,
  LETS_GO,
  LIGHT,
  SHIELD_CARRIED,
  SHIELD_RAISED,
  STRING_AT,
  STRING_DRAWN,
  STRING_HAND,
  setHold,
  strikeAt,
} from './armMoves';
import type { HandOffset } from './climbHands';
import { type ArmView, FpArm, type HandHold, SIDES, type Side } from './fpArm';
import type { HeldLight } from './lightHand';
import type { HeldShield } from './shieldHand';

export interface HandsState {
  /** Null for a fist. */
  readonly weapon: ItemRecord | null;
  /** The weapon hand is visible. */
  readonly isUp: boolean;
  readonly swing: Swing;
  /** From 0 (ready) over the keyframes of a blow to 5 (ready again). */
  readonly moment: number;
  /** Additional offset of the hand in view heights. */
  readonly x: number;
  readonly y: number;
  /** Null if no shield is visible. */
  readonly shield: HeldShield | null;
  readonly light: HeldLight | null;
  /** How far a bow is drawn, 0 to 1; null for other weapons. */
  readonly draw: number | null;
  /** A spell being cast: its element and progress. */
  readonly spell: { readonly element: number; readonly share: number } | null;
}

/** Height of the view in metres at the distance of the hands. */
const VIEW_HEIGHT_M = 0.66;
/** Two-handed weapons: factor on the right hand's distance to the centre, and metres between the hands. */
const [INWARDS, GRIP_GAP_M] = [0.78, 0.17];
const SECOND_ELBOW: Vec3 = [-0.2, -0.14, -0.13];
/** Lights are drawn smaller to leave the view free. */
const LIGHT_SIZE = 0.76;
const UP: Vec3 = [0, 1, 0];
const SHIELD_FACES: Vec3 = [0.05, 0.1, 1];

export class PlayerArms3d {
  /** Name of a built-in model that the hands hold. */
  thing: string | null = null;
  /** Bone of the item in the leading hand. */
  readonly weaponBone: number;
  readonly #arms: FpArm;
  readonly #thing: HandHold;
  #size = 1;
  readonly #second = { foot: 0, grows: 0, bends: 0, drawn: 0 };

  constructor(skeleton: Skeleton) {
    this.#arms = new FpArm(skeleton);
    this.weaponBone = skeleton.bones.findIndex(({ name }) => name === 'weapon');
    this.#thing = { ...this.#arms.hands.left, place: [0, 0, 0], tip: [0, 1, 0] };
  }

  /** Poses both arms. */
  pose(now: HandsState): void {
    const { weapon, isUp, swing, moment, x, y, shield, light, draw, spell } = now;
    const { right, left } = this.#arms.hands;
    const both = weapon !== null && isTwoHanded(weapon);
    this.thing = null;
    left.faces = shield ? SHIELD_FACES : null;
    right.isSeen = isUp;
    right.isEmpty = left.isEmpty = isUp && spell !== null;
    if (isUp && spell) {
      this.#cast(spell.element, spell.share, x, y);
      return;
    }
    if (isUp && draw !== null) {
      this.#draw(draw, layerOf(weapon) === 'longBow', x, y);
      return;
    }
    left.isSeen = shield !== null || light !== null || (isUp && (both || !weapon));
    if (isUp) {
      strikeAt(right, weapon ? BLADE : FISTS, swing, moment);
      if (both) right.place[0]! *= INWARDS;
      move(right, x, y);
    }
    if (shield) {
      setHold(left, blendKeyframes(SHIELD_CARRIED, SHIELD_RAISED, shield.up));
      move(left, shield.x, shield.y);
    } else if (light) {
      const name = templateOf(light.template)?.name ?? '';
      // A sheathed bow is also worn in this hand.
      left.isEmpty = true;
      setHold(left, blendKeyframes(LIGHT, LANTERN, Number(name === 'Lantern')));
      move(left, light.x, light.y);
      this.#hold(name, left.place, left.tip, LIGHT_SIZE);
    } else if (both) this.#joinGrip(right, left);
    else {
      setHold(left, blendKeyframes(LEFT_FIST, LEFT_FIST, 0));
      move(left, x, y);
    }
  }

  #hold(thing: string, place: Vec3, tip: Vec3, size: number): void {
    this.thing = hasOwnModel(thing) ? thing : null;
    copyPoint(this.#thing.place, place);
    copyPoint(this.#thing.tip, tip);
    this.#size = size;
    this.#second.drawn = 0;
    this.#second.foot = flameFoot(thing);
  }

  /** The left hand holds the bow, the right one the string. */
  #draw(draw: number, isLong: boolean, x: number, y: number): void {
    const { right, left } = this.#arms.hands;
    left.isSeen = true;
    left.isEmpty = right.isEmpty = true;
    setHold(left, blendKeyframes(BOW_LOW, BOW_AIMS, smoothstep(0, 0.5, draw)));
    move(left, x, y);
    const bow = isLong ? 'longBow' : 'bow';
    const drawnBow = isLong ? 'drawnLongBow' : 'drawnBow';
    this.#hold(draw > 0 ? drawnBow : bow, left.place, left.tip, 1);
    this.#second.drawn = draw * STRING_DRAWN;
    right.isSeen = draw > 0;
    setHold(right, blendKeyframes(STRING_HAND, STRING_HAND, 0));
    copyPoint(right.place, left.place);
    right.place[2] -= STRING_AT + this.#second.drawn;
  }

  /** The spell grows between both hands and moves forward with them. */
  #cast(element: number, share: number, x: number, y: number): void {
    const { right, left } = this.#arms.hands;
    const pushed = smoothstep(0.25, 0.6, share);
    for (const [side, hand] of [right, left].entries()) {
      setHold(hand, blendKeyframes(GATHERS, LETS_GO, pushed));
      if (side === 1) mirror(hand);
      move(hand, x, y);
    }
    left.faces = null;
    left.isSeen = true;
    const size = smoothstep(0, 0.45, share) * (1 - smoothstep(0.5, 0.62, share));
    const { place } = right;
    const middle: Vec3 = [place[0] - mix(GATHERS[0], LETS_GO[0], pushed), place[1] + 0.05, place[2]];
    if (size > 0) this.#hold(`spell${element}`, middle, UP, size);
  }

  /** Both hands hold a ledge. `hands` has their offsets in view heights. */
  hang(hands: Readonly<Record<Side, HandOffset>>, risen: number): void {
    this.thing = null;
    for (const side of SIDES) {
      const hand = this.#arms.hands[side];
      hand.isSeen = true;
      hand.isEmpty = true;
      hand.faces = null;
      setHold(hand, blendKeyframes(LEDGE, LEDGE, 0));
      if (side === 'left') mirror(hand);
      move(hand, hands[side].x, hands[side].y - risen);
    }
  }

  #joinGrip({ place, tip }: HandHold, left: HandHold): void {
    const long = Math.hypot(...tip);
    for (let axis = 0; axis < 3; axis++) {
      left.place[axis] = place[axis]! - (tip[axis]! / long) * GRIP_GAP_M;
      left.tip[axis] = tip[axis]!;
      left.elbow[axis] = SECOND_ELBOW[axis]!;
    }
  }

  pack(out: Float32Array, view: ArmView): void {
    this.#arms.pack(out, view);
  }

  packThing(out: Float32Array, view: ArmView, seconds: number): void {
    const burns = this.#second.foot !== 0;
    this.#second.grows = burns ? flicker(seconds) : 0;
    this.#second.bends = burns ? 0.13 * Math.sin(seconds * 8) + 0.08 * Math.sin(seconds * 23) : 0;
    this.#arms.packThing(out, this.#thing, this.#size, this.#second, view);
  }
}

function mirror({ place, tip, elbow }: HandHold): void {
  place[0] *= -1;
  tip[0] *= -1;
  elbow[0] *= -1;
}

function move({ place }: HandHold, x: number, y: number): void {
  place[0] += x * VIEW_HEIGHT_M;
  place[1] += y * VIEW_HEIGHT_M;
}
