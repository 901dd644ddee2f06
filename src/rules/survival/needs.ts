/**
 * Hunger, thirst, sleep and weather over time. The player chooses the effects: only bonuses (`boons`), some
 * lost fatigue (`casual`), or lost attributes and health (`hard`).
 */

import needsSource from '../../../data/tables/needs.csv?raw';
import { MINUTES_PER_DAY } from '../../core/clock';
import { CLIMATE } from '../../core/codes/places';
import { clamp } from '../../core/maths/scalar';
import type { RandomSource } from '../../core/random';
import { type Cell, list, number, oneOf, optional, type Row, readTable } from '../../core/table';
import { restoreFatigue, restoreMagicka, weaken } from '../character/vitals';
import { ATTRIBUTES, type Attribute, type Entity } from '../entity';
import type { SurvivalRecord } from '../lifeRecords';
import { addEffect, endEffects } from '../magic/activeEffects';
import { contractDisease, diseaseNamed } from '../magic/diseases';
import { liveVampirism } from '../magic/vampirism';
import { switches } from '../switches';
import { spoil } from './food';
import { ensureSurvival } from './survivalRecord';
import { discomfort, feltTemperature, type WeatherExposure } from './warmth';

export const NEEDS = ['food', 'water', 'sleep', 'cold', 'heat'] as const;
export type Need = (typeof NEEDS)[number];
/** 0 satisfied, 1 noticed, 2 suffering, 3 failing. */
export type Stage = 0 | 1 | 2 | 3;

const gift: Cell<{ readonly attribute: Attribute; readonly points: number }> = (cell) => {
  const [attribute = '', points = ''] = cell.split(':');
  return { attribute: oneOf(ATTRIBUTES)(attribute), points: number(points) };
};
const columns = {
  need: oneOf(NEEDS),
  from: list(number),
  gives: optional(gift),
  takes: list(oneOf(ATTRIBUTES)),
  harms: number,
  names: (cell: string): readonly string[] => cell.split(';').map((name) => name.trim()),
};
type NeedRow = Row<typeof columns>;
const ROWS = readTable('needs', needsSource, columns);

/** The names of all stages, by keys such as `food0`. */
export const NEED_NAMES = ROWS.flatMap(({ need, names }) =>
  names.map((name, stage) => ({ key: `${need}${stage}`, name })),
);

/** Names of the last stage speak of death, which only the hard rule brings. */
const WORST_MILD_NAME = 2;
/** Points of each attribute lost per stage, under the hard rule. */
const STAGE_COSTS = 6;
/** Fraction of the fatigue lost per stage under the casual rule, and its maximum. */
const FATIGUE_PER_STAGE = 0.1;
const MAX_FATIGUE_LOSS = 0.5;
/** Thirst grows faster in these climates. */
const HOT_LANDS: readonly number[] = [CLIMATE.Desert, CLIMATE.Badlands, CLIMATE.Jungle];
const HEAT_THIRST = 1.7;
/** Hours awake that an hour of sleep makes up for. */
const AWAKE_PER_SLEEP_HOUR = 2.5;
/** Degrees below the limit that add one hour of exposure per hour, and the factor for recovering. */
const DEGREES_PER_HOUR = 10;
const RECOVERY_FACTOR = 4;
const DRYING_PER_HOUR = 0.35;
/** Factor on drying and warming up at a fire. */
const FIRE_FACTOR = 3;
/** Drinks before they have an effect. */
const TIPSY = 2;
const DRUNK_COSTS = 5;
/** Chance of a disease for every hour at the last stage. */
const DISEASE_CHANCE = 0.03;
const FEVER = diseaseNamed('Typhoid Fever');

const sourceOf = (need: Need | 'spirits') => `needs:${need}`;

/** Hours without it until a need is at its worst. */
const worstOf = (need: Need): number => ROWS.find((row) => row.need === need)?.from.at(-1) ?? 0;

/** Needs grow no further than that. Otherwise, after some days, a whole night of sleep or drinking would change nothing. */
function limitNeeds(record: SurvivalRecord, now: number): void {
  const awake = worstOf('sleep');
  record.sleepDebt = Math.min(record.sleepDebt, awake);
  record.awakeSince = Math.max(record.awakeSince, now - (awake - record.sleepDebt) * 60);
  record.thirst = Math.min(record.thirst, worstOf('water'));
  record.exposure = clamp(record.exposure, -worstOf('cold'), worstOf('heat'));
}

