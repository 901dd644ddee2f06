/** Effects of spells, potions, poisons and enchanted items. */

import effectsSource from '../../../data/tables/effects.csv?raw';
import { list, number, oneOf, type Row, readNumbered, text, whole } from '../../core/table';
import { ATTRIBUTES, SKILLS, type SpellEffect, type SpellRecord } from '../entity';
import { EFFECT_KEYS, type EffectKey } from './effectKeys';

const yes = (cell: string): boolean => cell === 'yes';

const columns = {
  number: whole,
  key: oneOf(EFFECT_KEYS),
  names: (cell: string) => cell.split(';').map((name) => name.split('/')),
  school: oneOf(SKILLS),
  on: oneOf(['attribute', 'pool', 'element', 'ailment', 'kind', '-']),
  figures: text,
  minute: number,
  percent: number,
  point: number,
  each: yes,
  helps: yes,
  flags: list(oneOf(['hurts', 'calms', 'world', 'secret'])),
};
export type EffectRow = Row<typeof columns>;

/** The index is the `type` of a spell effect. */
export const EFFECTS: readonly EffectRow[] = readNumbered('effects', effectsSource, columns);

export const POOLS = ['health', 'fatigue', 'magicka'] as const;
export type Pool = (typeof POOLS)[number];
export const ELEMENTS = ['fire', 'cold', 'poison', 'shock', 'magic'] as const;
export type Element = (typeof ELEMENTS)[number];
const MAGIC = ELEMENTS.indexOf('magic');

/** What the subtype of an effect is an index of. */
export const SUBJECTS = {
  attribute: ATTRIBUTES,
  pool: POOLS,
  element: ELEMENTS,
  ailment: ['disease', 'poison', 'paralysis', 'weakness'],
  kind: ['undead', 'daedra', 'animal', 'humanoid', 'other'],
  '-': [],
} as const satisfies Record<EffectRow['on'], readonly string[]>;

/** The subject of an effect; empty if its kind has none. */
export function subjectOf(effect: SpellEffect): string {
  const on = EFFECTS[effect.type]?.on ?? '-';
  return SUBJECTS[on][effect.subType ?? 0] ?? '';
}

export function effectType(key: EffectKey): number {
  const type = EFFECTS.findIndex((effect) => effect.key === key);
  if (type < 0) throw new Error(`there is no effect "${key}"`);
  return type;
}

/** "Fortify Strength". Some names depend on the element of the spell: "Burning". */
export function effectName(effect: SpellEffect, element = MAGIC): string {
  const names = EFFECTS[effect.type]?.names ?? [];
  const ofSubject = names[effect.subType ?? 0] ?? names[0] ?? [];
  const name = ofSubject[element] ?? ofSubject[0] ?? '';
  const subject = subjectOf(effect);
  return name.replace('#', subject.charAt(0).toUpperCase() + subject.slice(1));
}

/** Whether a weapon can cast a spell when it strikes. */
export const suitsBlows = ({ effects }: Pick<SpellRecord, 'effects'>): boolean =>
  effects.every(({ type }) => !EFFECTS[type]?.helps && !EFFECTS[type]?.flags.includes('calms'));

/** How many times the bonus per `per` levels applies. */
const steps = (level: number, per: number | undefined) => Math.floor(level / Math.max(1, per ?? 1));

export function durationAt(effect: SpellEffect, level: number): number {
  return (effect.durationBase ?? 0) + (effect.durationPlus ?? 0) * steps(level, effect.durationPer);
}

/** At most 100 percent, unless it begins higher: hard locks take some off. */
export function chanceAt(effect: SpellEffect, level: number): number {
  if (effect.chanceBase === undefined) return 100;
  return Math.min(
    Math.max(100, effect.chanceBase),
    effect.chanceBase + (effect.chancePlus ?? 0) * steps(level, effect.chancePer),
  );
}

export function magnitudeAt(effect: SpellEffect, level: number): { min: number; max: number } {
  const plus = steps(level, effect.magnitudePer);
  const min = (effect.magnitudeMin ?? 0) + (effect.magnitudePlusMin ?? 0) * plus;
  return { min, max: Math.max(min, (effect.magnitudeMax ?? 0) + (effect.magnitudePlusMax ?? 0) * plus) };
}
