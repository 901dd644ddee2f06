/** Points to spend on attributes and skills. */

import { skillHelp } from '../../rules/character/skills';
import { ATTRIBUTES } from '../../rules/entity';
import { Button } from '../parts/button';
import { Section, StepRow } from '../parts/rows';
import { t } from '../words';
import { attributeName, skillName } from './characterWords';
import { DerivedFigures } from './derivedFigures';
import { PointsLeft } from './pointsLeft';
import type { StageProps } from './stageProps';

/**
 * Keeps no state of its own. Each step goes to the creation as a hit, and the redraw after it
 * brings the new pool, attributes and derived figures.
 */
export function AttributesStage({ creation, send }: StageProps) {
  const { stats, pool } = creation;
  // Can be absent, as `stats` can; the stage then draws nothing.
  const derived = creation.derived();
  if (!stats || !derived) return null;
  return (
    <div class="points">
      <div class="left">
        {ATTRIBUTES.map((attribute) => (
          <StepRow
            key={attribute}
            label={attributeName(attribute)}
            note={t(`sheet.does.${attribute}`)}
            value={stats[attribute]}
            text={String(stats[attribute])}
            onStep={(by) => send({ attribute, by })}
          />
        ))}
      </div>
      <div class="about">
        <PointsLeft n={pool} />
        <DerivedFigures values={derived} />
        <Button onPress={() => send({ roll: true })}>{t('chargen.rollAgain')}</Button>
      </div>
    </div>
  );
}

/**
 * Shows the three tiers that belong to a class, each with its own count of points left. Skills
 * outside these tiers do not appear and cannot be raised here.
 */
export function SkillsStage({ creation, send }: StageProps) {
  // `skillPoints` holds what was added to a skill, not its full value. A skill without an entry
  // shows as `+0`, and one with 3 points as `+3`.
  const { career, skillPoints } = creation;
  if (!career) return null;
  return (
    <div class="tiers">
      {(['primary', 'major', 'minor'] as const).map((tier) => (
        <section key={tier}>
          <Section title={t(`sheet.tier.${tier}`)} />
          <PointsLeft n={creation.skillPointsLeft(tier)} />
          {career[`${tier}Skills`].map((skill) => (
            <StepRow
              key={skill}
              label={skillName(skill)}
              note={skillHelp(skill)}
              value={`+${skillPoints[skill] ?? 0}`}
              text={String(skillPoints[skill] ?? 0)}
              onStep={(by) => send({ skill, by })}
            />
          ))}
        </section>
      ))}
    </div>
  );
}
