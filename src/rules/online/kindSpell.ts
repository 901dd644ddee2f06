/** Spells that players cast on each other, no stronger than a good mage could make them: what helps, and in a fight what harms. */

import { isNumber } from '../../core/loose';
import type { SpellEffect, SpellRecord } from '../entity';
import { EFFECTS } from '../magic/effects';
import { normalizeSpellRecord } from '../magic/spellRecord';

const STRONGEST = 100;

const worksAs =
  (helps: boolean) =>
  ({ type }: SpellEffect): boolean => {
    const row = EFFECTS[type];
    return row !== undefined && row.helps === helps && !row.flags.includes('world');
  };

function tamed(effect: SpellEffect): SpellEffect {
  const figures = Object.entries(effect).filter(([, figure]) => isNumber(figure));
  return Object.fromEntries(
    figures.map(([name, figure]) => [name, Math.min(STRONGEST, Math.max(0, figure as number))]),
  ) as unknown as SpellEffect;
}

const reader =
  (helps: boolean) =>
  (raw: unknown): SpellRecord | null => {
    const spell = normalizeSpellRecord(raw);
    const effects = spell?.effects.filter(worksAs(helps)).map(tamed) ?? [];
    return spell && effects.length > 0 ? { ...spell, name: spell.name.slice(0, 60), effects } : null;
  };

/** What of a spell works on others; null when nothing does. */
export const readKindSpell = reader(true);
/** What of it harms a rival. */
export const readHarmfulSpell = reader(false);
