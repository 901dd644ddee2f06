/** A custom class: skills in three tiers, attributes, and gifts that burdens pay for. */

import { ABILITIES, ENEMY_GROUPS, type EnemyGroup } from '../../rules/character/careerBits';
import type { CharacterCreation } from '../../rules/character/chargen';
import {
  ATTRIBUTE_RANGE,
  ATTRIBUTE_SUM,
  type ClassPlan,
  LIFE_RANGE,
  planBalance,
  planFault,
  SKILLS_OF,
} from '../../rules/character/customClass';
import { SKILL_TABLE, skillHelp, skillName } from '../../rules/character/skills';
import {
  ATTRIBUTES,
  type Attribute,
  type Attributes,
  type Skill,
  TOLERATED,
  type Tolerance,
} from '../../rules/entity';
import { sentences } from '../../text/compose';
import { ChoiceRow } from '../parts/choiceRow';
import { Section, StepRow, SwitchRow } from '../parts/rows';
import { t } from '../words';
import { attributeName } from './characterWords';
import type { StageProps } from './stageProps';

type Tier = keyof typeof SKILLS_OF;
/**
 * The order of the counts in `planText` and of the choices on the skills page.
 */
const TIERS = ['primary', 'major', 'minor'] as const;
const TOLERANCES: readonly Tolerance[] = [
  'CriticalWeakness',
  'LowTolerance',
  'normal',
  'Resistant',
  'Immune',
];
/**
 * The values offered for magic. The starting plan's 0.5 has to be among them for its row to have a
 * matching choice.
 */
const MULTIPLIERS = [0.5, 1, 1.5, 1.75, 2, 3];
/** Equipment and skills that a class can give up. */
const FORBIDDABLE = [
  'Leather',
  'Chain',
  'Iron',
  'Steel',
  'TowerShield',
  'KiteShield',
  'LongBlade',
  'Axe',
  'Archery',
];
/**
 * The keys end up in text keys for the labels, while the values are what the plan stores.
 */
const FOES = {
  Undead: ENEMY_GROUPS.Undead,
  Daedra: ENEMY_GROUPS.Daedra,
  Animals: ENEMY_GROUPS.Animals,
  Humanoid: ENEMY_GROUPS.Humanoid,
};
/**
 * The first six weapon skills in table order, offered as expertise. Reordering `SKILL_TABLE` can
 * change which ones these are.
 */
const ARMS = SKILL_TABLE.filter(({ family }) => family === 'arms')
  .map(({ key }) => key)
  .slice(0, 6);

/** The plan that the player starts from. */
const firstPlan = (): ClassPlan => ({
  name: t('chargen.own.name'),
  attributes: Object.fromEntries(ATTRIBUTES.map((attribute) => [attribute, 50])) as Attributes,
  primary: ['LongBlade', 'Dodging', 'Restoration'],
  major: ['Running', 'Archery', 'Medical'],
  minor: ['ShortBlade', 'Stealth', 'Climbing', 'Swimming', 'Streetwise', 'Jumping'],
  life: 8,
  magic: 0.5,
  abilities: [],
  expertIn: [],
  betterAgainst: [],
  worseAgainst: [],
  tolerances: {},
  forbids: [],
});

/** The draft, which stays when the player goes back. */
export const planOf = (creation: CharacterCreation): ClassPlan => (creation.classPlan ??= firstPlan());

/**
 * Always builds a new list and leaves the old one alone. The entry is removed before it is added,
 * so switching it on twice leaves one copy, at the end: A, B with A switched on gives B, A. The
 * comma in `<Entry,>` keeps the parser from reading it as a JSX tag.
 */
const toggled = <Entry,>(list: readonly Entry[], entry: Entry, on: boolean): Entry[] =>
  on ? [...list.filter((other) => other !== entry), entry] : list.filter((other) => other !== entry);

