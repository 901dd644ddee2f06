/** Chooses the few skills that may rise past 100. Each choice is permanent. */

import { useSignal } from '@preact/signals';
import {
  canMaster,
  masteriesOf,
  masterSkill,
  masteryConfirmLines,
  setMasterSkills,
} from '../../rules/character/masterSkills';
import { isMastered, MASTERED_CEILING, type SkillTier, skillTier } from '../../rules/character/skills';
import {
  SPECIALISATION_IDS,
  specialisationName,
  specialisationOpenLines,
  specialisationRefusal,
} from '../../rules/character/specialisations';
import { type Entity, SKILLS, type Skill } from '../../rules/entity';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { yesNo } from '../parts/messageBox';
import { ActionRow, Section } from '../parts/rows';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { skillName } from './characterWords';

/**
 * The order of the sections in the window, and the tiers summed for the label.
 */
export const SKILL_TIERS: readonly SkillTier[] = ['primary', 'major', 'minor', 'misc'];

/** The label of the button that opens this window; it counts the chosen skills if masteries are on. */
export function masterSkillsLabel(entity: Entity): string {
  // An entity without any `masterSkills` counts as having them off.
  if (!entity.masterSkills?.on) return t('pause.master.title');
  // Adds up the used choices of each tier: 1 primary and 2 minor ones give 3.
  const n = SKILL_TIERS.reduce((sum, tier) => sum + masteriesOf(entity, tier).used, 0);
  return t('pause.door.masterCount', { n });
}

/** A short note on a skill's mastery; empty if it has none. */
export function masteryWord(entity: Entity, skill: Skill): string {
  // A mastered skill gets one of two notes, depending on whether it has reached
  // `MASTERED_CEILING`.
  if (!isMastered(entity, skill)) return '';
  return t(entity.skills[skill] >= MASTERED_CEILING ? 'pause.master.masteredFull' : 'pause.master.mastered');
}

/**
 * A refusal of null means that nothing stands in the way of the specialisation.
 */
const openSpecialisations = (entity: Entity) =>
  SPECIALISATION_IDS.filter((id) => specialisationRefusal(entity, id) === null);

/**
 * The rules change `entity` in place, so both handlers raise `redraw` afterwards to show the
 * result.
 */
function MasterSkills({ entity, close }: { readonly entity: Entity; close(): void }) {
  const redraw = useSignal(0);
  void redraw.value;
  const on = entity.masterSkills?.on === true;
  // Turning masteries on asks first, turning them off does not. Only answer 0 goes ahead; any
  // other leaves the entity as it was.
  const toggle = async () => {
    const title = t('pause.master.askTitle');
    if (!on && (await messageBox(t('pause.master.askBody'), { title, buttons: yesNo() })) !== 0) return;
    setMasterSkills(entity, !on);
    redraw.value++;
  };
  // Asks for consent, then masters the skill and reports the specialisations this has opened.
  const master = async (skill: Skill) => {
    if ((await messageBox(masteryConfirmLines(entity, skill), { buttons: yesNo(), destroys: true })) !== 0)
      return;
    // Has to be taken before `masterSkill`, or there would be nothing to compare with afterwards.
    const before = openSpecialisations(entity);
    masterSkill(entity, skill);
    redraw.value++;
    // Only what is new is reported: if one was open before and two are open now, the message names
    // just the second.
    const opened = openSpecialisations(entity).filter((id) => !before.includes(id));
    if (opened.length > 0)
      void messageBox(specialisationOpenLines(opened.map((id) => ({ name: specialisationName(id) }))));
  };
  return (
    <Window
      title={t('pause.master.title')}
      size={on ? 'middle' : 'small'}
      onClose={close}
      footer={
        <Button onPress={() => void toggle()}>
          {t(on ? 'pause.master.turnOff' : 'pause.master.activate')}
        </Button>
      }
    >
      <p class="plain">{t(on ? 'pause.master.on' : 'pause.master.offClassic')}</p>
      {on &&
        SKILL_TIERS.map((tier) => (
          <section key={tier}>
            <Section title={t(`sheet.tier.${tier}`)} />
            <p class="plain">{t('pause.master.chosen', { ...masteriesOf(entity, tier) })}</p>
            {SKILLS.filter((skill) => skillTier(entity, skill) === tier).map((skill) => {
              // Decides the whole row: a skill that may be mastered offers that in its note and
              // can be pressed, while any other shows its mastery, if it has one, and is disabled.
              const may = canMaster(entity, skill);
              return (
                <ActionRow
                  key={skill}
                  label={skillName(skill)}
                  note={may ? t('pause.master.master') : masteryWord(entity, skill)}
                  value={entity.skills[skill]}
                  disabled={!may}
                  onPress={() => void master(skill)}
                />
              );
            })}
          </section>
        ))}
    </Window>
  );
}

/**
 * The returned function closes the window from outside.
 */
export const showMasterSkills = (entity: Entity, closed?: () => void): (() => void) =>
  showWindow((close) => <MasterSkills entity={entity} close={close} />, closed);
