/*
 * Follows characters through creation, practice, levelling, mastery and specialisation, and then
 * through a save and back. The calls change the character they are given, and array elements are
 * evaluated from left to right, so the order inside an expectation is often the order of play.
 * Seeded or constant random sources make the results repeatable. Saves go through JSON text before
 * they are loaded, and damaged ones are made by overwriting fields of a valid save. Language is
 * global state that a test has to restore.
 */
import { describe, expect, it } from 'vitest';
import german from '../../../data/strings/de.csv?raw';
import { FOE } from '../../core/codes/foes';
import { seededRandom } from '../../core/random';
import type { Unread } from '../../core/schema';
import { readStringTable } from '../../text/stringTable';
import { setLanguage } from '../../text/textManager';
import { ATTRIBUTES, type Career, type Entity, type Skill } from '../entity';
import { createFoe } from '../foes/createFoe';
import { recordRevenant } from '../foes/revenants';
import { GUILDS, rankTitle } from '../guilds/guilds';
import { equipItem, wearRefusal } from '../items/equip';
import { SLOT } from '../items/equipSlots';
import { makeByName } from '../items/makeItem';
import { wornItems } from '../items/worn';
import { addEffect } from '../magic/activeEffects';
import { castRefusal } from '../magic/cast';
import { testCharacter } from '../testCharacter';
import { attributeOf } from './attributes';
import { CharacterCreation, type CreationHooks } from './chargen';
import { CLASSES, className } from './classes';
import { createCharacter, rollAttributes } from './createCharacter';
import { type ClassPlan, careerOf, planBalance, planFault } from './customClass';
import {
  hasPointsToSpend,
  levellingFigure,
  lowerAttribute,
  nextLevel,
  pointsToReach,
  raiseAttribute,
  spendLevelPoints,
  takeLevel,
} from './levelling';
import { masterSkill, masteryConfirmLines, setMasterSkills } from './masterSkills';
import { passTime } from './passTime';
import { getOutOfPractice, practise, raiseSkill, takeRisenSkills } from './practise';
import { RACES, raceName, raceOf } from './races';
import { characterIdentity, loadCharacter, writeCharacter } from './savedCharacter';
import { skillCeiling, usesNeeded } from './skills';
import {
  chooseSpecialisation,
  gatherConflux,
  SPECIALISATIONS,
  specialisationBonusPct,
  specialisationKillRestore,
  specialisationLine,
  specialisationOpenLines,
  specialisationRefusal,
} from './specialisations';

/**
 * Returns a creation that already has its race, gender and class, so a test can begin with the
 * biography. The hooks are spread last and can therefore replace the fixed random sources, as the
 * tests with constant rolls do.
 */
function creation(hooks: CreationHooks = {}): CharacterCreation {
  const made = new CharacterCreation({ rolls: seededRandom(3), seedRandom: () => 1, ...hooks });
  for (const hit of [{ setRace: 'nord' }, { setGender: 'female' }, { setClass: 16 }] as const)
    made.applyHit(hit);
  return made;
}

