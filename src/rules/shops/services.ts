/**
 * Paid services: rooms, repairs, lessons, healing. Each has a function for its price and one that carries it
 * out.
 */

import servicesSource from '../../../data/tables/services.csv?raw';
import { MINUTES_PER_DAY } from '../../core/clock';
import { number, readTable, text } from '../../core/table';
import { raiseSkill } from '../character/practise';
import { heal } from '../character/vitals';
import { formula } from '../combat/registry';
import type { Entity, Skill } from '../entity';
import type { ItemRecord } from '../items/item';
import { addEffect } from '../magic/activeEffects';
import { cleanseBlood, hasBloodInfection } from '../magic/afflictions';
import { hasLostAttributes, restoreAttributes } from '../magic/attributeSlots';
import { cureDiseases, diseaseOf } from '../magic/diseases';
import { copySpell, type KnownSpell } from '../magic/spells';
import { reapplyHeldEnchantments } from '../magic/wornEffects';
import { bargain } from './prices';

const SERVICES = new Map(
  readTable('services', servicesSource, { key: text, price: number, about: text }).map((row) => [
    row.key,
    row.price,
  ]),
);

/** Base price from the table of services. */
export function servicePrice(service: string): number {
  const price = SERVICES.get(service);
  if (price === undefined) throw new Error(`[tables] services: ${service} is missing`);
  return price;
}

/** A price after haggling: 0.8 to 1.2 times as much. */
export const haggled = (customer: Entity, price: number, quality: number) =>
  Math.max(1, Math.round(price * (1.2 - 0.4 * bargain(customer, quality))));

/** Takes gold. Returns false, and takes nothing, if there is not enough. */
export function pay(customer: Entity, gold: number): boolean {
  if (!(gold >= 0) || customer.gold < gold) return false;
  customer.gold -= gold;
  return true;
}

/** Rounded for each night, so that several nights at once do not cost more than one after the other. */
export function roomPrice(customer: Entity, nights: number, quality: number): number {
  return nights * haggled(customer, servicePrice('room') * (0.5 + quality / 20), quality);
}

export function repairPrice(customer: Entity, item: ItemRecord, quality: number): number {
  const full = item.maxCondition ?? 0;
  const worn = full > 0 ? 1 - (item.currentCondition ?? 0) / full : 0;
  return worn === 0 ? 0 : haggled(customer, Math.max(1, item.value * worn * servicePrice('repair')), quality);
}

export function identifyPrice(customer: Entity, quality: number): number {
  return haggled(customer, servicePrice('identify'), quality);
}

export function identify(customer: Entity, item: ItemRecord, quality: number): boolean {
  if (!item.unidentified || !pay(customer, identifyPrice(customer, quality))) return false;
  delete item.unidentified;
  // The enchantments of a worn item start to work once it is identified.
  if (typeof item.equipSlot === 'number') reapplyHeldEnchantments(customer);
  return true;
}

export interface LessonTerms {
  readonly hours: number;
  /** Trainers raise a skill only up to this value. */
  readonly ceiling: number;
}
/** Hours and skill limit of a lesson, by the current skill and the house's quality. */
export const lessonTerms = formula(
  'lessonTerms',
  (_known: number, _quality: number): LessonTerms => ({ hours: 3, ceiling: 50 }),
);
/** Game minutes between two lessons of any kind. */
const REST_BETWEEN_LESSONS = 0.5 * MINUTES_PER_DAY;
const LESSON_FATIGUE = 30;

/** Lessons cost more at higher skill. */
const lessonRate = formula('lessonRate', (known: number) => Math.max(1, known / 10));

export function trainingPrice(customer: Entity, skill: Skill, quality: number): number {
  const known = customer.skills[skill];
  return Math.round(servicePrice('train') * lessonTerms(known, quality).hours * lessonRate(known));
}

/** Days of a course, with one lesson each, and its price as a factor of single lessons. */
export const COURSE_DAYS = 5;
const COURSE_RATE = 1.25;

export const coursePrice = (customer: Entity, skill: Skill, quality: number): number =>
  Math.round(trainingPrice(customer, skill, quality) * COURSE_DAYS * COURSE_RATE);

/** Whether every day of a course would stay below the trainer's limit. */
export const hasCourse = ({ skills }: Entity, skill: Skill, quality: number): boolean =>
  skills[skill] + COURSE_DAYS <= lessonTerms(skills[skill], quality).ceiling;

