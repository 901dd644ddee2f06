/*
 * Runs the game's magic rules from end to end and compares the outcomes with fixed numbers:
 * casting, timed effects, enchanted items, diseases, curses, potions and the making of magic
 * items. Tests that need an actor build their own with testCharacter or createFoe, change it
 * through the rule functions and then read it back, mostly as one array. The elements of such an
 * array are evaluated from left to right, so where they contain calls that change the actor, their
 * order is part of the test. Chance comes in as a function and time as explicit minutes, which
 * keeps results repeatable. Many expected values follow from the spell, disease and potion tables,
 * so a change of balance there shows up here.
 */
import { describe, expect, it, vi } from 'vitest';
import { FOE } from '../../core/codes/foes';
import { seededRandom } from '../../core/random';
import { attributeOf, isAffected } from '../character/attributes';
import { passTime } from '../character/passTime';
import { loadCharacter, writeCharacter } from '../character/savedCharacter';
import { wound } from '../combat/wound';
import type { Entity, SpellEffect, SpellRecord, Tolerance } from '../entity';
import { createFoe } from '../foes/createFoe';
import { FOES } from '../foes/foeTable';
import { attitudeOf } from '../guilds/factions';
import { POWERS, powerType } from '../items/artifacts';
import { equipItem, unequipItem } from '../items/equip';
import { makeArtifact, makeByName, makeItem } from '../items/makeItem';
import { templateNamed } from '../items/templates';
import { identify } from '../shops/services';
import { testCharacter } from '../testCharacter';
import { addEffect, endsAtWill, passMinutes, reveal } from './activeEffects';
import { cureInfections } from './afflictions';
import { attributeModifierSlots } from './attributeSlots';
import { applySpell, charmPeople, payForSpell } from './cast';
import {
  applyDiseases,
  contractDisease,
  contractLineage,
  cureDiseases,
  DISEASES,
  outbreaks,
} from './diseases';
import type { EffectKind } from './effectKeys';
import { EFFECTS, effectType } from './effects';
import { ItemMaker, itemEnchantmentPower, spellsFor } from './enchanting';
import { isDiseaseImmune, isParalysisImmune } from './immunities';
import {
  createLycanthropyCurse,
  currentMaxHealth,
  grantLycanthropySpell,
  lycanthropyMagicRound,
  morphSelf,
} from './lycanthropy';
import {
  drink,
  makePotion,
  matchIngredientRecipe,
  modPotionBundle,
  POTIONS,
  registerModPotion,
} from './potions';
import { consumeSoulVessel, soulIn } from './soulVessels';
import { reducedSpellCost } from './spellCost';
import { normalizeSpellRecord } from './spellRecord';
import { SPELLS, spellOf } from './spells';
import { useItem } from './useItem';
import { clanOf, consumeRacialOverridePending, createVampirism, cureVampirism } from './vampirism';

/**
 * These two stand in for the random source. 0 is the lowest possible roll and 0.999 nearly the
 * highest, so a chance is settled one way or the other without depending on a seed.
 */
const always = () => 0;
const never = () => 0.999;
/**
 * The non-null assertion is for the type checker only. A name that is not in SPELLS gives
 * undefined here and fails later, inside the function that receives it.
 */
const spell = (name: string): SpellRecord => SPELLS.find((known) => known.name === name)!;