describe('character creation', () => {
  it('makes a living character, one choice at a time', () => {
    const made = creation();
    made.applyHit({ pastByHand: true });
    // The question becomes falsy once the last one is answered, which ends the loop. The stage
    // stays at the biography until the box after it is dealt with.
    while (made.biogQuestion()) expect(made.applyHit({ answer: 0 })).toBe(true);
    expect(made.stage).toBe('biography');
    made.applyHit({ customBox: true });
    // The second element is a refusal: moving on is not possible here, before the loop below has
    // spent the pool.
    expect([made.stage, made.applyHit({ next: true })]).toEqual(['attributes', false]);
    // Strength takes each point until it refuses one, and only then is luck tried. If both refused
    // while points were left, the loop would not end.
    while (made.pool > 0)
      made.applyHit({ attribute: 'strength', by: 1 }) || made.applyHit({ attribute: 'luck', by: 1 });
    made.applyHit({ next: true });
    for (const tier of ['primary', 'major', 'minor'] as const) {
      while (made.skillPointsLeft(tier) > 0) {
        // The first skill of each tier takes all the points of that tier. The three pools are
        // separate, so each has to be emptied before the skills stage can be left.
        made.applyHit({ skill: CLASSES[16]![`${tier}Skills`][0]!, by: 1 });
      }
    }
    expect(made.applyHit({ skill: 'LongBlade', by: 1 })).toBe(false);
    // These steps have to be accepted in this order. Asking for face -1 gives face 9 in the
    // finished character, so the choice wraps round at the low end instead of being refused.
    for (const hit of [
      { next: true },
      { setFace: -1 },
      { next: true },
      { drawName: true },
      { next: true },
    ] as const) {
      expect(made.applyHit(hit)).toBe(true);
    }
    const ada = made.finish()!;
    expect(ada).toMatchObject({ race: 'nord', gender: 'female', face: 9, level: 1, health: ada.maxHealth });
    expect([ada.name !== '', (ada.backStory?.length ?? 0) > 2, ada.equip.slots[7]?.name]).toEqual([
      true,
      true,
      'Iron Broadsword',
    ]);
  });

  it('ignores answers after the last question', () => {
    const made = creation();
    made.applyHit({ pastByHand: true });
    // The call does the work and its result ends the loop: it returns false when no question is
    // left. The count taken afterwards shows that one more answer adds no effects.
    while (made.answerBiography(0));
    const count = made.biographyEffects.length;
    expect([made.answerBiography(0), made.biographyEffects.length, made.stage]).toEqual([
      false,
      count,
      'biography',
    ]);
  });

  it('ignores an answer that does not exist', () => {
    const made = creation();
    made.applyHit({ pastByHand: true });
    // A refused answer must leave no trace: the index stays at the first question and no effect is
    // recorded.
    expect([made.answerBiography(99), made.biogQuestionIndex, made.biographyEffects]).toEqual([false, 0, []]);
  });

  it('goes back one step at a time, and removes the effects of an answer that is taken back', () => {
    const made = creation();
    made.applyHit({ pastByHand: true });
    made.applyHit({ answer: 0 });
    // A copy, so that the comparison below still has the effects of the first answer alone, even
    // if the creation changes its list in place.
    const first = [...made.biographyEffects];
    made.applyHit({ answer: 0 });
    made.applyHit({ back: true });
    // Two answers were given and one was taken back, so the index is 1 and just the effects of the
    // first answer remain.
    expect([made.stage, made.biogQuestionIndex, made.biographyEffects]).toEqual(['biography', 1, first]);
    while (made.biogQuestion()) made.applyHit({ answer: 0 });
    const last = made.biogQuestionIndex;
    made.applyHit({ customBox: true });
    made.applyHit({ back: true });
    // One step back from the attributes returns to the end of the biography. The index is
    // unchanged, so no answer is lost on the way.
    expect([made.stage, made.biogQuestionIndex, made.biogRepBox]).toEqual(['biography', last, null]);
    const peoples = new CharacterCreation();
    peoples.applyHit({ otherPeoples: true });
    // The first step back only closes the list of other peoples. The second finds nothing further
    // to leave and returns false.
    expect([
      peoples.applyHit({ back: true }),
      peoples.otherPeoples,
      peoples.applyHit({ back: true }),
    ]).toEqual([true, false, false]);
  });

  it('shows attributes from the biography before the game starts', () => {
    // With rolls that are constantly zero, the attributes rolled separately below are a baseline
    // without the biography, and a higher endurance can only come from the answers.
    const made = creation({ rolls: () => 0 });
    made.applyHit({ pastByHand: true });
    const [, , parting] = made.questionnaire()!.questions;
    // The answer is found by its effect on endurance, not by a fixed position, so reordering the
    // answers to the third question does not break the test.
    const cloak = parting!.answers.findIndex(({ effects }) =>
      effects.some((effect) => 'attribute' in effect && effect.attribute === 'endurance'),
    );
    for (const answer of [0, 0, cloak]) made.applyHit({ answer });
    while (made.biogQuestion()) made.applyHit({ answer: 0 });
    made.applyHit({ customBox: true });
    // Copied before the character is finished, so the last expectation compares with what was
    // shown at this point and not with an object that may have changed since.
    const shown = { ...made.stats! };
    expect(shown.endurance).toBeGreaterThan(rollAttributes(made.career!, made.race!, () => 0).endurance);
    made.applyHit({ setName: 'Ada' });
    expect(made.finish()?.attributes).toEqual(shown);
  });

  it('skips the biography if there are no questions, and the reputation box if it is empty', () => {
    const without = creation({ biogFor: null });
    without.applyHit({ pastByHand: true });
    expect([without.stage, without.backStory]).toEqual(['attributes', []]);
    // Here the game answers the questions. Without a backstory builder there is no text, but the
    // effects of the answers still have to be there.
    const silent = creation({ buildBackstory: null, repBoxRows: () => [] });
    silent.applyHit({ pastByHand: false });
    expect([silent.stage, silent.backStory, silent.biographyEffects.length > 0]).toEqual([
      'attributes',
      [],
      true,
    ]);
  });

  it('shows derived values, with a plus sign only above zero', () => {
    const made = creation();
    // There is nothing to derive from until the attributes exist, so the result is null and not a
    // set of zeros.
    expect(made.derived()).toBeNull();
    made.stats = { ...CLASSES[16]!.attributes, strength: 54, agility: 45, endurance: 70, intelligence: 40 };
    // 4096 is 1 shifted left by 12. That selects the second multiplier, which is 1, and sets no
    // ability bits, so an intelligence of 40 gives 40 spell points whatever the class had before.
    // The encumbrance of 81 is one and a half times the strength of 54.
    made.career = { ...made.career!, abilityFlagsAndSpellPointsBitfield: 4096 };
    expect(made.derived()).toMatchObject({
      damage: '0',
      toHit: '-1',
      hitPoints: '+2',
      spellPoints: '40',
      encumbrance: '81',
    });
  });

  it('balances the advantages of a custom class against its disadvantages', () => {
    const { attributes, primarySkills, majorSkills, minorSkills } = CLASSES[16]!;
    // A valid plan to vary. Group 1 is the undead, so the plan has one phobia, no bonus and the
    // lowest multiplier. Its balance of -1 is within what is allowed.
    const plan: ClassPlan = {
      name: 'Gardener',
      attributes,
      primary: [...primarySkills],
      major: [...majorSkills],
      minor: [...minorSkills],
      life: 9,
      magic: 0.5,
      abilities: [],
      expertIn: [],
      betterAgainst: [],
      worseAgainst: [1],
      tolerances: {},
      forbids: [],
    };
    expect([planBalance(plan), planFault(plan), careerOf(plan).name]).toEqual([-1, null, 'Gardener']);
    // Each variant changes a single field of the valid plan, so the fault named must come from
    // that field: too strong a multiplier, skills listed in two tiers, or a luck that the other
    // attributes do not make up for.
    expect(planFault({ ...plan, magic: 3 })).toBe('balance');
    expect(planFault({ ...plan, major: [...primarySkills] })).toBe('skills');
    expect(planFault({ ...plan, attributes: { ...attributes, luck: 99 } })).toBe('attributes');
  });
});

