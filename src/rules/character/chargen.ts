/** State of character creation. Screens show it and send choices to `applyHit`. */

import { type RandomSource, rollBetween } from '../../core/random';
import type { Attribute, Attributes, Career, Entity, LevelingSystem, Skill } from '../entity';
import { attributeCeiling } from './attributes';
import {
  type BiographyQuestion,
  type Born,
  biogFor,
  buildBackstory,
  type GatheredEffect,
  type Questionnaire,
  type ReputationChanges,
  repBoxRows,
  sumReputation,
} from './biography';
import { CLASSES } from './classes';
import { createCharacter, rollAttributes } from './createCharacter';
import { type ClassPlan, careerOf, planFault } from './customClass';
import { type DerivedValues, derivedValues } from './derivedValues';
import { drawName } from './names';
import { RACES, type Race } from './races';
import type { SkillTier } from './skills';

/**
 * The order matters: `next` moves to the entry after the current one, so attributes, skills, face,
 * name, summary and done must stay neighbours. The stages from race to biography are mostly left
 * by a direct choice that sets the stage itself.
 */
export const STAGES = [
  'race',
  'gender',
  'class',
  'customClass',
  'past',
  'biography',
  'attributes',
  'skills',
  'face',
  'name',
  'summary',
  'done',
] as const;
export type Stage = (typeof STAGES)[number];

/** One choice of the player's. */
export type Hit =
  | { readonly otherPeoples: boolean }
  | { readonly setRace: string }
  | { readonly setGender: Entity['gender'] }
  | { readonly setClass: number }
  | { readonly customClass: true }
  | { readonly setPlan: ClassPlan }
  | { readonly answer: number }
  | { readonly pastByHand: boolean }
  | { readonly customBox: true }
  | { readonly roll: true }
  | { readonly attribute: Attribute; readonly by: 1 | -1 }
  | { readonly skill: Skill; readonly by: 1 | -1 }
  | { readonly setFace: number }
  | { readonly setName: string }
  | { readonly drawName: true }
  | { readonly setLeveling: LevelingSystem }
  | { readonly next: true }
  | { readonly back: true };

/** Dependencies that can be replaced; each has the game's own rule as its default. */
export interface CreationHooks {
  /**
   * Null turns a hook off, because a key that is present replaces the default. Without a
   * questionnaire the biography is skipped and attributes are rolled at once.
   */
  readonly biogFor?: ((classIndex: number) => Questionnaire) | null;
  readonly buildBackstory?: ((id: string, effects: readonly GatheredEffect[], born: Born) => string[]) | null;
  /**
   * With null, or with no rows, no reputation box appears and the biography ends without waiting
   * for `customBox`.
   */
  readonly repBoxRows?: ((changes: ReputationChanges) => readonly RepRow[]) | null;
  readonly rolls?: RandomSource;
  /**
   * Seeds the backstory apart from `rolls`, so a fixed `rolls` alone does not fix the seed.
   */
  readonly seedRandom?: () => number;
}
export type RepRow = string | { readonly text: string };

/**
 * Faces run from 0 to 9 and wrap both ways: -1 becomes (-1 + 10) % 10 = 9, and 10 becomes 0.
 */
export const FACES = 10;
const MAX_NAME_LENGTH = 31;
/** Attribute points that the player distributes. */
const [MIN_POOL, MAX_POOL] = [6, 14];
/**
 * Each tier has its own points, which cannot move to another tier. Miscellaneous skills have none,
 * so `moveSkill` refuses them.
 */
export const SKILL_POINTS: Readonly<Record<Exclude<SkillTier, 'misc'>, number>> = {
  primary: 6,
  major: 6,
  minor: 6,
};

/**
 * A state machine driven by `applyHit`. Race, gender and class choices set the next stage
 * directly; the past is then told or rolled, and both ways meet in `_leaveBiography`, which rolls
 * the attributes because biography effects change them. From there `next` advances only when
 * `canGoOn` allows it. `finish` builds the entity from the collected fields.
 */
