/** Spells that players cast on each other: only what helps, and no stronger than a good mage could make it. */

import { isNumber } from '../../core/loose';
import type { SpellEffect, SpellRecord } from '../entity';
import type { EffectKey } from '../magic/effectKeys';
import { EFFECTS } from '../magic/effects';
import { normalizeSpellRecord } from '../magic/spellRecord';

/** What only the caster's own world can carry out, or what nobody wants from a stranger. */
const OWN: readonly EffectKey[] = ['open', 'lock', 'recall', 'shapechange'];
const STRONGEST = 100;

const isKind = ({ type }: SpellEffect): boolean => {
  const row = EFFECTS[type];
  return row?.helps === true && !OWN.includes(row.key);
};

function tamed(effect: SpellEffect): SpellEffect {
  const figures = Object.entries(effect).filter(([, figure]) => isNumber(figure));
  return Object.fromEntries(
    figures.map(([name, figure]) => [name, Math.min(STRONGEST, Math.max(0, figure as number))]),
  ) as unknown as SpellEffect;
}

/** What of a spell works on others; null when nothing does. */
export function readKindSpell(raw: unknown): SpellRecord | null {
  const spell = normalizeSpellRecord(raw);
  const effects = spell?.effects.filter(isKind).map(tamed) ?? [];
  return spell && effects.length > 0 ? { ...spell, name: spell.name.slice(0, 60), effects } : null;
}