it('every class and race starts with a weapon that it can wield', () => {
  // Creates a character, checks the equipment and returns the names of the chest armour and the
  // weapon. Callers that ignore the result still get the checks.
  const armed = (race: string, career: Career) => {
    const giver = { name: 'Ada', gender: 'female', face: 0, attributes: career.attributes } as const;
    const people = RACES.find(({ key }) => key === race)!;
    const entity = createCharacter({ ...giver, race: people, career }, seededRandom(3));
    const held = entity.equip.slots[SLOT.RightHand]!;
    // Race and class are part of the comparison so that a failure shows which combination it was.
    // The next check covers the whole pack, since a forbidden item is wrong there even if it is
    // not worn.
    expect([entity.race, career.name, wearRefusal(entity, held)]).toEqual([race, career.name, null]);
    expect(entity.items.filter((item) => wearRefusal(entity, item) === 'forbidden')).toEqual([]);
    return [entity.equip.slots[SLOT.ChestArmor]?.name, held.name];
  };
  for (const career of CLASSES) armed('giant', career);
  // With leather, both kinds of blade and axes forbidden, the equipment has to fall back on chain
  // and a mace.
  const own = { ...CLASSES[0]!, name: 'Hermit', forbids: ['Leather', 'ShortBlade', 'LongBlade', 'Axe'] };
  expect(armed('breton', own)).toEqual(['Chain Cuirass', 'Iron Mace']);
  // Archery is the first primary skill and also forbidden, so the weapon cannot simply follow from
  // the first skill. The checks in the helper are enough here.
  armed('breton', { ...own, primarySkills: ['Archery', 'Running', 'BluntWeapon'], forbids: ['Archery'] });
});