describe('a spell', () => {
  it("costs spell points, does damage by the caster's level, and does none to immune targets", () => {
    const ada = testCharacter({ magicka: 100, maxMagicka: 100, level: 10 }, 'breton', 'Mage');
    const fire = createFoe(FOE.FireAtronach, 1, seededRandom(1));
    const ice = createFoe(FOE.IceAtronach, 1, seededRandom(1));
    // The cost is compared with the value before payment and not with a number, so the test holds
    // for any price above zero.
    const before = ada.magicka;
    expect(payForSpell(ada, spell('Fireball'))).toBeNull();
    expect(ada.magicka).toBeLessThan(before);
    expect(applySpell(ada, fire, spell('Fireball'), never).hits).toMatchObject([{ outcome: 'immune' }]);
    const [hit] = applySpell(ada, ice, spell('Fireball'), never).hits;
    // 12 at level 0, plus 2 for every 2 of the 10 levels, times 1.5 against ice.
    expect([hit?.magnitude, ice.maxHealth - ice.health]).toEqual([33, 33]);
  });

  it('can be absorbed, reflected or resisted as a whole', () => {
    // Gives one protective effect at full strength to the target and returns four facts: what
    // became of the spell, whether the target is unhurt, whether the caster is hurt, and whether
    // the target gained spell points. The target starts with 0 magicka so that any gain is
    // visible.
    const strike = (kind: EffectKind) => {
      const ada = testCharacter({ level: 5 }, 'breton', 'Mage');
      const target = testCharacter({ magicka: 0 });
      addEffect(target, { kind, source: 'x', name: '', magnitude: 100, minutesLeft: 5 });
      const { kept } = applySpell(ada, target, spell('Fireball'), always);
      return [kept, target.health === target.maxHealth, ada.health < ada.maxHealth, target.magicka > 0];
    };
    expect(strike('spellAbsorption')).toEqual(['absorbed', true, false, true]);
    // Reflection is the one case of the three in which the caster loses health, and absorption the
    // one in which the target gains magicka.
    expect(strike('spellReflection')).toEqual(['reflected', true, true, false]);
    expect(strike('spellResistance')).toEqual(['resisted', true, false, false]);
  });

  it('that banishes kills foes at once, but no player', () => {
    // The spell is the same for both targets and the lowest roll lets it take effect, so the
    // difference between true and false comes from the target.
    const cut = (target: Entity) => applySpell(testCharacter(), target, spell('Lucky Cut'), always).killed;
    const assassin = createFoe(FOE.Assassin, 9, seededRandom(1));
    expect([cut(assassin), cut(testCharacter({ health: 90 }))]).toEqual([true, false]);
  });

  it('ends calm on the target and invisibility of the caster, unless it only calms', () => {
    const ada = testCharacter({}, 'breton', 'Mage');
    const bear = createFoe(FOE.GrizzleyBear, 1, seededRandom(1));
    const cast = (name: string) => {
      // Laid on again before each cast, because the cast before has already ended it. The bear,
      // however, is shared: Tame has to come first so that Fireball finds a calm to end.
      addEffect(ada, { kind: 'invisibility', source: 'x', name: '', magnitude: 0, minutesLeft: 9 });
      applySpell(ada, bear, spell(name), always);
      return [isAffected(bear, 'pacify'), isAffected(ada, 'invisibility')];
    };
    // Both spells end the invisibility of the caster. They differ in the first value: Tame leaves
    // its own calm in place, while Fireball removes it.
    expect([cast('Tame'), cast('Fireball')]).toEqual([
      [true, false],
      [false, false],
    ]);
  });

  it('does not hold the player for long, whatever the level of the caster', () => {
    const lich = createFoe(FOE.AncientLich, 33, seededRandom(1));
    // Returns the minutes of paralysis left on the target straight after the cast, or undefined if
    // it did not take hold.
    const held = (target: Entity) => {
      applySpell(lich, target, spell('Paralysis'), always);
      return target.activeEffects.find(({ kind }) => kind === 'paralyze')?.minutesLeft;
    };
    const toughened = testCharacter();
    // The career is replaced by a copy instead of being written to, so that no other character
    // that may share the object gets the tolerance.
    toughened.career = { ...toughened.career, tolerances: { Paralysis: 'Resistant' } };
    // The same level 33 caster holds an ordinary player for 1 minute and a resistant one for half
    // of that, while the bear below is held for more than 2. The short limit thus belongs to the
    // player and not to the spell.
    expect([held(testCharacter()), held(toughened)]).toEqual([1, 0.5]);
    expect(held(createFoe(FOE.GrizzleyBear, 1, seededRandom(1)))).toBeGreaterThan(2);
  });

  it('cannot be cast when silenced, paralysed or without spell points, and then costs nothing', () => {
    const ada = testCharacter({}, 'breton', 'Mage');
    // The change is made before the spell points are read. Otherwise setting magicka to 1 in the
    // last case would itself be counted as a cost.
    const cost = (changes: () => void) => {
      changes();
      const before = ada.magicka;
      return [payForSpell(ada, spell('Fireball')), before - ada.magicka];
    };
    const lay = (kind: EffectKind) => () =>
      addEffect(ada, { kind, source: 'x', name: '', magnitude: 0, minutesLeft: 1 });
    expect(cost(lay('silence'))).toEqual(['silenced', 0]);
    expect(cost(lay('paralyze'))).toEqual(['held', 0]);
    // Lets the silence and the paralysis, which have one minute each, run out. Without this the
    // last attempt would not get as far as the check of the spell points.
    passMinutes(ada, 0, 1);
    expect(cost(() => (ada.magicka = 1))).toEqual(['tooCostly', 0]);
  });
});

describe('passing time', () => {
  it('gives the same result in one long step as in many short ones', () => {
    // Covers the same 20 minutes, from 100.3 to 120.3, in the given number of steps. Each step
    // ends at exactly the value where the next begins, so no minute is skipped or counted twice.
    const healthAfter = (steps: number) => {
      const ada = testCharacter({ health: 10 });
      addEffect(ada, { kind: 'regenerate', source: 'a', name: '', magnitude: 2, minutesLeft: 4.5 });
      addEffect(ada, {
        kind: 'continuousDamage',
        source: 'b',
        name: '',
        magnitude: 1,
        minutesLeft: 3,
        target: 'health',
      });
      for (let step = 0; step < steps; step++) {
        passMinutes(ada, 100.3 + (step * 20) / steps, 100.3 + ((step + 1) * 20) / steps);
      }
      return [ada.health, ada.activeEffects.length];
    };
    // Effects work at whole minutes. Regeneration lasts until 104.8 and acts at 101, 102, 103 and
    // 104, giving 4 * 2; the damage lasts until 103.3 and acts three times. From 10 health that
    // makes 15, and both effects are gone at the end.
    expect(healthAfter(1)).toEqual([10 + 4 * 2 - 3, 0]);
    expect(healthAfter(777)).toEqual(healthAfter(1));
  });

  it('does not bring the dead back to life', () => {
    const ada = testCharacter({ health: 0 });
    addEffect(ada, { kind: 'regenerate', source: 'a', name: '', magnitude: 2, minutesLeft: 9 });
    passTime(ada, 0, 5);
    expect(ada.health).toBe(0);
  });
});

