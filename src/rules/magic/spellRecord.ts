/** Spells from outside: what the game's own data says loosely, and what strangers send, checked field by field. */

import type { SpellEffect, SpellRecord } from '../entity';
import { EFFECTS } from './effects';

const MAX_EFFECTS = 3;
const PLAIN_ELEMENT = 4;

export const ALLOWED_SPELL_EFFECT_TYPES: ReadonlySet<number> = new Set(EFFECTS.keys());

/** A record of which nothing is known but the names of its fields. */
type Loose<T> = { readonly [field in keyof T]?: unknown };

function isRecord<T>(value: unknown): value is Loose<T> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

const isAllowed = (effect: unknown): effect is SpellEffect =>
  isRecord<SpellEffect>(effect) &&
  typeof effect.type === 'number' &&
  ALLOWED_SPELL_EFFECT_TYPES.has(effect.type);

/** Brings a spell into the one form that the game casts, or refuses it. */
export function normalizeSpellRecord(raw: unknown): SpellRecord | null {
  if (!isRecord<SpellRecord>(raw)) return null;
  const { name, element, rangeType, icon, effects } = raw;
  const kept = (Array.isArray(effects) ? effects : []).filter(isAllowed).slice(0, MAX_EFFECTS);
  if (kept.length === 0) return null;
  const range = Number(rangeType);
  return {
    name: name === undefined || name === null ? '' : String(name),
    element: Number.isInteger(element) ? (element as number) : PLAIN_ELEMENT,
    rangeType: typeof rangeType === 'number' && range >= 1 && range <= 4 ? range : 1,
    icon: Number.isInteger(icon) && (icon as number) >= 0 ? (icon as number) : 0,
    effects: kept,
  };
}

/** The most that any figure of an effect may be: far above what the game itself makes. */
const MOST: Readonly<Record<keyof SpellEffect, number>> = {
  type: 1000,
  subType: 100,
  durationBase: 600,
  durationPlus: 60,
  durationPer: 100,
  chanceBase: 100,
  chancePlus: 100,
  chancePer: 100,
  magnitudeMin: 200,
  magnitudeMax: 200,
  magnitudePlusMin: 50,
  magnitudePlusMax: 50,
  magnitudePer: 100,
};

/** An effect from a peer, a market or a file: known fields within their range, or nothing. */
export function readSpellEffect(raw: unknown): SpellEffect | null {
  if (!isAllowed(raw)) return null;
  const effect: SpellEffect = { type: raw.type };
  for (const [field, most] of Object.entries(MOST) as [keyof SpellEffect, number][]) {
    const value: unknown = raw[field];
    if (value === undefined || value === null) continue;
    if (typeof value !== 'number' || !Number.isFinite(value) || value < 0 || value > most) return null;
    effect[field] = value;
  }
  return effect;
}

const LONGEST_NAME = 60;

/** A whole spell from outside; refused as a whole when anything in it is wrong. */
export function readForeignSpell(raw: unknown): SpellRecord | null {
  if (!isRecord<SpellRecord>(raw) || typeof raw.name !== 'string' || raw.name.length > LONGEST_NAME)
    return null;
  if (!Array.isArray(raw.effects) || raw.effects.length > MAX_EFFECTS) return null;
  const effects = raw.effects.map(readSpellEffect);
  if (effects.some((effect) => effect === null)) return null;
  return normalizeSpellRecord({ ...raw, effects });
}
