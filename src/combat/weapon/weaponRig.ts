/** What the player sees of his own hands: which picture, where, and how it moves with every blow and step. */

import {
  DRAW_FRAMES,
  duringSwing,
  HANDS_VIEW,
  HANDS_VIEW_ARCHIVE,
  READY_HAND,
  SWING_HANDS,
  SWING_MOMENTS,
  VIEW_BEYOND,
  WEAPON_VIEW_ARCHIVE,
  WEAPON_VIEW_FRAMES,
} from '../../core/codes/textures';
import { clamp } from '../../core/maths/scalar';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { OverlayPicture } from '../../render/types';
import { DYES } from '../../rules/items/dyes';
import { itemDyeColor } from '../../rules/items/equipRules';
import type { ItemRecord } from '../../rules/items/item';
import { drawnAs } from '../../rules/items/templates';
import { isBow, isShield, isTwoHanded } from '../../rules/items/weapons';
import type { HandOffset } from './climbHands';
import { HandSway, type HandView } from './handSway';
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

/** How far a stopped blow throws the shield back, in heights of the view. */
const KNOCKED = 0.07;
/** Seconds in which a light is taken up, and pictures a second of its flame. */
const RAISING = 0.3;
const FLICKERS = 9;
const LIGHT_FRAMES = 4;
/** Held a little low, so that one sees past the flame. */
const TORCH_LOW = 0.2;

const smooth = (share: number) => share * share * (3 - 2 * share);

type MutablePicture = { -readonly [field in keyof OverlayPicture]: OverlayPicture[field] };

/** A picture of the hands is a third wider than the view is high. */
const HALF_WIDTH = 2 / 3;
const picture = (): MutablePicture => ({
  archive: WEAPON_VIEW_ARCHIVE,
  record: 0,
  frame: 0,
  x: 0,
  y: 0,
  height: 1 + VIEW_BEYOND * 2,
  mirrored: false,
});

/** What a blow of one's own met. */
export type Met = 'foe' | 'parry' | 'wall' | 'nothing';

export interface RigView extends HandView {
  /** Width of the view beside its height. */
  readonly aspect: number;
}

export class WeaponRig {
  readonly #main = picture();
  readonly #shield = picture();
  readonly #torch = picture();
  readonly #ledges = [picture(), picture()] as const;
  /** The weapon's hand, whose style may be another; the left one with shield or light has the usual one. */
  readonly sway = new HandSway();
  readonly #leftSway = new HandSway();
  /** What throws the weapon back. */
  kicks: ReadonlySet<Met> = new Set(['wall']);
  /** Whether a weapon is drawn in the left hand. */
  isMirrored: (weapon: ItemRecord) => boolean = () => false;
  #shieldUp = 0;
  /** A jolt that fades: the blow has met something hard. */
  #recoil = 0;
  #recoilSize = 1;
  /** The same for a blow that the shield has stopped. */
  #knocked = 0;

  /** Both hands hold on to a ledge: how far each is from its place, in heights of the view. */
  climbing: { readonly right: HandOffset; readonly left: HandOffset } | null = null;
  /** Metres that the eye has risen since the hands caught the ledge: they sink out of sight. */
  climbed = 0;
  /** Template of the light that burns; it is held up while the left hand is free. */
  light: number | null = null;
  #lightUp = 0;
  #seconds = 0;
  /** How the weapon gleams, if it does. */
  gleam: NonNullable<OverlayPicture['gleam']> | null = null;

  /** Element of the spell that gathers. */
  element = 0;
  /** Record of the hands without a weapon: a beast's have claws. */
  claws: number = HANDS_VIEW.fists;

  constructor(private readonly arm: PlayerArm) {}

  /** One feels in one's arm what the blow met; `size` is the player's share of the jolt. */
  feel(met: Met, size: number): void {
    if (!this.kicks.has(met)) return;
    this.#recoil = 1;
    this.#recoilSize = size;
  }

  /** A blow has met the shield. */
  knock(): void {
    this.#knocked = 1;
  }

  update(seconds: number, view: RigView, guarding: boolean, shield: ItemRecord | null): void {
    this.sway.update(seconds, view, 0.7);
    this.#leftSway.update(seconds, view, 0.6);
    this.#recoil *= Math.exp(-seconds * 12);
    this.#knocked *= Math.exp(-seconds * 9);
    this.#shieldUp += (Number(guarding) - this.#shieldUp) * (1 - Math.exp(-seconds * 16));
    this.#seconds += seconds;
    const up = this.light !== null && !this.climbing && this.#leftIsFree(shield);
    this.#lightUp = clamp(this.#lightUp + (up ? seconds : -seconds) / RAISING, 0, 1);
    if (this.light !== null) this.#torch.record = this.light;
  }

