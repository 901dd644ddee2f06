/** Eating and drinking: restores some fatigue and satisfies the needs for some hours. */

import type { RandomSource } from '../../core/random';
import { restoreFatigue } from '../character/vitals';
import type { Entity } from '../entity';
import { type ItemRecord, mayPartWith } from '../items/item';
import { takeFromList } from '../items/stacks';
import { templateNamed } from '../items/templates';
import { contractDisease, diseaseNamed } from '../magic/diseases';
import { switches } from '../switches';
import { foodOf, SPOILT } from './food';
import { ensureSurvival } from './survivalRecord';

const FATIGUE = 12;
/** Maximum hours of food in advance, from several meals. */
const MAX_FED_HOURS = 14;
const STOMACH_ACHE = 0.4;
const STOMACH_ROT = diseaseNamed('Stomach Rot');

export type Eaten = 'eaten' | 'drunk' | 'spoilt';

/** Eats one of a stack; null if it is not food or not in the pack. */
export function eat(entity: Entity, item: ItemRecord, now: number, random: RandomSource): Eaten | null {
  const food = foodOf(item);
  if (!food || !takeFromList(entity.items, item, 1)) return null;
  const record = ensureSurvival(entity, now);
  const spoilt = (item.foodStage ?? 0) >= SPOILT;
  const share = spoilt ? 0.25 : 1;
  restoreFatigue(entity, FATIGUE * share);
  if (food.fills > 0) {
    const left = Math.max(0, record.fed - (now - record.lastAte) / 60);
    const filled = food.fills * share;
    record.fed = Math.max(left, filled, Math.min(MAX_FED_HOURS, left + filled));
    record.lastAte = now;
  }
  record.thirst = Math.max(0, record.thirst - food.quenches);
  record.drunk += food.spirits;
  if (spoilt && switches.needs === 'hard' && random() < STOMACH_ACHE)
    contractDisease(entity, STOMACH_ROT, now, random);
  if (spoilt) return 'spoilt';
  return food.quenches > food.fills ? 'drunk' : 'eaten';
}

/** Drinks in a full waterskin. */
const SKIN_CAPACITY = 4;
const DRAUGHT = 8;
const WATERSKIN = templateNamed('Waterskin').index;
export const isWaterskin = ({ templateIndex }: ItemRecord): boolean => templateIndex === WATERSKIN;

/** Drinks left in a waterskin; a new one is full. */
export const draughtsIn = ({ message }: ItemRecord): number =>
  typeof message === 'number' ? message : SKIN_CAPACITY;

/** Drinks from a waterskin; false if it is empty. */
export function drinkFromSkin(entity: Entity, skin: ItemRecord, now: number): boolean {
  const left = draughtsIn(skin);
  if (left <= 0) return false;
  skin.message = left - 1;
  const record = ensureSurvival(entity, now);
  record.thirst = Math.max(0, record.thirst - DRAUGHT);
  return true;
}

/** Drinks from a spring or river and fills all waterskins; false if neither was needed. */
export function drinkAtWater(entity: Entity, now: number): boolean {
  const record = ensureSurvival(entity, now);
  const skins = entity.items.filter((item) => isWaterskin(item) && draughtsIn(item) < SKIN_CAPACITY);
  for (const skin of skins) delete skin.message;
  const wasThirsty = record.thirst >= 1;
  if (wasThirsty) record.thirst = 0;
  return wasThirsty || skins.length > 0;
}

const DAYS_FOOD = 8;

/** Takes the food for a journey with camping out of the pack. Returns the number of days without food. */
export function eatOnTheRoad(entity: Entity, days: number): number {
  for (let day = 0; day < days; day++) {
    let eaten = 0;
    while (eaten < DAYS_FOOD) {
      const item = entity.items.find((own) => mayPartWith(own) && (foodOf(own)?.fills ?? 0) > 1);
      if (!item || !takeFromList(entity.items, item, 1)) return days - day;
      eaten += foodOf(item)!.fills;
    }
  }
  return 0;
}
