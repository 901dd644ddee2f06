/**
 * Reads spells that players cast on each other, and limits them to what a good mage could make. Helpful effects
 * always work, harmful ones only in a fight.
 */

import { isNumber } from '../../core/loose';
import type { SpellEffect, SpellRecord } from '../entity';
import type { EffectKey } from '../magic/effectKeys';
import { EFFECTS } from '../magic/effects';
import { normalizeSpellRecord } from '../magic/spellRecord';

const MAX_VALUE = 100;

const INSTANT: readonly EffectKey[] = ['damage', 'leech', 'banish', 'dispel'];
/** Lasting effects that players can lay on foes. */
export const LASTING_HARM: readonly EffectKey[] = EFFECTS.flatMap(({ key, helps }) =>
  helps || INSTANT.includes(key) ? [] : key,
);

const worksAs =
  (helps: boolean) =>
  ({ type }: SpellEffect): boolean => {
    const row = EFFECTS[type];
    return row !== undefined && row.helps === helps && !row.flags.includes('world');
  };

function tamed(effect: SpellEffect): SpellEffect {
  const figures = Object.entries(effect).filter(([, figure]) => isNumber(figure));
  return Object.fromEntries(
    figures.map(([name, figure]) => [name, Math.min(MAX_VALUE, Math.max(0, figure as number))]),
  ) as unknown as SpellEffect;
}

const reader =
  (helps: boolean) =>
  (raw: unknown): SpellRecord | null => {
    const spell = normalizeSpellRecord(raw);
    const effects = spell?.effects.filter(worksAs(helps)).map(tamed) ?? [];
    return spell && effects.length > 0 ? { ...spell, name: spell.name.slice(0, 60), effects } : null;
  };

/** The helpful effects of a spell; null if there are none. */
export const readKindSpell = reader(true);
/** The harmful effects of a spell; null if there are none. */
export const readHarmfulSpell = reader(false);
