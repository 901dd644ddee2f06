/** Telegraphed blows of foes: windup time, and the mark on the ground that the player can leave. */

import { clamp } from '../../core/maths/scalar';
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
  WINDUP_VARY: [0.9, 1.15],
  WINDUP_ELITE: 0.85,
  WINDUP_RANK: 0.05,
  IRON_EXTRA: 0.35,
} as const;

export const RING_BLOW_SHAPE: BlowShape = Object.freeze({ inner: 0, outer: 4 });

export interface TelegraphedBlow {
  /** Centre of the mark, on the ground. */
  readonly origin: MutableVec3;
  readonly yaw: number;
  readonly shape: BlowShape;
  readonly guard: BlowGuard;
  /** Metres to the next wall, limited to `outer`, in each eighth of the circle. */
  readonly reach: readonly number[];
  /** Metres that the ground rises for each metre to the east and to the north. */
  readonly slope: readonly [east: number, north: number];
}

/** What changes the windup of a foe. */
export interface TellingFoe {
  readonly elite?: boolean;
  readonly rank?: number;
  readonly revenant?: {
    readonly edge?: { readonly wind?: readonly [number, number] };
    readonly p2?: { readonly windup?: number };
  };
}

export interface WindupOptions {
  readonly guard?: BlowGuard;
  /** From 0 to 1; null for a windup without variation. */
  readonly roll?: number | null;
  readonly floor?: number;
}

/** Windup time of a foe's blow, in the unit of `base`. */
export function tellWindup(base: number, foe?: TellingFoe | null, options: WindupOptions = {}): number {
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

interface Striker {
  readonly feet: Vec3;
  readonly yaw: number;
  readonly collider: Pick<ColliderQueries, 'raycast'>;
}

const SECTORS = 8;
/** Metres above the ground at which walls are measured, so that stones and steps do not count. */
const WALL_CHECK_HEIGHT_M = 0.5;

/** Metres to both sides of a foe at which the ground is measured, and the greatest difference to its feet. */
const [SLOPE_SPAN_M, SLOPE_RISE_M] = [1.5, 1.5];

/**
 * How much the ground rises per metre along an axis. Steps, furniture and chasms on one side do not tilt the mark: it
 * would vanish under the floor on the other side.
 */
function slopeAlong({ feet: [x, y, z], collider }: Striker, east: number, north: number): number {
  const depthAt = (side: number) =>
    collider.raycast([x + east * side, y + SLOPE_RISE_M, z + north * side], [0, -1, 0], SLOPE_RISE_M * 2);
  const ahead = (SLOPE_RISE_M - depthAt(SLOPE_SPAN_M)) / SLOPE_SPAN_M;
  const behind = (depthAt(-SLOPE_SPAN_M) - SLOPE_RISE_M) / SLOPE_SPAN_M;
  return clamp(0, Math.min(ahead, behind), Math.max(ahead, behind));
}

/** A blow at the position and in the direction of a foe. Walls cut its mark off, so that it shows what will be hit. */
export function announceBlow(striker: Striker, shape: BlowShape, guard: BlowGuard): TelegraphedBlow {
  const { feet, yaw, collider } = striker;
  const [x, y, z] = feet;
  const slope = [slopeAlong(striker, 1, 0), slopeAlong(striker, 0, 1)] as const;
  const reach = Array.from({ length: SECTORS }, (_, sector) => {
    const angle = yaw + (sector * 2 * Math.PI) / SECTORS;
    const [east, north] = [Math.sin(angle), Math.cos(angle)];
    // Parallel to the ground, or the slope above the foe would count as a wall.
    const rise = slope[0] * east + slope[1] * north;
    const length = Math.hypot(1, rise);
    const direction = [east / length, rise / length, north / length] as const;
    const free = collider.raycast([x, y + WALL_CHECK_HEIGHT_M, z], direction, shape.outer * length);
    return Number.isFinite(free) ? free / length : shape.outer;
  });
  return { origin: [x, y, z], yaw, shape, guard, reach, slope };
}

/** Whether a position is inside a blow's mark. */
export function blowStrikes({ origin, yaw, shape, reach }: TelegraphedBlow, feet: Vec3): boolean {
  const dx = feet[0] - origin[0];
  const dz = feet[2] - origin[2];
  const distance = Math.hypot(dx, dz);
  const angle = Math.atan2(dx, dz) - yaw;
  // Comparing cosines works in both directions and across full turns.
  if (shape.sweep !== undefined && Math.cos(angle) < Math.cos(shape.sweep / 2)) return false;
  const turn = angle / ((2 * Math.PI) / SECTORS);
  const sector = ((Math.round(turn) % SECTORS) + SECTORS) % SECTORS;
  return distance >= shape.inner && distance <= (reach[sector] ?? shape.outer);
}
