/** The creation screens. Each shows the state of `CharacterCreation` and sends it the player's choices. */

import { useSignal } from '@preact/signals';
import type { JSX } from 'preact';
import { useState } from 'preact/hooks';
import { pick, type RandomSource } from '../../core/random';
import {
  CharacterCreation,
  FACES,
  type Hit,
  SKILL_POINTS,
  STAGES,
  type Stage,
} from '../../rules/character/chargen';
import { CLASSES, className } from '../../rules/character/classes';
import { planFault } from '../../rules/character/customClass';
import { RACES, raceName } from '../../rules/character/races';
import { ATTRIBUTES, type Entity } from '../../rules/entity';
import { switches } from '../../rules/switches';
import { isActive, readModSetting } from '../../systems/settings/modSettings';
import { readSetting } from '../../systems/settings/settings';
import { SkinWindow } from '../classic/artWindow';
import { BANK_ART } from '../classic/bankArt';
import { ClassicWindow } from '../classic/playerWindow';
import { bodyLayer } from '../inventory/paperDoll';
import { Button } from '../parts/button';
import { Picture } from '../parts/picture';
import { Window } from '../parts/window';
import { showWindow } from '../parts/windowStack';
import { t } from '../words';
import { BiographyStage, GenderStage, PastStage, ReputationBox } from './biographyStages';
import { ClassStage, FaceStage, RaceStage } from './choiceStages';
import { CustomClassStage, PLAN_PAGES, type PlanPage, planOf, planText } from './customClassStage';
import { AttributesStage, SkillsStage } from './pointStages';
import type { StageProps } from './stageProps';
import { NameStage, SummaryStage } from './summaryStage';
import './character.css';

/** Spends the remaining points on the highest attributes and the skills of the class. */
export function spendRemainingPoints(creation: CharacterCreation): void {
  // Both are absent until a class has been chosen, so a call before that changes nothing.
  const { career, stats } = creation;
  if (!career || !stats) return;
  // The order follows what the class sets for each attribute, not the character's own figures. The
  // spread copies the list first, because `sort` works in place and would reorder the shared
  // `ATTRIBUTES`.
  const best = [...ATTRIBUTES].sort((a, b) => career.attributes[b] - career.attributes[a]);
  // The top four attributes take turns at one point per hit. If every hit is accepted, a pool of 6
  // gives 2 points to each of the first two and 1 to each of the next two. The limit of 100 turns
  // ends the loop if hits stop lowering the pool.
  for (let turn = 0; creation.pool > 0 && turn < 100; turn++) {
    creation.applyHit({ attribute: best[turn % 4]!, by: 1 });
  }
  // Each tier has a pool of its own, so points left in one are not spent on the skills of another.
  for (const tier of ['primary', 'major', 'minor'] as const) {
    const skills = career[`${tier}Skills`];
    // One point at a time goes round the skills of the tier. The turn limit stops the loop when
    // the skills take no more and the pool stays above zero.
    for (let turn = 0; creation.skillPointsLeft(tier) > 0 && turn < SKILL_POINTS.minor * 12; turn++) {
      creation.applyHit({ skill: skills[turn % skills.length]!, by: 1 });
    }
  }
}

/** Creates a random character, which the player may still change. */
export function createRandomCharacter(creation: CharacterCreation, random: RandomSource = Math.random): void {
  // The random choice is limited to races of the kind `humanoid`.
  const races = RACES.filter(({ kind }) => kind === 'humanoid');
  // The choices go through `applyHit`, as those of the stages do. The class has to be set before
  // `spendRemainingPoints` runs, which returns at once without a career and stats.
  creation.applyHit({ setRace: pick(random, races).key });
  creation.applyHit({ setGender: random() < 0.5 ? 'female' : 'male' });
  creation.applyHit({ setClass: pick(random, CLASSES).index });
  creation.applyHit({ pastByHand: false });
  creation.applyHit({ customBox: true });
  spendRemainingPoints(creation);
  // With a source that stays below 1, this gives a whole number from 0 to `FACES - 1`.
  creation.applyHit({ setFace: Math.floor(random() * FACES) });
  creation.applyHit({ drawName: true });
  // Set directly instead of passing through the stages with `next` hits. Nothing here redraws, so
  // a caller with an open window must do that itself.
  creation.stage = 'summary';
}

