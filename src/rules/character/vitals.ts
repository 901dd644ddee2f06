/** Health, fatigue and spell points: losing and restoring them. */

import { maxFatigueOf, maxMagickaOf } from '../combat/characterValues';
import type { Entity } from '../entity';

/** Restoring never lowers a value that is above its maximum. */
const changedBy = (value: number, by: number, most: number) =>
  by >= 0 ? Math.max(value, Math.min(most, value + by)) : Math.max(0, value + by);

/** Does nothing to the dead: a player who has fallen must still get the death menu. */
export function heal(entity: Entity, points: number): void {
  if (Number.isFinite(points) && !isDead(entity))
    entity.health = changedBy(entity.health, points, entity.maxHealth);
}

/** Takes health; true if this killed the entity. */
export function hurt(entity: Entity, points: number): boolean {
  const alive = entity.health > 0;
  if (Number.isFinite(points)) entity.health = changedBy(entity.health, -points, entity.maxHealth);
  return alive && entity.health <= 0;
}

/** Takes health, but leaves the last point. */
export function weaken(entity: Entity, points: number): void {
  hurt(entity, Math.max(0, Math.min(points, entity.health - 1)));
}

export function restoreFatigue(entity: Entity, points: number): void {
  if (Number.isFinite(points)) entity.fatigue = changedBy(entity.fatigue, points, entity.maxFatigue);
}

export function restoreMagicka(entity: Entity, points: number): void {
  if (Number.isFinite(points)) entity.magicka = changedBy(entity.magicka, points, entity.maxMagicka);
}

export const isDead = (entity: Entity): boolean => entity.health <= 0;

/** Points as players read them: the living never have 0 health, and a spell is not paid with part of a point. */
export const wholePoints = (pool: 'health' | 'fatigue' | 'magicka', points: number): number =>
  pool === 'health' ? Math.ceil(points) : Math.floor(points);

/** What is left of the health, in percent. Never 0 for the living: their friends would take them for fallen. */
export const healthPercent = ({ health, maxHealth }: Pick<Entity, 'health' | 'maxHealth'>): number =>
  Math.ceil((100 * Math.max(0, health)) / maxHealth);

/** Recalculates maximum fatigue and spell points from the current attributes. */
export function refreshMaxima(entity: Entity): void {
  // Creatures have fixed values; only entities with a race have calculated ones.
  if (!entity.race) return;
  entity.maxFatigue = maxFatigueOf(entity);
  entity.maxMagicka = maxMagickaOf(entity);
}

/**
 * Removes points above a maximum that has fallen, as when a bonus ends. Not part of `refreshMaxima`: bonuses of worn
 * items are removed and added again whenever an item changes.
 */
export function loseExcess(entity: Entity): void {
  entity.fatigue = Math.min(entity.fatigue, entity.maxFatigue);
  entity.magicka = Math.min(entity.magicka, entity.maxMagicka);
}
