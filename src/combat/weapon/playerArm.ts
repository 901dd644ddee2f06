/** State machine of the player's weapon arm: drawing and sheathing, blows, bow shots and spells. */

import { clamp } from '../../core/maths/scalar';
import type { Swing } from '../../rules/combat/blow';
import { secondsBetweenBlows } from '../../rules/combat/tempo';
import type { Entity } from '../../rules/entity';
import { isArrow } from '../../rules/items/condition';
import { SLOT } from '../../rules/items/equipSlots';
import type { ItemRecord } from '../../rules/items/item';
import { isBow, isShield, isTwoHanded } from '../../rules/items/weapons';

export type ArmPhase = 'sheathed' | 'ready' | 'lifting' | 'striking' | 'returning' | 'drawing' | 'casting';

/** Phases of a blow as fractions of the time between two blows. */
const LIFT = 0.26;
const STRIKE = 0.16;
/** An attack pressed up to this many seconds before the end of the last one still follows it. */
const BUFFER_SECONDS = 0.45;
/** Seconds for fully drawing a bow with a tempo of 1, and the minimum fraction for a shot. */
const DRAW_SECONDS = 0.75;
const MIN_DRAW = 0.35;
const CAST_SECONDS = 0.7;
/** Fraction of the gesture after which the spell is released. */
export const CAST_AT = 0.5;
/** Seconds for which a spell or another weapon that is chosen during a blow waits: longer than any usual blow. */
export const BUSY_SECONDS = 2;
const RAISE_SECONDS = 0.25;
/** Seconds for which the arm stops on a hit, for the feeling of impact. */
const HIT_STOP_SECONDS = 0.07;

/** Actions in this frame that the caller has to carry out. */
export type ArmAction =
  | { readonly kind: 'swing' }
  | { readonly kind: 'strike'; readonly weapon: ItemRecord | null; readonly swing: Swing }
  | { readonly kind: 'loose'; readonly bow: ItemRecord; readonly draw: number }
  /** A bow cannot be drawn without an arrow. */
  | { readonly kind: 'noArrows' }
  | { readonly kind: 'cast' };

export interface ArmInput {
  /** A blow requested in this frame. */
  swing: Swing | null;
  /** The attack button is held, which keeps the bow drawn. */
  held: boolean;
}

export class PlayerArm {
  phase: ArmPhase = 'sheathed';
  /** Seconds since the start of the phase. */
  time = 0;
  swing: Swing = 'side';
  /** From 0, hidden, to 1, raised. */
  raised = 0;
  /** The hands show a spell instead of the weapon. */
  casts = false;
  /** Metres to the right of and above the eyes at which shots start, for the view over the shoulder. */
  beside: readonly [right: number, up: number] = [0, 0];
  #length = 1;
  #asked: { swing: Swing; left: number } | null = null;
  /** Requested during a blow or a spell: draws or sheathes after it. */
  #togglesNext = false;
  #castDone = false;
  #before: ArmPhase = 'sheathed';

  constructor(private readonly character: () => Entity) {}

  get usingRightHand(): boolean {
    return !this.character().leadsLeft;
  }

  set usingRightHand(leads: boolean) {
    this.character().leadsLeft = !leads;
  }

  get drawn(): boolean {
    return this.phase !== 'sheathed';
  }

  get busy(): boolean {
    return this.phase !== 'sheathed' && this.phase !== 'ready';
  }

  /** The weapon in the leading hand; null for a fist. */
  get weapon(): ItemRecord | null {
    const { equip, racialOverride } = this.character();
    // A character in beast form holds nothing.
    if (racialOverride?.transformed) return null;
    const { [SLOT.RightHand]: right = null, [SLOT.LeftHand]: left = null } = equip.slots;
    const [leading, other] = this.usingRightHand ? [right, left] : [left, right];
    // Some weapons need both hands, and a hand with a shield does not strike.
    return isShield(leading) || (!leading && other && isTwoHanded(other)) ? other : leading;
  }

  /** Progress of the phase, from 0 to 1. */
  get share(): number {
    if (this.phase === 'lifting') return Math.min(1, this.time / (this.#length * LIFT));
    if (this.phase === 'striking') return Math.min(1, this.time / (this.#length * STRIKE));
    if (this.phase === 'returning') {
      return clamp(this.time / (this.#length * (1 - LIFT - STRIKE)), 0, 1);
    }
    if (this.phase === 'casting') return Math.min(1, this.time / CAST_SECONDS);
    return this.phase === 'drawing' ? this.draw : 0;
  }

  /** How far the bow is drawn, from 0 to 1. */
  get draw(): number {
    return this.phase === 'drawing' ? Math.min(1, this.time / (DRAW_SECONDS * this.#length)) : 0;
  }

  /** Draws or sheathes, after a blow or spell that is not over yet. */
  toggle(): void {
    this.#togglesNext = this.busy;
    if (this.busy) return;
    this.character().isArmed = !this.drawn;
    this.resume();
  }

  sheathe(): void {
    this.#togglesNext = false;
    this.character().isArmed = false;
    this.resume();
  }

  /** The weapon is drawn or sheathed as the character has it, also after loading. */
  resume(): void {
    this.#turnTo(this.character().isArmed ? 'ready' : 'sheathed');
  }

  /** Starts the casting gesture; false if the hand is busy. */
  beginCast(): boolean {
    if (this.busy) return false;
    this.#before = this.phase;
    this.#castDone = false;
    this.casts = true;
    this.#turnTo('casting');
    return true;
  }

  /** Lowers a drawn bow without a shot. */
  relax(): void {
    if (this.phase === 'drawing') this.#turnTo('ready');
  }

  /** The blow has hit a target: stops the arm for a moment. */
  stopOnHit(): void {
    if (this.phase === 'returning') this.time = -HIT_STOP_SECONDS;
  }

  #turnTo(phase: ArmPhase): void {
    this.phase = phase;
    this.time = 0;
  }

  /** Advances the arm. Returns the action that results, or null. */
  update(seconds: number, wish: ArmInput): ArmAction | null {
    this.time += seconds;
    const step = seconds / RAISE_SECONDS;
    this.raised = clamp(this.raised + (this.drawn ? step : -step), 0, 1);
    // Hands that were only raised for a spell stay in that pose until they are lowered.
    if (this.phase !== 'casting' && (this.drawn || this.raised === 0)) this.casts = false;
    if (wish.swing) this.#asked = { swing: wish.swing, left: BUFFER_SECONDS };
    else if (this.#asked) {
      this.#asked.left -= seconds;
      if (this.#asked.left <= 0) this.#asked = null;
    }
    if (this.#togglesNext && !this.busy) this.toggle();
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

  #begin(): ArmAction | null {
    if (!this.#asked || this.raised < 1) return null;
    this.swing = this.#asked.swing;
    this.#asked = null;
    const entity = this.character();
    const { weapon } = this;
    if (isBow(weapon) && !entity.items.some(isArrow)) return { kind: 'noArrows' };
    this.#length = secondsBetweenBlows(entity, weapon);
    this.#turnTo(isBow(weapon) ? 'drawing' : 'lifting');
    return null;
  }

  /** Shoots when the button is released, but not before the minimum draw. */
  #hold(wish: ArmInput): ArmAction | null {
    const bow = this.weapon;
    if (!bow || !isBow(bow)) {
      this.#turnTo('ready');
      return null;
    }
    if (wish.held || this.draw < MIN_DRAW) return null;
    const { draw } = this;
    this.#turnTo('returning');
    return { kind: 'loose', bow, draw };
  }
}
