/** What takes from the price of a caster's spells: things worn, schools mastered, a specialisation chosen. */

import { isMastered } from '../character/skills';
import type { Entity, SpellPower } from '../entity';

/** Percent off the spells of a school that one has mastered. */
const MASTERED_SCHOOL = 10;
/** Percent off every spell of whoever has specialised; more when magic runs low. */
const SPECIALISED = { less: 5, low: 15 };

export function spellPowersOf(caster: Entity): readonly SpellPower[] {
  const worn = caster.activeEffects.filter(({ kind, ended }) => kind === 'Conduit' && !ended);
  const schools = caster.masterSkills?.mastered.filter((skill) => isMastered(caster, skill)) ?? [];
  return [
    ...worn.map(({ magnitude }): SpellPower => ({ kind: 'conduit', less: magnitude })),
    // A mastered skill that is no school has no spells to make cheaper.
    ...schools.map((school): SpellPower => ({ kind: 'school', less: MASTERED_SCHOOL, school })),
    ...(caster.specialisation ? [{ kind: 'mastery', ...SPECIALISED } as const] : []),
  ];
}