export class CharacterCreation {
  stage: Stage = 'race';
  /** Show the non-human races. */
  otherPeoples = false;
  race: Race | null = null;
  /**
   * Set together with `race`, to the same key, and handed to the backstory.
   */
  bodyRaceKey: string | null = null;
  gender: Entity['gender'] = 'male';
  career: Career | null = null;
  /**
   * Position in `CLASSES`, or -1 for a custom class. The questionnaire is looked up by it.
   */
  classIndex = 0;
  /** Draft of a custom class. */
  classPlan: ClassPlan | null = null;
  /** Null until they are rolled. */
  stats: Attributes | null = null;
  /** Attribute points left to distribute. */
  pool = 0;
  /**
   * Only the points that the player added, not the skill values; `createCharacter` adds them to
   * the starting values.
   */
  skillPoints: Partial<Record<Skill, number>> = {};
  /**
   * Each effect keeps the number of its question, so that stepping back can drop exactly the later
   * ones.
   */
  biographyEffects: GatheredEffect[] = [];
  biogQuestionIndex = 0;
  cursor = 0;
  backStory: string[] = [];
  repChanges: ReputationChanges = {};
  /**
   * Not null only while the box waits to be closed with `customBox`.
   */
  biogRepBox: readonly RepRow[] | null = null;
  face = 0;
  name = '';
  levelingSystem: LevelingSystem = 'classic';
  /** Whether starting equipment and spells depend on the class. */
  suited = { arms: true, spells: true };

  /** Rolled values: the player cannot lower an attribute below them. */
  private rolled: Attributes | null = null;
  /**
   * Set after the last answer. It makes `biogQuestion` return undefined, so no further answer is
   * accepted while the reputation box is open.
   */
  private finished = false;
  /** The player answered the questions; false if the biography was rolled. */
  private toldByHand = false;
  private readonly hooks: Required<CreationHooks>;

  constructor(hooks: CreationHooks = {}) {
    this.hooks = {
      biogFor,
      buildBackstory,
      repBoxRows,
      rolls: Math.random,
      // A whole number from 0 to 2 ** 32 - 1.
      seedRandom: () => Math.floor(Math.random() * 2 ** 32),
      ...hooks,
    };
  }

  derived(): DerivedValues | null {
    // Null before the first roll. The values are computed on each call, so they follow every point
    // that is moved.
    return this.stats && derivedValues(this.stats, this.career);
  }

  // Biography

  questionnaire(): Questionnaire | null {
    return this.hooks.biogFor?.(this.classIndex) ?? null;
  }

  /** The current question; undefined after the last one. */
  biogQuestion(): BiographyQuestion | undefined {
    return this.finished ? undefined : this.questionnaire()?.questions[this.biogQuestionIndex];
  }

  /**
   * Stores the effects of the chosen answer, then shows the next question or ends the biography.
   * An index without an answer returns false and changes nothing.
   */
  answerBiography(index: number): boolean {
    const answer = this.biogQuestion()?.answers[index];
    if (!answer) return false;
    this.gather(answer.effects, this.biogQuestionIndex);
    // With 12 questions, index 10 moves on to 11, and an answer at 11 finishes.
    if (this.biogQuestionIndex < (this.questionnaire()?.questions.length ?? 0) - 1) {
      this.biogQuestionIndex += 1;
      this.cursor = 0;
    } else this._finishBiography();
    return true;
  }

  private gather(effects: BiographyQuestion['answers'][number]['effects'], question: number): void {
    for (const effect of effects) this.biographyEffects.push({ effect, question });
  }

  /**
   * Picks one random answer for each question and ends the same way as the questions asked by
   * hand. Without questions it goes straight to the attributes.
   */
  _autoBiography(): void {
    const questions = this.questionnaire()?.questions ?? [];
    if (questions.length === 0) {
      this._leaveBiography();
      return;
    }
    this._resetBiography();
    for (const [index, { answers }] of questions.entries()) {
      // With 4 answers, a roll of 0.6 gives 2.4 and so picks answer 2. A question without answers
      // adds nothing.
      this.gather(answers[Math.floor(this.hooks.rolls() * answers.length)]?.effects ?? [], index);
    }
    this._finishBiography();
  }

  /**
   * Turns the gathered effects into backstory and reputation, so all effects must be in place
   * before the call. The stage stays at biography while there are reputation rows to show.
   */
  _finishBiography(): void {
    const born: Born = {
      raceKey: this.bodyRaceKey,
      raceName: this.race?.name ?? null,
      seed: this.hooks.seedRandom(),
    };
    const id = this.questionnaire()?.backstoryId ?? '';
    this.finished = true;
    this.backStory = this.hooks.buildBackstory?.(id, this.biographyEffects, born) ?? [];
    this.repChanges = sumReputation(this.biographyEffects);
    this.biogRepBox = this.hooks.repBoxRows?.(this.repChanges) ?? null;
    if (!this.biogRepBox?.length) this._leaveBiography();
  }

