/** Custom spells: what can be combined, and the price. */

import type { Entity, SpellEffect, SpellRecord } from '../entity';
import { pay } from '../shops/services';
import { EFFECTS, SUBJECTS } from './effects';
import { spellPointCost } from './spellCost';

export const MAX_EFFECTS = 3;

export const TEACHABLE: readonly number[] = EFFECTS.flatMap(({ number, flags }) =>
  flags.includes('secret') ? [] : [number],
);

/**
 * An effect has a figure if its row lists at least one character of `letter`, so chance applies to
 * "c" as well as "s". `first` is the value a new effect starts with.
 */
export const FIGURES = {
  duration: { field: 'durationBase', letter: 'd', min: 1, max: 60, first: 10 },
  chance: { field: 'chanceBase', letter: 'cs', min: 5, max: 100, first: 50 },
  magnitude: { field: 'magnitudeMax', letter: 'm', min: 1, max: 100, first: 10 },
} as const;
export type Figure = keyof typeof FIGURES;

/** The figures that can be set for an effect. */
export const figuresOf = ({ type }: SpellEffect): readonly Figure[] =>
  (Object.keys(FIGURES) as Figure[]).filter((figure) =>
    [...FIGURES[figure].letter].some((letter) => EFFECTS[type]?.figures.includes(letter)),
  );

/**
 * For magnitude this is the maximum, since withFigure derives the minimum from it. A figure that
 * is not set reads as 0.
 */
export const figureOf = (effect: SpellEffect, figure: Figure): number => effect[FIGURES[figure].field] ?? 0;

export function withFigure(effect: SpellEffect, figure: Figure, value: number): SpellEffect {
  const { field, min, max } = FIGURES[figure];
  // Rounds first, then holds the value within the limits, so 0.4 becomes the minimum and not 0.
  const held = Math.max(min, Math.min(max, Math.round(value)));
  // Both ends of the magnitude are set together to keep the minimum from passing the maximum: 25
  // gives 13 to 25.
  return figure === 'magnitude'
    ? { ...effect, magnitudeMin: Math.ceil(held / 2), magnitudeMax: held }
    : { ...effect, [field]: held };
}

/**
 * Sets only the figures that the effect has. One without figures, such as recall, comes back with
 * just its type and subtype.
 */
export function newEffect(type: number): SpellEffect {
  const bare: SpellEffect = { type, subType: 0 };
  return figuresOf(bare).reduce((effect, figure) => withFigure(effect, figure, FIGURES[figure].first), bare);
}

export const subjectsOf = ({ type }: SpellEffect): readonly string[] => SUBJECTS[EFFECTS[type]?.on ?? '-'];

/** Price in gold for each spell point of the spell's cost. */
const GOLD_PER_POINT = 9;
/**
 * Applies to spells of up to 6 points, as 6 * 9 = 54; 7 points already cost 63.
 */
const MIN_PRICE = 60;

export const makingPrice = (maker: Entity, spell: SpellRecord): number =>
  Math.max(MIN_PRICE, spellPointCost(maker, spell) * GOLD_PER_POINT);

export type MakingRefusal = 'empty' | 'nameless' | 'known' | 'tooPoor';

/**
 * Gold is checked last, so a spell that could not be added anyway is never refused as too
 * expensive. Names are compared without outer spaces, but upper and lower case count as different.
 * Gold equal to the price is enough.
 */
export function makingRefusal(maker: Entity, spell: SpellRecord): MakingRefusal | null {
  if (spell.effects.length === 0) return 'empty';
  if (!spell.name.trim()) return 'nameless';
  if (maker.spells.some(({ name }) => name === spell.name.trim())) return 'known';
  return maker.gold < makingPrice(maker, spell) ? 'tooPoor' : null;
}

/**
 * Adds the spell to the maker's spell book, for gold. Returns the reason if that is refused, otherwise null.
 */
export function makeSpell(maker: Entity, spell: SpellRecord): MakingRefusal | null {
  const refusal = makingRefusal(maker, spell);
  if (refusal) return refusal;
  pay(maker, makingPrice(maker, spell));
  // The trimmed name is stored because makingRefusal compares against it. The list of effects is
  // new, but the effects in it are still shared with the spell passed in.
  maker.spells.push({
    ...spell,
    name: spell.name.trim(),
    effects: spell.effects.slice(0, MAX_EFFECTS),
    custom: true,
  });
  return null;
}
