/** The player's weapon arm: drawing and sheathing, the lifted arm, the blow, the way back; and the bow. */

import { clamp } from '../../core/maths/scalar';
import type { Swing } from '../../rules/combat/blow';
import { secondsBetweenBlows } from '../../rules/combat/tempo';
import type { Entity } from '../../rules/entity';
import { SLOT } from '../../rules/items/equipSlots';
import type { ItemRecord } from '../../rules/items/item';
import { isBow, isShield } from '../../rules/items/weapons';

export type ArmPhase = 'sheathed' | 'ready' | 'lifting' | 'striking' | 'returning' | 'drawing' | 'casting';

/** Parts of the time between two blows: the arm lifts, strikes, and comes back. */
const LIFT = 0.26;
const STRIKE = 0.16;
/** A blow asked for this late in the last one follows it at once. */
const REMEMBERED = 0.45;
/** Seconds for a whole draw of the bow, at its tempo. */
const FULL_DRAW = 0.75;
const LEAST_DRAW = 0.35;
export const CAST_SECONDS = 0.7;
/** Share of the gesture after which the spell leaves the hand. */
const CAST_AT = 0.5;
const SHOWING = 0.25;
/** Seconds that a blow is held where it has landed: that is how one feels it. */
const BITES = 0.07;

/** What the arm does in this frame that the world has to answer. */
export type ArmDeed =
  | { readonly kind: 'swing' }
  | { readonly kind: 'strike'; readonly weapon: ItemRecord | null; readonly swing: Swing }
  | { readonly kind: 'loose'; readonly bow: ItemRecord; readonly draw: number }
  | { readonly kind: 'cast' };

export interface ArmWish {
  /** A blow that was asked for in this frame. */
  swing: Swing | null;
  /** The attack button is down: a bow stays drawn. */
  held: boolean;
}

export class PlayerArm {
  phase: ArmPhase = 'sheathed';
  /** Seconds into the phase. */
  time = 0;
  swing: Swing = 'side';
  /** 0 hidden to 1 held up, for the picture. */
  raised = 0;
  usingRightHand = true;
  /** The hands show a spell, and not what they hold. */
  casts = false;
  /** Metres to the right of the eyes and above them at which shots begin, for whoever looks over the shoulder. */
  beside: readonly [right: number, up: number] = [0, 0];
  #length = 1;
  #asked: { swing: Swing; left: number } | null = null;
  #castDone = false;
  #before: ArmPhase = 'sheathed';

  constructor(private readonly character: () => Entity) {}

  get drawn(): boolean {
    return this.phase !== 'sheathed';
  }

  get busy(): boolean {
    return this.phase !== 'sheathed' && this.phase !== 'ready';
  }

  /** What strikes: a weapon in the leading hand, or the fist. */
  get weapon(): ItemRecord | null {
    const { equip, racialOverride } = this.character();
    // A beast's paw holds nothing.
    if (racialOverride?.transformed) return null;
    const { slots } = equip;
    const right = slots[SLOT.RightHand] ?? null;
    const left = slots[SLOT.LeftHand] ?? null;
    const held = this.usingRightHand ? right : isBow(right) ? right : left;
    return held && !isShield(held) ? held : null;
  }

  /** Share of the phase that has passed. */
  get share(): number {
    if (this.phase === 'lifting') return Math.min(1, this.time / (this.#length * LIFT));
    if (this.phase === 'striking') return Math.min(1, this.time / (this.#length * STRIKE));
    if (this.phase === 'returning') {
      return clamp(this.time / (this.#length * (1 - LIFT - STRIKE)), 0, 1);
    }
    if (this.phase === 'casting') return Math.min(1, this.time / CAST_SECONDS);
    return this.phase === 'drawing' ? this.draw : 0;
  }

  /** How far the bow is drawn, 0 to 1. */
  get draw(): number {
    return this.phase === 'drawing' ? Math.min(1, this.time / (FULL_DRAW * this.#length)) : 0;
  }

  toggle(): void {
    if (this.busy) return;
    this.#turnTo(this.phase === 'sheathed' ? 'ready' : 'sheathed');
  }

  sheathe(): void {
    this.#turnTo('sheathed');
  }

  /** A gesture of the hand; false while the hand has something else to do. */
  beginCast(): boolean {
    if (this.busy) return false;
    this.#before = this.phase;
    this.#castDone = false;
    this.casts = true;
    this.#turnTo('casting');
    return true;
  }

  /** The blow has bitten into somebody: the arm is held for a moment before it comes back. */
  bite(): void {
    if (this.phase === 'returning') this.time = -BITES;
  }

  #turnTo(phase: ArmPhase): void {
    this.phase = phase;
    this.time = 0;
  }

  /** Lets a frame pass; answers what has happened in it, or null. */
  update(seconds: number, wish: ArmWish): ArmDeed | null {
    this.time += seconds;
    const step = seconds / SHOWING;
    this.raised = clamp(this.raised + (this.drawn ? step : -step), 0, 1);
    // Hands that were down go down again as they came up.
    if (this.phase !== 'casting' && (this.drawn || this.raised === 0)) this.casts = false;
    if (wish.swing) this.#asked = { swing: wish.swing, left: REMEMBERED };
    else if (this.#asked) {
      this.#asked.left -= seconds;
      if (this.#asked.left <= 0) this.#asked = null;
    }
    switch (this.phase) {
      case 'ready':
        return this.#begin();
      case 'lifting':
        if (this.share < 1) return null;
        this.#turnTo('striking');
        return { kind: 'swing' };
      case 'striking':
        if (this.share < 1) return null;
        this.#turnTo('returning');
        return { kind: 'strike', weapon: this.weapon, swing: this.swing };
      case 'returning':
        if (this.share >= 1) this.#turnTo('ready');
        return null;
      case 'drawing':
        return this.#hold(wish);
      case 'casting':
        if (!this.#castDone && this.share >= CAST_AT) {
          this.#castDone = true;
          return { kind: 'cast' };
        }
        if (this.share >= 1) this.#turnTo(this.#before);
        return null;
      default:
        return null;
    }
  }

  #begin(): ArmDeed | null {
    if (!this.#asked || this.raised < 1) return null;
    this.swing = this.#asked.swing;
    this.#asked = null;
    const entity = this.character();
    const { weapon } = this;
    this.#length = secondsBetweenBlows(entity, weapon);
    this.#turnTo(isBow(weapon) ? 'drawing' : 'lifting');
    return null;
  }

  /** The arrow flies when the string is let go, no sooner than it has some force behind it. */
  #hold(wish: ArmWish): ArmDeed | null {
    const bow = this.weapon;
    if (!bow || !isBow(bow)) {
      this.#turnTo('ready');
      return null;
    }
    if (wish.held || this.draw < LEAST_DRAW) return null;
    const { draw } = this;
    this.#turnTo('returning');
    return { kind: 'loose', bow, draw };
  }
}
