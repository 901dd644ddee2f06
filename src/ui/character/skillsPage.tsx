/*
 * Shows the skills in one column per tier, with details of the skill in focus below them and
 * buttons for the specialisation and master skill windows. Tiers, values and uses are read from
 * the entity at each render and not copied here. Focus or a click on a skill sets `focused`, which
 * the details follow. Both windows get a callback that raises `redraw`, so the page reads the
 * entity again after they may have changed it.
 */
import { useSignal } from '@preact/signals';
import { skillOf } from '../../rules/character/attributes';
import {
  isMastered,
  type SkillTier,
  skillHelp,
  skillRow,
  skillTier,
  skillUse,
  usesNeeded,
} from '../../rules/character/skills';
import {
  chooseSpecialisation,
  SPECIALISATION_IDS,
  specialisationAbout,
  specialisationLine,
  specialisationName,
  specialisationRefusal,
} from '../../rules/character/specialisations';
import { SKILLS, type Skill } from '../../rules/entity';
import { labelled, sentences, withNote } from '../../text/compose';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { yesNo } from '../parts/messageBox';
import { pickFromList } from '../parts/pickFromList';
import { Section } from '../parts/rows';
import { t } from '../words';
import { attributeName, skillName } from './characterWords';
import { masterSkillsLabel, masteryWord, SKILL_TIERS, showMasterSkills } from './masterSkillsWindow';
import type { SheetPageProps } from './sheetHost';
import { SkillMeter } from './skillMeter';

export function SkillsPage({ host }: SheetPageProps) {
  const { entity } = host;
  // A counter whose number has no meaning. Reading it during the render subscribes the page to it,
  // so raising it draws the page again after a change to the entity, which is read as plain
  // fields.
  const redraw = useSignal(0);
  // A career with no primary skills falls back to ShortBlade, so the details below have a skill to
  // describe.
  const focused = useSignal<Skill>(entity.career.primarySkills[0] ?? 'ShortBlade');
  void redraw.value;
  // Hiding empties the misc column but keeps its heading. The button counts the full tier, so its
  // number stays right while the skills are hidden.
  const showsMisc = useSignal(true);
  const open = SPECIALISATION_IDS.filter((id) => specialisationRefusal(entity, id) === null);
  const specialise = () =>
    pickFromList(
      open.map((id) => labelled(specialisationName(id), specialisationAbout(id))),
      async (index) => {
        // The index is a place in `open`, so the labels above and this lookup must use the same
        // array in the same order.
        const id = open[index]!;
        const asked = t('schools.choose', { name: specialisationName(id) });
        // Answer 0 makes the choice; every other answer leaves the entity as it was.
        if ((await messageBox([specialisationAbout(id), asked], { buttons: yesNo() })) === 0)
          chooseSpecialisation(entity, id);
        redraw.value++;
      },
      t('schools.open.title'),
    );
  const specialisation = specialisationLine(entity);
  const skillsOf = (tier: SkillTier) => SKILLS.filter((skill) => skillTier(entity, skill) === tier);
  const row = skillRow(focused.value);
  const needed = usesNeeded(entity, focused.value);
  return (
    <div class="skills">
      <div class="columns">
        {SKILL_TIERS.map((tier) => (
          <section key={tier} class={tier}>
            <Section title={t(`sheet.tier.${tier}`)} />
            {(tier === 'misc' && !showsMisc.value ? [] : skillsOf(tier)).map((skill) => {
              // This may differ from the stored skill, and is marked when it is higher. The bar
              // below shows progress to the next rise: 3 uses of 12 needed fill 25%, and a surplus
              // stops at 100%.
              const value = skillOf(entity, skill);
              return (
                <button
                  key={skill}
                  type="button"
                  class="choosable skill"
                  onFocus={() => (focused.value = skill)}
                  onClick={() => (focused.value = skill)}
                >
                  <span>{skillName(skill)}</span>
                  <b class={value > entity.skills[skill] ? 'more' : ''}>{value}</b>
                  <i
                    style={{
                      width: `${Math.min(100, ((entity.skillUses[skill] ?? 0) / usesNeeded(entity, skill)) * 100)}%`,
                    }}
                  />
                </button>
              );
            })}
          </section>
        ))}
      </div>
      {specialisation && <p class="plain">{specialisation}</p>}
      <div class="about-skill">
        <p>
          <b>{sentences(withNote(skillName(focused.value), attributeName(row.attribute)))}</b>{' '}
          {skillHelp(focused.value)}{' '}
          {t('sheet.uses', {
            done: Math.floor(entity.skillUses[focused.value] ?? 0),
            needed,
            use: skillUse(focused.value),
          })}{' '}
          {masteryWord(entity, focused.value)}
        </p>
        <SkillMeter value={skillOf(entity, focused.value)} isOver={isMastered(entity, focused.value)} />
        <Button onPress={() => (showsMisc.value = !showsMisc.value)}>
          {t(showsMisc.value ? 'pause.skills.hideMisc' : 'pause.skills.showMisc', {
            n: skillsOf('misc').length,
          })}
        </Button>
        {open.length > 0 && <Button onPress={specialise}>{t('schools.open.title')}</Button>}
        <Button onPress={() => showMasterSkills(entity, () => redraw.value++)}>
          {masterSkillsLabel(entity)}
        </Button>
      </div>
    </div>
  );
}