describe('the magic of worn items', () => {
  // Builds a ring from pairs of power key and parameter. The keys are turned into the numeric
  // types that items store, so the tests can name the powers.
  const ring = (...enchantments: [string, number][]) => ({
    ...makeByName('Ring'),
    enchantments: enchantments.map(([key, param]) => ({ type: powerType(key), param })),
  });

  it('lasts while the item is worn, separately for each item', () => {
    const ada = testCharacter();
    const rings = [ring(['CastWhenHeld', 42]), ring(['CastWhenHeld', 42], ['Luck', 5])];
    ada.items.push(...rings);
    for (const item of rings) equipItem(ada, item);
    // A very long time passes to show that a worn effect has no duration of its own. What ends it
    // is taking the item off.
    passMinutes(ada, 0, 100_000);
    // Both rings give water breathing. Taking off the first must remove just its own share, so the
    // effect stays until the second ring is gone, together with its 5 luck.
    unequipItem(ada, rings[0]!);
    expect([isAffected(ada, 'waterBreathing'), attributeOf(ada, 'luck')]).toEqual([true, 55]);
    unequipItem(ada, rings[1]!);
    expect([isAffected(ada, 'waterBreathing'), attributeOf(ada, 'luck')]).toEqual([false, 50]);
  });

  it('adds up, whatever the order of the enchantments', () => {
    const luckWith = (...powers: [string, number][]) => {
      const ada = testCharacter({ items: [ring(...powers)] });
      equipItem(ada, ada.items[0]!);
      return attributeOf(ada, 'luck');
    };
    // Within this test the name hides the spell helper from the top of the file. The casts keep
    // the pairs as tuples, which a plain array literal would lose.
    const [charm, spell] = [['Luck', 5] as [string, number], ['CastWhenHeld', 89] as [string, number]];
    expect(luckWith(charm, spell)).toBe(luckWith(spell, charm));
  });

  it('begins again each hour after an attack has ended it', () => {
    const ada = testCharacter();
    const veil = ring(['CastWhenHeld', 6]);
    ada.items.push(veil);
    equipItem(ada, veil);
    reveal(ada);
    // The span from 10 to 59 contains no full hour, so the veil stays off. The next call reaches
    // minute 60, and that is when the worn spell is laid on again.
    passTime(ada, 10, 59);
    expect(isAffected(ada, 'invisibility')).toBe(false);
    passTime(ada, 59, 60);
    expect(isAffected(ada, 'invisibility')).toBe(true);
  });

  it('ends at an unknown power, and does nothing until the item is identified', () => {
    const ada = testCharacter();
    // The unknown type stands first on purpose: reading stops there, so the valid Luck behind it
    // has no effect and luck stays at 50.
    const strange = {
      ...ring(['Luck', 5]),
      enchantments: [
        { type: 999, param: 1 },
        { type: powerType('Luck'), param: 5 },
      ],
    };
    const unknown = { ...ring(['Speed', 5]), unidentified: true };
    ada.items.push(strange, unknown);
    equipItem(ada, strange);
    equipItem(ada, unknown);
    expect([attributeOf(ada, 'luck'), attributeOf(ada, 'speed')]).toEqual([50, 50]);
    // Identifying a worn item activates its magic at once.
    ada.gold = 10_000;
    expect([identify(ada, unknown, 10), attributeOf(ada, 'speed')]).toEqual([true, 55]);
  });

  it('never takes current spell points', () => {
    const ada = testCharacter({}, 'breton', 'Mage');
    const well = ring(['ExtraSpellPoints', 50]);
    ada.items.push(well);
    const most = ada.maxMagicka;
    equipItem(ada, well);
    // Fills up to the raised maximum before the ring comes off. Afterwards the current points
    // stand 50 above the maximum and are left as they are.
    ada.magicka = ada.maxMagicka;
    unequipItem(ada, well);
    expect([ada.magicka, ada.maxMagicka]).toEqual([most + 50, most]);
  });
});

it('nobody can end what a drug costs them, only what it gives', () => {
  const ada = testCharacter({ items: [makeByName('Sursum')] });
  drink(ada, ada.items[0]!);
  // The drink leaves two effects, of which just the benefit passes the filter. The other one has
  // to run its course.
  const given = ada.activeEffects.filter(endsAtWill);
  expect([ada.activeEffects.length, given.map(({ name }) => name)]).toEqual([2, ['Fortify Strength']]);
});

