/** What windows call things of a character: attributes, skills and what a class can do. */

import { ABILITIES, hasAbility, spellPointMultiplier } from '../../rules/character/careerBits';
import { skillName } from '../../rules/character/skills';
import type { Attribute, Career, Skill } from '../../rules/entity';
import { t } from '../words';

export { skillName };
export const attributeName = (attribute: Attribute): string => t(`sheet.attribute.${attribute}`);
export const skillNames = (skills: readonly Skill[]): string => skills.map(skillName).join(', ');

export const signed = (value: number): string => (value > 0 ? `+${value}` : value < 0 ? `−${-value}` : '0');

/** Gifts and burdens of a class, each in a few words. */
export function careerTraits(career: Career): string[] {
  const multiplier = spellPointMultiplier(career.abilityFlagsAndSpellPointsBitfield);
  return [
    t('sheet.trait.magic', { factor: String(multiplier) }),
    t('sheet.trait.life', { points: career.hitPointsPerLevel }),
    ...ABILITIES.filter((ability) => hasAbility(career, ability)).map((ability) =>
      t(`sheet.trait.${ability}`),
    ),
    ...Object.entries(career.tolerances)
      .filter(([, how]) => how !== 'normal')
      .map(([what, how]) => t(`sheet.tolerance.${how}`, { what: t(`sheet.against.${what}`) })),
    ...(career.expertIn.length > 0 ? [t('sheet.trait.expert', { skills: skillNames(career.expertIn) })] : []),
    ...(career.forbids.length > 0
      ? [
          t('sheet.trait.forbids', {
            things: career.forbids.map((thing) => t(`sheet.thing.${thing}`)).join(', '),
          }),
        ]
      : []),
  ];
}