/** Takes a course: each day gives a skill point. */
export function takeCourse(customer: Entity, skill: Skill, quality: number): boolean {
  if (!hasCourse(customer, skill, quality) || !pay(customer, coursePrice(customer, skill, quality)))
    return false;
  for (let day = 0; day < COURSE_DAYS; day++) raiseSkill(customer, skill);
  return true;
}

export type TrainingRefusal = 'tooGood' | 'tooSoon' | 'tooTired' | 'tooPoor';

/** Hours until the next lesson is possible. */
export const hoursToNextLesson = (now: number, lastLesson: number | null): number =>
  lastLesson === null ? 0 : Math.max(0, Math.ceil((lastLesson + REST_BETWEEN_LESSONS - now) / 60));

export function trainingRefusal(
  customer: Entity,
  skill: Skill,
  now: number,
  lastLesson: number | null,
  quality: number,
): TrainingRefusal | null {
  if (customer.skills[skill] >= lessonTerms(customer.skills[skill], quality).ceiling) return 'tooGood';
  if (lastLesson !== null && now - lastLesson < REST_BETWEEN_LESSONS) return 'tooSoon';
  if (customer.fatigue <= LESSON_FATIGUE) return 'tooTired';
  return customer.gold < trainingPrice(customer, skill, quality) ? 'tooPoor' : null;
}

/** Takes a lesson: gold, fatigue and some hours for a skill point. The caller advances the time. */
export function train(
  customer: Entity,
  skill: Skill,
  now: number,
  lastLesson: number | null,
  quality: number,
): TrainingRefusal | null {
  const refusal = trainingRefusal(customer, skill, now, lastLesson, quality);
  if (refusal) return refusal;
  pay(customer, trainingPrice(customer, skill, quality));
  customer.fatigue -= LESSON_FATIGUE;
  raiseSkill(customer, skill);
  return null;
}

export function healingPrice(customer: Entity): number {
  return Math.ceil((customer.maxHealth - customer.health) * servicePrice('heal'));
}

export function buyHealing(customer: Entity): boolean {
  if (!pay(customer, healingPrice(customer))) return false;
  heal(customer, customer.maxHealth);
  return true;
}

export function curingPrice(customer: Entity): number {
  return customer.activeEffects.reduce(
    (sum, effect) => {
      const disease = effect.ended ? undefined : diseaseOf(effect);
      return disease ? sum + (disease.price || servicePrice('cure')) * customer.level : sum;
    },
    (hasBloodInfection(customer) ? servicePrice('cleanse') * customer.level : 0) +
      (hasLostAttributes(customer) ? servicePrice('cure') : 0),
  );
}

export function buyCure(customer: Entity): boolean {
  if (curingPrice(customer) === 0 || !pay(customer, curingPrice(customer))) return false;
  const cured = cleanseBlood(customer) + cureDiseases(customer);
  return restoreAttributes(customer) || cured > 0;
}

export const BLESSING_LUCK = 10;

export const blessingPrice = ({ level }: Entity): number => servicePrice('bless') * level;

/** A blessing of a temple lasts a day. */
export function buyBlessing(customer: Entity, god: string): boolean {
  if (!pay(customer, blessingPrice(customer))) return false;
  bless(customer, god, BLESSING_LUCK, MINUTES_PER_DAY);
  return true;
}

function bless(entity: Entity, god: string, luck: number, minutes: number): void {
  addEffect(entity, {
    kind: 'fortify',
    source: 'blessing',
    name: `Blessing of ${god}`,
    magnitude: luck,
    minutesLeft: minutes,
    stat: 'luck',
  });
}

const PRAYER_LUCK = 4;
const PRAYER_MINUTES = 8 * 60;

/** Praying at a shrine is free and gives a small blessing; false if one is already active. */
export function prayAtShrine(entity: Entity, god: string): boolean {
  if (entity.activeEffects.some(({ source, ended }) => source === 'blessing' && !ended)) return false;
  bless(entity, god, PRAYER_LUCK, PRAYER_MINUTES);
  return true;
}

export function spellPrice(customer: Entity, spell: KnownSpell, quality: number): number {
  return haggled(customer, spell.price * servicePrice('spell'), quality);
}

/** Buys a spell; false if it is known, too expensive or not for sale. */
export function buySpell(customer: Entity, spell: KnownSpell, quality: number): boolean {
  if (spell.price === 0 || customer.spells.some((known) => known.name === spell.name)) return false;
  if (!pay(customer, spellPrice(customer, spell, quality))) return false;
  customer.spells.push(copySpell(spell));
  return true;
}