it.each(CLASSES.map((career) => [career.name, career] as const))(
  'a %s can use the starting equipment',
  (_, career) => {
    const fresh = createCharacter(
      { name: 'Ada', gender: 'male', race: RACES[0]!, career, face: 0, attributes: career.attributes },
      seededRandom(1),
    );
    const worn = wornItems(fresh);
    // The minimum of five worn items keeps the second check from passing merely because nothing is
    // worn.
    expect([worn.length >= 5, worn.filter((item) => wearRefusal(fresh, item) !== null)]).toEqual([true, []]);
    expect(fresh.spells.filter((spell) => castRefusal(fresh, spell) !== null)).toEqual([]);
  },
);

it('names the race, class and rank of a woman', () => {
  // The language applies to all text, so the names are collected first and English is set again
  // before the expectation. A failure then does not leave later tests in German.
  setLanguage('de', { table: readStringTable(german) });
  const names = (['female', 'male'] as const).map((sex) => [
    raceName(raceOf({ race: 'breton' })!, sex),
    className({ name: 'Mage' }, sex),
    rankTitle(GUILDS.find(({ key }) => key === 'Arkay')!, 5, { gender: sex }),
  ]);
  setLanguage('en');
  expect(names).toEqual([
    ['Bretonin', 'Magierin', 'Priesterin'],
    ['Bretone', 'Magier', 'Priester'],
  ]);
});

