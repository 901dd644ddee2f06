/** The light that the player holds in a free hand. */

import { VIEW_BEYOND } from '../../core/codes/textures';
import { clamp } from '../../core/maths/scalar';
import type { OverlayPicture } from '../../render/types';
import type { ItemRecord } from '../../rules/items/item';
import { isTwoHanded } from '../../rules/items/weapons';
import { HALF_WIDTH, newHandSprite, type RigView, sizeLeftHand, smooth } from './handSprite';
import { HandSway } from './handSway';
import type { PlayerArm } from './playerArm';

export interface LightStyle {
  readonly shown: boolean;
  /** Factors on its size and on the speed of its flame. */
  readonly size: number;
  readonly flicker: number;
  readonly stretched: boolean;
  /** The hand has the colour of the surrounding light. */
  readonly tinted: boolean;
  /** The right hand holds it while the left one has the weapon. */
  readonly changesHands: boolean;
  /** Where it rests: 0 at the edge of the view, 1 in its middle. */
  readonly inwards: number;
  /** Template of a light that is worn at the belt and never in a hand. */
  readonly atBelt: number | null;
}

export const USUAL_LIGHT: LightStyle = {
  shown: true,
  size: 1,
  flicker: 1,
  stretched: false,
  tinted: true,
  changesHands: false,
  inwards: 0.5,
  atBelt: null,
};

/** Seconds for raising a light, and animation frames per second of its flame. */
const RAISE_SECONDS = 0.3;
const FLAME_FPS = 9;
const LIGHT_FRAMES = 4;
/** View heights below the usual position, to leave the view free. */
const LOWERED_BY = 0.2;

/** Whether a hand is free to hold a light. */
export function hasHandFree(
  { drawn, casts, weapon }: Pick<PlayerArm, 'drawn' | 'casts' | 'weapon'>,
  left: ItemRecord | null,
): boolean {
  if (!drawn) return true;
  return !casts && weapon !== null && !isTwoHanded(weapon) && left === null;
}

export interface HeldLight {
  readonly template: number;
  readonly x: number;
  readonly y: number;
}

export class LightHand {
  readonly sway = new HandSway();
  style = USUAL_LIGHT;
  /** Template of the burning light; null without one. */
  light: number | null = null;
  readonly #hand = newHandSprite();
  #up = 0;
  #seconds = 0;

  constructor(private readonly arm: PlayerArm) {}

  update(seconds: number, view: RigView, isFree: boolean): void {
    this.sway.update(seconds, view, 0.6);
    this.#seconds += seconds * this.style.flicker;
    const { shown, atBelt } = this.style;
    const up = this.light !== null && this.light !== atBelt && isFree && shown;
    this.#up = clamp(this.#up + (up ? seconds : -seconds) / RAISE_SECONDS, 0, 1);
    if (this.light !== null) this.#hand.record = this.light;
  }

  /** For 3D arms: template of the light, and its offset in view heights; null while no light is held. */
  get held(): HeldLight | null {
    if (this.#up <= 0) return null;
    const { sway, style } = this;
    const x = sway.x + (style.inwards - USUAL_LIGHT.inwards) * 0.6;
    return { template: this.#hand.record, x, y: sway.y + (smooth(this.#up) - 1) * 0.7 };
  }

  /** Template of the light that burns at the belt; null without one. */
  get worn(): number | null {
    return this.light === this.style.atBelt ? this.light : null;
  }

  draw({ aspect }: RigView, show: (picture: OverlayPicture) => void): void {
    if (this.#up <= 0) return;
    const { style, sway } = this;
    const hand = this.#hand;
    const busy = this.arm.busy || this.#up < 1;
    hand.frame = Math.floor(this.#seconds * FLAME_FPS) % LIGHT_FRAMES;
    hand.x = 0.5 - (0.5 - HALF_WIDTH / aspect) * (1 - style.inwards) + sway.snap(sway.x, busy) / aspect;
    hand.y = sway.snap(sway.y + (smooth(this.#up) - 1) * 0.7, busy) - LOWERED_BY - VIEW_BEYOND;
    hand.unlit = !style.tinted;
    hand.stretched = style.stretched;
    sizeLeftHand(hand, style.size, aspect);
    hand.mirrored = style.changesHands && this.arm.drawn && !this.arm.usingRightHand;
    if (hand.mirrored) hand.x = 1 - hand.x;
    show(hand);
  }
}