  /**
   * Clears what the answers produced but keeps `toldByHand` and the rolled attributes. The stage
   * is left to the caller.
   */
  _resetBiography(): void {
    this.finished = false;
    this.biographyEffects = [];
    this.biogQuestionIndex = 0;
    this.cursor = 0;
    this.backStory = [];
    this.repChanges = {};
    this.biogRepBox = null;
  }

  _leaveBiography(): void {
    this.biogRepBox = null;
    // Must come after the last effect is gathered, since the roll reads `biographyEffects`.
    this.rollStats();
    this.stage = 'attributes';
  }

  // Attributes and skills

  private rollStats(): void {
    const { career, race } = this;
    // Without a race or a class the earlier values stay as they are.
    if (!career || !race) return;
    this.stats = rollAttributes(career, race, this.hooks.rolls);
    // Attribute effects of the biography go on top of the dice, up to the ceiling of the race.
    // They become part of the rolled floor, so the player cannot take them back.
    for (const { effect } of this.biographyEffects) {
      if (!('attribute' in effect)) continue;
      const { attribute, by } = effect;
      this.stats[attribute] = Math.min(
        attributeCeiling({ race: race.key }, attribute),
        this.stats[attribute] + by,
      );
    }
    // A copy is needed: `moveAttribute` changes `stats` in place, and a shared object would move
    // the floor along with it.
    this.rolled = { ...this.stats };
    // Each roll gives a new pool, and points spent on the old values are gone.
    this.pool = rollBetween(this.hooks.rolls, MIN_POOL, MAX_POOL);
  }

  /**
   * Moves one point between the pool and an attribute. With 50 rolled and a pool of 8, raising
   * gives 51 and 7, lowering gives 50 and 8 again, and lowering once more is refused.
   */
  private moveAttribute(attribute: Attribute, by: 1 | -1): boolean {
    const { stats, rolled, race } = this;
    if (!stats || !rolled || !race) return false;
    const value = stats[attribute] + by;
    if (by > 0 && (this.pool === 0 || value > attributeCeiling({ race: race.key }, attribute))) return false;
    if (value < rolled[attribute]) return false;
    stats[attribute] = value;
    this.pool -= by;
    return true;
  }

  /** Skill points left for a tier of the class's skills. */
  skillPointsLeft(tier: keyof typeof SKILL_POINTS): number {
    // If the player put 3 and 2 points on two primary skills, 6 - 5 = 1 is left. Without a class
    // the whole amount is left.
    const skills = this.career?.[`${tier}Skills`] ?? [];
    return SKILL_POINTS[tier] - skills.reduce((sum, skill) => sum + (this.skillPoints[skill] ?? 0), 0);
  }

  private moveSkill(skill: Skill, by: 1 | -1): boolean {
    const tier = (['primary', 'major', 'minor'] as const).find((name) =>
      this.career?.[`${name}Skills`].includes(skill),
    );
    const points = (this.skillPoints[skill] ?? 0) + by;
    // An empty tier blocks only raising; lowering must still work to free points for another skill
    // of that tier.
    if (!tier || points < 0 || (by > 0 && this.skillPointsLeft(tier) === 0)) return false;
    this.skillPoints[skill] = points;
    return true;
  }

  // Choices

  private choose(career: Career, classIndex: number): void {
    // Skill points, attributes and answers belong to the previous class, so they are dropped even
    // when the same class is chosen again.
    this.career = career;
    this.classIndex = classIndex;
    this.skillPoints = {};
    this.stats = null;
    this._resetBiography();
    this.stage = 'past';
  }

  /** Whether the current stage is complete. */
  canGoOn(): boolean {
    if (this.stage === 'attributes') return this.pool === 0;
    if (this.stage === 'skills') {
      return (['primary', 'major', 'minor'] as const).every((tier) => this.skillPointsLeft(tier) === 0);
    }
    if (this.stage === 'name') return this.name.trim() !== '';
    // The other stages cannot be left with `next`: race, class and past move on by their own
    // choices, and after done there is nothing.
    return (
      this.stage === 'face' || this.stage === 'summary' || (this.stage === 'gender' && this.race !== null)
    );
  }

  /** Returns to a question and drops the effects of its answer and of all later ones. */
  private askAgain(question: number): void {
    // Filter before the reset, which empties the list. Going back to question 3 keeps the effects
    // of questions 0 to 2.
    const before = this.biographyEffects.filter((effect) => effect.question < question);
    this._resetBiography();
    this.biographyEffects = before;
    this.biogQuestionIndex = question;
    this.stage = 'biography';
  }