it('an item casts its spell until it breaks', () => {
  const ada = testCharacter();
  const ring = {
    ...makeByName('Ring'),
    currentCondition: 45,
    enchantments: [{ type: powerType('CastWhenUsed'), param: 6 }],
  };
  const use = () => useItem(ada, ring);
  // Three uses in a row: the first casts the spell, the second reports that the item is spent, and
  // the third returns null because nothing is left to use.
  expect([use()?.spells[0]?.name, use()?.spent, use()]).toEqual(['Invisibility', true, null]);
  const orc = createFoe(FOE.Orc, 1, seededRandom(1));
  const sting = {
    ...makeByName('Dagger'),
    enchantments: [{ type: powerType('CastWhenStrikes'), param: 14 }],
  };
  // The returned loss covers the blow alone, which is 1 point. The orc has lost more than 5
  // altogether, and the rest comes from the spell in the dagger; the strike also wears the weapon
  // down.
  const { lost } = wound(ada, orc, 1, { weapon: sting }, 0, never);
  expect([lost, orc.maxHealth - orc.health > 5, sting.currentCondition! < sting.maxCondition!]).toEqual([
    1,
    true,
    true,
  ]);
});

describe('a disease', () => {
  const DAY = 1440;

  it('appears after its incubation, takes points daily, never kills, and a cure restores everything', () => {
    const ada = testCharacter();
    contractDisease(ada, 8, 0, always);
    // The day of the outbreak takes nothing yet. The two days after it take 4 points each, hence
    // 50 - 2 * 4 below.
    applyDiseases(ada, 0, DAY);
    expect(attributeOf(ada, 'endurance')).toBe(50);
    applyDiseases(ada, DAY, 3 * DAY);
    expect(attributeOf(ada, 'endurance')).toBe(50 - 2 * 4);
    // Long enough to reach the lower limits: the drain stops at 20 endurance, and health stays at
    // 1 instead of reaching 0.
    applyDiseases(ada, 3 * DAY, 400 * DAY);
    expect([attributeOf(ada, 'endurance'), ada.health]).toEqual([20, 1]);
    cureDiseases(ada);
    expect(attributeOf(ada, 'endurance')).toBe(50);
  });

  it('takes half as much from classes that resist diseases, and more from weak ones', () => {
    const left = (how: Tolerance) => {
      const ada = testCharacter({ fatigue: 100, maxFatigue: 100 });
      ada.career = { ...ada.career, tolerances: { Disease: how } };
      contractDisease(ada, 13, 0, always);
      applyDiseases(ada, DAY, 2 * DAY);
      return [attributeOf(ada, 'speed'), ada.fatigue];
    };
    // An ordinary class loses 3 speed and 72 fatigue in one day. Resistance halves both: 1.5 speed
    // counts as 1, and 36 fatigue leave 64. The weak class loses 4 speed, and its fatigue stops at
    // zero.
    expect(left('normal')).toEqual([47, 28]);
    expect(left('Resistant')).toEqual([49, 64]);
    expect(left('CriticalWeakness')).toEqual([46, 0]);
  });

  // A span includes its end but not its start. The outbreak at exactly one day therefore belongs
  // to the span that ends there, and calls that follow each other without a gap report it once.
  it.each([
    ['the first evening', 0, DAY - 1, []],
    ['the day on which it appears', DAY - 1, DAY, ['Cholera']],
    ['the days after', DAY, 3 * DAY, []],
  ])('is reported once when it appears: %s', (_, from, to, felt) => {
    const ada = testCharacter();
    contractDisease(ada, 8, 0, always);
    expect(outbreaks(ada, from, to).map(({ name }) => name)).toEqual(felt);
  });

  // The two booleans are immunity to paralysis and to disease. An override that has ended gives
  // neither, even if its paralysis flag is still set, whereas a pending infection already keeps
  // diseases away. The Sun Elf's immunity holds for the player and not for an NPC of the same
  // race.
  it.each<[string, Partial<Entity>, boolean, boolean]>([
    ['anybody', {}, false, false],
    ['a Sun Elf', { race: 'sunelf' }, true, false],
    ['a Sun Elf NPC', { race: 'sunelf', isPlayer: false }, false, false],
    ['a Wood Elf', { race: 'woodelf' }, false, true],
    ['a werewolf', { racialOverride: { kind: 'werewolf', fedAt: 0 } }, false, true],
    [
      'a cured vampire',
      { racialOverride: { kind: 'vampire', fedAt: 0, ended: true, immuneParalysis: true } },
      false,
      false,
    ],
    ['a vampire', { racialOverride: { kind: 'vampire', fedAt: 0, immuneParalysis: true } }, true, true],
    ['an infected character', { racialOverridePending: 'vampire' }, false, true],
  ])('or paralysis can affect %s or not', (_, changes, paralysis, disease) => {
    const character = testCharacter(changes);
    expect([isParalysisImmune(character), isDiseaseImmune(character)]).toEqual([paralysis, disease]);
  });

  it('immunity of the class overrides that of the race', () => {
    const elf = testCharacter({ race: 'sunelf' });
    // Any milder entry for paralysis would do to show the rule: once the class has a tolerance of
    // its own, the race is no longer asked.
    elf.career = { ...elf.career, tolerances: { Paralysis: 'LowTolerance' } };
    expect(isParalysisImmune(elf)).toBe(false);
  });
});

