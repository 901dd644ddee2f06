/** A character's biography: questions, the effects of the answers, and the backstory. */

import source from '../../../data/tables/biographies.json';
import { pick, seededRandom } from '../../core/random';
import { t, translate } from '../../text/textManager';
import {
  ATTRIBUTES,
  type Attribute,
  type Entity,
  SKILLS,
  type Skill,
  SOCIAL_GROUPS,
  type SocialGroup,
} from '../entity';
import { templateNamed } from '../items/templates';
import { spellOf } from '../magic/spells';
import { CLASSES, type ClassFamily } from './classes';

/**
 * The kinds have no common tag. Code tells them apart by their key, as in `'skill' in effect`, so
 * a new kind needs a key of its own.
 */
export type BiographyEffect =
  | { readonly skill: Skill; readonly by: number }
  | { readonly attribute: Attribute; readonly by: number }
  | { readonly reputation: SocialGroup; readonly by: number }
  /** Percent less for others to hit the character. */
  | { readonly avoidHit: number }
  | { readonly gold: number }
  | { readonly item: string }
  | { readonly spell: number }
  | { readonly story: string };

/** An effect with the question it came from. */
export interface GatheredEffect {
  readonly effect: BiographyEffect;
  readonly question: number;
}

export interface BiographyAnswer {
  readonly text: string;
  readonly effects: readonly BiographyEffect[];
}

export interface BiographyQuestion {
  readonly question: string;
  readonly answers: readonly BiographyAnswer[];
}

export interface Questionnaire {
  readonly questions: readonly BiographyQuestion[];
  readonly backstoryId: ClassFamily;
}

/**
 * An effect as the table has it: any field may be missing, and the types allow several at once.
 * `readEffect` turns it into exactly one kind.
 */
type SourceEffect = Readonly<
  Partial<Record<'skill' | 'attribute' | 'reputation' | 'item' | 'story', string>>
> &
  Readonly<Partial<Record<'by' | 'avoidHit' | 'gold' | 'spell', number>>>;

/** The English of every biography text, by its translation key. */
export const pastWords = new Map<string, string>();

/** Registers a text. The returned function translates it at the time of the call. */
function words(key: string, english: string): () => string {
  pastWords.set(key, english);
  return () => translate(key, english);
}

/**
 * The first field that is filled decides the kind, in the order below; 0 and empty texts count as
 * missing. The tables are read when the module loads, so a faulty entry stops the program at the
 * start and not in the middle of a questionnaire.
 */
function readEffect(raw: SourceEffect, key: string): BiographyEffect {
  const fault = () => new Error(`[tables] biographies: no such effect: ${JSON.stringify(raw)}`);
  // Finds the name in the list, which also gives it the narrow type without a cast.
  const named = <T extends string>(names: readonly T[], wanted: string): T => {
    const name = names.find((candidate) => candidate === wanted);
    if (name === undefined) throw fault();
    return name;
  };
  // A skill, attribute or reputation without an amount is accepted and changes nothing.
  const by = raw.by ?? 0;
  if (raw.skill) return { skill: named(SKILLS, raw.skill), by };
  if (raw.attribute) return { attribute: named(ATTRIBUTES, raw.attribute), by };
  if (raw.reputation) return { reputation: named(SOCIAL_GROUPS, raw.reputation), by };
  if (raw.avoidHit) return { avoidHit: raw.avoidHit };
  if (raw.gold) return { gold: raw.gold };
  if (raw.item) {
    // Only the part after the last colon is looked up as a template: for `a:b` that is `b`. The
    // effect keeps the whole text.
    templateNamed(raw.item.split(':').at(-1) ?? '');
    return { item: raw.item };
  }
  // A spell number that `spellOf` does not find falls through to the error at the end, unless the
  // entry also has a story.
  if (raw.spell && spellOf(raw.spell)) return { spell: raw.spell };
  if (raw.story) {
    const story = words(`${key}.story`, raw.story);
    // A getter, so that the text is translated whenever it is read and not once and for all when
    // the table loads.
    return {
      get story() {
        return story();
      },
    };
  }
  throw fault();
}

type SourceQuestion = { question: string; answers: { text: string; effects: SourceEffect[] }[] };