interface PageProps {
  readonly plan: ClassPlan;
  /**
   * Takes just the fields that change. They replace the old ones whole, so nested objects such as
   * `attributes` must be passed complete.
   */
  change(by: Partial<ClassPlan>): void;
}

function SkillsPage({ plan, change }: PageProps) {
  // A skill in none of the tiers counts as 'none', a value that exists for the choice row and is
  // not stored in the plan.
  const tierOf = (skill: Skill): Tier | 'none' => TIERS.find((tier) => plan[tier].includes(skill)) ?? 'none';
  const choices = (['none', ...TIERS] as const).map((value) => ({
    value,
    label: value === 'none' ? '–' : t(`sheet.tier.${value}`),
  }));
  // Writes the three tiers in one change: the skill is added where the tier matches and removed
  // elsewhere, so it can't stand in two at once. 'none' matches no tier and removes it from each.
  // The number of skills per tier isn't limited here; `planText` shows the count against the
  // target.
  const put = (skill: Skill, into: Tier | 'none') =>
    change(Object.fromEntries(TIERS.map((tier) => [tier, toggled(plan[tier], skill, tier === into)])));
  return (
    <>
      {SKILL_TABLE.map(({ key }) => (
        <ChoiceRow
          key={key}
          label={skillName(key)}
          note={skillHelp(key)}
          value={tierOf(key)}
          choices={choices}
          onChange={(tier) => put(key, tier)}
        />
      ))}
    </>
  );
}

function AttributesPage({ plan, change }: PageProps) {
  const step = (attribute: Attribute, by: number) => {
    const value = plan.attributes[attribute] + by;
    // A step beyond the range is ignored, not shortened to fit: with a maximum of 75, a step of 5
    // from 73 changes nothing. The sum of the attributes is not checked here, so points may be
    // overspent for a while.
    if (value < ATTRIBUTE_RANGE.min || value > ATTRIBUTE_RANGE.max) return;
    // The other attributes are copied along, since `change` would otherwise replace the set with
    // this single one.
    change({ attributes: { ...plan.attributes, [attribute]: value } });
  };
  return (
    <>
      {ATTRIBUTES.map((attribute) => (
        <StepRow
          key={attribute}
          label={attributeName(attribute)}
          note={t(`sheet.does.${attribute}`)}
          value={plan.attributes[attribute]}
          text={String(plan.attributes[attribute])}
          onStep={(by) => step(attribute, by)}
        />
      ))}
    </>
  );
}

/**
 * Unlike an attribute, life is clamped, so a step too far ends at the limit. A tolerance missing
 * from the plan shows as normal, but choosing normal stores that word and does not remove the
 * entry.
 */
