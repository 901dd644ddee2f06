import { useSignal } from '@preact/signals';
import { skillOf } from '../../rules/character/attributes';
import {
  canMaster,
  masterSkill,
  masteryConfirmLines,
  setMasterSkills,
} from '../../rules/character/masterSkills';
import {
  isMastered,
  skillHelp,
  skillRow,
  skillTier,
  skillUse,
  usesNeeded,
} from '../../rules/character/skills';
import {
  chooseSpecialisation,
  SPECIALISATION_IDS,
  SPECIALISATIONS,
  specialisationRefusal,
} from '../../rules/character/specialisations';
import { SKILLS, type Skill } from '../../rules/entity';
import { messageBox } from '../notify';
import { Button } from '../parts/button';
import { yesNo } from '../parts/messageBox';
import { pickFromList } from '../parts/pickFromList';
import { Section } from '../parts/rows';
import { t } from '../words';
import type { SheetPageProps } from './characterSheet';
import { attributeName, skillName } from './characterWords';

const TIERS = ['primary', 'major', 'minor', 'misc'] as const;

export function SkillsPage({ host }: SheetPageProps) {
  const { entity } = host;
  const redraw = useSignal(0);
  const lit = useSignal<Skill>(entity.career.primarySkills[0] ?? 'ShortBlade');
  void redraw.value;
  const masters = entity.masterSkills?.on === true;
  const toggleMasters = async () => {
    const buttons = yesNo();
    if (!masters) {
      const title = t('pause.master.askTitle');
      if ((await messageBox(t('pause.master.askBody'), { title, buttons })) !== 0) return;
    }
    setMasterSkills(entity, !masters);
    redraw.value++;
  };
  const master = async (skill: Skill) => {
    if (!canMaster(entity, skill)) return;
    if ((await messageBox(masteryConfirmLines(entity, skill), { buttons: yesNo() })) !== 0) return;
    masterSkill(entity, skill);
    redraw.value++;
  };
  const open = SPECIALISATION_IDS.filter((id) => specialisationRefusal(entity, id) === null);
  const specialise = () =>
    pickFromList(
      open.map((id) => SPECIALISATIONS[id].name),
      async (index) => {
        const id = open[index]!;
        const asked = t('schools.choose', { name: SPECIALISATIONS[id].name });
        if ((await messageBox(asked, { buttons: yesNo() })) === 0) chooseSpecialisation(entity, id);
        redraw.value++;
      },
      t('schools.open.title'),
    );
  const row = skillRow(lit.value);
  const needed = usesNeeded(entity, lit.value);
  return (
    <div class="skills">
      <div class="columns">
        {TIERS.map((tier) => (
          <section key={tier} class={tier}>
            <Section title={t(`sheet.tier.${tier}`)} />
            {SKILLS.filter((skill) => skillTier(entity, skill) === tier).map((skill) => {
              const value = skillOf(entity, skill);
              return (
                <button
                  key={skill}
                  type="button"
                  class="choosable skill"
                  onFocus={() => (lit.value = skill)}
                  onClick={() => void master(skill)}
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
      <div class="about-skill">
        <p>
          <b>{skillName(lit.value)}</b> ({attributeName(row.attribute)}). {skillHelp(lit.value)}{' '}
          {t('sheet.uses', {
            done: Math.floor(entity.skillUses[lit.value] ?? 0),
            needed,
            use: skillUse(lit.value),
          })}
          {isMastered(entity, lit.value) && ` ${t('pause.master.mastered')}`}
          {canMaster(entity, lit.value) && ` ${t('sheet.mayMaster')}`}
        </p>
        {open.length > 0 && <Button onPress={specialise}>{t('schools.open.title')}</Button>}
        <Button onPress={() => void toggleMasters()}>
          {t(masters ? 'pause.master.turnOff' : 'pause.master.activate')}
        </Button>
      </div>
    </div>
  );
}
