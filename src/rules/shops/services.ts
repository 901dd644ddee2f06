/** What one pays people to do: rooms, repairs, lessons, healing. Each service says its price and does its work. */

import servicesSource from '../../../data/tables/services.csv?raw';
import { MINUTES_PER_DAY } from '../../core/clock';
import { number, readTable, text } from '../../core/table';
import { raiseSkill } from '../character/practise';
import { heal } from '../character/vitals';
import { formula } from '../combat/registry';
import type { Entity, Skill } from '../entity';
import { repairFully } from '../items/condition';
import type { ItemRecord } from '../items/item';
import { addEffect } from '../magic/activeEffects';
import { cleanseBlood, hasBloodInfection } from '../magic/afflictions';
import { hasLostAttributes, restoreAttributes } from '../magic/attributeSlots';
import { cureDiseases, diseaseOf } from '../magic/diseases';
import { copySpell, type KnownSpell } from '../magic/spells';
import { changeCondition, reapplyHeldEnchantments } from '../magic/wornEffects';
import { bargain } from './prices';

const SERVICES = new Map(
  readTable('services', servicesSource, { key: text, price: number, about: text }).map((row) => [
    row.key,
    row.price,
  ]),
);

/** A figure of the table of services. */
export function servicePrice(service: string): number {
  const price = SERVICES.get(service);
  if (price === undefined) throw new Error(`[tables] services: ${service} is missing`);
  return price;
}

/** What haggling leaves of a price: between 0.8 and 1.2 of it. */
export const haggled = (customer: Entity, price: number, quality: number) =>
  Math.max(1, Math.round(price * (1.2 - 0.4 * bargain(customer, quality))));

/** Takes gold for something; answers false, and takes nothing, when there is not enough. */
export function pay(customer: Entity, gold: number): boolean {
  if (!(gold >= 0) || customer.gold < gold) return false;
  customer.gold -= gold;
  return true;
}

export function roomPrice(customer: Entity, nights: number, quality: number): number {
  return haggled(customer, servicePrice('room') * nights * (0.5 + quality / 20), quality);
}

export function repairPrice(customer: Entity, item: ItemRecord, quality: number): number {
  const full = item.maxCondition ?? 0;
  const worn = full > 0 ? 1 - (item.currentCondition ?? 0) / full : 0;
  return worn === 0 ? 0 : haggled(customer, Math.max(1, item.value * worn * servicePrice('repair')), quality);
}

export function repair(customer: Entity, item: ItemRecord, quality: number): boolean {
  if (!pay(customer, repairPrice(customer, item, quality))) return false;
  changeCondition(customer, item, () => repairFully(item));
  return true;
}

export function identifyPrice(customer: Entity, quality: number): number {
  return haggled(customer, servicePrice('identify'), quality);
}

export function identify(customer: Entity, item: ItemRecord, quality: number): boolean {
  if (!item.unidentified || !pay(customer, identifyPrice(customer, quality))) return false;
  delete item.unidentified;
  // What is worn begins to work now that its bearer knows how.
  if (typeof item.equipSlot === 'number') reapplyHeldEnchantments(customer);
  return true;
}

export interface LessonTerms {
  readonly hours: number;
  /** Trainers teach up to here; the rest one learns alone. */
  readonly ceiling: number;
}
/** What a lesson takes for whoever knows so much already, in a house of a quality. */
export const lessonTerms = formula(
  'lessonTerms',
  (_known: number, _quality: number): LessonTerms => ({ hours: 3, ceiling: 50 }),
);
/** Between two lessons of any kind. */
const REST_BETWEEN_LESSONS = 0.5 * MINUTES_PER_DAY;
/** Points of fatigue that a lesson takes. */
const LESSON_FATIGUE = 30;

/** The more one knows, the more a lesson costs. */
const lessonRate = formula('lessonRate', (known: number) => Math.max(1, known / 10));

export function trainingPrice(customer: Entity, skill: Skill, quality: number): number {
  const known = customer.skills[skill];
  return Math.round(servicePrice('train') * lessonTerms(known, quality).hours * lessonRate(known));
}

/** Days of a long course, with a lesson on each, and what that costs beside single ones. */
export const COURSE_DAYS = 5;
const COURSE_RATE = 1.25;

export const coursePrice = (customer: Entity, skill: Skill, quality: number): number =>
  Math.round(trainingPrice(customer, skill, quality) * COURSE_DAYS * COURSE_RATE);

/** Whether a trainer knows enough for every day of a course. */
export const hasCourse = ({ skills }: Entity, skill: Skill, quality: number): boolean =>
  skills[skill] + COURSE_DAYS <= lessonTerms(skills[skill], quality).ceiling;

/** Five days of nothing else, and a point of skill for each. */
export function takeCourse(customer: Entity, skill: Skill, quality: number): boolean {
  if (!hasCourse(customer, skill, quality) || !pay(customer, coursePrice(customer, skill, quality)))
    return false;
  for (let day = 0; day < COURSE_DAYS; day++) raiseSkill(customer, skill);
  return true;
}

export type TrainingRefusal = 'tooGood' | 'tooSoon' | 'tooTired' | 'tooPoor';

/** Hours until somebody can be taught again. */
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

/** A lesson: gold, breath and some hours for a point of skill. The caller lets the hours pass. */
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

/** A day under a god's eye: one effect like any other, only its source is a temple. */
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

/** A word at the roadside costs nothing and does a little; false for whoever is under a god's eye already. */
export function prayAtShrine(entity: Entity, god: string): boolean {
  if (entity.activeEffects.some(({ source, ended }) => source === 'blessing' && !ended)) return false;
  bless(entity, god, PRAYER_LUCK, PRAYER_MINUTES);
  return true;
}

export function spellPrice(customer: Entity, spell: KnownSpell, quality: number): number {
  return haggled(customer, spell.price * servicePrice('spell'), quality);
}

/** Buys a spell for the spell book; false when it is known, unaffordable or not for sale. */
export function buySpell(customer: Entity, spell: KnownSpell, quality: number): boolean {
  if (spell.price === 0 || customer.spells.some((known) => known.name === spell.name)) return false;
  if (!pay(customer, spellPrice(customer, spell, quality))) return false;
  customer.spells.push(copySpell(spell));
  return true;
}
