/** Diseases: infection, daily effects, and the infections that lead to vampirism and lycanthropy. */

import diseasesSource from '../../../data/tables/diseases.csv?raw';
import { MINUTES_PER_DAY } from '../../core/clock';
import { type RandomSource, rollBetween } from '../../core/random';
import { type Cell, list, number, oneOf, type Row, readNumbered, span, text, whole } from '../../core/table';
import { restoreFatigue, restoreMagicka, weaken } from '../character/vitals';
import { type ActiveEffect, ATTRIBUTES, type Attribute, type Entity, type RacialOverride } from '../entity';
import { addEffect, endEffects } from './activeEffects';
import { isDiseaseImmune, toleranceFactor } from './immunities';

const loss: Cell<{ readonly attribute: Attribute; readonly points: number }> = (cell) => {
  const [attribute = '', points = ''] = cell.split(':');
  return { attribute: oneOf(ATTRIBUTES)(attribute), points: whole(points) };
};

const columns = {
  number: whole,
  name: text,
  days: span,
  incubates: whole,
  takes: list(loss),
  drains: (cell: string): readonly number[] => cell.split(':').map(number),
  price: whole,
  words: text,
};
export type Disease = Row<typeof columns>;

/** The index is the disease's number. */
export const DISEASES: readonly Disease[] = readNumbered('diseases', diseasesSource, columns);

/** The number of a disease. Throws for unknown names. */
export function diseaseNamed(name: string): number {
  const id = DISEASES.findIndex((disease) => disease.name === name);
  if (id < 0) throw new Error(`[tables] diseases: ${name} is missing`);
  return id;
}

/** Maximum fraction of an attribute that a disease takes. */
const MAX_ATTRIBUTE_LOSS = 0.6;

const sourceOf = (id: number) => `disease:${id}`;

export function diseaseOf(effect: ActiveEffect): Disease | undefined {
  return effect.kind === 'disease' ? DISEASES[Number(effect.source.slice('disease:'.length))] : undefined;
}

/** Infects an entity; false if it is immune or has the disease already. */
export function contractDisease(entity: Entity, id: number, now: number, random: RandomSource): boolean {
  const disease = DISEASES[id];
  if (!disease || isDiseaseImmune(entity)) return false;
  if (entity.activeEffects.some((effect) => effect.source === sourceOf(id) && !effect.ended)) return false;
  const days = rollBetween(random, disease.days.min, disease.days.max) + disease.incubates;
  addEffect(entity, {
    kind: 'disease',
    source: sourceOf(id),
    name: disease.name,
    magnitude: 0,
    minutesLeft: disease.days.max === 0 ? null : days * MINUTES_PER_DAY,
    statMods: {},
    since: now + disease.incubates * MINUTES_PER_DAY,
  });
  return true;
}

/**
 * Applies diseases between two game minutes: attributes each day; health, fatigue and spell points each hour.
 */
export function applyDiseases(entity: Entity, from: number, to: number): void {
  const share = toleranceFactor(entity, 'Disease');
  for (const effect of entity.activeEffects) {
    const disease = diseaseOf(effect);
    if (!disease || effect.ended || !effect.statMods || to <= (effect.since ?? 0)) continue;
    const begin = Math.max(from, effect.since ?? 0);
    delete effect.since;
    const days = Math.floor(to / MINUTES_PER_DAY) - Math.floor(begin / MINUTES_PER_DAY);
    for (const { attribute, points } of disease.takes) {
      const most = entity.attributes[attribute] * MAX_ATTRIBUTE_LOSS;
      const before = -(effect.statMods[attribute] ?? 0);
      effect.statMods[attribute] = -Math.min(most, before + points * days * share);
    }
    const hours = Math.floor(to / 60) - Math.floor(begin / 60);
    const [health = 0, fatigue = 0, magicka = 0] = disease.drains;
    // A disease never takes the last point of health.
    weaken(entity, health * hours * share);
    restoreFatigue(entity, -fatigue * hours * share);
    restoreMagicka(entity, -magicka * hours * share);
  }
}

/** Whether the player notices an effect: a disease has no symptoms during its incubation. */
export const isFelt = ({ kind, since }: ActiveEffect): boolean => kind !== 'disease' || since === undefined;

/** Diseases whose incubation ends between two game minutes. */
export const outbreaks = ({ activeEffects }: Entity, from: number, to: number): readonly Disease[] =>
  activeEffects.flatMap((effect) => {
    const disease = effect.ended ? undefined : diseaseOf(effect);
    const since = effect.since ?? 0;
    return disease && since > from && since <= to ? [disease] : [];
  });

export function cureDiseases(entity: Entity): number {
  return endEffects(entity, (effect) => effect.kind === 'disease');
}

/** Days from the infection to the change. */
const TURNS_AFTER_DAYS = 3;

/** Infects with vampirism or lycanthropy; false if the character is immune or infected already. */
export function contractLineage(entity: Entity, kind: RacialOverride['kind'], now: number): boolean {
  if (isDiseaseImmune(entity) || entity.timeToBecomeVampireOrWerebeast > 0) return false;
  addEffect(entity, {
    kind: 'infection',
    source: kind === 'vampire' ? 'infection:vampirism' : `infection:lycanthropy:${kind}`,
    name: kind === 'vampire' ? 'Vampirism' : 'Lycanthropy',
    magnitude: 0,
    minutesLeft: null,
  });
  entity.racialOverridePending = kind;
  entity.timeToBecomeVampireOrWerebeast = now + TURNS_AFTER_DAYS * MINUTES_PER_DAY;
  return true;
}
