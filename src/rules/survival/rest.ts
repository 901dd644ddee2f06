/** Rest, waiting and meditation: whether they are possible, a preview, and how long the character slept. */

import type { Entity } from '../entity';
import { type RestPlace, type RestTerms, restRate } from './recovery';

export type RestVerdict =
  | { readonly kind: 'rest' }
  | { readonly kind: 'enemies' | 'water' | 'air' }
  | { readonly kind: 'prevented'; readonly message: string };

/** Whether a rest can begin. The first reason against it counts. */
export function restGate(
  enemiesNearby: boolean,
  swimming: boolean,
  grounded: boolean,
  preventedMessage: string | null,
): RestVerdict {
  if (enemiesNearby) return { kind: 'enemies' };
  if (preventedMessage) return { kind: 'prevented', message: preventedMessage };
  if (swimming) return { kind: 'water' };
  return grounded ? { kind: 'rest' } : { kind: 'air' };
}

type Vitals = Pick<Entity, 'health' | 'maxHealth' | 'fatigue' | 'maxFatigue' | 'magicka' | 'maxMagicka'>;

export interface Change {
  readonly from: number;
  readonly to: number;
}

export interface RestPreview {
  readonly health: Change;
  readonly fatigue: Change;
  readonly magicka: Change | null;
}

const finite = (value: number | undefined) => (Number.isFinite(value) ? (value as number) : 0);

/** What a rest will restore, at the full rate or half of it. */
export function restPreview(
  vitals: Partial<Vitals> | null | undefined,
  place?: RestPlace | null,
  terms?: RestTerms | null,
  options: {
    readonly maxFatigueOf?: (vitals: Partial<Vitals>) => number;
    /** Values after a known number of hours; they replace the estimate for a full rest. */
    readonly after?: Partial<Vitals>;
  } = {},
): RestPreview | null {
  if (!vitals) return null;
  const rate = restRate(place, terms);
  const change = (value: number | undefined, most: number, after?: number): Change => {
    const from = finite(value);
    // Resting never lowers a value that is above its maximum.
    return { from, to: Math.round(after ?? from + Math.max(0, most - from) * rate) };
  };
  const maxFatigue = options.maxFatigueOf?.(vitals) ?? vitals.maxFatigue ?? 0;
  return {
    health: change(vitals.health, vitals.maxHealth ?? 0, options.after?.health),
    fatigue: change(vitals.fatigue, maxFatigue, options.after?.fatigue),
    magicka: Number.isFinite(vitals.maxMagicka)
      ? change(vitals.magicka, finite(vitals.maxMagicka), options.after?.magicka)
      : null,
  };
}

export type RestKind = 'rest' | 'loiter' | 'meditate';

/** A rest of at least this many hours counts as a night. */
const NIGHT_HOURS = 6;

/** A rest under way. The caller advances the time. */
export class RestSession {
  #hours = 0;

  constructor(readonly kind: RestKind) {}

  hourPassed(): void {
    this.#hours += 1;
  }

  /** Waiting and meditating are no sleep. */
  get sleptHours(): number {
    return this.kind === 'rest' ? this.#hours : 0;
  }

  get wasNight(): boolean {
    return this.sleptHours >= NIGHT_HOURS;
  }
}