/** Hours for which a need has not been satisfied. */
function hoursUnmet(need: Need, record: SurvivalRecord, now: number): number {
  switch (need) {
    case 'food':
      return (now - record.lastAte) / 60 - record.fed;
    case 'water':
      return record.thirst;
    case 'sleep':
      return (now - record.awakeSince) / 60 + record.sleepDebt;
    case 'cold':
      return -record.exposure;
    case 'heat':
      return record.exposure;
  }
}

const stageAt = ({ from }: NeedRow, want: number): Stage =>
  from.filter((hours) => want >= hours).length as Stage;

export function stageOf(entity: Entity, need: Need, now: number): Stage {
  const row = ROWS.find((candidate) => candidate.need === need)!;
  return stageAt(row, hoursUnmet(need, ensureSurvival(entity, now), now));
}

/** A need that got worse since the last message. */
export interface NeedNotice {
  readonly need: Need;
  readonly stage: Stage;
}

/** Updates the needs for a span of game minutes. Returns what the player should be told. */
export function updateNeeds(
  entity: Entity,
  from: number,
  to: number,
  airs: WeatherExposure,
  random: RandomSource,
): readonly NeedNotice[] {
  const record = ensureSurvival(entity, from);
  if (switches.needs === 'off') {
    tire(entity, record, 0);
    // Start with satisfied needs, and sober, when the rules are turned on again.
    const satisfied = { lastAte: to, awakeSince: to, sleepDebt: 0, thirst: 0, exposure: 0, wet: 0, drunk: 0 };
    Object.assign(record, satisfied, { notes: {} });
    endEffects(entity, ({ source }) => source.startsWith('needs:'));
    return [];
  }
  const hours = (to - from) / 60;
  record.thirst += hours * (HOT_LANDS.includes(airs.climate) ? HEAT_THIRST : 1);
  if (liveVampirism(entity)) {
    // Vampires need neither bread nor water.
    record.lastAte = to;
    record.thirst = 0;
  }
  record.drunk = Math.max(0, record.drunk - hours / 2);
  const mends = airs.byFire ? FIRE_FACTOR : 1;
  const wetting = airs.inWater ? 1 : airs.sheltered ? 0 : airs.rain;
  record.wet = Math.max(wetting, record.wet - hours * DRYING_PER_HOUR * mends);
  const degrees = discomfort(entity, feltTemperature(entity, airs, record.wet));
  record.exposure = exposedTo(record.exposure, degrees, degrees === 0 ? hours * mends : hours);
  limitNeeds(record, to);
  ageFood(entity, to - from);
  return updateEffects(entity, record, to, hours, random);
}

/** Ages the food in the pack. */
export function ageFood(entity: Entity, minutes: number): void {
  if (switches.needs === 'off') return;
  const record = ensureSurvival(entity);
  const days = (record.rotMinutes + minutes) / MINUTES_PER_DAY;
  record.rotMinutes = (days % 1) * MINUTES_PER_DAY;
  spoil(entity.items, record.rotDays, record.rotDays + Math.floor(days));
  record.rotDays += Math.floor(days);
}

function exposedTo(exposure: number, degrees: number, hours: number): number {
  if (degrees !== 0) return exposure + (degrees / DEGREES_PER_HOUR) * hours;
  return Math.sign(exposure) * Math.max(0, Math.abs(exposure) - RECOVERY_FACTOR * hours);
}

