/** Blows that foes announce: how long they wind up, and the mark on the ground that one can step out of. */

import type { MutableVec3, Vec3 } from '../../core/units';
import type { ColliderQueries } from '../../physics/collider';

/** A blow guarded by poise breaks when its foe is hit hard; iron cannot be stopped. */
export type BlowGuard = 'poise' | 'iron';

export interface BlowShape {
  /** Metres from the foe's feet where the blow begins and ends. */
  readonly inner: number;
  readonly outer: number;
  /** Radians that it sweeps before the foe; absent for all around. */
  readonly sweep?: number;
}

export const BLOW_TUNING = {
  /** Seconds below which nobody could answer a blow. */
  TELL_MIN_WINDUP: 0.45,
  WINDUP_VARY: [0.9, 1.15] as readonly [low: number, high: number],
  WINDUP_ELITE: 0.85,
  WINDUP_RANK: 0.05,
  IRON_EXTRA: 0.35,
  /** Whether foes announce blows at all; a setting turns it off. */
  enabled: true,
};

export const RING_BLOW_SHAPE: BlowShape = Object.freeze({ inner: 0, outer: 4 });

export interface TelegraphedBlow {
  readonly shape: 'ring' | 'arc';
  /** The mark's middle, on the ground. */
  readonly origin: MutableVec3;
  readonly yaw: number;
  readonly startedAt: number;
  readonly params: BlowShape;
  readonly guard: BlowGuard;
  /** What the caller gave to know its blow by. */
  readonly value: unknown;
  /** How far the ring reaches in each eighth of the circle, walls considered. */
  reach: readonly number[];
  chain: number;
  trackedAt: number;
  roar: boolean;
  n: number;
  key: unknown;
}

/** What a foe must have for its blows to be announced. */
export interface TellingFoe {
  readonly feet: Vec3;
  readonly yaw: number;
  readonly collider: Pick<ColliderQueries, 'raycast'>;
  readonly key?: unknown;
  readonly elite?: boolean;
  readonly rank?: number;
  readonly revenant?: {
    readonly edge?: { readonly wind?: readonly [number, number] };
    readonly p2?: { readonly windup?: number };
  };
  _tac?: TacticalState | null;
  _blowN?: number;
  _blowHold?: boolean;
  _blowWind?: boolean;
  /** The blow that everybody can see. */
  publishedBlow?: TelegraphedBlow | null;
}

export interface TacticalState {
  /** Mirrored from somebody else's game, which decides its blows. */
  readonly puppet?: boolean;
  blow: TelegraphedBlow | null;
  dash: unknown;
  state: string;
}

export interface WindupOptions {
  readonly guard?: BlowGuard;
  /** From 0 up to 1; null for a windup that does not vary. */
  readonly roll?: number | null;
  readonly floor?: number;
}

/** The windup of a foe's blow, in the unit of its base. */
export function tellWindup(
  base: number,
  foe?: Pick<TellingFoe, 'elite' | 'rank' | 'revenant'> | null,
  options: WindupOptions = {},
): number {
  const { guard = 'poise', floor = BLOW_TUNING.TELL_MIN_WINDUP } = options;
  const roll = options.roll === undefined ? Math.random() : options.roll;
  const [low, high] = foe?.revenant?.edge?.wind ?? BLOW_TUNING.WINDUP_VARY;
  const rank = foe?.rank ?? 0;
  const second = foe?.revenant?.p2?.windup ?? 0;
  let windup = roll === null ? base : base * (low + (high - low) * roll);
  if (foe?.elite) windup *= BLOW_TUNING.WINDUP_ELITE;
  if (rank > 0) windup *= 1 - BLOW_TUNING.WINDUP_RANK * rank;
  if (second > 0) windup *= second;
  if (guard === 'iron') windup += BLOW_TUNING.IRON_EXTRA;
  return Math.max(floor, windup);
}

const SECTORS = 8;
/** The mark is measured at the height of a knee, above stones and steps. */
const KNEE = 0.5;

/** Cuts a blow's mark off where walls stand, so that it shows what it will really strike. */
export function fitBlow(blow: TelegraphedBlow, collider: Pick<ColliderQueries, 'raycast'>): TelegraphedBlow {
  const [x, y, z] = blow.origin;
  blow.reach = Array.from({ length: SECTORS }, (_, sector) => {
    const angle = blow.yaw + (sector * 2 * Math.PI) / SECTORS;
    const direction = [Math.sin(angle), 0, Math.cos(angle)] as const;
    const free = collider.raycast([x, y + KNEE, z], direction, blow.params.outer);
    return Number.isFinite(free) ? free : blow.params.outer;
  });
  return blow;
}

/** Makes a blow the one that everybody sees, or withdraws the one that they saw. */
export function publishBlow(foe: TellingFoe, blow: TelegraphedBlow | null): void {
  foe.publishedBlow = blow;
}

/** Whether a place on the ground lies within a blow's mark. */
export function blowStrikes(blow: TelegraphedBlow, feet: Vec3): boolean {
  const dx = feet[0] - blow.origin[0];
  const dz = feet[2] - blow.origin[2];
  const distance = Math.hypot(dx, dz);
  const angle = Math.atan2(dx, dz) - blow.yaw;
  // The cosine tells how far off the line it is, whichever way round.
  if (blow.params.sweep !== undefined && Math.cos(angle) < Math.cos(blow.params.sweep / 2)) return false;
  const turn = angle / ((2 * Math.PI) / SECTORS);
  const sector = ((Math.round(turn) % SECTORS) + SECTORS) % SECTORS;
  return distance >= blow.params.inner && distance <= (blow.reach[sector] ?? blow.params.outer);
}

/** Blows are numbered in a byte, so that peers can tell the newest from an echo. */
const BLOW_NUMBERS = 256;

/** Begins an announced blow where a foe stands and looks, in place of any that it was about to strike. */
export function buildBlow(
  foe: TellingFoe,
  state: TacticalState,
  shape: TelegraphedBlow['shape'],
  params: BlowShape,
  guard: BlowGuard,
  value: unknown,
  now: number,
): TelegraphedBlow {
  if (state.blow) {
    publishBlow(foe, null);
    state.blow = null;
  }
  state.dash = null;
  const n = ((foe._blowN ?? 0) + 1) % BLOW_NUMBERS;
  foe._blowN = n;
  const blow = fitBlow(
    {
      shape,
      origin: [...foe.feet],
      yaw: foe.yaw,
      startedAt: now,
      params,
      guard,
      value,
      reach: [],
      chain: 0,
      trackedAt: now,
      roar: shape === 'ring',
      n,
      key: foe.key,
    },
    foe.collider,
  );
  state.blow = blow;
  publishBlow(foe, blow);
  state.state = 'windup';
  foe._blowHold = true;
  foe._blowWind = true;
  return blow;
}

/** Begins a foe's roaring blow all around it; answers false when it cannot. `target` is whoever provoked it. */
export function startRingBlow(foe: TellingFoe, target: unknown, value: unknown, now: number): boolean {
  const { _tac } = foe;
  if (!_tac || _tac.puppet || !target || !BLOW_TUNING.enabled) return false;
  buildBlow(foe, _tac, 'ring', RING_BLOW_SHAPE, 'iron', value, now);
  return true;
}