  /** One step back; false if there is none. */
  private goBack(): boolean {
    if (this.stage === 'race' && this.otherPeoples) {
      this.otherPeoples = false;
      return true;
    }
    // A biography told by hand is undone one question at a time, also from the attributes. With 12
    // questions answered, the first step back reopens question 11; from question 0 the table below
    // leads to the past. A rolled biography skips this and returns to the past at once.
    if ((this.stage === 'biography' || this.stage === 'attributes') && this.toldByHand) {
      const asked = this.finished ? (this.questionnaire()?.questions.length ?? 0) : this.biogQuestionIndex;
      if (asked > 0) {
        this.askAgain(asked - 1);
        return true;
      }
    }
    const before: Partial<Record<Stage, Stage>> = {
      gender: 'race',
      class: 'gender',
      customClass: 'class',
      past: 'class',
      biography: 'past',
      attributes: 'past',
      skills: 'attributes',
      face: 'skills',
      name: 'face',
      summary: 'name',
    };
    // Race and done have no entry, so there is no step back from them.
    const stage = before[this.stage];
    if (!stage) return false;
    if (stage === 'past') this._resetBiography();
    this.stage = stage;
    return true;
  }

  /** Applies a choice. Returns false, and changes nothing, if it is not possible now. */
  applyHit(hit: Hit): boolean {
    if ('otherPeoples' in hit) this.otherPeoples = hit.otherPeoples;
    else if ('setRace' in hit) {
      const race = RACES.find(({ key }) => key === hit.setRace);
      if (!race) return false;
      this.race = race;
      this.bodyRaceKey = race.key;
      this.stage = 'gender';
    } else if ('setGender' in hit) {
      this.gender = hit.setGender;
      this.stage = 'class';
    } else if ('setClass' in hit) {
      const career = CLASSES[hit.setClass];
      if (!career) return false;
      this.choose(career, hit.setClass);
    } else if ('customClass' in hit) this.stage = 'customClass';
    else if ('setPlan' in hit) {
      if (planFault(hit.setPlan)) return false;
      this.choose(careerOf(hit.setPlan), -1);
    } else if ('pastByHand' in hit) {
      // The reset comes first, so that a second choice of the past does not add its effects to
      // those of the first.
      this._resetBiography();
      this.toldByHand = hit.pastByHand;
      this.stage = 'biography';
      if (!hit.pastByHand) this._autoBiography();
      else if (!this.biogQuestion()) this._leaveBiography();
    } else if ('answer' in hit) return this.answerBiography(hit.answer);
    else if ('customBox' in hit) {
      if (!this.biogRepBox) return false;
      this._leaveBiography();
    } else if ('roll' in hit) this.rollStats();
    else if ('attribute' in hit) return this.moveAttribute(hit.attribute, hit.by);
    else if ('skill' in hit) return this.moveSkill(hit.skill, hit.by);
    else if ('setFace' in hit) this.face = ((hit.setFace % FACES) + FACES) % FACES;
    else if ('setName' in hit) this.name = hit.setName.slice(0, MAX_NAME_LENGTH);
    else if ('drawName' in hit) this.name = drawName(this.race?.key ?? '', this.gender, this.hooks.rolls);
    else if ('setLeveling' in hit) this.levelingSystem = hit.setLeveling;
    else if ('back' in hit) return this.goBack();
    else {
      // The only kind of choice left here is `next`.
      if (!this.canGoOn()) return false;
      this.stage = STAGES[STAGES.indexOf(this.stage) + 1] ?? 'done';
    }
    return true;
  }

  /** The finished character; null until all choices are made. */
  finish(): Entity | null {
    // Unspent points are not looked at here; `canGoOn` holds the player back for them. Each call
    // makes a new entity and draws new random numbers for it.
    const { race, career, stats } = this;
    if (!race || !career || !stats || this.name.trim() === '') return null;
    return createCharacter(
      {
        name: this.name.trim(),
        gender: this.gender,
        race,
        career,
        face: this.face,
        attributes: stats,
        skillPoints: this.skillPoints,
        biography: this.biographyEffects,
        backStory: this.backStory,
        levelingSystem: this.levelingSystem,
        suited: this.suited,
      },
      this.hooks.rolls,
    );
  }
}
