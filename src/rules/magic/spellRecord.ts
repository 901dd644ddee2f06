/** Spells from outside (data folders, mods and saves) in the form that the game uses. */

import * as v from 'valibot';
import { isNumber, isRecord } from '../../core/loose';
import { RANGE, type SpellEffect, type SpellRecord } from '../entity';
import { EFFECTS } from './effects';

const MAX_EFFECTS = 3;
const PLAIN_ELEMENT = 4;

export const ALLOWED_SPELL_EFFECT_TYPES: ReadonlySet<number> = new Set(EFFECTS.keys());

const isAllowed = (effect: unknown): effect is SpellEffect =>
  isRecord<SpellEffect>(effect) &&
  typeof effect.type === 'number' &&
  ALLOWED_SPELL_EFFECT_TYPES.has(effect.type);

/** Normalises a spell; null if it has no valid effect. */
export function normalizeSpellRecord(raw: unknown): SpellRecord | null {
  if (!isRecord<SpellRecord>(raw)) return null;
  const { name, element, rangeType, icon, effects } = raw;
  const kept = (Array.isArray(effects) ? effects : []).filter(isAllowed).slice(0, MAX_EFFECTS);
  if (kept.length === 0) return null;
  return {
    name: typeof name === 'string' || typeof name === 'number' ? String(name) : '',
    element: Number.isInteger(element) ? (element as number) : PLAIN_ELEMENT,
    rangeType:
      isNumber(rangeType) && rangeType >= RANGE.self && rangeType <= RANGE.around ? rangeType : RANGE.self,
    icon: Number.isInteger(icon) && (icon as number) >= 0 ? (icon as number) : 0,
    effects: kept,
  };
}

/** A spell in a save. Invalid if any of its effects is. Additional fields, such as `custom`, are kept. */
export const savedSpell = v.pipe(
  v.custom<SpellRecord>((raw) => {
    const known = normalizeSpellRecord(raw);
    return known !== null && known.effects.length === (raw as SpellRecord).effects.length;
  }),
  v.transform((spell) => ({ ...spell, ...normalizeSpellRecord(spell) })),
);