describe('levelling', () => {
  it('a skill rises by use and is announced once', () => {
    const ada = testCharacter();
    const needed = usesNeeded(ada, 'LongBlade');
    const before = ada.skills.LongBlade;
    // One use short of the requirement does nothing, and the single use after it raises the skill.
    // The uses of separate calls therefore add up.
    expect([practise(ada, 'LongBlade', needed - 1), practise(ada, 'LongBlade')]).toEqual([false, true]);
    // Taking the risen skills also empties the list, which is why the second call returns nothing.
    expect([ada.skills.LongBlade, takeRisenSkills(ada), takeRisenSkills(ada)]).toEqual([
      before + 1,
      ['LongBlade'],
      [],
    ]);
    // Only the player learns by use. The copy differs in that flag alone, and even 1000 uses do
    // not raise its skill.
    const foe = { ...ada, isPlayer: false };
    expect(practise(foe, 'LongBlade', 1000)).toBe(false);
  });

  it('days in a cell undo practice, but no skill falls', () => {
    const ada = testCharacter();
    const { LongBlade } = ada.skills;
    // LongBlade is one use away from rising and so has much to lose, while Running has a single
    // use and is not reported below.
    practise(ada, 'LongBlade', usesNeeded(ada, 'LongBlade') - 1);
    practise(ada, 'Running', 1);
    const before = ada.skillUses.LongBlade!;
    expect(getOutOfPractice(ada, 5, 1)).toEqual(['LongBlade']);
    expect(ada.skillUses.LongBlade).toBeLessThan(before / 2);
    expect(ada.skills.LongBlade).toBe(LongBlade);
  });

  it('enough skill points give a level with health and attribute points', () => {
    const ada = testCharacter();
    // The points for level 3 are collected before any level is taken, so two levels are waiting.
    // Each call below gives one of them, and the third returns null.
    for (let point = 0; point < pointsToReach(3); point++) raiseSkill(ada, 'LongBlade');
    const most = ada.maxHealth;
    expect(takeLevel(ada, seededRandom(1))).toMatchObject({ level: 2 });
    expect(ada.maxHealth).toBeGreaterThan(most);
    expect([takeLevel(ada, seededRandom(1))?.level, takeLevel(ada, seededRandom(1))]).toEqual([3, null]);
    // Nine attempts are made and the refused ones are dropped. Two levels were taken, but what can
    // be spent is one attributePoints figure.
    const spent = Array.from({ length: 9 }, () => raiseAttribute(ada, 'luck')).filter(Boolean).length;
    expect([spent, ada.attributes.luck]).toEqual([levellingFigure('attributePoints'), 50 + spent]);
  });

  it('all skills of the class at 100 give a level that foes and rewards are made for', () => {
    const ada = testCharacter();
    const { primarySkills, majorSkills, minorSkills } = ada.career;
    // Raising returns false at the limit of a skill, which ends each inner loop. The levels are
    // taken only afterwards, one for each call, until none is left.
    for (const skill of [...primarySkills, ...majorSkills, ...minorSkills]) while (raiseSkill(ada, skill));
    while (takeLevel(ada, () => 0));
    expect(ada.level).toBeGreaterThan(30);
    expect(ada.level).toBeLessThan(40);
  });

  it('a character of an older save, who needed fewer points, continues from the start of their level', () => {
    const ada = testCharacter({ level: 19, readyToLevelUp: true });
    // Puts the start of the count 152 points back, eight for each of the 19 levels, which is fewer
    // than the present rule asks for. Counting by the present rule alone would leave this
    // character far short of the next level.
    ada.startingLevelUpSkillSum = ada.currentLevelUpSkillSum! - 19 * 8;
    raiseSkill(ada, 'Running');
    expect(takeLevel(ada, () => 0)).toMatchObject({ level: 20 });
    const needed = pointsToReach(21) - pointsToReach(20);
    const ready = Array.from({ length: needed }, () => {
      raiseSkill(ada, 'LongBlade');
      return ada.readyToLevelUp;
    });
    // Indexes start at zero, so needed - 2 is raise number needed - 1. Together with the point in
    // Running before it, that makes exactly the points between levels 20 and 21.
    expect(ready.indexOf(true)).toBe(needed - 2);
  });

  it('the next level waits until the points of the last one are spent', () => {
    const ada = testCharacter({ readyToLevelUp: true, levelRollUp: 2 });
    const { level } = ada;
    const take = () => nextLevel(ada, () => 0)?.level ?? null;
    // Two points are left from the last level. The attempts between the raises return null, and
    // the level comes only after the second point is spent.
    const taken = [take(), raiseAttribute(ada, 'speed'), take(), raiseAttribute(ada, 'speed'), take()];
    expect(taken).toEqual([null, true, null, true, level + 1]);
  });

  it.each(['classic', 'ulmenreach'] as const)(
    'points that the player leaves to the game (%s) are all spent, also near the limit',
    (levelingSystem) => {
      const ada = testCharacter({ levelingSystem, readyToLevelUp: true });
      // Seven attributes stand at 99 and luck at 50, 743 in all. Most attributes have almost no
      // room, so the points must go where they still fit, and the sum has to end above 743.
      for (const attribute of ATTRIBUTES) ada.attributes[attribute] = 99;
      ada.attributes.luck = 50;
      takeLevel(ada, () => 0);
      spendLevelPoints(ada);
      expect(hasPointsToSpend(ada)).toBe(false);
      expect(Object.values(ada.attributes).reduce((sum, value) => sum + value)).toBeGreaterThan(99 * 7 + 50);
    },
  );

  it('in the second system, skills that matter more to the class fill the bar faster', () => {
    const ada = testCharacter({ levelingSystem: 'ulmenreach' });
    for (const skill of ['LongBlade', 'Running', 'Harpy'] as const) raiseSkill(ada, skill);
    // The three skills are worth 10, 5 and 2, in the order in which they were raised.
    expect(ada.levelProgress).toBe(10 + 5 + 2);
  });

  it('in the second system, only a few attributes rise at a level, and luck costs more', () => {
    const ada = testCharacter({ levelingSystem: 'ulmenreach', readyToLevelUp: true, levelProgress: 100 });
    const { luck } = ada.attributes;
    takeLevel(ada, () => 0);
    // Luck may rise once, so its second attempt fails. Luck, strength and speed are then the three
    // attributes of this level, and agility is refused although points are left.
    const raised = (['luck', 'luck', 'strength', 'strength', 'speed', 'agility'] as const).map((attribute) =>
      raiseAttribute(ada, attribute),
    );
    expect(raised).toEqual([true, false, true, true, true, false]);
    // Of 12 points, luck took 4 and the three other raises took 1 each, which leaves 5. Lowering
    // luck to its old value gives the 4 back, making 9, and frees its place, so agility can rise
    // afterwards.
    expect([ada.levelRollUp, ada.attributes.luck]).toEqual([12 - 4 - 3, luck + 1]);
    expect([lowerAttribute(ada, 'luck', luck), ada.levelRollUp]).toEqual([true, 12 - 3]);
    expect(raiseAttribute(ada, 'agility')).toBe(true);
  });
});

