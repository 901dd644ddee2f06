/** The glow of an enchanted weapon: its colour and strength by its strongest damage spell. */

import { clamp } from '../../core/maths/scalar';
import { powerType } from '../items/artifacts';
import type { ItemRecord } from '../items/item';
import { EFFECTS, magnitudeAt } from './effects';
import { spellOf } from './spells';
import { powersOf } from './wornEffects';

export interface WeaponGleam {
  /** As in spells: 0 fire, 1 cold, 2 poison, 3 shock, 4 magic. */
  readonly element: number;
  /** From 0 to 1. */
  readonly strength: number;
}

const STRIKES = powerType('CastWhenStrikes');
const MAGIC = 4;
const FAINT = 0.45;
/** Damage for the full glow. */
const BRIGHTEST = 28;

/** Null for ordinary or unidentified weapons. */
export function weaponGleam(item: ItemRecord): WeaponGleam | null {
  const powers = powersOf(item);
  if (powers.length === 0) return null;
  let best: WeaponGleam = { element: MAGIC, strength: FAINT };
  for (const { type, param } of powers) {
    const spell = type === STRIKES ? spellOf(param) : undefined;
    for (const effect of spell?.effects ?? []) {
      const { key } = EFFECTS[effect.type] ?? {};
      if (!spell || (key !== 'damage' && key !== 'continuousDamage')) continue;
      const strength = clamp(magnitudeAt(effect, 1).max / BRIGHTEST, FAINT, 1);
      if (strength >= best.strength) best = { element: spell.element, strength };
    }
  }
  return best;
}