/**
 * A lookup can give undefined: `customClass` has no entry, because `CreationWindow` draws that
 * stage itself from the plan.
 */
const STAGE_VIEWS: Readonly<Partial<Record<Stage, (props: StageProps) => JSX.Element | null>>> = {
  race: RaceStage,
  gender: GenderStage,
  class: ClassStage,
  past: PastStage,
  biography: BiographyStage,
  attributes: AttributesStage,
  skills: SkillsStage,
  face: FaceStage,
  name: NameStage,
  summary: SummaryStage,
};
/** The stages that are counted for the player. `customClass` is a part of choosing the class. */
const STEPS: readonly Stage[] = STAGES.filter((stage) => stage !== 'customClass' && stage !== 'done');
/** Stages that end with a button instead of a choice. */
const STAGES_WITH_BUTTON: readonly Stage[] = ['attributes', 'skills', 'face', 'name'];

/** Stages that choose one of many entries. */
const CHOOSER_STAGES: readonly Stage[] = ['race', 'class', 'face'];

/** What has been chosen, for the left side of the classic window. */
function ChosenSoFar({ creation }: Pick<StageProps, 'creation'>) {
  // Any of these may still be unset. The figure needs only a race, and a line without a value is
  // left out.
  const { race, career, gender, face, name } = creation;
  return (
    <div class="chosen">
      {race && <Picture class="doll" layers={[bodyLayer(race.key, gender, face)]} />}
      {[name, race && raceName(race, gender), career && className(career, gender)].map(
        (line) => line && <p key={line}>{line}</p>,
      )}
    </div>
  );
}

/**
 * `onDone` receives the finished character, while `onLeave` ends the screens without one.
 */
interface CreationProps {
  readonly creation: CharacterCreation;
  onDone(character: Entity): void;
  onLeave(): void;
}

/**
 * Draws whatever stage `creation` is in. That object is changed in place and Preact does not
 * notice it, so every change has to be followed by a redraw through `send`.
 */
