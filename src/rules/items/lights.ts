/** Torches, candles and lanterns: what burns in the hand or at the belt, and for how long. */

import { isAffected } from '../character/attributes';
import type { Entity } from '../entity';
import type { ItemRecord } from './item';
import { makeItem } from './makeItem';
import { addItemToList, takeFromList } from './stacks';
import { templateNamed } from './templates';

export interface LightKind {
  /** Its template. */
  readonly index: number;
  /** Game minutes. */
  readonly lasts: number;
  /** Metres that it lights. */
  readonly reach: number;
  /** It is filled with this, and stays; others burn up. */
  readonly fuel: number | null;
}

const kind = (name: string, lasts: number, reach: number, fuel?: string): LightKind => ({
  index: templateNamed(name).index,
  lasts,
  reach,
  fuel: fuel === undefined ? null : templateNamed(fuel).index,
});

/** The brightest first: so they are reached for in the dark. */
const LIGHTS: readonly LightKind[] = [
  kind('Lantern', 480, 11, 'Lamp Oil'),
  kind('Torch', 180, 10),
  kind('Candle', 120, 6),
];

export const lightKind = (index: number): LightKind | undefined =>
  LIGHTS.find((candidate) => candidate.index === index);

export const givesLight = (item: ItemRecord): boolean => lightKind(item.templateIndex) !== undefined;

/** What burns now; nothing while it is dark. */
export function burningLight(entity: Entity): LightKind | null {
  const { light } = entity;
  return (light?.burning && lightKind(light.kind)) || null;
}

/** Metres that a spell of light shines, brighter than any flame. */
const SPELL_REACH = 13;

/** Metres that a spell lights around whoever carries it; 0 without one. */
export const spellLight = (entity: Entity): number => (isAffected(entity, 'light') ? SPELL_REACH : 0);

export type KindleRefusal = 'noFuel';

/** Takes the light out of the hand, as a thing again that knows how long it still burns; null without one. */
export function takeDown(entity: Entity): ItemRecord | null {
  const { light, items } = entity;
  const kind = light && lightKind(light.kind);
  if (!kind) return null;
  // A lantern stays in the pack while it burns; anything else was used up.
  const own = items.find(({ templateIndex }) => templateIndex === kind.index);
  const item = kind.fuel === null ? makeItem(kind.index) : own && takeFromList(items, own, 1);
  if (!item) return null;
  delete entity.light;
  item.burnsFor = Math.max(1, Math.round(light.minutesLeft));
  return item;
}

/** Minutes that a thing burns which is lit now; null when there is nothing to burn. */
function fuelFor({ items }: Entity, item: ItemRecord, { fuel, lasts }: LightKind): number | null {
  const { burnsFor } = item;
  if (burnsFor && fuel !== null) {
    delete item.burnsFor;
    return burnsFor;
  }
  const burns = fuel === null ? item : items.find(({ templateIndex }) => templateIndex === fuel);
  return burns && takeFromList(items, burns, 1) ? (burnsFor ?? lasts) : null;
}

/** Lights a thing of the pack; what was left of the last one of its kind burns first, and of another kind is kept. */
export function kindle(entity: Entity, item: ItemRecord): KindleRefusal | null {
  const light = lightKind(item.templateIndex);
  if (!light) return 'noFuel';
  const isSame = entity.light?.kind === light.index;
  const minutesLeft = isSame ? entity.light!.minutesLeft : fuelFor(entity, item, light);
  if (minutesLeft === null) return 'noFuel';
  const other = isSame ? null : takeDown(entity);
  if (other) addItemToList(entity.items, other);
  entity.light = { kind: light.index, minutesLeft, burning: true };
  return null;
}

/** Lights whatever is at hand; answers whether anything was. */
export function kindleAny(entity: Entity): boolean {
  if (entity.light && entity.light.minutesLeft > 0) {
    entity.light.burning = true;
    return true;
  }
  return LIGHTS.some(({ index }) => {
    const item = entity.items.find(({ templateIndex }) => templateIndex === index);
    return item !== undefined && kindle(entity, item) === null;
  });
}

export function putOut(entity: Entity): void {
  if (entity.light) entity.light.burning = false;
}

/** Lets it burn; answers whether it has just gone out. */
export function burnDown(entity: Entity, minutes: number): boolean {
  const { light } = entity;
  if (!light?.burning) return false;
  light.minutesLeft -= minutes;
  if (light.minutesLeft > 0) return false;
  delete entity.light;
  return true;
}
