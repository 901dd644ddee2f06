/** Health, fatigue and spell points: how they are lost and given back. */

import { maxFatigueOf, maxMagickaOf } from '../combat/characterValues';
import type { Entity } from '../entity';

const between = (value: number, most: number) => Math.max(0, Math.min(most, value));

export function heal(entity: Entity, points: number): void {
  if (Number.isFinite(points)) entity.health = between(entity.health + points, entity.maxHealth);
}

/** Takes health; answers whether this killed. */
export function hurt(entity: Entity, points: number): boolean {
  const alive = entity.health > 0;
  if (Number.isFinite(points)) entity.health = between(entity.health - points, entity.maxHealth);
  return alive && entity.health <= 0;
}

export function restoreFatigue(entity: Entity, points: number): void {
  if (Number.isFinite(points)) entity.fatigue = between(entity.fatigue + points, entity.maxFatigue);
}

export function restoreMagicka(entity: Entity, points: number): void {
  if (Number.isFinite(points)) entity.magicka = between(entity.magicka + points, entity.maxMagicka);
}

export const isDead = (entity: Entity): boolean => entity.health <= 0;

/** Brings the greatest fatigue and spell points in line with the attributes of this moment. */
export function refreshMaxima(entity: Entity, options: { readonly clampMagicka?: boolean } = {}): void {
  // Creatures are made with their own figures; only whoever has a race goes by attributes.
  if (!entity.race) return;
  entity.maxFatigue = maxFatigueOf(entity);
  entity.maxMagicka = maxMagickaOf(entity);
  entity.fatigue = Math.min(entity.fatigue, entity.maxFatigue);
  if (options.clampMagicka !== false) entity.magicka = Math.min(entity.magicka, entity.maxMagicka);
}