function CreationWindow({ creation, onDone, onLeave }: CreationProps) {
  const [, redraw] = useState(0);
  // Applies the hits in the order given and redraws once after the last. Without any hits it only
  // redraws.
  const send = (...hits: Hit[]) => {
    for (const hit of hits) creation.applyHit(hit);
    redraw((times) => times + 1);
  };
  const { stage } = creation;
  // The race stage leads out of the screens unless `otherPeoples` is set; in every other case the
  // creation itself steps back.
  const back = () => {
    if (stage === 'race' && !creation.otherPeoples) onLeave();
    else send({ back: true });
  };
  // Without a character from `finish`, the window simply stays open.
  const begin = () => {
    const character = creation.finish();
    if (character) onDone(character);
  };
  // The reputation box takes the place of the stage's own view for as long as it is set.
  const View = creation.biogRepBox ? ReputationBox : STAGE_VIEWS[stage];
  const planPage = useSignal<PlanPage>('skills');
  // Worked out afresh on each redraw, and null outside `customClass`. The button, the footer text,
  // the tabs and the page below all depend on it.
  const plan = stage === 'customClass' ? planOf(creation) : null;
  // The button that leads on. A plan with a fault keeps it disabled, and so does `canGoOn` in the
  // stages that end with a button. Stages where a choice leads on get null, hence no button.
  const main = plan
    ? {
        label: t('chargen.goOn'),
        disabled: planFault(plan) !== null,
        onPress: () => send({ setPlan: plan }),
      }
    : STAGES_WITH_BUTTON.includes(stage)
      ? { label: t('chargen.goOn'), disabled: !creation.canGoOn(), onPress: () => send({ next: true }) }
      : stage === 'summary'
        ? { label: t('chargen.begin'), onPress: begin }
        : null;
  const help =
    stage === 'race' ? 'surprise' : stage === 'attributes' || stage === 'skills' ? 'spendRest' : null;
  const helper = help && (
    <Button
      onPress={() => {
        if (help === 'surprise') createRandomCharacter(creation);
        else spendRemainingPoints(creation);
        // Both helpers change `creation` without `send`, so this empty call is what brings their
        // result to the screen.
        send();
      }}
    >
      {t(`chargen.${help}`)}
    </Button>
  );
  // `customClass` counts as the class step, so the number does not move while a class is being
  // made. `indexOf` starts at 0, so index 2 is shown as step 3.
  const step = STEPS.indexOf(stage === 'customClass' ? 'class' : stage) + 1;
  const choosesInList = CHOOSER_STAGES.includes(stage) && !creation.biogRepBox;
  // Builds the same content for either skin. The classic window receives the main button as a
  // property, the other one draws it in the footer. The key joins stage, question and box, such as
  // `biography3box`, so each new step mounts a fresh window instead of reusing the last one's
  // state.
  const sheet = (isClassic: boolean) => {
    const Shown = isClassic ? ClassicWindow : Window;
    return (
      <Shown
        key={`${stage}${stage === 'biography' ? creation.biogQuestionIndex : ''}${creation.biogRepBox ? 'box' : ''}`}
        title={creation.biogRepBox ? t('chargen.reputation.title') : t(`chargen.stage.${stage}`)}
        subtitle={t('chargen.step', { step, of: STEPS.length })}
        size="large"
        onClose={back}
        closeLabel={t('chargen.back')}
        footer={
          <>
            {helper}
            {plan && <p class={main?.disabled ? 'trouble' : ''}>{planText(plan)}</p>}
            {!isClassic && main && (
              <Button main first={stage === 'summary'} {...main}>
                {main.label}
              </Button>
            )}
          </>
        }
        {...(plan && {
          tabs: {
            list: PLAN_PAGES.map((id) => ({ id, label: t(`chargen.own.page.${id}`) })),
            active: planPage.value,
            onSelect: (id: string) => (planPage.value = id as PlanPage),
          },
        })}
        {...(isClassic ? { main, listsChoices: choosesInList } : {})}
        {...(isClassic && !choosesInList ? { aside: <ChosenSoFar creation={creation} /> } : {})}
      >
        {plan && <CustomClassStage creation={creation} send={send} page={planPage.value} />}
        {View && <View creation={creation} send={send} />}
      </Shown>
    );
  };
  return <SkinWindow window="character" art={BANK_ART} classic={sheet(true)} enhanced={sheet(false)} />;
}

/**
 * Without this mod, `wantsSuited` is true for either setting; with it, the player's own setting
 * decides.
 */
const ITEMS_MOD = 'roleplayRealismItems';
/** Whether the player wants starting equipment and spells that suit the class. This is the default. */
const wantsSuited = (setting: string) =>
  !isActive(ITEMS_MOD) || readModSetting<boolean>(ITEMS_MOD, setting, true);

/**
 * Shows the creation screens. Resolves with the finished character, or null if the player returns to the
 * menu.
 */
export function mountEnhancedChargen(creation = new CharacterCreation()): Promise<Entity | null> {
  // The world, which follows the setting, may not run yet.
  switches.torches = readSetting('Gameplay', 'TorchLight');
  // Set before the window opens, so the creation holds both wishes from the first screen on.
  creation.suited = {
    arms: wantsSuited('skillBasedStartingEquipment'),
    spells: wantsSuited('skillBasedStartingSpells'),
  };
  return new Promise((answer) => {
    // Stays null unless `onDone` runs, so leaving by any other way resolves the promise with null.
    let made: Entity | null = null;
    showWindow(
      (close) => (
        <CreationWindow
          creation={creation}
          onLeave={close}
          onDone={(character) => {
            // Must come before `close`, because the closing callback answers with whatever `made`
            // holds by then.
            made = character;
            close();
          }}
        />
      ),
      () => answer(made),
    );
  });
}
