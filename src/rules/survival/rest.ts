/** Rest, loitering, meditation and camping: whether they are possible, a preview, and the end. */

import { t } from '../../text/textManager';
import type { Entity } from '../entity';
import { type RestPlace, type RestTerms, restRate } from './recovery';

export type RestVerdict =
  | { readonly kind: 'rest' }
  | { readonly kind: 'enemies' | 'water' | 'air' | 'beast' }
  | { readonly kind: 'prevented'; readonly message: string };

/** Whether a rest can begin. The first reason against it counts. */
export function restGate(
  enemiesNearby: boolean,
  swimming: boolean,
  grounded: boolean,
  preventedMessage: string | null,
  racialOverrideBlocks: boolean,
): RestVerdict {
  if (enemiesNearby) return { kind: 'enemies' };
  if (preventedMessage) return { kind: 'prevented', message: preventedMessage };
  if (racialOverrideBlocks) return { kind: 'beast' };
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
    return { from, to: Math.round(Math.min(most, after ?? from + Math.max(0, most - from) * rate)) };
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

type Refusal = 'inTown' | 'noPoint';
const refusal = (why: Refusal) => [t(`rest.refusal.${why}`)];

/** A rest of at least this many hours counts as a night. */
const NIGHT_HOURS = 6;

export interface ActRequest {
  readonly meditate?: boolean;
  /** Position of the camp; null if there is no suitable one nearby. */
  readonly point?: unknown;
  readonly night?: boolean;
}

export interface EndReport {
  readonly died?: boolean;
  readonly rentExpired?: boolean;
  readonly text?: string;
  readonly extra?: string;
  readonly textId?: number | string;
}

/** Optional functions of the world. */
export interface RestHooks {
  readonly camp?: { open(night: boolean): void; settle(): void };
  readonly restPlace?: () => RestPlace | null;
  readonly vitals?: () => Vitals | null;
  /** Starts the rest at a position; false if that is refused. */
  readonly start?: (point: unknown) => boolean;
  readonly restChannelOpen?: () => void;
  readonly onRentExpired?: () => void;
  readonly onNightSlept?: () => void;
  readonly endLines?: (textId: number | string | undefined) => readonly string[] | null;
  readonly onRestFinished?: () => void;
}

export type RestMode = 'rest' | 'loiter' | 'act';
export type RestState = 'menu' | 'resting' | 'channel' | 'refused' | 'ended' | 'closed';

export class RestSession {
  mode: RestMode = 'rest';
  state: RestState = 'menu';
  session: { totalHours: number } | null = null;
  /** Meditation does not count as sleep. */
  meditates = false;
  endLines: readonly string[] | null = null;
  _refusalLines: readonly string[] | null = null;
  _loiterOffer = false;
  _actHealth = 0;

  constructor(readonly deps: RestHooks) {}

  /** Starts a normal rest or loitering, hour by hour. */
  begin(mode: 'rest' | 'loiter'): void {
    this.mode = mode;
    this.session = { totalHours: 0 };
    this.state = 'resting';
  }

  /** Starts a meditation or a rest in a camp. */
  startAct({ meditate = false, point = null, night = false }: ActRequest): void {
    this.meditates = meditate;
    if (meditate) {
      this.mode = 'act';
      this.state = 'channel';
      return;
    }
    this._loiterOffer = true;
    if (this.deps.restPlace?.()?.inTownOutside) this.refuse('inTown');
    else if (point === null || point === undefined) this.refuse('noPoint');
    else if (this.deps.start?.(point) ?? true) {
      this._loiterOffer = false;
      this.session = { totalHours: 0 };
      this.mode = 'act';
      this.state = 'channel';
      this._actHealth = this.deps.vitals?.()?.health ?? 0;
      this.deps.restChannelOpen?.();
      this.deps.camp?.open(night);
    }
  }

  private refuse(why: Refusal): void {
    this._refusalLines = refusal(why);
    this.state = 'refused';
  }

  get sleptHours(): number {
    return this.mode === 'loiter' ? 0 : (this.session?.totalHours ?? 0);
  }

  /** Counts an hour. The caller has advanced the time. */
  hourPassed(): void {
    if (this.session) this.session.totalHours += 1;
  }

  _end(report: EndReport): void {
    const { deps } = this;
    deps.camp?.settle();
    if (report.rentExpired) deps.onRentExpired?.();
    if (this.sleptHours >= NIGHT_HOURS) deps.onNightSlept?.();
    this.endLines = this.linesFor(report);
    if (report.died || !this.endLines) this.close();
    else this.state = 'ended';
  }

  private linesFor({ died, text, extra, textId }: EndReport): readonly string[] | null {
    if (died) return null;
    if (text !== undefined) return extra ? [text, extra] : [text];
    return this.deps.endLines?.(textId) ?? null;
  }

  /** After the player has read the end lines, or if there are none. */
  close(): void {
    this.state = 'closed';
    this.session = null;
    this.deps.onRestFinished?.();
  }
}

export const restSession = (deps: RestHooks): RestSession => new RestSession(deps);
