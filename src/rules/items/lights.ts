/** Torches, candles and lanterns: which light is burning, and for how long. */

import { isAffected } from '../character/attributes';
import type { Entity } from '../entity';
import { type ItemRecord, mayPartWith } from './item';
import { makeItem } from './makeItem';
import { addItemToList, takeFromList } from './stacks';
import { templateNamed } from './templates';

export interface LightKind {
  /** Template index. */
  readonly index: number;
  /** Game minutes. */
  readonly lasts: number;
  /** Light radius in metres. */
  readonly reach: number;
  /** Template of its fuel; null if the light itself is used up. */
  readonly fuel: number | null;
}

const kind = (name: string, lasts: number, reach: number, fuel?: string): LightKind => ({
  index: templateNamed(name).index,
  lasts,
  reach,
  fuel: fuel === undefined ? null : templateNamed(fuel).index,
});

/** Brightest first: `kindleAny` uses this order. */
const LIGHTS: readonly LightKind[] = [
  kind('Lantern', 480, 11, 'Lamp Oil'),
  kind('Torch', 180, 10),
  kind('Candle', 120, 6),
];

export const lightKind = (index: number): LightKind | undefined =>
  LIGHTS.find((candidate) => candidate.index === index);

export const givesLight = (item: ItemRecord): boolean => lightKind(item.templateIndex) !== undefined;

/**
 * The light in use, whether it burns or not. A lantern must still be in the pack; other lights left it when they were
 * lit.
 */
function lightOf({ light, items }: Entity): LightKind | null {
  const kind = light && lightKind(light.kind);
  if (!kind) return null;
  return kind.fuel === null || findOwn(items, kind.index) ? kind : null;
}

/** The light that is burning; null without one. */
export const burningLight = (entity: Entity): LightKind | null =>
  entity.light?.burning ? lightOf(entity) : null;

/** Light radius of a light spell in metres, larger than any flame's. */
const SPELL_REACH = 13;

/** Light radius around the bearer of a light spell in metres; 0 without one. */
export const spellLight = (entity: Entity): number => (isAffected(entity, 'light') ? SPELL_REACH : 0);

export type KindleRefusal = 'noFuel';

/** The first item of a kind that the bearer may use up. */
const findOwn = (items: readonly ItemRecord[], index: number): ItemRecord | undefined =>
  items.find((item) => item.templateIndex === index && mayPartWith(item));

/** Turns the carried light back into an item with its remaining time; null without one. */
export function putAwayLight(entity: Entity): ItemRecord | null {
  const { light, items } = entity;
  const kind = light && lightKind(light.kind);
  if (!kind) return null;
  // A lantern stays in the pack while it burns. Other lights were removed when lit.
  const own = findOwn(items, kind.index);
  const item = kind.fuel === null ? makeItem(kind.index) : own && takeFromList(items, own, 1);
  if (!item) return null;
  delete entity.light;
  item.burnsFor = Math.max(1, Math.round(light.minutesLeft));
  return item;
}

/** Takes the fuel for lighting an item. Returns its game minutes, or null if there is none. */
function fuelFor({ items }: Entity, item: ItemRecord, { fuel, lasts }: LightKind): number | null {
  const { burnsFor } = item;
  if (burnsFor && fuel !== null) {
    delete item.burnsFor;
    return burnsFor;
  }
  const burns = fuel === null ? item : findOwn(items, fuel);
  return burns && takeFromList(items, burns, 1) ? (burnsFor ?? lasts) : null;
}

/**
 * Lights an item from the pack. A partly burnt light of the same kind continues; one of another kind goes
 * back to the pack with its remaining time.
 */
export function kindle(entity: Entity, item: ItemRecord): KindleRefusal | null {
  const light = lightKind(item.templateIndex);
  if (!light || !mayPartWith(item)) return 'noFuel';
  const isSame = entity.light?.kind === light.index;
  const minutesLeft = isSame ? entity.light!.minutesLeft : fuelFor(entity, item, light);
  if (minutesLeft === null) return 'noFuel';
  const other = isSame ? null : putAwayLight(entity);
  if (other) addItemToList(entity.items, other);
  entity.light = { kind: light.index, minutesLeft, burning: true };
  return null;
}

/** Lights the carried light, or the brightest one in the pack; false if there is none. */
export function kindleAny(entity: Entity): boolean {
  if (entity.light && entity.light.minutesLeft > 0 && lightOf(entity)) {
    entity.light.burning = true;
    return true;
  }
  return LIGHTS.some(({ index }) => {
    const item = findOwn(entity.items, index);
    return item !== undefined && kindle(entity, item) === null;
  });
}

export function putOut(entity: Entity): void {
  if (entity.light) entity.light.burning = false;
}

/** Burns the light down by some game minutes; true if it has just gone out. */
export function burnDown(entity: Entity, minutes: number): boolean {
  const { light } = entity;
  if (!light || !burningLight(entity)) return false;
  light.minutesLeft -= minutes;
  if (light.minutesLeft > 0) return false;
  delete entity.light;
  return true;
}
