/**
 * The motion of the pointer on a pad's left stick: it accelerates, slows down over controls, and settles on
 * their centre.
 */

import { clamp } from '../../../core/maths/scalar';
import type { CursorLaw, CursorStep } from './padPointer';
import type { PadRect } from './padWalk';

interface Feel {
  vx: number;
  vy: number;
  /** Seconds at full lean; the pointer accelerates after RUSH_DELAY_SECONDS. */
  rush: number;
}

interface Target {
  readonly x: number;
  readonly y: number;
  readonly inside: boolean;
}

const SPEED = 900;
const PULL_RADIUS = 26;
/** The stick counts as fully leaned from here on. */
const FULL_LEAN = 0.95;
const RUSH_DELAY_SECONDS = 0.25;
const RUSH_SECONDS = 0.5;
const MAX_RUSH = 1.7;
const OVER_CONTROL = 0.55;
/** Time constant of the smoothing in seconds: two thirds of a change are reached after it. */
const EASE_SECONDS = 0.045;
/**
 * Fraction of the distance to the control's centre that is closed per second while the stick is nearly at
 * rest.
 */
const PULL = 9;
const WEAK_LEAN = 0.35;

export const padDoorCursorLaw: CursorLaw<Feel, Target> = {
  SPEED,
  PULL_RADIUS,
  createState: () => ({ vx: 0, vy: 0, rush: 0 }),
  assist: () => true,

  pullTarget(rects: readonly PadRect[], x: number, y: number) {
    let best: Target | null = null;
    let nearest = PULL_RADIUS;
    for (const { x: left, y: top, width, height } of rects) {
      const aside = Math.max(left - x, 0, x - left - width);
      const above = Math.max(top - y, 0, y - top - height);
      const away = Math.hypot(aside, above);
      if (away > nearest) continue;
      nearest = away;
      best = { x: left + width / 2, y: top + height / 2, inside: away === 0 };
    }
    return best;
  },

  step(feel: Feel, { h, v, dt, deadzone, speed, over, target, at }: CursorStep<Target>) {
    const lean = Math.min(1, Math.hypot(h, v));
    feel.rush = lean >= FULL_LEAN ? feel.rush + dt : 0;
    const rush = 1 + clamp((feel.rush - RUSH_DELAY_SECONDS) / RUSH_SECONDS, 0, 1) * (MAX_RUSH - 1);
    const pace = lean <= deadzone ? 0 : ((lean - deadzone) / (1 - deadzone)) ** 1.6;
    const wanted = (pace * speed * rush * (over ? OVER_CONTROL : 1)) / (lean || 1);
    const take = 1 - Math.exp(-dt / EASE_SECONDS);
    feel.vx += (h * wanted - feel.vx) * take;
    feel.vy += (-v * wanted - feel.vy) * take;
    const pull = target && lean < WEAK_LEAN ? 1 - Math.exp(-dt * PULL) : 0;
    return {
      dx: feel.vx * dt + (target ? (target.x - at.x) * pull : 0),
      dy: feel.vy * dt + (target ? (target.y - at.y) * pull : 0),
    };
  },

  linear: (h, v, dt, scale) => ({ dx: h * SPEED * scale * dt, dy: -v * SPEED * scale * dt }),
};

/** A gauntlet with a pointing finger, 31 by 32 pixels. */
export const PAD_POINTER_ART = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="31" height="32" shape-rendering="crispEdges">' +
    '<path d="M1 1h3v2h2v2h2v2h2v2h2v2h2v2h2v2h2v2h2v2h-8v2h2v4h2v4h-5v-4h-2v-4h-2v2H7v2H5v2H1z" fill="#1b120c"/>' +
    '<path d="M3 4h1v2h2v2h2v2h2v2h2v2h2v2h1v1H9v3h2v4h2v3h-1v-4h-2v-4H8v1H6v2H4v1H3z" fill="#e9c46a"/></svg>',
)}`;