describe('lycanthropy', () => {
  it('breaks out three days after the infection, unless it is cured before', () => {
    const bitten = () => {
      const ada = testCharacter();
      contractLineage(ada, 'werewolf', 100);
      return ada;
    };
    const [late, cured] = [bitten(), bitten()];
    // Before the outbreak the infection is counted under blood, and the curse flags stay false. A
    // second cure finds nothing, so the count does not repeat.
    expect(cureInfections(cured)).toEqual({ vampire: false, were: false, blood: 1 });
    expect(cureInfections(cured)).toEqual({ vampire: false, were: false, blood: 0 });
    const due = 100 + 3 * 1440;
    expect(consumeRacialOverridePending(late, due - 1)).toBeNull();
    // The infection turns into the curse at minute 4420 and not one minute earlier. This call also
    // changes the character, which is why the last cure in this test reports a werewolf and no
    // longer an infection.
    expect(consumeRacialOverridePending(late, due)?.kind).toBe('werewolf');
    expect(consumeRacialOverridePending(cured, due)).toBeNull();
    expect(cureInfections(late)).toEqual({ vampire: false, were: true, blood: 0 });
  });

  it('transforms once a day and gives its bonuses only in beast form', () => {
    const ada = testCharacter();
    createLycanthropyCurse(ada, 'werewolf', 0);
    expect([morphSelf(ada, 10), attributeOf(ada, 'strength')]).toEqual([true, 70]);
    expect([morphSelf(ada, 20), attributeOf(ada, 'strength')]).toEqual([true, 50]);
    // The day counts from the change into the beast at minute 10, not from the change back at 20.
    // Minute 30 is therefore too early and 1450 is allowed, while turning back needed no waiting.
    expect([morphSelf(ada, 30), morphSelf(ada, 10 + 1440)]).toEqual([false, true]);
    // Hunger takes health, but not from the beast that hunts.
    const hungry = 40 * 1440;
    // She is still the beast she became at minute 1450, so the hunger does not show. The next call
    // turns her back, and the lower maximum appears.
    expect(currentMaxHealth(ada, hungry)).toBe(ada.maxHealth);
    morphSelf(ada, hungry);
    expect(currentMaxHealth(ada, hungry)).toBeLessThan(ada.maxHealth);
  });

  it("does not catch up on its hunger when Hircine's Ring is taken off after a long time", () => {
    const ring = makeArtifact(templateNamed("Hircine's Ring").index);
    const ada = testCharacter({ items: [ring] });
    createLycanthropyCurse(ada, 'werewolf', 0);
    equipItem(ada, ring);
    const [later, weekLater] = [200 * 1440, 207 * 1440];
    // Must run while the ring is still worn. This round carries the time of the last feeding
    // along, so hunger starts at day 200 and not at day 0; a week later it is felt.
    lycanthropyMagicRound(ada, 0, later);
    unequipItem(ada, ring);
    expect(currentMaxHealth(ada, later)).toBe(ada.maxHealth);
    expect(currentMaxHealth(ada, weekLater)).toBeLessThan(ada.maxHealth);
  });

  it('gives its spell once, whatever name the record has', () => {
    const ada = testCharacter({ spells: [] });
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    // With no record to be found the grant fails and leaves one warning. The spy also keeps that
    // warning out of the test output.
    expect(grantLycanthropySpell(ada, () => undefined)).toBe(false);
    expect(warn).toHaveBeenCalledOnce();
    warn.mockRestore();
    const record = () => ({ spellName: '!Moonlit', effects: spellOf(92)!.effects });
    // The second grant reports success as well but adds nothing, as the list below has exactly one
    // entry. The leading exclamation mark of the record's name is dropped.
    expect([grantLycanthropySpell(ada, record), grantLycanthropySpell(ada, record)]).toEqual([true, true]);
    expect(ada.spells).toMatchObject([{ name: 'Moonlit', tag: 'lycanthrope', minimumCastingCost: true }]);
  });
});

it('reads and writes everything that lowers an attribute', () => {
  const ada = testCharacter();
  const common = { source: '', name: '', minutesLeft: 9 };
  ada.activeEffects.push(
    { ...common, kind: 'drainAttribute', stat: 'luck', magnitude: 5 },
    { ...common, kind: 'drainAttribute', stat: 'speed', magnitude: 7 },
    { ...common, kind: 'disease', magnitude: 0, statMods: {} },
  );
  const slots = attributeModifierSlots(ada, 'luck');
  // The drain on speed has no slot for luck. The disease has one although it does not touch luck
  // yet, and reads 0. A drain stores a positive magnitude but is read and written as a negative
  // change.
  expect(slots.map((slot) => slot.read())).toEqual([0, -5]);
  slots[0]!.write(-3);
  slots[1]!.write(-2);
  // Writing reaches the effects themselves: -3 through the disease and -2 through the drain make
  // 50 - 5.
  expect(attributeOf(ada, 'luck')).toBe(45);
});

it('numbers that saves refer to stay with their rows', () => {
  // Saves store the row number and not the key. A row inserted or moved before one of these would
  // give old saves a different effect, power or disease, so new rows belong at the end.
  expect([EFFECTS[13]?.key, EFFECTS[36]?.key]).toEqual(['light', 'shapechange']);
  expect([POWERS[10]?.key, POWERS[30]?.key]).toEqual(['Strength', 'Conduit']);
  expect([DISEASES[3]?.name, DISEASES[16]?.name]).toEqual(['Stomach Rot', 'Wizard Fever']);
});

const heal: SpellEffect = { type: effectType('heal') };

