/**
 * The player's hands in the first-person view: which sprite, where, and how it moves with blows and steps.
 * The rig has the weapon and the hands on a ledge; `ShieldHand` and `LightHand` have what the left hand
 * holds.
 */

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
import { pointAlong } from '../../core/maths/points';
import { clamp } from '../../core/maths/scalar';
import type { MutableVec3, Vec3 } from '../../core/units';
import type { OverlayPicture } from '../../render/types';
import { DYES } from '../../rules/items/dyes';
import { itemDyeColor } from '../../rules/items/equipRules';
import type { ItemRecord } from '../../rules/items/item';
import { drawnAs } from '../../rules/items/templates';
import { isBow } from '../../rules/items/weapons';
import { layerOf } from '../../rules/online/wornLook';
import type { HandOffset } from './climbHands';
import { HALF_WIDTH, type HandSprite, newHandSprite, type RigView, smooth } from './handSprite';
import { HandSway } from './handSway';
import { hasHandFree, LightHand } from './lightHand';
import type { PlayerArm } from './playerArm';
import type { PlayerArms3d } from './playerArms3d';
import { ShieldHand } from './shieldHand';

/** Metres in front of a wall at which a miss effect is drawn, so that the wall does not hide it. */
const MISS_OFFSET_M = 0.75;

/**
 * Position of the effect for a blow that hit a wall or was parried: in front of what it hit, or along the
 * attacker's view direction.
 */
export function missVfxPosition(point: Vec3, camera: Vec3 | null, look: Vec3 | null = null): MutableVec3 {
  if (!camera) return [...point];
  const way = [camera[0] - point[0], camera[1] - point[1], camera[2] - point[2]] as const;
  const distance = Math.hypot(...way) || 1;
  if (look) return pointAlong(camera, look, distance * MISS_OFFSET_M);
  const share = Math.min(MISS_OFFSET_M, distance * 0.8) / distance;
  return [point[0] + way[0] * share, point[1] + way[1] * share, point[2] + way[2] * share];
}

/** What the player's blow hit. */
export type Met = 'foe' | 'parry' | 'wall' | 'nothing';

/** Look of a blow; `PlayerArm` decides its timing. */
export interface SwingStyle {
  /** Shows the sprite frames without moving the hand between them. */
  readonly still: boolean;
  /** What such a blow shows after the hit. */
  readonly afterStill: 'idle' | 'firstFrame' | 'lastFrame' | 'hide';
  readonly speed: number;
  /** Fractions of the first and last phase in which the weapon is held back, and stays down. */
  readonly windup: number;
  readonly recovery: number;
  /** Speed of raising a drawn weapon; 0 for at once. */
  readonly drawing: number;
}

export const USUAL_SWING: SwingStyle = {
  still: false,
  afterStill: 'idle',
  speed: 1,
  windup: 0,
  recovery: 0,
  drawing: 1,
};

/** Progress of a faster or slower movement that still ends at the same time. */
const paced = (share: number, speed: number): number => share ** (1 / speed);

export class WeaponRig {
  readonly #main = newHandSprite();
  readonly #ledges = [newHandSprite(), newHandSprite()] as const;
  readonly sway = new HandSway();
  readonly shield: ShieldHand;
  readonly lamp: LightHand;
  swings = USUAL_SWING;
  /** Hits that make the weapon recoil. */
  kicks: ReadonlySet<Met> = new Set(['wall']);
  /** Sparks on parried blows and walls; `alongLook` draws them in the view direction. */
  sparks = { foes: true, walls: true, alongLook: false };
  /** Whether a weapon is drawn in the left hand. */
  isMirrored: (weapon: ItemRecord) => boolean = () => false;
  /** Current recoil, fading to 0. */
  #recoil = 0;
  #recoilSize = 1;

  /** Offsets of both hands on a ledge in view heights; null while not climbing. */
  climbing: { readonly right: HandOffset; readonly left: HandOffset } | null = null;
  /** Metres that the eye has risen since the ledge was grabbed: the hands move down by it. */
  climbed = 0;
  /** Glow of an enchanted weapon. */
  gleam: NonNullable<OverlayPicture['gleam']> | null = null;

  /** Element of the spell being cast. */
  element = 0;
  /** 3D arms that replace the sprites; null if there are none or the player has turned them off. */
  arms3d: PlayerArms3d | null = null;
  /** Whether the 3D arms are shown now. */
  shows3dArms = false;
  /** Sprite record of empty hands; beasts have claws. */
  claws: number = HANDS_VIEW.fists;

  constructor(readonly arm: PlayerArm) {
    this.shield = new ShieldHand(arm);
    this.lamp = new LightHand(arm);
  }

  /** Starts a recoil; `size` is a factor from the player's settings. */
  feel(met: Met, size: number): void {
    if (!this.kicks.has(met)) return;
    this.#recoil = 1;
    this.#recoilSize = size;
  }

  update(seconds: number, view: RigView, guarding: boolean, left: ItemRecord | null): void {
    this.sway.update(seconds, view, 0.7);
    this.#recoil *= Math.exp(-seconds * 12);
    this.shield.update(seconds, view, guarding);
    this.lamp.update(seconds, view, !this.climbing && hasHandFree(this.arm, left));
  }

