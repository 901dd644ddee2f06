/** Telegraphed blows of foes: windup time, and the mark on the ground that the player can leave. */

import type { MutableVec3, Vec3 } from '../../core/units';
import type { ColliderQueries } from '../../physics/collider';

/** A hard hit interrupts a blow guarded by poise; an iron one cannot be interrupted. */
export const BLOW_GUARDS = ['poise', 'iron'] as const;
export type BlowGuard = (typeof BLOW_GUARDS)[number];

/** `sweep` and `ring` are telegraphed, and hit everybody in their mark. */
export const FOE_ATTACKS = ['strike', 'sweep', 'ring', 'shoot', 'cast'] as const;

/** An attack from the start of its windup, with all that other players' games need to repeat it. */
export interface FoeAction {
  readonly does: (typeof FOE_ATTACKS)[number];
  readonly guard: BlowGuard;
  readonly yaw: number;
  /** Duration of the windup. */
  readonly seconds: number;
  /** Name of the spell. */
  readonly spell?: string;
}

export interface BlowShape {
  /** Metres from the foe's feet between which the blow hits. */
  readonly inner: number;
  readonly outer: number;
  /** Angle of the arc in radians; absent for a full circle. */
  readonly sweep?: number;
}

export const BLOW_TUNING = {
  /** Minimum windup in seconds: a shorter one would leave no time to react. */
  TELL_MIN_WINDUP: 0.45,
  WINDUP_VARY: [0.9, 1.15] as readonly [low: number, high: number],
  WINDUP_ELITE: 0.85,
  WINDUP_RANK: 0.05,
  IRON_EXTRA: 0.35,
  /** Whether foes telegraph blows at all; a setting turns it off. */
  enabled: true,
};

export const RING_BLOW_SHAPE: BlowShape = Object.freeze({ inner: 0, outer: 4 });

export interface TelegraphedBlow {
  readonly shape: 'ring' | 'arc';
  /** Centre of the mark, on the ground. */
  readonly origin: MutableVec3;
  readonly yaw: number;
  readonly startedAt: number;
  readonly params: BlowShape;
  readonly guard: BlowGuard;
  /** Data of the caller. */
  readonly value: unknown;
  /** Metres to the next wall, limited to `outer`, in each eighth of the circle. */
  reach: readonly number[];
  chain: number;
  trackedAt: number;
  roar: boolean;
  n: number;
  key: unknown;
}

/** State of a foe that can telegraph blows. */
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
  /** The blow that is shown to players. */
  publishedBlow?: TelegraphedBlow | null;
}

export interface TacticalState {
  /** Controlled by another player's game, which also starts its blows. */
  puppet?: boolean;
  blow: TelegraphedBlow | null;
  dash: unknown;
  state: string;
}

export interface WindupOptions {
  readonly guard?: BlowGuard;
  /** From 0 to 1; null for a windup without variation. */
  readonly roll?: number | null;
  readonly floor?: number;
}

/** Windup time of a foe's blow, in the unit of `base`. */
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
/** Metres above the ground at which walls are measured, so that stones and steps do not count. */
const WALL_CHECK_HEIGHT_M = 0.5;

/** Cuts a blow's mark off at walls, so that it shows the area that will be hit. */
export function fitBlow(blow: TelegraphedBlow, collider: Pick<ColliderQueries, 'raycast'>): TelegraphedBlow {
  const [x, y, z] = blow.origin;
  blow.reach = Array.from({ length: SECTORS }, (_, sector) => {
    const angle = blow.yaw + (sector * 2 * Math.PI) / SECTORS;
    const direction = [Math.sin(angle), 0, Math.cos(angle)] as const;
    const free = collider.raycast([x, y + WALL_CHECK_HEIGHT_M, z], direction, blow.params.outer);
    return Number.isFinite(free) ? free : blow.params.outer;
  });
  return blow;
}

/** Sets the blow that players see; null removes it. */
export function publishBlow(foe: TellingFoe, blow: TelegraphedBlow | null): void {
  foe.publishedBlow = blow;
}

/** Whether a position is inside a blow's mark. */
export function blowStrikes(blow: TelegraphedBlow, feet: Vec3): boolean {
  const dx = feet[0] - blow.origin[0];
  const dz = feet[2] - blow.origin[2];
  const distance = Math.hypot(dx, dz);
  const angle = Math.atan2(dx, dz) - blow.yaw;
  // Comparing cosines works in both directions and across full turns.
  if (blow.params.sweep !== undefined && Math.cos(angle) < Math.cos(blow.params.sweep / 2)) return false;
  const turn = angle / ((2 * Math.PI) / SECTORS);
  const sector = ((Math.round(turn) % SECTORS) + SECTORS) % SECTORS;
  return distance >= blow.params.inner && distance <= (blow.reach[sector] ?? blow.params.outer);
}

/** Numbers are sent as one byte, so that peers can ignore old messages. */
const BLOW_NUMBERS = 256;

/** Starts a telegraphed blow at the foe's position and direction. Replaces a pending one. */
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

/**
 * Starts a ring-shaped blow around the foe; false if it cannot. `target` is the attacker that provoked it.
 */
export function startRingBlow(foe: TellingFoe, target: unknown, value: unknown, now: number): boolean {
  const { _tac } = foe;
  if (!_tac || _tac.puppet || !target || !BLOW_TUNING.enabled) return false;
  buildBlow(foe, _tac, 'ring', RING_BLOW_SHAPE, 'iron', value, now);
  return true;
}