function GiftsPage({ plan, change }: PageProps) {
  // Folds two lists into one number: 1 for better, −1 for worse, 0 for neither. The row's
  // `onChange` undoes this and updates both lists together, so choosing 1 takes the group out of
  // `worseAgainst`, and 0 takes it out of both. The label keys add 1, which turns −1, 0 and 1 into
  // 0, 1 and 2.
  const favour = (group: EnemyGroup) =>
    plan.betterAgainst.includes(group) ? 1 : plan.worseAgainst.includes(group) ? -1 : 0;
  return (
    <>
      <StepRow
        label={t('chargen.own.life')}
        value={plan.life}
        text={String(plan.life)}
        onStep={(by) => change({ life: Math.min(LIFE_RANGE.max, Math.max(LIFE_RANGE.min, plan.life + by)) })}
      />
      <ChoiceRow
        label={t('chargen.own.magic')}
        value={plan.magic}
        choices={MULTIPLIERS.map((value) => ({ value, label: `× ${value}` }))}
        onChange={(magic) => change({ magic })}
      />
      <Section title={t('chargen.own.abilities')} />
      {ABILITIES.map((ability) => (
        <SwitchRow
          key={ability}
          label={t(`sheet.trait.${ability}`)}
          on={plan.abilities.includes(ability)}
          onChange={(on) => change({ abilities: toggled(plan.abilities, ability, on) })}
        />
      ))}
      <Section title={t('chargen.own.expert')} />
      {ARMS.map((skill) => (
        <SwitchRow
          key={skill}
          label={skillName(skill)}
          on={plan.expertIn.includes(skill)}
          onChange={(on) => change({ expertIn: toggled(plan.expertIn, skill, on) })}
        />
      ))}
      <Section title={t('chargen.own.foes')} />
      {Object.entries(FOES).map(([name, group]) => (
        <ChoiceRow
          key={name}
          label={t(`sheet.foes.${name}`)}
          value={favour(group)}
          choices={[-1, 0, 1].map((value) => ({ value, label: t(`chargen.own.favour.${value + 1}`) }))}
          onChange={(value) =>
            change({
              betterAgainst: toggled(plan.betterAgainst, group, value > 0),
              worseAgainst: toggled(plan.worseAgainst, group, value < 0),
            })
          }
        />
      ))}
      <Section title={t('chargen.own.takes')} />
      {TOLERATED.map((what) => (
        <ChoiceRow
          key={what}
          label={t(`sheet.against.${what}`)}
          value={plan.tolerances[what] ?? 'normal'}
          choices={TOLERANCES.map((value) => ({ value, label: t(`chargen.own.takes.${value}`) }))}
          onChange={(value) => change({ tolerances: { ...plan.tolerances, [what]: value } })}
        />
      ))}
      <Section title={t('chargen.own.forbids')} />
      {FORBIDDABLE.map((thing) => (
        <SwitchRow
          key={thing}
          label={t(`sheet.thing.${thing}`)}
          on={plan.forbids.includes(thing)}
          onChange={(on) => change({ forbids: toggled(plan.forbids, thing, on) })}
        />
      ))}
    </>
  );
}

const PAGES = { skills: SkillsPage, attributes: AttributesPage, gifts: GiftsPage } as const;
export type PlanPage = keyof typeof PAGES;
/**
 * Follows the order in which the pages are written above.
 */
export const PLAN_PAGES = Object.keys(PAGES) as PlanPage[];

/** The plan in one line: chosen skills, points left, the balance of gifts and burdens, and what is wrong with it. */
export function planText(plan: ClassPlan): string {
  // Points still to spend; negative once the attributes add up to more than `ATTRIBUTE_SUM`.
  // Raising one attribute by 1 lowers this by 1.
  const left = ATTRIBUTE_SUM - Object.values(plan.attributes).reduce((sum, value) => sum + value, 0);
  // Chosen against required, tier by tier. A fresh plan has 3, 3 and 6 skills before the slashes.
  const skills = TIERS.map((tier) => `${plan[tier].length}/${SKILLS_OF[tier]}`).join(' ');
  const fault = planFault(plan);
  const state = t('chargen.own.state', { skills, left, balance: planBalance(plan) });
  // Without a fault the second argument is falsy and no fault text is looked up.
  return sentences(state, fault && t(`chargen.own.fault.${fault}`));
}

export function CustomClassStage(props: StageProps & { readonly page: PlanPage }) {
  const { creation, send, page } = props;
  // The first call also stores the starting plan on `creation`, so later renders and the other
  // pages work on the same draft.
  const plan = planOf(creation);
  // Merges into the plan of this render. Two calls in a row from one handler would both start from
  // that plan, and the second would undo the first; fields that belong together must therefore go
  // into a single call, as the tiers and the two foe lists do.
  const change = (by: Partial<ClassPlan>) => {
    creation.classPlan = { ...plan, ...by };
    // Called without a message, and after the draft is replaced, so that whatever it sets off
    // finds the new plan.
    send();
  };
  const Page = PAGES[page];
  return (
    <div class="own-class">
      <input
        class="choosable field"
        type="text"
        maxLength={24}
        value={plan.name}
        aria-label={t('chargen.own.nameLabel')}
        onInput={(event) => change({ name: event.currentTarget.value })}
      />
      <Page plan={plan} change={change} />
    </div>
  );
}
