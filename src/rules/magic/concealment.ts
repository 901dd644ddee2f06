/** How a concealed actor is drawn: not at all, as a shimmer, or visible for a moment after a hit. */

import { isAffected, totalOf } from '../character/attributes';
import type { Entity } from '../entity';

export type ConcealmentVisual =
  | { readonly kind: 'plain' }
  | { readonly kind: 'hidden' }
  | {
      readonly kind: 'conceal';
      readonly visual:
        | { readonly mode: 'reveal'; readonly share: number }
        /** `t` is the time within one cycle of the shimmer, `phase` the actor's own offset. */
        | { readonly mode: 'shade'; readonly alpha: number; readonly t: number; readonly phase: number };
    };

export interface Concealed {
  readonly entity: Entity;
  /** Time of the last hit in seconds; -Infinity for never. */
  readonly hitAt: number;
  readonly phase: number;
}

export const PLAIN: ConcealmentVisual = { kind: 'plain' };
const HIDDEN: ConcealmentVisual = { kind: 'hidden' };
const ROUND = Math.PI * 2;
/** How concealed actors are drawn: not at all, as a shimmer, or clearly. */
export type ConcealedLook = 'none' | 'shimmer' | 'clear';
const CLEAR_OPACITY = 0.75;
/** Opacity of invisible actors, and the minimum for other concealed ones. */
const INVISIBLE_OPACITY = 0.14;
const MIN_OPACITY = 0.34;
/** Seconds for which a hit makes them visible. */
const REVEAL_SECONDS = 0.9;

export const isConcealed = (entity: Entity): boolean =>
  isAffected(entity, 'invisibility') || isAffected(entity, 'chameleon') || isAffected(entity, 'shadow');

export function concealmentVisual(actor: Concealed, look: ConcealedLook, seconds: number): ConcealmentVisual {
  const { entity, hitAt, phase } = actor;
  if (!isConcealed(entity)) return PLAIN;
  if (look === 'none') return HIDDEN;
  const since = seconds - hitAt;
  if (since >= 0 && since < REVEAL_SECONDS) {
    return { kind: 'conceal', visual: { mode: 'reveal', share: 1 - since / REVEAL_SECONDS } };
  }
  const half = Math.min(90, totalOf(entity, 'chameleon') + totalOf(entity, 'shadow')) / 100;
  const faint = isAffected(entity, 'invisibility') ? INVISIBLE_OPACITY : Math.max(MIN_OPACITY, 1 - half);
  const alpha = look === 'clear' ? CLEAR_OPACITY : faint;
  return { kind: 'conceal', visual: { mode: 'shade', alpha, t: seconds % ROUND, phase } };
}

/** Opacity of the sprite, from 0 to 1. */
export function concealedOpacity(visual: ConcealmentVisual): number {
  if (visual.kind === 'plain') return 1;
  if (visual.kind === 'hidden') return 0;
  const shown = visual.visual;
  if (shown.mode === 'reveal') return 0.4 + 0.5 * shown.share;
  return shown.alpha * (0.75 + 0.25 * Math.sin(shown.t * 3 + shown.phase));
}
