/** Texts about attributes, skills and classes. */

import { ABILITIES, hasAbility, spellPointMultiplier } from '../../rules/character/careerBits';
import { skillName } from '../../rules/character/skills';
import type { Attribute, Career, Skill } from '../../rules/entity';
import { listText } from '../../text/textManager';
import { t } from '../words';

export { skillName };
export const attributeName = (attribute: Attribute): string => t(`sheet.attribute.${attribute}`);
export const skillNames = (skills: readonly Skill[]): string => listText(skills.map(skillName));

/**
 * Negative numbers get a true minus sign, so the value is negated first to keep its own hyphen
 * out: −3 is built from the sign and 3. Zero has no sign.
 */
export const signed = (value: number): string => (value > 0 ? `+${value}` : value < 0 ? `−${-value}` : '0');

/**
 * Holds both an ability and tolerance levels, because the traits below carry either one as their
 * kind.
 */
const BURDENS: readonly string[] = ['StuntedMagicka', 'LowTolerance', 'CriticalWeakness'];

/** A class's multipliers, gifts and burdens in a few words each. */
export function careerTraits(career: Career): Record<'pools' | 'gifts' | 'burdens', readonly string[]> {
  const multiplier = spellPointMultiplier(career.abilityFlagsAndSpellPointsBitfield);
  // Pairs of kind and finished line. For a tolerance the kind is the level, not the thing
  // tolerated, so an `Immune` entry counts as a gift and a `LowTolerance` one as a burden. Normal
  // tolerances produce no line.
  const traits = [
    ...ABILITIES.filter((ability) => hasAbility(career, ability)).map(
      (ability) => [ability, t(`sheet.trait.${ability}`)] as const,
    ),
    ...Object.entries(career.tolerances).flatMap(([what, how]) =>
      how === 'normal'
        ? []
        : [[how, t(`sheet.tolerance.${how}`, { what: t(`sheet.against.${what}`) })] as const],
    ),
  ];
  const things = listText(career.forbids.map((thing) => t(`sheet.thing.${thing}`)));
  // One test serves both lists, so a trait lands in exactly one of them and keeps its order.
  const linesOf = (isBurden: boolean) =>
    traits.filter(([kind]) => BURDENS.includes(kind) === isBurden).map(([, line]) => line);
  return {
    pools: [
      t('sheet.trait.magic', { factor: multiplier }),
      t('sheet.trait.life', { points: career.hitPointsPerLevel }),
    ],
    gifts: [
      ...linesOf(false),
      ...(career.expertIn.length > 0
        ? [t('sheet.trait.expert', { skills: skillNames(career.expertIn) })]
        : []),
    ],
    burdens: [...linesOf(true), ...(things ? [t('sheet.trait.forbids', { things })] : [])],
  };
}