describe('skill mastery', () => {
  // Returns a mage with the option on and the given skills mastered. Each skill is set to 100
  // first because mastery requires it. The result of mastering is not checked here, so a list
  // above the limit would go unnoticed.
  const master = (...skills: Skill[]): Entity => {
    const ada = testCharacter({}, 'breton', 'Mage');
    setMasterSkills(ada, true);
    for (const skill of skills) {
      ada.skills[skill] = 100;
      masterSkill(ada, skill);
    }
    return ada;
  };

  it('needs a skill of 100, is limited for each group, and does not count while the option is off', () => {
    const ada = master('Alteration', 'Thaumaturgy');
    ada.skills.ShortBlade = 100;
    ada.skills.Destruction = 99;
    // The two refusals have different reasons: ShortBlade has its 100 but no mastery is left in
    // its group, and Destruction is one point short.
    expect([masterSkill(ada, 'ShortBlade'), masterSkill(ada, 'Destruction')]).toEqual([false, false]);
    ada.skills.Alteration = 150;
    expect(skillCeiling(ada, 'Alteration')).toBe(200);
    setMasterSkills(ada, false);
    // Turning the option off lowers the ceiling to 100 but does not cut the stored 150.
    expect([skillCeiling(ada, 'Alteration'), ada.skills.Alteration]).toEqual([100, 150]);
  });

  it('asks for confirmation in eight lines', () => {
    expect(masteryConfirmLines(master(), 'Destruction')).toEqual([
      'Master Destruction?',
      '',
      'Destruction has reached 100. If you master it,',
      'it can climb past 100, up to 200.',
      '',
      'This decision cannot be undone.',
      'Primary skills: you can master 3.',
      'After this: 2 primary masteries left.',
    ]);
    // The last line has three forms: several masteries left, exactly one left in the singular, and
    // none left after this one.
    expect(masteryConfirmLines(master('Destruction'), 'Restoration').slice(-1)).toEqual([
      'After this: 1 primary mastery left.',
    ]);
    expect(masteryConfirmLines(master('Alteration'), 'Thaumaturgy').slice(-1)).toEqual([
      'This would be your last major mastery.',
    ]);
  });

  it('of two schools allows one specialisation, for good', () => {
    const ada = master('Destruction');
    expect(specialisationRefusal(ada, 'wizard')).toBe('No such specialisation.');
    expect(specialisationRefusal(ada, 'battlemage')).toBe('Master Destruction and Alteration first.');
    setMasterSkills(ada, false);
    // Alteration is still missing here, so this answer also shows that the option is checked
    // before the schools.
    expect(specialisationRefusal(ada, 'battlemage')).toBe('Master Skills is off.');
    const both = master('Destruction', 'Alteration');
    // Choosing returns null on success and the reason as text on refusal. The second choice fails
    // because the first one is final.
    expect([chooseSpecialisation(both, 'battlemage'), chooseSpecialisation(both, 'soulbinder')]).toEqual([
      null,
      'Your specialisation is already chosen: Battlemage.',
    ]);
    expect([specialisationLine(ada), specialisationLine(both)]).toEqual([
      '',
      expect.stringMatching(/^Battlemage: /),
    ]);
    const open = specialisationOpenLines([SPECIALISATIONS.bloodmage, SPECIALISATIONS.soulbinder]);
    expect([open[2], open[3]]).toEqual(['2 specialisations are open to you:', 'Bloodmage, Soulbinder']);
  });

  it('gives specialisations their perks: missing health, changed elements, kills', () => {
    // A tenth of the health is missing, and the bonus is 10 percent.
    const ada = testCharacter({ specialisation: 'bloodmage', maxHealth: 100, health: 90 });
    expect(specialisationBonusPct(ada, null)).toBeCloseTo(10);
    const adept = testCharacter({ specialisation: 'elementalist' });
    for (const [element, now] of [
      [0, 1],
      [1, 2],
      [1, 3],
      [3, 4],
    ] as const)
      gatherConflux(adept, element, now);
    // Moves the same adept on to a given time and reads the bonus. The last element was gathered
    // at 4: the bonus is whole at 11 and gone at 12, so it lapses after eight and does not fade.
    const later = (now: number) => {
      passTime(adept, 4, now);
      return specialisationBonusPct(adept, null);
    };
    expect([4, 11, 12].map(later)).toEqual([16, 16, 0]);
    // Magicka starts at zero, so the value returned is what the kill restored. The fields given
    // replace those of a working trap: one that has ended, or that somebody else cast, earns 10
    // instead of 30.
    const restored = (trap: object) => {
      const binder = testCharacter({ specialisation: 'soulbinder', magicka: 0, race: '', maxMagicka: 100 });
      const orc = createFoe(FOE.Orc, 1, seededRandom(1));
      addEffect(orc, { kind: 'soulTrap', source: 'x', name: '', magnitude: 0, minutesLeft: 1, ...trap });
      specialisationKillRestore(binder, orc);
      return binder.magicka;
    };
    expect([restored({}), restored({ ended: true }), restored({ by: 'Somebody' })]).toEqual([30, 10, 10]);
  });
});