  /** Draws the sprites of visible hands. */
  draw(left: ItemRecord | null, view: RigView, show: (picture: OverlayPicture) => void): void {
    const { arm } = this;
    this.shows3dArms = false;
    if (this.climbing) {
      this.shows3dArms = this.arms3d !== null && this.claws === HANDS_VIEW.fists;
      if (this.shows3dArms) this.arms3d?.hang(this.climbing, Math.max(0, this.climbed));
      else this.#showClimbing(this.climbing, view.aspect, show);
      return;
    }
    this.shows3dArms = this.#pose3dArms(left);
    if (this.shows3dArms) return;
    this.lamp.draw(view, show);
    this.shield.draw(left, view, show);
    if (arm.raised <= 0) return;
    const { weapon, casts } = arm;
    const hand = this.#main;
    hand.archive = weapon && !casts ? WEAPON_VIEW_ARCHIVE : HANDS_VIEW_ARCHIVE;
    hand.record = casts ? HANDS_VIEW.casting + this.element : weapon ? drawnAs(weapon) : this.claws;
    hand.x = 0.5 + this.sway.x / view.aspect;
    hand.y = this.sway.y + this.#down - VIEW_BEYOND;
    if (casts)
      hand.frame =
        arm.phase === 'casting' ? Math.min(DRAW_FRAMES - 1, Math.floor(arm.share * DRAW_FRAMES)) : 0;
    else if (isBow(weapon)) hand.frame = Math.ceil(arm.draw * DRAW_FRAMES);
    else {
      if (this.#hidesSpent) return;
      this.#swing(hand, view.aspect);
      // In a wide view, a weapon stays at the side.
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

  /** Vertical offset while the hands are raised or lowered. */
  get #down(): number {
    const { drawing } = this.swings;
    const up = drawing === 0 ? Number(this.arm.drawn) : paced(this.arm.raised, drawing);
    return (1 - smooth(up)) * -0.7;
  }

  get #jolt(): number {
    return Math.sin(this.#recoil * Math.PI) * 0.05 * this.#recoilSize;
  }

  /** Left-handed weapons and those without a 3D model are drawn as sprites. */
  #needsSprite(weapon: ItemRecord): boolean {
    return !isBow(weapon) && (this.isMirrored(weapon) || layerOf(weapon) === null);
  }

  #pose3dArms(left: ItemRecord | null): boolean {
    const { arm, arms3d, sway } = this;
    const { weapon, casts } = arm;
    const isUp = arm.raised > 0;
    if (!arms3d || this.claws !== HANDS_VIEW.fists) return false;
    if (isUp && !casts && weapon && this.#needsSprite(weapon)) return false;
    const shield = this.shield.held(left);
    const light = this.lamp.held;
    if (!isUp && !shield && !light) return false;
    const jolt = this.#jolt;
    arms3d.pose({
      weapon,
      isUp,
      swing: arm.swing,
      moment: this.#moment(),
      x: sway.x + jolt,
      y: sway.y + this.#down - jolt,
      shield,
      light,
      draw: isBow(weapon) ? arm.draw : null,
      spell: casts ? { element: this.element, share: arm.phase === 'casting' ? arm.share : 0 } : null,
    });
    return true;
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

  get #hidesSpent(): boolean {
    const { still, afterStill } = this.swings;
    return still && afterStill === 'hide' && this.arm.phase === 'returning';
  }

  /** Point of the blow, from 0 (ready) over the keyframes to 5 (ready again). */
  #moment(): number {
    const { phase, share } = this.arm;
    const { speed, windup, recovery } = this.swings;
    if (phase === 'lifting') return smooth(paced(Math.min(1, share * (1 + windup)), speed)) * 1.4;
    if (phase === 'striking') return 1.4 + paced(Math.min(1, share), speed) * 2;
    if (phase !== 'returning') return 0;
    const back = clamp((share - recovery / 2) / (1 - recovery / 2), 0, 1);
    return back < 0.35 ? 3.4 + (back / 0.35) * 0.9 : 4.3 + smooth((back - 0.35) / 0.65) * 0.7;
  }

  /** Chooses the nearest sprite frame of a blow, and moves it so that the hand does not jump. */
  #swing(hand: HandSprite, aspect: number): void {
    const { phase, swing, weapon } = this.arm;
    const { still, afterStill } = this.swings;
    const first = WEAPON_VIEW_FRAMES[swing];
    const at = this.#moment();
    let shown = at > 2.5 ? 5 : 0;
    hand.frame = WEAPON_VIEW_FRAMES.ready;
    for (const [step, moment] of SWING_MOMENTS.entries()) {
      if (Math.abs(moment - at) >= Math.abs(shown - at)) continue;
      shown = moment;
      hand.frame = first + step;
    }
    const jolt = this.#jolt;
    hand.x += jolt / aspect;
    hand.y -= jolt;
    if (still) {
      if (phase !== 'returning') return;
      const spent = { idle: WEAPON_VIEW_FRAMES.ready, firstFrame: first, lastFrame: first, hide: 0 };
      hand.frame = spent[afterStill] + (afterStill === 'lastFrame' ? SWING_MOMENTS.length - 1 : 0);
      return;
    }
    // A weapon returns below the edge of the view; a fist stays visible.
    const sunk = at > 4 && weapon ? Math.sin((at - 4) * Math.PI) * 0.3 : 0;
    const places = SWING_HANDS[swing];
    const moved = (axis: number) =>
      duringSwing(READY_HAND, places, at, axis) - duringSwing(READY_HAND, places, shown, axis);
    hand.x += moved(0) / aspect;
    hand.y += moved(1) - sunk;
  }
}
