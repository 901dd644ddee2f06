/** Reductions of spell costs: from worn items, mastered schools and a specialisation. */

import { isMastered } from '../character/skills';
import type { Entity, SpellPower } from '../entity';

/** Percent off the spells of a mastered school. */
const MASTERED_SCHOOL = 10;
/** Percent off every spell with a specialisation; `low` applies below half of the spell points. */
const SPECIALISED = { less: 5, low: 15 };

export function spellPowersOf(caster: Entity): readonly SpellPower[] {
  const worn = caster.activeEffects.filter(({ kind, ended }) => kind === 'Conduit' && !ended);
  const schools = caster.masterSkills?.mastered.filter((skill) => isMastered(caster, skill)) ?? [];
  return [
    ...worn.map(({ magnitude }): SpellPower => ({ kind: 'conduit', less: magnitude })),
    // Includes mastered skills that are not magic schools; no spell belongs to them.
    ...schools.map((school): SpellPower => ({ kind: 'school', less: MASTERED_SCHOOL, school })),
    ...(caster.specialisation ? [{ kind: 'mastery', ...SPECIALISED } as const] : []),
  ];
}