describe('a spell record', () => {
  // Invalid entries are dropped before the first three are counted, so the leading bad one costs
  // no place. A fraction, null or a number in quotes is not converted, and a record left with no
  // effect is refused as a whole.
  it.each<[string, unknown, unknown]>([
    ['keeps its first three valid effects', [{ type: -1 }, heal, heal, heal, heal], [heal, heal, heal]],
    ['without a valid effect is refused', [{ type: 1.5 }, null, { type: '3' }], undefined],
  ])('%s', (_, effects, kept) => {
    expect(normalizeSpellRecord({ effects })?.effects).toEqual(kept);
  });

  it('replaces invalid values by defaults', () => {
    const raw = { element: 2.5, rangeType: 5, icon: -1, effects: [heal] };
    // Each bad field falls back on its own and does not spoil the record: a fractional element, a
    // range outside the list, a negative icon and a missing name.
    expect(normalizeSpellRecord(raw)).toEqual({
      name: '',
      element: 4,
      rangeType: 1,
      icon: 0,
      effects: [heal],
    });
  });
});

/**
 * An effect as a worn item leaves it: null minutes mean that it has no end of its own.
 */
const worn = (kind: EffectKind, magnitude: number) => ({
  kind,
  magnitude,
  source: 'worn:16',
  name: '',
  minutesLeft: null,
});

// Costs out of a base of 100. Focus 45 is cut to 30; Focus 30, Conduit 15 and the 10 for a
// mastered school would make 55 and are cut to 50. A specialisation takes off 15 at 49 of 100
// spell points, but 5 at exactly 50. A negative Focus counts as no reduction and does not raise
// the price.
it.each<[string, Partial<Entity>, number]>([
  ['focus takes at most 30 percent', { activeEffects: [worn('Focus', 45)] }, 70],
  [
    'focus and powers together at most 50',
    {
      activeEffects: [worn('Focus', 30), worn('Conduit', 15)],
      masterSkills: { on: true, mastered: ['Destruction'] },
    },
    50,
  ],
  ['a mastered school is cheaper', { masterSkills: { on: true, mastered: ['Destruction'] } }, 90],
  ['and does not affect other schools', { masterSkills: { on: true, mastered: ['Illusion'] } }, 100],
  ['a specialisation gives more below half of the spell points', { magicka: 49, specialisation: 'x' }, 85],
  ['and less at exactly half', { magicka: 50, specialisation: 'x' }, 95],
  ['a reduction is never negative', { activeEffects: [worn('Focus', -40)] }, 100],
  ['foes have no reduction', { isPlayer: false, activeEffects: [worn('Focus', 30)] }, 100],
])('%s', (_, changes, cost) => {
  // The changes are spread last so that a row can override any default.
  const ada = { ...testCharacter(), maxMagicka: 100, ...changes };
  expect(reducedSpellCost(ada, 100, spell('Fireball'))).toBe(cost);
});

it('a charm spell that hits no foe works on people nearby', () => {
  const ada = testCharacter();
  const before = attitudeOf(0, ada);
  // Fireball has no charm effect and serves as the comparison: the same call must leave the
  // attitude untouched.
  charmPeople(ada, spell('Fireball'));
  const unmoved = attitudeOf(0, ada);
  charmPeople(ada, spell('Charm Mortal'));
  expect([unmoved, attitudeOf(0, ada) > before + 10]).toEqual([before, true]);
});

it.each([
  [FOE.Thief, 'took'],
  [FOE.GiantRat, 'immune'],
  [FOE.Lich, 'immune'],
])('a charm spell on foe %i: %s', (id, outcome) => {
  // Clearing the effects keeps anything the foe may come with from deciding the outcome, and the
  // fixed 0.5 makes its creation repeatable.
  const foe = { ...createFoe(id, 3, () => 0.5), activeEffects: [] };
  expect(applySpell(testCharacter(), foe, spell('Charm Mortal'), () => 0.5).hits[0]?.outcome).toBe(outcome);
});

it('a soul trap is used before the star, and only one of a stack', () => {
  const trap = (count: number, soul: number | null) => ({ ...makeItem(274, count), trappedSoulType: soul });
  const star = { ...makeItem(141), trappedSoulType: 5 };
  // The star stands before the matching stack in the list, so a plain search from the front would
  // empty it first.
  const items = [trap(1, 4), star, trap(2, 5)];
  // The last foe in the table has a soul, too.
  const serpent = FOES.at(-1)!.id;
  // A used trap is returned with its soul type still set, so the caller can tell what it held. The
  // star further down comes back empty instead.
  expect(consumeSoulVessel([trap(1, serpent)], serpent)).toMatchObject({ trappedSoulType: serpent });
  expect([43, -1, null].map((soul) => consumeSoulVessel(items, soul))).toEqual([null, null, null]);
  // Each call takes one trap from the stack of two and returns it as a single item. The star keeps
  // its soul until both are gone.
  expect([consumeSoulVessel(items, 5), consumeSoulVessel(items, 5)]).toMatchObject([
    { stackCount: 1 },
    { stackCount: 1 },
  ]);
  expect(star.trappedSoulType).toBe(5);
  expect([consumeSoulVessel(items, 5), star.trappedSoulType]).toEqual([star, null]);
  // The stack has disappeared, while the star is emptied but stays, next to the trap with the
  // other soul.
  expect(items).toHaveLength(2);
});

