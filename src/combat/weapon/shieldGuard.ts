/** Blocking with a shield: stops blows from the front and costs fatigue. */

import { SOUND } from '../../core/codes/sounds';
import { yawBetween } from '../../core/maths/scalar';
import { pick, type RandomSource } from '../../core/random';
import { restoreFatigue } from '../../rules/character/vitals';
import { blockedFraction } from '../../rules/combat/overhaul';
import type { PlayerGuard } from '../../rules/combat/registry';
import type { Entity } from '../../rules/entity';
import { usedAs } from '../../rules/items/artifacts';
import { isBroken } from '../../rules/items/condition';
import { SLOT } from '../../rules/items/equipSlots';
import type { ItemRecord } from '../../rules/items/item';
import { isShield } from '../../rules/items/weapons';
import { yawOf } from '../foes/enemySteering';

const BLOCKS = [
  SOUND.Parry1,
  SOUND.Parry2,
  SOUND.Parry3,
  SOUND.Parry4,
  SOUND.Parry5,
  SOUND.Parry6,
  SOUND.SwordBlock1,
  SOUND.SwordBlock2,
  SOUND.SwordBlock3,
] as const;

/** Radians to either side that each shield covers, by template. */
const ARCS: Readonly<Record<number, number>> = { 109: 0.5, 110: 0.7, 111: 0.9, 112: 1.2 };
/** Fatigue per point of blocked damage; less for large shields. */
const FATIGUE_PER_DAMAGE = 0.9;
const KNOCK_PER_POINT = 0.16;
const MAX_KNOCKBACK = 3;
/** Metres. An archer is not knocked back when their arrow is blocked. */
const KNOCK_REACH_M = 4;

/** Shields that are heavy enough for a bash. */
const BASHES: readonly number[] = [111, 112];
export const BASH = {
  /** Seconds between two bashes, reach in metres, fatigue, and knockback speed. */
  every: 1.1,
  reach: 1.9,
  fatigue: 9,
  push: 5,
} as const;
export const canBash = (shield: ItemRecord | null): boolean =>
  isShield(shield) && BASHES.includes(usedAs(shield!)) && !isBroken(shield!);

export interface GuardResult {
  readonly blocked: boolean;
  /** Damage that gets through. */
  readonly through: number;
  readonly knock: number;
  readonly fatigue: number;
}

/** A target that a shield can knock back. */
export interface Knocked {
  readonly feet: readonly [number, number, number];
  push?(speed: number, x: number, z: number): void;
}

export interface GuardHost {
  readonly player: Entity;
  readonly guarding: boolean;
  lookYaw(): number | null;
  feet(): readonly [number, number, number];
  /** Who strikes the player now. Null if unknown. */
  striker(): Knocked | null;
  /** A blow was blocked; plays this sound. */
  stopped(sound: number): void;
  readonly random: RandomSource;
}

/** The result of a blow against the shield, by its direction. */
export function guardAgainst(
  player: Entity,
  {
    damage,
    lookYaw,
    fromYaw,
  }: { readonly damage: number; readonly lookYaw: number; readonly fromYaw: number },
): GuardResult {
  const shield = player.equip.slots[SLOT.LeftHand];
  const none = { blocked: false, through: damage, knock: 0, fatigue: 0 };
  if (!shield || !isShield(shield) || isBroken(shield) || player.fatigue <= 0) return none;
  const arc = ARCS[usedAs(shield)] ?? 0.6;
  if (Math.abs(yawBetween(lookYaw, fromYaw)) > arc) return none;
  return {
    blocked: true,
    through: Math.round(damage * (1 - blockedFraction(shield))),
    knock: Math.min(MAX_KNOCKBACK, damage * KNOCK_PER_POINT),
    fatigue: Math.max(1, Math.round((damage * FATIGUE_PER_DAMAGE) / (0.6 + arc))),
  };
}

export class ShieldGuard implements PlayerGuard {
  constructor(private readonly host: GuardHost) {}

  take(_attacker: Entity, damage: number): number {
    const { host } = this;
    if (!host.guarding) return damage;
    const lookYaw = host.lookYaw() ?? 0;
    const from = host.striker();
    const [x, , z] = host.feet();
    // An unknown attacker counts as being behind the player.
    const fromYaw = from ? yawOf(from.feet[0] - x, from.feet[2] - z) : lookYaw + Math.PI;
    const answer = guardAgainst(host.player, { damage, lookYaw, fromYaw });
    if (!answer.blocked) return damage;
    if (from && Math.hypot(from.feet[0] - x, from.feet[2] - z) < KNOCK_REACH_M)
      from.push?.(answer.knock, Math.sin(lookYaw), Math.cos(lookYaw));
    restoreFatigue(host.player, -answer.fatigue);
    host.stopped(pick(host.random, BLOCKS));
    return answer.through;
  }
}
