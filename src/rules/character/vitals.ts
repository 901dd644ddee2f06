/** Health, fatigue and spell points: how they are lost and given back. */

import { maxFatigueOf, maxMagickaOf } from '../combat/characterValues';
import type { Entity } from '../entity';

/** What one has above its measure is never taken by a gift; it only goes as it is used. */
const moved = (value: number, by: number, most: number) =>
  by >= 0 ? Math.max(value, Math.min(most, value + by)) : Math.max(0, value + by);

export function heal(entity: Entity, points: number): void {
  if (Number.isFinite(points)) entity.health = moved(entity.health, points, entity.maxHealth);
}

/** Takes health; answers whether this killed. */
export function hurt(entity: Entity, points: number): boolean {
  const alive = entity.health > 0;
  if (Number.isFinite(points)) entity.health = moved(entity.health, -points, entity.maxHealth);
  return alive && entity.health <= 0;
}

/** Takes health, but leaves the last point. */
export function weaken(entity: Entity, points: number): void {
  hurt(entity, Math.max(0, Math.min(points, entity.health - 1)));
}

export function restoreFatigue(entity: Entity, points: number): void {
  if (Number.isFinite(points)) entity.fatigue = moved(entity.fatigue, points, entity.maxFatigue);
}

export function restoreMagicka(entity: Entity, points: number): void {
  if (Number.isFinite(points)) entity.magicka = moved(entity.magicka, points, entity.maxMagicka);
}

export const isDead = (entity: Entity): boolean => entity.health <= 0;

/** Brings the greatest fatigue and spell points in line with the attributes of this moment. */
export function refreshMaxima(entity: Entity): void {
  // Creatures are made with their own figures; only whoever has a race goes by attributes.
  if (!entity.race) return;
  entity.maxFatigue = maxFatigueOf(entity);
  entity.maxMagicka = maxMagickaOf(entity);
}
