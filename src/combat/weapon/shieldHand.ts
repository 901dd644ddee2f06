/** The shield on the left arm in the first-person view. */

import { VIEW_BEYOND } from '../../core/codes/textures';
import type { OverlayPicture } from '../../render/types';
import { itemDyeColor } from '../../rules/items/equipRules';
import type { ItemRecord } from '../../rules/items/item';
import { drawnAs } from '../../rules/items/templates';
import { isBow, isShield } from '../../rules/items/weapons';
import { HALF_WIDTH, newHandSprite, type RigView, sizeLeftHand } from './handSprite';
import { HandSway } from './handSway';
import type { PlayerArm } from './playerArm';

export type ShieldPlace = 'ready' | 'corner' | 'hide' | 'offScreen';
/** Result of a blow at the player, and whether it hit the shield. */
export type ShieldMet = 'hitOnShield' | 'missOnShield' | 'hit' | 'miss';

export interface ShieldStyle {
  /** Its position while the arm attacks or casts, and while the weapon is sheathed. */
  readonly places: Readonly<Record<'attacking' | 'casting' | 'sheathed', ShieldPlace>>;
  /** Factors on the speed of moving and of raising it. */
  readonly speed: number;
  readonly raising: number;
  /** Whether it changes position at once instead of sliding. */
  readonly jumps: { readonly up: boolean; readonly down: boolean };
  /** Offset in view widths and heights, and a factor on its size. */
  readonly aside: number;
  readonly above: number;
  readonly size: number;
  /** As wide as on a 4:3 screen. */
  readonly stretched: boolean;
  /** Condition in percent below which it looks worn, and battered. */
  readonly worn: readonly [worn: number, battered: number];
  /** Which blows shake it, how far, how far to the right of that, and how fast it recovers. */
  readonly rocks: ReadonlySet<ShieldMet>;
  readonly rockSize: number;
  readonly rockAside: number;
  readonly rockSpeed: number;
}

export const USUAL_SHIELD: ShieldStyle = {
  places: { attacking: 'ready', casting: 'hide', sheathed: 'offScreen' },
  speed: 1,
  raising: 1,
  jumps: { up: false, down: false },
  aside: 0,
  above: 0,
  size: 1,
  stretched: false,
  worn: [0, 0],
  rocks: new Set(['hitOnShield']),
  rockSize: 1,
  rockAside: 0,
  rockSpeed: 1,
};

/** Offset of each position in view heights, to the right and upwards. */
const PLACES: Readonly<Record<ShieldPlace, readonly [x: number, y: number]>> = {
  ready: [0, 0],
  corner: [-0.2, -0.24],
  hide: [0, -0.7],
  offScreen: [0, -0.7],
};
/** Maximum shake in view heights. */
const MAX_SHAKE = 0.07;
/** Rates per second of moving, raising and recovering. */
const RATES = { place: 14, raise: 16, rock: 9 } as const;

/** Offset in view heights, and how far it is raised, from 0 to 1. */
export interface HeldShield {
  readonly x: number;
  readonly y: number;
  readonly up: number;
}

export class ShieldHand {
  readonly sway = new HandSway();
  style = USUAL_SHIELD;
  readonly #hand = newHandSprite();
  readonly #at: [x: number, y: number] = [...PLACES.offScreen];
  #up = 0;
  #rises = false;
  /** Current shake after a blow, fading to 0. */
  #knocked = 0;

  constructor(private readonly arm: PlayerArm) {}

  feel(met: ShieldMet): void {
    if (this.style.rocks.has(met)) this.#knocked = 1;
  }

  get #place(): ShieldPlace {
    const { arm, style } = this;
    if (!arm.drawn) return style.places.sheathed;
    if (arm.casts) return style.places.casting;
    return arm.busy ? style.places.attacking : 'ready';
  }

  update(seconds: number, view: RigView, guarding: boolean): void {
    const { style } = this;
    this.sway.update(seconds, view, 0.6);
    this.#knocked *= Math.exp(-seconds * RATES.rock * style.rockSpeed);
    this.#rises = guarding;
    this.#up += (Number(guarding) - this.#up) * (1 - Math.exp(-seconds * RATES.raise * style.raising));
    const to = PLACES[this.#place];
    const share = 1 - Math.exp(-seconds * RATES.place * style.speed);
    this.#at[0] += (to[0] - this.#at[0]) * share;
    this.#at[1] += (to[1] - this.#at[1]) * share;
  }

  #shows(shield: ItemRecord | null): shield is ItemRecord {
    const { arm } = this;
    const isAway = this.#at[1] < PLACES.offScreen[1] * 0.98 || (this.#place === 'hide' && arm.drawn);
    return isShield(shield) && !isBow(arm.weapon) && !isAway;
  }

  /** For 3D arms: offset from the carried position, and how far it is raised. */
  held(shield: ItemRecord | null): HeldShield | null {
    if (!this.#shows(shield)) return null;
    const rocked = this.#knocked * MAX_SHAKE * this.style.rockSize;
    const aside = rocked * this.style.rockAside;
    return {
      x: this.#at[0] + this.sway.x * 0.8 + aside,
      y: this.#at[1] + this.sway.y - rocked,
      up: this.#up,
    };
  }

  draw(shield: ItemRecord | null, { aspect }: RigView, show: (picture: OverlayPicture) => void): void {
    if (!this.#shows(shield)) return;
    const { arm, style } = this;
    const [x, y] = this.#at;
    const hand = this.#hand;
    hand.record = drawnAs(shield);
    hand.dye = itemDyeColor(shield);
    hand.wear = this.#wearOf(shield);
    hand.stretched = style.stretched;
    const frame = this.#up > 0.5 ? 1 : 0;
    hand.frame = frame;
    const slides = this.#rises ? !style.jumps.up : !style.jumps.down;
    const rocked = this.#knocked * MAX_SHAKE * style.rockSize;
    const across = x + this.sway.x * 0.8 + (style.rockAside - Math.sin(this.#knocked * Math.PI * 2)) * rocked;
    const busy = arm.busy || arm.raised < 1;
    hand.x = 0.5 - (0.5 - HALF_WIDTH / aspect) * 0.6 + style.aside + this.sway.snap(across, busy) / aspect;
    hand.y =
      this.sway.snap(y + this.sway.y + (slides ? (this.#up - frame) * 0.2 : 0) - rocked, busy) +
      style.above -
      VIEW_BEYOND;
    sizeLeftHand(hand, style.size, aspect);
    show(hand);
  }

  /** Visible damage, from 0 to 1. */
  #wearOf({ currentCondition = 0, maxCondition }: ItemRecord): number {
    if (!maxCondition) return 0;
    const percent = (currentCondition / maxCondition) * 100;
    const [worn, battered] = this.style.worn;
    return percent < battered ? 1 : percent < worn ? 0.5 : 0;
  }
}