describe('a saved character', () => {
  it('is loaded in the middle of a fight as it was, and so is the foe', () => {
    const ada = testCharacter({ health: 7 });
    const orc = createFoe(FOE.OrcShaman, 3, seededRandom(4));
    // A copy with its own enchantment, so the foe's item stays as it was and both entities can be
    // saved in the same test.
    const ring = { ...orc.items[0]!, enchantments: [{ type: 10, param: 5 }] };
    addEffect(ada, {
      kind: 'drainAttribute',
      source: 'x',
      name: 'Drain',
      magnitude: 4,
      minutesLeft: 3.5,
      stat: 'luck',
    });
    ada.items.push(ring);
    equipItem(ada, ring);
    for (const entity of [ada, orc]) {
      const loaded = loadCharacter(JSON.parse(JSON.stringify(writeCharacter(entity))))!;
      // Both sides are compared in their written form. The original is given an empty wagon
      // because that is what a loaded entity has, even if it had none before.
      expect(writeCharacter(loaded)).toEqual(writeCharacter({ ...entity, wagonItems: [] }));
      expect(loaded.equip.slots.map((item) => item?.name)).toEqual(
        entity.equip.slots.map((item) => item?.name),
      );
      expect(attributeOf(loaded, 'strength')).toBe(attributeOf(entity, 'strength'));
    }
  });

  it('is told apart from a later one with the same name and past, also if it is from an earlier version', () => {
    const past = { name: 'Ada', gender: 'female', face: 0, backStory: ['Born at sea.'] } as const;
    // Name, past, race and class are the same for both, and only the seed differs. The identities
    // can therefore differ only by something drawn at random.
    const [first, second] = [1, 2].map((seed) => {
      const career = CLASSES[3]!;
      return createCharacter(
        { ...past, race: RACES[0]!, career, attributes: career.attributes },
        seededRandom(seed),
      );
    });
    const loaded = loadCharacter(JSON.parse(JSON.stringify(writeCharacter(first!))))!;
    expect(characterIdentity(loaded)).toBe(characterIdentity(first!));
    expect(characterIdentity(second!)).not.toBe(characterIdentity(first!));
    // Save slots and the shared world know it by this text.
    const { birthmark: _, ...old } = first!;
    // Without a birthmark the identity is this exact text. Changing the order or the format of its
    // parts would give characters from older saves a new identity.
    expect(characterIdentity(old)).toBe('["Ada","breton","female",3,["Born at sea."]]');
  });

  it('has its revenants back in their lairs', () => {
    const ada = testCharacter();
    const orc = { entity: createFoe(FOE.Orc, 3, seededRandom(4)), dead: false, yielded: false };
    // Marks the revenant as out of its lair before saving. Everything else about it has to
    // survive, but this flag comes back as false.
    Object.assign(recordRevenant(ada, orc, { name: 'Bryn' }, null, { now: 0 })!, { out: true });
    const loaded = loadCharacter(JSON.parse(JSON.stringify(writeCharacter(ada))))!;
    expect(loaded.revenants).toEqual([{ ...ada.revenants![0], out: false }]);
  });

  it('is repaired instead of refused', () => {
    const raw = {
      ...(writeCharacter(testCharacter()) as object),
      health: null,
      gold: -5,
      skills: { Axe: 'x' },
      items: 3,
    };
    // Each damaged field gets its own replacement: full health, no gold, a skill of zero and an
    // empty pack. Only a value that is no character at all gives null.
    const loaded = loadCharacter(raw)!;
    expect([loaded.health, loaded.gold, loaded.skills.Axe, loaded.items]).toEqual([
      loaded.maxHealth,
      0,
      0,
      [],
    ]);
    expect(loadCharacter('nobody')).toBeNull();
  });

  const torch = makeByName('Torch').templateIndex;
  // Each row has a name, the fields that replace those of a valid save, and what remains of them.
  // Readable neighbours survive: Theft stays when the unknown charge goes. A spell is different:
  // one unknown effect removes all of Tide, while Heal stays and has its missing fields filled in.
  it.each<[string, Record<string, unknown>, Partial<Entity>]>([
    [
      'an unknown crime',
      { legal: { 3: { reputation: 'high', charges: ['Theft', 'Sneezing'] }, 4: null } },
      { legal: { 3: { reputation: 0, charges: ['Theft'] } } },
    ],
    [
      'timers that never expire',
      { standing: { penance: { a: 5, b: 'soon', c: null }, pardons: 3 } },
      {
        standing: {
          challengeAt: {},
          graceUntil: {},
          penance: { a: 5 },
          pardons: {},
          warned: {},
          released: {},
        },
      },
    ],
    ['an unknown foe', { revenants: [{ mobileType: 9999 }, null] }, { revenants: [] }],
    [
      'a spell of a newer version',
      {
        spells: [
          { name: 'Tide', effects: [{ type: 0 }, { type: 9999 }] },
          { name: 'Heal', effects: [{ type: 0 }] },
        ],
      },
      { spells: [{ name: 'Heal', element: 4, rangeType: 1, icon: 0, effects: [{ type: 0 }] }] },
    ],
    ['an invalid light source', { light: { kind: 3, minutesLeft: 5 } }, { light: undefined }],
  ])('with %s loses only that value, and the save keeps it', (_, fields, expected) => {
    // The loader adds what it could not read to this list. A value that was dropped without a
    // record would leave it empty and fail the test.
    const unread: Unread[] = [];
    const loaded = loadCharacter({ ...(writeCharacter(testCharacter()) as object), ...fields }, unread)!;
    for (const [field, value] of Object.entries(expected))
      expect(loaded[field as keyof Entity]).toEqual(value);
    expect(unread).not.toEqual([]);
  });

  it('does not get a torch that burns for ever', () => {
    const light = { kind: torch, minutesLeft: 1e9, burning: true };
    // The light is kept, since its kind is valid, but its time is cut. If loading or the light
    // failed, the value would be undefined and the expectation would fail too.
    expect(loadCharacter({ light })?.light?.minutesLeft).toBeLessThan(1000);
  });
});

it('fatigue and magic above the maximum are lost when a bonus ends', () => {
  const mage = testCharacter();
  const bonus = {
    source: 'spell:1',
    name: 'Fortify',
    kind: 'fortify',
    magnitude: 20,
    minutesLeft: 5,
  } as const;
  for (const stat of ['endurance', 'intelligence'] as const) addEffect(mage, { ...bonus, stat });
  // Filled while both bonuses are active, so the values are above the maximum that applies without
  // them. The six minutes that pass next outlast the five of the bonuses.
  Object.assign(mage, { fatigue: mage.maxFatigue, magicka: mage.maxMagicka });
  passTime(mage, 0, 6);
  expect([mage.fatigue, mage.magicka]).toEqual([mage.maxFatigue, mage.maxMagicka]);
});
