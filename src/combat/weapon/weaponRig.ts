/** What the player sees of his own hands: which picture, where, and how it moves with every blow and step. */

import {
  FRAMES_A_SWING,
  HANDS_VIEW,
  HANDS_VIEW_ARCHIVE,
  READY_HAND,
  SWING_HANDS,
  WEAPON_VIEW_ARCHIVE,
  WEAPON_VIEW_FRAMES,
} from '../../core/codes/textures';
import { clamp, mix } from '../../core/maths/scalar';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { OverlayPicture } from '../../render/types';
import type { ItemRecord } from '../../rules/items/item';
import { isBow, isShield } from '../../rules/items/weapons';
import type { PlayerArm } from './playerArm';

/** A miss is shown this far before the wall that it struck, or it would be lost in it. */
const MISS_BEFORE = 0.75;

/** Where the effect of a blow that met nothing but stone, or another blade, is drawn. */
export function missVfxPosition(point: Vec3, camera: Vec3 | null): MutableVec3 {
  if (!camera) return [...point];
  const way = [camera[0] - point[0], camera[1] - point[1], camera[2] - point[2]] as const;
  const distance = Math.hypot(...way) || 1;
  const share = Math.min(MISS_BEFORE, distance * 0.8) / distance;
  return [point[0] + way[0] * share, point[1] + way[1] * share, point[2] + way[2] * share];
}

const smooth = (share: number) => share * share * (3 - 2 * share);

type MutablePicture = { -readonly [field in keyof OverlayPicture]: OverlayPicture[field] };

/** A picture of the hands is as high as the view, and a third wider than high. */
const HALF_WIDTH = 2 / 3;
const picture = (): MutablePicture => ({
  archive: WEAPON_VIEW_ARCHIVE,
  record: 0,
  frame: 0,
  x: 0,
  y: 0,
  height: 1,
  mirrored: false,
});

export interface RigView {
  /** Sway of the head, in metres. */
  readonly bobRight: number;
  readonly bobUp: number;
  readonly yaw: number;
  readonly pitch: number;
  /** Width of the view beside its height. */
  readonly aspect: number;
}

export class WeaponRig {
  readonly #main = picture();
  readonly #shield = picture();
  /** How far the hands lag behind the look. */
  #lagX = 0;
  #lagY = 0;
  #yaw = 0;
  #pitch = 0;
  #shieldUp = 0;
  /** A jolt that fades: the blow has met something hard. */
  #recoil = 0;
  #recoilSize = 1;

  /** Element of the spell that gathers. */
  element = 0;
  /** Record of the hands without a weapon: a beast's have claws. */
  claws: number = HANDS_VIEW.fists;

  constructor(private readonly arm: PlayerArm) {}

  /** The blow rang on stone or on another blade; `size` is the player's share of the jolt. */
  recoil(size: number): void {
    this.#recoil = 1;
    this.#recoilSize = size;
  }

  update(seconds: number, view: RigView, guarding: boolean): void {
    const fades = Math.exp(-seconds * 9);
    const turned = Math.atan2(Math.sin(view.yaw - this.#yaw), Math.cos(view.yaw - this.#yaw));
    this.#lagX = clamp((this.#lagX - turned * 0.28) * fades, -0.06, 0.06);
    this.#lagY = clamp((this.#lagY - (view.pitch - this.#pitch) * 0.28) * fades, -0.06, 0.06);
    this.#yaw = view.yaw;
    this.#pitch = view.pitch;
    this.#recoil *= Math.exp(-seconds * 12);
    this.#shieldUp += (Number(guarding) - this.#shieldUp) * (1 - Math.exp(-seconds * 16));
  }

  /** The pictures of this moment; hands that are down have none. */
  draw(shield: ItemRecord | null, view: RigView, show: (picture: OverlayPicture) => void): void {
    const { arm } = this;
    if (arm.raised <= 0) return;
    const down = (1 - smooth(arm.raised)) * -0.7;
    const x = (view.bobRight * 0.7 + this.#lagX) / view.aspect;
    // A little lower than the view, so that no sway shows where the arms end.
    const y = view.bobUp * 0.7 + this.#lagY + down - 0.03;
    const { weapon, casts } = arm;
    if (shield && isShield(shield) && !isBow(weapon) && !casts) {
      const hand = this.#shield;
      hand.record = shield.templateIndex;
      hand.frame = this.#shieldUp > 0.5 ? 1 : 0;
      hand.x = 0.5 - (0.5 - HALF_WIDTH / view.aspect) * 0.6 + x * 0.8;
      hand.y = y * 0.9 + (this.#shieldUp - hand.frame) * 0.2;
      show(hand);
    }
    const hand = this.#main;
    hand.archive = weapon && !casts ? WEAPON_VIEW_ARCHIVE : HANDS_VIEW_ARCHIVE;
    hand.record = casts ? HANDS_VIEW.casting + this.element : (weapon?.templateIndex ?? this.claws);
    hand.x = 0.5 + x;
    hand.y = y;
    if (casts)
      hand.frame =
        arm.phase === 'casting' ? Math.min(FRAMES_A_SWING - 1, Math.floor(arm.share * FRAMES_A_SWING)) : 0;
    else if (isBow(weapon)) hand.frame = Math.ceil(arm.draw * FRAMES_A_SWING);
    else {
      this.#swing(hand, view.aspect);
      // One hand keeps to its side of a wide view.
      if (weapon) hand.x += (0.5 - HALF_WIDTH / view.aspect) * 0.9;
    }
    show(hand);
  }

  /** Chooses the frame of a blow, and moves it on towards the next so that the hand never jumps. */
  #swing(hand: MutablePicture, aspect: number): void {
    const { phase, share, swing } = this.arm;
    // From 0, ready, over the four frames of a blow to 5, ready again.
    let at = 0;
    if (phase === 'lifting') at = smooth(share) * 1.4;
    else if (phase === 'striking') at = 1.4 + share * 2;
    else if (phase === 'returning')
      at = share < 0.35 ? 3.4 + (share / 0.35) * 0.9 : 4.3 + smooth((share - 0.35) / 0.65) * 0.7;
    const step = Math.min(5, Math.round(at));
    const places = SWING_HANDS[swing];
    const placeOf = (frame: number) => places[frame - 1] ?? READY_HAND;
    const before = placeOf(Math.floor(at));
    const after = placeOf(Math.ceil(at));
    const shown = placeOf(step);
    const between = at - Math.floor(at);
    const jolt = Math.sin(this.#recoil * Math.PI) * 0.05 * this.#recoilSize;
    hand.frame = step === 0 || step === 5 ? WEAPON_VIEW_FRAMES.ready : WEAPON_VIEW_FRAMES[swing] + step - 1;
    hand.x += (mix(before[0], after[0], between) - shown[0] + jolt) / aspect;
    hand.y += mix(before[1], after[1], between) - shown[1] - jolt;
  }
}
