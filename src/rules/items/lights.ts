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
 * The item of the light in use. It stays in the pack, so that the player can put it out and light it again. Its
 * remaining time is in `light`, not in the item.
 */
const itemInUse = ({ light, items }: Entity): ItemRecord | undefined =>
  light && items.find((item) => item.templateIndex === light.kind && !item.burnsFor && mayPartWith(item));

/** The light in use, whether it burns or not. */
const lightOf = (entity: Entity): LightKind | null =>
  (entity.light && itemInUse(entity) && lightKind(entity.light.kind)) || null;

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

/** Takes the light in use out of the pack, with its remaining time; null without one. */
export function putAwayLight(entity: Entity): ItemRecord | null {
  const { light, items } = entity;
  const own = itemInUse(entity);
  const item = own && takeFromList(items, own, 1);
  if (!light || !item) return null;
  delete entity.light;
  item.burnsFor = Math.max(1, Math.round(light.minutesLeft));
  return item;
}

/** Makes an item the light in use. Returns its game minutes, or null if there is no fuel. */
function takeInUse({ items }: Entity, item: ItemRecord, { fuel, lasts }: LightKind): number | null {
  const { burnsFor } = item;
  if (burnsFor) {
    const own = takeFromList(items, item, 1)!;
    delete own.burnsFor;
    addItemToList(items, own);
    return burnsFor;
  }
  if (fuel === null) return lasts;
  const oil = findOwn(items, fuel);
  return oil && takeFromList(items, oil, 1) ? lasts : null;
}

/**
 * Lights an item from the pack. A partly burnt light of the same kind continues; one of another kind keeps its
 * remaining time.
 */
export function kindle(entity: Entity, item: ItemRecord): KindleRefusal | null {
  const light = lightKind(item.templateIndex);
  if (!light || !mayPartWith(item) || !entity.items.includes(item)) return 'noFuel';
  const before = lightOf(entity);
  const isSame = before === light;
  const minutesLeft = isSame ? entity.light!.minutesLeft : takeInUse(entity, item, light);
  if (minutesLeft === null) return 'noFuel';
  const other = before && !isSame ? putAwayLight(entity) : null;
  if (other) addItemToList(entity.items, other);
  entity.light = { kind: light.index, minutesLeft, burning: true, inPack: true };
  return null;
}

/** In older saves, torches and candles left the pack when they were lit. */
export function returnLightToPack({ light, items }: Entity): void {
  if (!light || light.inPack) return;
  if (lightKind(light.kind)?.fuel === null) addItemToList(items, makeItem(light.kind));
  light.inPack = true;
}

/** A light of a kind in the pack, a partly burnt one first. */
export function findLight({ items }: Entity, index: number): ItemRecord | undefined {
  const own = items.filter((item) => item.templateIndex === index && mayPartWith(item));
  return own.find(({ burnsFor }) => burnsFor) ?? own[0];
}

/** Lights the carried light, or the brightest one in the pack; false if there is none. */
export function kindleAny(entity: Entity): boolean {
  if (entity.light && entity.light.minutesLeft > 0 && lightOf(entity)) {
    entity.light.burning = true;
    return true;
  }
  return LIGHTS.some(({ index }) => {
    const item = findLight(entity, index);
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
  const burnt = lightKind(light.kind)?.fuel === null && itemInUse(entity);
  if (burnt) takeFromList(entity.items, burnt, 1);
  delete entity.light;
  return true;
}