describe('a potion', () => {
  it('heals and is used up', () => {
    const ada = testCharacter({ health: 1, items: [{ ...makePotion('healing'), stackCount: 2 }] });
    drink(ada, ada.items[0]!, never);
    expect([ada.health, ada.items[0]?.stackCount]).toEqual([31, 1]);
    // A potion that the character does not carry cannot be drunk. The result is null, and the one
    // still carried is left alone.
    expect(drink(ada, makePotion('healing'))).toBeNull();
    ada.health = ada.maxHealth;
    // At full health the healing has nothing to do, and the potion is not used up for it.
    expect(drink(ada, ada.items[0]!, never)?.hits[0]?.outcome).toBe('needless');
    expect(ada.items).toHaveLength(1);
  });

  it('needs exactly its ingredients, in any order', () => {
    const { recipe } = POTIONS[0]!;
    const keys = recipe.ingredients.map(String);
    const [a = '', b = '', c = ''] = keys;
    // The result follows the order of the offer, not of the recipe, and gives the number needed of
    // each ingredient.
    expect(matchIngredientRecipe(recipe, [c, a, b])).toEqual([c, a, b].map((key) => ({ key, n: 1 })));
    // One ingredient too many, one missing, a foreign one and a surplus of the right one: each of
    // these spoils the match.
    expect(
      [
        [a, a, b],
        [a, b],
        [a, b, 'x'],
        [a, b, c, c],
      ].map((offer) => matchIngredientRecipe(recipe, offer)),
    ).toEqual([null, null, null, null]);
    // An ingredient that the recipe needs twice comes back as a single entry with n = 2.
    const twice = { ingredients: [1, 2, 1], key: '1+1+2' };
    expect(matchIngredientRecipe(twice, ['1', '2', '1'])).toEqual([
      { key: '1', n: 2 },
      { key: '2', n: 1 },
    ]);
  });

  it('of a mod can name its effects by number or key', () => {
    // Two whole numbers with nothing but a comma between them are read as type and subtype. With a
    // space after the comma the text no longer counts as numbers and is kept as a key, with type
    // -1 to mark that.
    registerModPotion({
      id: 'm',
      displayName: 'Fizz',
      effect: '12,3',
      secondary: ['12, 3', 'Glow'],
      settings: { chanceBase: 50 },
    });
    expect(modPotionBundle('m')?.effects).toMatchObject([
      { type: 12, subType: 3, chanceBase: 50 },
      { type: -1, key: '12, 3' },
      { type: -1, key: 'Glow' },
    ]);
    expect(modPotionBundle('n')).toBeNull();
  });
});

it('limits the enchantments of an item by its kind and material', () => {
  // Gives every item the same 100 points, so the differences below come from the kind and the
  // material alone: silver adds half, iron and the plain ring add nothing.
  const lookup = () => ({ ...makeItem(0), enchantmentPoints: 100 }) as never;
  const power = (name: string) => itemEnchantmentPower(makeByName(name), lookup);
  expect([power('Silver:Dagger'), power('Iron:Dagger'), power('Silver:Helm'), power('Ring')]).toEqual([
    150, 100, 150, 100,
  ]);
  expect(() => itemEnchantmentPower(null)).toThrow('itemEnchantmentPower: item is null');

  const ada = testCharacter({ gold: 100_000, items: [makeByName('Ring')] });
  const counter = new ItemMaker(ada);
  counter.item = ada.items[0]!;
  equipItem(ada, counter.item);
  counter.powers = [{ type: powerType('Luck'), param: 50 }];
  // A refused order returns null and takes no gold.
  expect([counter.make(), ada.gold]).toEqual([null, 100_000]);
  counter.powers = [{ type: powerType('Luck'), param: 5 }];
  const made = counter.make('Chance');
  // The finished item takes the place of the old one in the pack and also in the slot where it was
  // worn, so the character need not put it on again.
  expect([ada.items, ada.gold < 100_000, ada.equip.slots.includes(made)]).toEqual([[made], true, true]);
});

it('drawbacks make room for no more than the item itself holds', () => {
  const ada = testCharacter({ gold: 1e6, items: [makeByName('Ring')] });
  const counter = new ItemMaker(ada);
  counter.item = ada.items[0]!;
  // The weight and its opposite cancel each other.
  const burden = ['Heavy', 'Featherweight'].map((key) => ({ type: powerType(key), param: 100 }));
  const refusalOf = (strength: number) => {
    counter.powers = [...burden, { type: powerType('Strength'), param: strength }];
    // Null means that the work can go ahead; otherwise the refusal is the sentence shown to the
    // player. Strength 12 just fits and 13 does not, with or without the burden.
    return counter.refusal();
  };
  expect([refusalOf(12), refusalOf(13)]).toEqual([null, 'This thing cannot carry so much magic.']);
});