/** Updates the effects of all needs. */
function updateEffects(
  entity: Entity,
  record: SurvivalRecord,
  now: number,
  hours: number,
  random: RandomSource,
): readonly NeedNotice[] {
  const told: NeedNotice[] = [];
  let stages = 0;
  const isVampire = liveVampirism(entity) !== null;
  const { fatigue, maxFatigue, magicka, maxMagicka } = entity;
  if (record.notes['rules'] !== switches.needs)
    record.notes = { rules: switches.needs, tired: record.notes['tired'] };
  for (const row of ROWS) {
    const { need, names, harms } = row;
    if (isVampire && (need === 'food' || need === 'water')) {
      // Food and water do not give them a bonus, either.
      endEffects(entity, ({ source }) => source === sourceOf(need));
      delete record.notes[need];
      continue;
    }
    const stage = stageAt(row, hoursUnmet(need, record, now));
    stages += stage;
    const before = record.notes[need];
    if (before !== stage) {
      record.notes[need] = stage;
      endEffects(entity, ({ source }) => source === sourceOf(need));
      for (const effect of effectsOf(row, stage)) {
        const name = names[switches.needs === 'hard' ? stage : Math.min(stage, WORST_MILD_NAME)] ?? '';
        const common = { source: sourceOf(need), name, minutesLeft: null };
        addEffect(entity, { ...common, ...effect });
      }
      if (stage > (typeof before === 'number' ? before : 0)) told.push({ need, stage });
    }
    if (stage === 3 && switches.needs === 'hard') {
      weaken(entity, harms * hours);
      if (random() < DISEASE_CHANCE * hours) contractDisease(entity, FEVER, now, random);
    }
  }
  tire(entity, record, switches.needs === 'casual' ? stages : 0);
  if (switches.needs === 'boons') {
    // A full bar stays full when a boon raises its maximum.
    if (fatigue >= maxFatigue) restoreFatigue(entity, entity.maxFatigue);
    if (magicka >= maxMagicka) restoreMagicka(entity, entity.maxMagicka);
  }
  stagger(entity, record);
  return told;
}

type Felt = Pick<Parameters<typeof addEffect>[1], 'kind' | 'magnitude' | 'stat'>;

function effectsOf({ gives, takes }: NeedRow, stage: Stage): readonly Felt[] {
  if (stage === 0) {
    return gives && switches.needs === 'boons'
      ? [{ kind: 'fortify', stat: gives.attribute, magnitude: gives.points }]
      : [];
  }
  if (switches.needs !== 'hard') return [{ kind: 'need', magnitude: 0 }];
  return takes.map((stat) => ({ kind: 'drainAttribute', stat, magnitude: STAGE_COSTS * stage }));
}

/** Under the casual rule, takes fatigue while a need is not satisfied, and returns it afterwards. */
function tire(entity: Entity, record: SurvivalRecord, stages: number): void {
  const taken = typeof record.notes['tired'] === 'number' ? record.notes['tired'] : 0;
  const due = Math.min(MAX_FATIGUE_LOSS, stages * FATIGUE_PER_STAGE);
  if (due === taken) return;
  restoreFatigue(entity, (taken - due) * entity.maxFatigue);
  record.notes['tired'] = due;
}

function stagger(entity: Entity, { drunk }: SurvivalRecord): void {
  const cups = Math.floor(drunk - TIPSY);
  if (cups < 0) {
    endEffects(entity, ({ source }) => source === sourceOf('spirits'));
    return;
  }
  for (const stat of ['agility', 'intelligence'] as const) {
    const effect = { name: 'Drunk', minutesLeft: null, source: sourceOf('spirits'), stat } as const;
    addEffect(entity, { ...effect, kind: 'drainAttribute', magnitude: DRUNK_COSTS * (cups + 1) });
  }
}

/** Counts hours of sleep. What is still missing stays as sleep debt. */
export function sleptFor(entity: Entity, hours: number, now: number): void {
  const record = ensureSurvival(entity, now);
  const awake = (now - record.awakeSince) / 60 - hours + record.sleepDebt;
  record.sleepDebt = Math.max(0, awake - hours * AWAKE_PER_SLEEP_HOUR);
  record.awakeSince = now;
}

/** Hours of sleep that a tired character needs. */
export function hoursToSleepOff(entity: Entity, now: number): number {
  if (switches.needs === 'off' || stageOf(entity, 'sleep', now) === 0) return 0;
  return Math.ceil(hoursUnmet('sleep', ensureSurvival(entity, now), now) / AWAKE_PER_SLEEP_HOUR);
}

/** State after a journey: rested and fed, or hungry after some days without food. */
export function arrive(entity: Entity, now: number, hungryDays = 0): void {
  const record = ensureSurvival(entity, now);
  record.lastAte = now - Math.min(hungryDays * MINUTES_PER_DAY, MAX_HUNGRY_MINUTES);
  record.fed = hungryDays > 0 ? 0 : WELL_FED;
  record.awakeSince = now;
  record.sleepDebt = 0;
  record.thirst = 0;
  record.exposure = 0;
  record.wet = 0;
  record.drunk = 0;
}
const WELL_FED = 8;
/** Maximum game minutes without food after a journey, so that nobody arrives starving. */
const MAX_HUNGRY_MINUTES = 36 * 60;