  /** A light hangs at the belt while the left hand has something else to do. */
  #leftIsFree(shield: ItemRecord | null): boolean {
    const { drawn, casts, weapon } = this.arm;
    if (!drawn) return true;
    return !casts && weapon !== null && !isTwoHanded(weapon) && shield === null;
  }

  /** The pictures of this moment; hands that are down have none. */
  draw(shield: ItemRecord | null, view: RigView, show: (picture: OverlayPicture) => void): void {
    const { arm } = this;
    if (this.climbing) {
      this.#showClimbing(this.climbing, view.aspect, show);
      return;
    }
    if (this.#lightUp > 0) {
      const hand = this.#torch;
      hand.frame = Math.floor(this.#seconds * FLICKERS) % LIGHT_FRAMES;
      hand.x = 0.5 - (0.5 - HALF_WIDTH / view.aspect) * 0.5 + this.#leftSway.x / view.aspect;
      hand.y = this.#leftSway.y + (smooth(this.#lightUp) - 1) * 0.7 - TORCH_LOW - VIEW_BEYOND;
      show(hand);
    }
    if (arm.raised <= 0) return;
    const down = (1 - smooth(arm.raised)) * -0.7;
    const { weapon, casts } = arm;
    if (shield && isShield(shield) && !isBow(weapon) && !casts) {
      const hand = this.#shield;
      hand.record = drawnAs(shield);
      hand.dye = itemDyeColor(shield);
      hand.frame = this.#shieldUp > 0.5 ? 1 : 0;
      hand.x = 0.5 - (0.5 - HALF_WIDTH / view.aspect) * 0.6 + (this.#leftSway.x * 0.8) / view.aspect;
      hand.y =
        this.#leftSway.y + down - VIEW_BEYOND + (this.#shieldUp - hand.frame) * 0.2 - this.#knocked * KNOCKED;
      hand.x -= (Math.sin(this.#knocked * Math.PI * 2) * KNOCKED) / view.aspect;
      show(hand);
    }
    const hand = this.#main;
    hand.archive = weapon && !casts ? WEAPON_VIEW_ARCHIVE : HANDS_VIEW_ARCHIVE;
    hand.record = casts ? HANDS_VIEW.casting + this.element : weapon ? drawnAs(weapon) : this.claws;
    hand.x = 0.5 + this.sway.x / view.aspect;
    hand.y = this.sway.y + down - VIEW_BEYOND;
    if (casts)
      hand.frame =
        arm.phase === 'casting' ? Math.min(DRAW_FRAMES - 1, Math.floor(arm.share * DRAW_FRAMES)) : 0;
    else if (isBow(weapon)) hand.frame = Math.ceil(arm.draw * DRAW_FRAMES);
    else {
      this.#swing(hand, view.aspect);
      // One hand keeps to its side of a wide view.
      if (weapon) hand.x += (0.5 - HALF_WIDTH / view.aspect) * 0.9;
    }
    hand.dye = casts ? DYES.Unchanged : itemDyeColor(weapon);
    hand.gleam = casts ? null : this.gleam;
    const busy = arm.busy || arm.raised < 1;
    hand.x = 0.5 + this.sway.snap((hand.x - 0.5) * view.aspect, busy) / view.aspect;
    hand.y = this.sway.snap(hand.y, busy);
    hand.mirrored = !casts && weapon !== null && this.isMirrored(weapon);
    if (hand.mirrored) hand.x = 1 - hand.x;
    show(hand);
  }

  #showClimbing(
    hands: NonNullable<WeaponRig['climbing']>,
    aspect: number,
    show: (picture: OverlayPicture) => void,
  ): void {
    for (const [at, side] of (['left', 'right'] as const).entries()) {
      const hand = this.#ledges[at]!;
      hand.archive = HANDS_VIEW_ARCHIVE;
      hand.record = HANDS_VIEW.ledge;
      hand.mirrored = side === 'left';
      hand.x = 0.5 + hands[side].x / aspect;
      hand.y = hands[side].y - Math.max(0, this.climbed) - VIEW_BEYOND;
      show(hand);
    }
  }

  /** Chooses the nearest picture of a blow, and moves it so that the hand never jumps. */
  #swing(hand: MutablePicture, aspect: number): void {
    const { phase, share, swing } = this.arm;
    // From 0, ready, over the turning points of a blow to 5, ready again.
    let at = 0;
    if (phase === 'lifting') at = smooth(share) * 1.4;
    else if (phase === 'striking') at = 1.4 + share * 2;
    else if (phase === 'returning')
      at = share < 0.35 ? 3.4 + (share / 0.35) * 0.9 : 4.3 + smooth((share - 0.35) / 0.65) * 0.7;
    let shown = at > 2.5 ? 5 : 0;
    hand.frame = WEAPON_VIEW_FRAMES.ready;
    for (const [step, moment] of SWING_MOMENTS.entries()) {
      if (Math.abs(moment - at) >= Math.abs(shown - at)) continue;
      shown = moment;
      hand.frame = WEAPON_VIEW_FRAMES[swing] + step;
    }
    const jolt = Math.sin(this.#recoil * Math.PI) * 0.05 * this.#recoilSize;
    // A spent arm comes back out of sight; of two fists one stays up.
    const sunk = at > 4 && this.arm.weapon ? Math.sin((at - 4) * Math.PI) * 0.3 : 0;
    const places = SWING_HANDS[swing];
    const moved = (axis: number) =>
      duringSwing(READY_HAND, places, at, axis) - duringSwing(READY_HAND, places, shown, axis);
    hand.x += (moved(0) + jolt) / aspect;
    hand.y += moved(1) - jolt - sunk;
  }
}