it('a worn item casts only spells that last', () => {
  const ada = testCharacter({ gold: 1e6, items: [makeByName('Wand')] });
  const refusalOf = (name: string) => {
    const counter = new ItemMaker(ada);
    counter.item = ada.items[0]!;
    // Gold and soul points are plentiful so that neither can be the reason for a refusal, and the
    // choice of spell alone decides.
    counter.soul = { kind: FOE.DaedraLord, name: '', points: 1e6 };
    const { id } = SPELLS.find((spell) => spell.name === name)!;
    counter.powers = [{ type: powerType('CastWhenHeld'), param: id }];
    return counter.refusal();
  };
  expect(refusalOf('Water Walking')).toBeNull();
  expect(refusalOf('Heal')).toBe('You know no spell that would suit.');
});

it.each([
  ['Ring', 'Luck', true],
  ['Ring', 'CastWhenUsed', true],
  // Nobody wears a gem.
  ['Ruby', 'Luck', false],
  ['Ruby', 'CastWhenUsed', false],
  // It never wears out, so it would heal for ever.
  ['Prayer Beads', 'CastWhenUsed', false],
  ['Prayer Beads', 'Luck', true],
] as const)('an enchanter can put into a %s: %s %s', (name, power, isPossible) => {
  const ada = testCharacter({ gold: 1e6, items: [makeByName(name)] });
  const heal = SPELLS.find((known) => known.name === 'Heal')!;
  const counter = new ItemMaker(ada);
  counter.item = ada.items[0]!;
  // The parameter depends on the power: a strength for Luck, kept at 1 so that room is no
  // obstacle, but the number of a spell for CastWhenUsed.
  counter.powers = [{ type: powerType(power), param: power === 'Luck' ? 1 : heal.id }];
  expect(counter.refusal() === null).toBe(isPossible);
});

it('an enchanter does not take a mixed spell for the one whose name it has', () => {
  // Has the effects of Spark under the name of a known spell. If the list were matched by name
  // alone, the far stronger Lucky Cut would be on offer.
  const mixed = { ...spell('Spark'), name: 'Lucky Cut', custom: true };
  const ada = testCharacter({ spells: [spell('Spark'), mixed] });
  expect(spellsFor(ada, powerType('CastWhenStrikes')).map(({ name }) => name)).toEqual(['Spark']);
});

it('no weapon calms a foe when it strikes, as the next blow would end that', () => {
  const ada = testCharacter({ spells: [spell('Spark'), spell('Tame')] });
  expect(spellsFor(ada, powerType('CastWhenStrikes')).map(({ name }) => name)).toEqual(['Spark']);
});

it('a soul is used up by one item, and without it nothing is made or paid', () => {
  const trap = { ...makeByName('Soul Trap'), trappedSoulType: FOE.SeaSerpent };
  const ada = testCharacter({ gold: 1e6, items: [makeByName('Ring'), makeByName('Ring'), trap] });
  const make = () => {
    const counter = new ItemMaker(ada);
    // Skips the ring that is already enchanted, so the second call works on the other one and
    // fails for lack of a soul, not for lack of an item.
    counter.item = ada.items.find(({ name, enchantments }) => name === 'Ring' && !enchantments)!;
    // Read from the trap object itself, which still names its soul after it has been used. The
    // maker therefore has to notice that the character no longer carries it.
    counter.soul = soulIn(trap);
    counter.powers = [{ type: powerType('Luck'), param: 5 }];
    return counter.make('Charm');
  };
  const first = make();
  const { gold } = ada;
  expect([first?.name, make(), ada.gold]).toEqual(['Charm', null, gold]);
  expect(ada.items.map(({ name }) => name).sort()).toEqual(['Charm', 'Ring']);
});

it('a vampire always has the same clan', () => {
  // Steps through fractional minutes, since the infection can begin at any moment and the clan
  // must not change with rounding.
  for (let minute = 1000; minute < 1010; minute += 0.37) {
    const ada = testCharacter();
    createVampirism(ada, minute);
    const clan = clanOf(ada);
    expect(clan?.kind).toBe('clan');
    // Compares identity, not content. After a trip through JSON the character still leads to the
    // very same clan object, so the save needs to hold just enough to find it again.
    expect(clanOf(loadCharacter(JSON.parse(JSON.stringify(writeCharacter(ada))))!)).toBe(clan);
    // Errands of the clan may outlast the cure, and name it.
    cureVampirism(ada);
    expect(clanOf(ada)).toBe(clan);
  }
});

it('an unseen shadowcaster does more damage, and is visible afterwards', () => {
  // Returns the damage done to a fresh foe and whether the caster is still invisible afterwards.
  // Foes of the same seed are alike, so the two runs differ only in the hiding.
  const lost = (hidden: boolean) => {
    const ada = testCharacter({ level: 10, specialisation: 'shadowcaster' }, 'breton', 'Mage');
    if (hidden)
      addEffect(ada, { kind: 'invisibility', source: 'x', name: 'Hidden', magnitude: 1, minutesLeft: 9 });
    const ice = createFoe(FOE.IceAtronach, 1, seededRandom(1));
    applySpell(ada, ice, spell('Fireball'), never);
    return [ice.maxHealth - ice.health, isAffected(ada, 'invisibility')];
  };
  const [plain] = lost(false);
  // The bonus is 30 percent, rounded at the end: 33 points would become 42.9 and count as 43.
  expect(lost(true)).toEqual([Math.round(Number(plain) * 1.3), false]);
});