const read = (family: string, questions: readonly SourceQuestion[]): readonly BiographyQuestion[] =>
  questions.map(({ question, answers }, asked) => {
    // Keys are made of positions: the second answer to the first mage question has
    // `past.mage.0.1.text`. Moving a question or answer in the table therefore gives its
    // translations to another text.
    const key = `past.${family}.${asked}`;
    const asks = words(`${key}.question`, question);
    return {
      get question() {
        return asks();
      },
      answers: answers.map(({ text, effects }, place) => {
        const answers = words(`${key}.${place}.text`, text);
        return {
          get text() {
            return answers();
          },
          effects: effects.map((effect) => readEffect(effect, `${key}.${place}`)),
        };
      }),
    };
  });

/**
 * Read once and shared by all three questionnaires, so the common texts have one set of keys.
 */
const COMMON = read('common', source.common);
const QUESTIONNAIRES: Readonly<Record<ClassFamily, Questionnaire>> = {
  warrior: { questions: [...COMMON, ...read('warrior', source.warrior)], backstoryId: 'warrior' },
  mage: { questions: [...COMMON, ...read('mage', source.mage)], backstoryId: 'mage' },
  thief: { questions: [...COMMON, ...read('thief', source.thief)], backstoryId: 'thief' },
};

/** The questions for a class; custom classes get the warrior's. */
export function biogFor(classIndex: number): Questionnaire {
  // An index without a class also gets the warrior's questions.
  return QUESTIONNAIRES[CLASSES[classIndex]?.family ?? 'warrior'];
}

export interface Born {
  readonly raceKey: string | null;
  readonly raceName: string | null;
  readonly seed: number;
}

const OPENINGS = new Map(
  Object.entries(source.openings).map(([race, lines]) => [
    race,
    lines.map((line, place) => words(`past.opening.${race}.${place}`, line)),
  ]),
);
const CLOSINGS = source.closings.map((line, place) => words(`past.closing.${place}`, line));

/**
 * The backstory: an opening about the birth, the texts of the answers, and a closing that leads to the first
 * dungeon.
 */
export function buildBackstory(_id: string, effects: readonly GatheredEffect[], born: Born): string[] {
  // The same seed and answers give the same backstory each time, as long as the order of the draws
  // stays the same: first the opening, then the closing.
  const random = seededRandom(born.seed);
  // Without a race, or for a race that has no openings, the story starts with the answers.
  const openings = OPENINGS.get(born.raceKey ?? '');
  // Reading `story` translates it here, so the finished backstory keeps the language it was built
  // in.
  const stories = effects.flatMap(({ effect }) => ('story' in effect ? [effect.story] : []));
  return [...(openings ? [pick(random, openings)()] : []), ...stories, pick(random, CLOSINGS)()];
}

export type ReputationChanges = Partial<Record<SocialGroup, number>>;

/**
 * Adds up all answers for each group: 5 and -2 make 3. Groups that no answer mentions are left
 * out.
 */
export function sumReputation(effects: readonly GatheredEffect[]): ReputationChanges {
  const changes: ReputationChanges = {};
  for (const { effect } of effects) {
    if ('reputation' in effect) changes[effect.reputation] = (changes[effect.reputation] ?? 0) + effect.by;
  }
  return changes;
}

/** One line for each group whose reputation has changed. */
export function repBoxRows(changes: ReputationChanges): string[] {
  return SOCIAL_GROUPS.flatMap((group) => {
    const by = changes[group] ?? 0;
    // Also skips groups whose changes cancel out, such as 3 and -3.
    if (by === 0) return [];
    const mood = by > 0 ? 'liked' : 'disliked';
    return [t(`chargen.reputation.${group}.${mood}`)];
  });
}

/**
 * Applies skills, reputation and what was learnt about fights. `createCharacter` gives the items, gold and spells; the
 * rolled attributes already include what the answers add.
 */
export function applyBiography(entity: Entity, effects: readonly GatheredEffect[]): void {
  // Replaces any earlier reputation, whereas skills and `avoidsHit` are added to what is there.
  // Applying the same biography twice would therefore count those twice.
  entity.reputation = { ...sumReputation(effects) };
  for (const { effect } of effects) {
    // No upper limit is applied to the skill here. Effects of other kinds pass through this loop
    // without doing anything.
    if ('skill' in effect) entity.skills[effect.skill] += effect.by;
    else if ('avoidHit' in effect) entity.avoidsHit = (entity.avoidsHit ?? 0) + effect.avoidHit;
  }
}
