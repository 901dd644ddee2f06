/** The table of spells by id. */

import spellsSource from '../../../data/tables/spells.csv?raw';
import { type Cell, list, number, oneOf, readTable, text, whole } from '../../core/table';
import type { SpellEffect, SpellRecord } from '../entity';
import { EFFECT_KEYS } from './effectKeys';
import { EFFECTS, effectType, SUBJECTS } from './effects';

/** A figure with its growth: 5-12+1-2/2 is 5 to 12, plus 1 to 2 for every two levels. */
function figure(source: string): { base: number[]; plus: number[]; per: number } {
  // The slash is split off before the plus: 5-12+1-2/2 gives 5-12+1-2 and 2, then base [5, 12],
  // plus [1, 2], per 2. Without a plus part the growth is 0, and without a slash it counts per
  // level.
  const [amounts = '', per = '1'] = source.split('/');
  const [base = '', plus = '0'] = amounts.split('+');
  return { base: base.split('-').map(number), plus: plus.split('-').map(number), per: whole(per) };
}

/** An effect as the tables write it: damage.health:m5-12+1-2/2 */
const spellEffect: Cell<SpellEffect> = (cell) => {
  const [what = '', ...figures] = cell.split(':');
  const [key = '', subject] = what.split('.');
  const effect: SpellEffect = { type: effectType(oneOf(EFFECT_KEYS)(key)) };
  if (subject !== undefined) {
    const subjects: readonly string[] = SUBJECTS[EFFECTS[effect.type]?.on ?? '-'];
    // The effect stores the subject's position in its list, so reordering that list changes what a
    // stored number means.
    effect.subType = subjects.indexOf(subject);
    if (effect.subType < 0) throw new Error(`"${key}" does not work on "${subject}"`);
  }
  for (const part of figures) {
    const { base, plus, per } = figure(part.slice(1));
    // A single figure serves as both ends of the range: m5 gives a minimum and a maximum of 5.
    const [low = 0, high = low] = base;
    const [plusLow = 0, plusHigh = plusLow] = plus;
    if (part.startsWith('d')) {
      Object.assign(effect, { durationBase: low, durationPlus: plusLow, durationPer: per });
    } else if (part.startsWith('c')) {
      Object.assign(effect, { chanceBase: low, chancePlus: plusLow, chancePer: per });
    } else if (part.startsWith('m')) {
      effect.magnitudeMin = low;
      effect.magnitudeMax = high;
      effect.magnitudePlusMin = plusLow;
      effect.magnitudePlusMax = plusHigh;
      effect.magnitudePer = per;
    } else throw new Error(`"${part}" is no figure`);
  }
  return effect;
};

export const effectList = list(spellEffect);

const rows = readTable('spells', spellsSource, {
  id: whole,
  name: text,
  element: whole,
  range: whole,
  price: whole,
  effects: effectList,
});

export interface KnownSpell extends SpellRecord {
  readonly id: number;
  /** Price at a guild; 0 if it is not sold. */
  readonly price: number;
}

/**
 * The icon comes from the element and the first effect's type: element 2 with type 3 gives 23. A
 * spell without effects counts as type 0.
 */
export const SPELLS: readonly KnownSpell[] = rows.map((row) => ({
  id: row.id,
  name: row.name,
  element: row.element,
  rangeType: row.range,
  icon: row.element * 10 + (row.effects[0]?.type ?? 0),
  price: row.price,
  effects: [...row.effects],
}));

/**
 * If two rows share an id, the later one is found here, while SPELLS keeps both.
 */
const byId = new Map(SPELLS.map((spell) => [spell.id, spell]));

/**
 * Returns the table's own entry, not a copy, so a change to its effects would show in every later
 * lookup. Undefined for an unknown id.
 */
export function spellOf(id: number): KnownSpell | undefined {
  return byId.get(id);
}

/** A copy of a spell for an entity's own spell book. */
export function copySpell(spell: SpellRecord): SpellRecord {
  // Picking the fields by name leaves out the id and price of a table spell.
  const { name, element, rangeType, icon, effects } = spell;
  // Each effect is copied too, as a copied array alone would still share its effects with the
  // original spell.
  return { name, element, rangeType, icon, effects: effects.map((effect) => ({ ...effect })) };
}
