/**
 * Everything that is sold, brewed or found must have an effect. Each test asks the same rule that the game
 * uses.
 */

import { describe, expect, it } from 'vitest';
import { FOE } from '../../core/codes/foes';
import { type RandomSource, seededRandom } from '../../core/random';
import { attributeOf, isAffected, skillOf } from '../character/attributes';
import { applyFall, breathSeconds, jumpPowerOf, magicMovementOf, paceOf } from '../character/exertion';
import { lockWorkOf, MAX_PICKABLE_LOCK, workLock } from '../character/locks';
import { visibilityFactor } from '../character/stealth';
import { damageEquipment, meanArmourValue } from '../combat/body';
import { entityMaxEncumbrance } from '../combat/characterValues';
import { damageSpan } from '../combat/damageRules';
import { calculateEnemyPacification } from '../combat/pacify';
import { wound } from '../combat/wound';
import { type Attribute, type Entity, SKILLS, type SpellEffect, type SpellRecord } from '../entity';
import { createFoe } from '../foes/createFoe';
import { attitudeOf } from '../guilds/factions';
import { POWERS, powerType } from '../items/artifacts';
import { equipItem } from '../items/equip';
import { spellLight } from '../items/lights';
import { makeArtifact, makeByName } from '../items/makeItem';
import { templateNamed } from '../items/templates';
import { wornItems } from '../items/worn';
import { testCharacter } from '../testCharacter';
import { addEffect, passMinutes } from './activeEffects';
import { applySpell, castRefusal, charmPeople, needlessOn } from './cast';
import { contractDisease } from './diseases';
import { EFFECT_KEYS, type EffectKey, type WORN_KEYS } from './effectKeys';
import { EFFECTS, type Element, effectType, type Pool, SUBJECTS, subjectOf } from './effects';
import { fallsAsleep } from './exhaustion';
import { damageFactor, isParalysisImmune } from './immunities';
import { isWearingHircineRing } from './lycanthropy';
import { inflictPoison } from './poisons';
import { drinkable, makePotion, POTIONS } from './potions';
import { catchSoul, consumeSoulVessel, findVessel, soulIn } from './soulVessels';
import { reducedSpellCost } from './spellCost';
import { spellNotice } from './spellNotice';
import { SPELLS, spellOf } from './spells';
import { mendWorn, strikeSpells, useItem } from './useItem';
import { reapplyHeldEnchantments } from './wornEffects';

/**
 * Casts spells, potions and item powers through the game's own rules and demands that something
 * measurable changes. The tables MORE and WORN turn each effect or power into a number that must
 * rise, so harm and costs are negated and yes-or-no answers become 1 or 0. A test builds a fresh
 * character, reads the number, applies the magic and reads it again, which is why a reading must
 * not alter what it measures. Later tests check the messages to the player, sleep, locks, soul
 * traps and used items. Random sources are fixed functions, and this one rolls the lowest value,
 * 0.
 */
const hit = () => 0;
/** A character with something to heal and something to lose. */
function ailing(): Entity {
  // Each later figure needs room to move: health 20 of 60 can be healed or leeched into, and the
  // disease, the poison and the spell give cures something to remove.
  const ada = testCharacter({ level: 10 });
  Object.assign(ada, { health: 20, maxHealth: 60, fatigue: 40, magicka: 10, maxMagicka: 80 });
  contractDisease(ada, 0, 0, hit);
  inflictPoison(ada, 2, hit);
  // Another character casts this one, so the effect comes from a spell and not from the disease or
  // poison above.
  applySpell(testCharacter({ isPlayer: false }), ada, spellOf(50)!, hit);
  return ada;
}

/**
 * Foes that match the subject of an effect made for one kind of creature. A subject that is
 * missing here yields undefined, and foe() then falls back to an orc.
 */
const KINDS: Readonly<Record<string, number>> = {
  undead: FOE.SkeletalWarrior,
  daedra: FOE.FireDaedra,
  animal: FOE.GrizzleyBear,
  humanoid: FOE.Orc,
};
/**
 * The fixed seed builds the same foe on each call, so two readings against fresh foes can be
 * compared. Magicka of 60 gives magicka damage something to take.
 */
const foe = (id: number = FOE.Orc): Entity =>
  Object.assign(createFoe(id, 1, seededRandom(1)), { magicka: 60, maxMagicka: 60, spells: [spellOf(14)!] });

/**
 * The state one minute on, for effects that work over time. Only the clone ages, so the entity can
 * be measured again afterwards.
 */
const later = (entity: Entity): Entity => {
  const then = structuredClone(entity);
  passMinutes(then, 0, 1);
  return then;
};
const bolt = spellOf(16)!;
/**
 * 1 if the target kept the spell off, otherwise 0. The spell hits a clone, so the reading itself
 * leaves no harm behind. The roll of 0.3 stays the same in both readings, so only the new effect
 * can make the difference.
 */
const keeps = (target: Entity) => (applySpell(foe(), structuredClone(target), bolt, () => 0.3).kept ? 1 : 0);

/** For each effect, a value that must rise when the effect is applied. */
const MORE: Readonly<Record<EffectKey, (target: Entity, subject: string, caster: Entity) => number>> = {
  heal: (target, pool) => target[pool as Pool],
  regenerate: (target) => later(target).health,
  cure: (target, ailment) => {
    // Judged by agility coming back, not by counting sources as for the other ailments.
    if (ailment === 'weakness') return attributeOf(target, 'agility');
    const ails = { disease: 'disease:', poison: 'poison:', paralysis: 'spell:Paralysis' }[ailment]!;
    // Negated, so a cure makes it rise: one disease gives -1, none gives 0.
    return -target.activeEffects.filter(({ source }) => source.startsWith(ails)).length;
  },
  fortify: (target, attribute) => attributeOf(target, attribute as Attribute),
  // A roll of 0.3 counts as 30 against the chance to save. While the chance is 30 or less the
  // factor is not halved; once resistance lifts it above 30, the figure goes from -1 to -0.5 for a
  // normal target. A roll of 0 would already be saved by any chance above 0, and nothing would
  // rise.
  resist: (target, element) => -damageFactor(target, element as Element, () => 0.3),
  freeAction: (target) => (isParalysisImmune(target) ? 1 : 0),
  damage: (target, pool) => -target[pool as Pool],
  // The loss comes with the passing minute, so it is read from the aged clone.
  continuousDamage: (target, pool) => -later(target)[pool as Pool],
  drainAttribute: (target, attribute) => -attributeOf(target, attribute as Attribute),
  transferAttribute: (target, attribute) => -attributeOf(target, attribute as Attribute),
  // The gain of the caster is measured here, not the loss of the target. It needs a caster below
  // the maximum, as ailing() provides.
  leech: (_, pool, caster) => caster[pool as Pool],
  banish: (target) => -target.health,
  paralyze: (target) => -paceOf(target),
  light: spellLight,
  invisibility: (target) => -visibilityFactor(target, { gait: 'walk' }),
  chameleon: (target) => -visibilityFactor(target, { gait: 'walk' }),
  // Measured in light of 0.3, which the two readings above do not pass.
  shadow: (target) => -visibilityFactor(target, { gait: 'walk', light: 0.3 }),
  // This figure belongs to the caster and moves only after charmPeople, which worksOn calls
  // separately.
  charm: (_, __, caster) => attitudeOf(0, caster),
  pacify: (target) => (isAffected(target, 'pacify') ? 1 : 0),
  // A blow of 10 on a clone; the less health it costs, the higher the figure.
  shield: (target) => -wound(foe(), structuredClone(target), 10, { weapon: null }, 0, hit).lost,
  waterBreathing: breathSeconds,
  waterWalking: (target) => (magicMovementOf(target).walksOnWater ? 1 : 0),
  slowfall: (target) => -applyFall(structuredClone(target), 9),
  jumping: jumpPowerOf,
  climbing: (target) => (magicMovementOf(target).clings ? 1 : 0),
  levitate: (target) => (magicMovementOf(target).levitates ? 1 : 0),
  // Only the answer 'silenced' counts, so a refusal for another reason cannot pass for silence.
  silence: (target) => (castRefusal(target, bolt) === 'silenced' ? 1 : 0),
  // A constant 0 can never rise. Such entries rely on worksOn returning before its comparison,
  // which it does for effects flagged 'world'.
  open: () => 0,
  lock: () => 0,
  // Each reading brings a new character with a new vessel, so a soul caught in one reading cannot
  // fill the vessel of the next.
  soulTrap: (target) => (catchSoul(testCharacter({ items: [makeByName('Soul Trap')] }), target) ? 1 : 0),
  spellAbsorption: keeps,
  spellReflection: keeps,
  spellResistance: keeps,
  recall: () => 0,
  // Counts only what spells have left; disease and poison have sources with other prefixes.
  dispel: (target) => -target.activeEffects.filter(({ source }) => source.startsWith('spell:')).length,
  tongues: (target) => (calculateEnemyPacification(target, foe(), () => 0.08) ? 1 : 0),
  shapechange: () => 0,
};

/** These effects are carried out by the caller, so no value of the target changes. */
const FOR_THE_WORLD = EFFECTS.filter(({ flags }) => flags.includes('world')).map(({ key }) => key);

/**
 * Tests a single effect of a spell: prepare the target, read the figure, cast, read again. The
 * order matters, since anything that changes the target before the cast must be done before the
 * first reading.
 */
function worksOn(spell: SpellRecord, place: number): void {
  const effect = spell.effects[place]!;
  const { key, on, helps } = EFFECTS[effect.type]!;
  const subject = subjectOf(effect);
  const caster = ailing();
  // A harmful spell needs a caster who can act, so paralysis is taken off. For a helpful one it
  // stays, because the caster is then the target and a cure must find it.
  caster.activeEffects = caster.activeEffects.filter(({ kind }) => helps || kind !== 'paralyze');
  const target = helps ? caster : on === 'kind' ? foe(KINDS[subject]) : foe();
  // Puts a spell effect on the target first, so that there is something to dispel.
  if (key === 'dispel') applySpell(target, target, spellOf(17)!, hit);
  const before = MORE[key](target, subject, caster);
  // The other effects of the spell are left out; otherwise one of them could raise the figure and
  // hide that this one does nothing.
  const alone = { ...spell, effects: [effect] };
  const { hits } = applySpell(caster, target, alone, hit);
  // The arrays must also agree in length, so this demands exactly one hit.
  expect(hits).toMatchObject([{ outcome: 'took' }]);
  // applySpell alone does not settle a charm; the attitude read below changes through this call.
  if (key === 'charm') charmPeople(caster, alone);
  if (FOR_THE_WORLD.includes(key)) return;
  expect(MORE[key](target, subject, caster)).toBeGreaterThan(before);
}

/**
 * Potions are turned into spell records, so both kinds of ware run through the same check.
 */
const wares: readonly SpellRecord[] = [...SPELLS, ...POTIONS.map(({ key }) => drinkable(makePotion(key))!)];

it.each(wares.flatMap((spell) => spell.effects.map((_, place) => [spell.name, place, spell] as const)))(
  '%s has an effect (%i)',
  (_, place, spell) => worksOn(spell, place),
);

it('every effect is available as a spell or item', () => {
  // Collects effect keys from spells and potions. Comparing the leftover list with an empty one
  // makes a failure name the missing keys.
  const sold = new Set(wares.flatMap(({ effects }) => effects.map(({ type }) => EFFECTS[type]!.key)));
  expect(EFFECT_KEYS.filter((key) => !sold.has(key))).toEqual([]);
});

describe('no spell is silent', () => {
  // One case for each pairing of effect and subject. The place in EFFECTS serves as the type and
  // the place in SUBJECTS as the subType, so the order of both tables matters.
  const effects = EFFECTS.flatMap(({ key, on, flags }, type) => {
    const given = { durationBase: 2, chanceBase: 50, magnitudeMin: 5, magnitudeMax: 5 };
    const subjects: readonly string[] = on === '-' ? [''] : SUBJECTS[on];
    if (flags.includes('world')) return [];
    return subjects.map((subject, subType) => [key, subject, { type, subType, ...given }] as const);
  });
  const cast = (effect: SpellEffect, player: Entity, target: Entity, random: RandomSource) => {
    const spell = { name: 'Test', element: 4, rangeType: 1, icon: 0, effects: [effect] };
    const outcome = applySpell(player, target, spell, random);
    return { outcome, notice: spellNotice(outcome, { player, target, name: 'Orc' }) };
  };
  /** Bars and icons on the screen. */
  const seen = (player: Entity, target: Entity) =>
    JSON.stringify([player.health, player.fatigue, player.magicka, player.activeEffects, target.health]);

  it.each(effects)('%s %s shows or says what it has done', (key, subject, effect) => {
    const player = ailing();
    const { helps } = EFFECTS[effect.type]!;
    // A kind gets its own foe and 'other' gets a gargoyle. Remaining subjects, such as an element
    // or a pool, get an orc.
    const target = helps ? player : foe(KINDS[subject] ?? (subject === 'other' ? FOE.Gargoyle : FOE.Orc));
    if (key === 'dispel') applySpell(target, target, spellOf(17)!, hit);
    const before = seen(player, target);
    const { outcome, notice } = cast(effect, player, target, hit);
    expect(outcome.hits).toMatchObject([{ outcome: 'took' }]);
    // Either a message or a visible change is enough; only silence with no change fails.
    expect(notice !== null || seen(player, target) !== before).toBe(true);
  });

  it('a friend who needs no help is not called a foe', () => {
    const heal = { type: effectType('heal'), magnitudeMin: 5, magnitudeMax: 5 };
    const friend = createFoe(FOE.Knight, 1, seededRandom(1));
    expect(cast(heal, testCharacter(), friend, hit).notice).toBe('There is nothing for it to do: Heal');
  });

  it.each(effects)('%s %s says why it has done nothing', (_, subject, effect) => {
    const player = Object.assign(testCharacter(), { activeEffects: [] });
    // Fills each pool from its maximum, for example health from maxHealth, so that healing has
    // nothing to do.
    for (const pool of ['Health', 'Fatigue', 'Magicka'] as const)
      Object.assign(player, { [pool.toLowerCase()]: player[`max${pool}`] });
    // Chosen to be the wrong kind: a rat for spells on humanoids, a thief for the other kinds.
    const thief = createFoe(subject === 'humanoid' ? FOE.GiantRat : FOE.Thief, 1, seededRandom(1));
    const target = EFFECTS[effect.type]!.helps ? player : Object.assign(thief, { magicka: 0 });
    const { outcome, notice } = cast(effect, player, target, () => 0.99);
    // Some effects take hold even with a roll of 0.99, and those are skipped. Otherwise the
    // message must start with a capital and must not end in }, as an unfilled placeholder would.
    if (outcome.hits[0]?.outcome !== 'took') expect(notice).toMatch(/^[A-Z].*[^}]$/);
  });

  it('a spell on the caster that has nothing to do is known before it is paid', () => {
    const [cure, antidote] = [spellOf(61)!, spellOf(60)!];
    const ada = Object.assign(testCharacter(), { health: 20, maxHealth: 60 });
    // A list names the effects with nothing to do; null means that the spell is worth casting.
    // Without a disease the cure has one such effect, and after contractDisease it has none.
    expect([needlessOn(ada, cure)?.length, needlessOn(ada, antidote)]).toEqual([1, null]);
    contractDisease(ada, 0, 0, hit);
    expect(needlessOn(ada, cure)).toBeNull();
  });
});

it('spells that exhaust put a foe to sleep, and it wakes up rested', () => {
  const [orc, ada] = [foe(), testCharacter()];
  const sleep = spellOf(51)!;
  // The check itself puts the foe to sleep, so it must run again after each cast. Three casts are
  // the limit, which keeps a spell that is too weak from looping for ever.
  for (let cast = 0; !fallsAsleep(orc) && cast < 3; cast++) applySpell(ada, orc, sleep, () => 0.99);
  // The second call returns false because falling asleep has already refilled the fatigue. Pace 0
  // shows that the foe still sleeps.
  expect([paceOf(orc), fallsAsleep(orc)]).toEqual([0, false]);
  // Sleep lasts 3 minutes, so 5 are enough to wake.
  passMinutes(orc, 0, 5);
  expect([paceOf(orc) > 0, orc.fatigue]).toEqual([true, orc.maxFatigue]);
});

describe('a spell on a lock', () => {
  // Works on a lock with the first effect of the named spell, and returns whether it opened and
  // the value it has afterwards.
  const at = (name: string, currentLockValue: number) => {
    const lock = { currentLockValue };
    const { effects } = SPELLS.find((spell) => spell.name === name)!;
    const opens = workLock(testCharacter(), lock, lockWorkOf(effects[0]!, 5)!, hit);
    return [opens, lock.currentLockValue];
  };
  // Even with the best roll, Open fails on a lock of 20 and leaves it as it was. The locking
  // spells replace the old value, 3 by 15 for example, and report false because nothing opened.
  it.each([
    ['Open', 8, [true, 0]],
    ['Open', 20, [false, 20]],
    ['Wizard Lock', 0, [false, 20]],
    ["Fenrik's Door Jam", 3, [false, 15]],
  ])('%s, on a lock of %i', (name, lock, answer) => expect(at(name, lock)).toEqual(answer));
});

/** The same for the effects of worn items. */
type WornKey = (typeof WORN_KEYS)[number];
/**
 * Read for powers that are neither spells, attributes nor skills. Drawbacks are negated like harm
 * above, so a heavier burden or faster wear also counts as a rise.
 */
const WORN: Readonly<Record<WornKey, (bearer: Entity) => number>> = {
  ExtraSpellPoints: ({ maxMagicka }) => maxMagicka,
  Featherweight: entityMaxEncumbrance,
  Strengthens: meanArmourValue,
  Sharp: (bearer) => damageSpan(bearer, { weapon: null }).max,
  Heals: (bearer) => later(bearer).health,
  ReturnsHarm: (bearer) => wound(foe(), structuredClone(bearer), 10, { weapon: null }, 0, hit).returned,
  // Mends a clone, whose first worn item is the cuirass. It must start below full condition, or
  // there would be nothing to mend.
  Mends: (bearer) => {
    const then = structuredClone(bearer);
    mendWorn(then, 1);
    return wornItems(then)[0]?.currentCondition ?? 0;
  },
  HuntersPeace: (bearer) => (isWearingHircineRing(bearer) ? 1 : 0),
  // Never read, because NOT_WORN keeps this key and the next out of the test; both have tests of
  // their own below.
  HoldsSouls: () => 0,
  Teaches: () => 0,
  Heavy: (bearer) => -entityMaxEncumbrance(bearer),
  Draining: (bearer) => -later(bearer).health,
  Brittle: (bearer) => {
    const then = structuredClone(bearer);
    damageEquipment(foe(), then, 20, 3, null);
    return -(wornItems(then)[0]?.currentCondition ?? 0);
  },
  // The price of a spell that costs 100, negated: if the power cuts it to 90, the figure rises
  // from -100 to -90.
  Focus: (bearer) => -reducedSpellCost(bearer, 100),
  Conduit: (bearer) => -reducedSpellCost(bearer, 100),
};
/** These work without being worn. */
const NOT_WORN: readonly string[] = ['HoldsSouls', 'Teaches'];

it.each(POWERS.map((power, type) => [power.key, type] as const).filter(([key]) => !NOT_WORN.includes(key)))(
  'an item with %s has an effect',
  (key, type) => {
    const { kind } = POWERS[type]!;
    // For these powers param is the number of a spell, not a strength, so the strength of 10 used
    // below would make no sense.
    if (kind === 'cast') return worksFrom(type);
    const bearer = Object.assign(testCharacter(), { health: 20 });
    const cuirass = makeByName('Cuirass');
    // Half condition leaves room both for mending and for wear.
    cuirass.currentCondition = (cuirass.maxCondition ?? 0) / 2;
    bearer.items.push(cuirass);
    equipItem(bearer, cuirass);
    const figure = (): number => {
      if (kind === 'attribute') return attributeOf(bearer, key.toLowerCase() as Attribute);
      // This kind covers more than one attribute; willpower stands for them.
      if (kind === 'attributes') return attributeOf(bearer, 'willpower');
      const skill = SKILLS.find((known) => known === key);
      return skill ? skillOf(bearer, skill) : WORN[key as WornKey](bearer);
    };
    const before = figure();
    cuirass.enchantments = [{ type, param: 10 }];
    // The cuirass was put on without the power, so the worn effects must be rebuilt before the
    // second reading.
    reapplyHeldEnchantments(bearer);
    expect(figure()).toBeGreaterThan(before);
  },
);

it('a book that teaches raises skills and is used up', () => {
  const book = makeArtifact(templateNamed('Oghma Infinium').index);
  const ada = testCharacter({ items: [book] });
  const known = () => SKILLS.reduce((sum, skill) => sum + skillOf(ada, skill), 0);
  const before = known();
  // The sum over all skills rises by exactly 10, and the book leaves the pack.
  expect([useItem(ada, book)?.spent, known() - before, ada.items]).toEqual([true, 10, []]);
});

it('a star holds one soul after another', () => {
  const star = makeByName("Rezor's Star");
  const ada = testCharacter({ items: [star] });
  // The second round proves that the star, once emptied, can be filled again; an ordinary vessel
  // would not stay in the pack.
  for (let caught = 0; caught < 2; caught++) {
    const orc = foe();
    applySpell(ada, orc, SPELLS.find(({ name }) => name === 'Soul Trap')!, hit);
    expect([catchSoul(ada, orc), soulIn(star)?.kind]).toEqual([star, FOE.Orc]);
    expect([consumeSoulVessel(ada.items, FOE.Orc), ada.items, soulIn(star)]).toEqual([star, [star], null]);
  }
});

it('a soul trap that belongs to a quest catches no soul', () => {
  const errand = { ...makeByName('Soul Trap'), questItem: true };
  const own = makeByName('Soul Trap');
  // The quest item lies first in the pack and must still be passed over in favour of the
  // character's own.
  expect([
    findVessel(testCharacter({ items: [errand] })),
    findVessel(testCharacter({ items: [errand, own] })),
  ]).toEqual([undefined, own]);
});

it("a friend's soul trap on the same foe does not replace the player's", () => {
  // Lays the traps in the given order. They share kind and source and differ only in `by`, which
  // the player's trap lacks, so addEffect has to keep them apart by that.
  const trapIt = (casters: readonly ('player' | 'friend')[]) => {
    const ada = testCharacter({ items: [makeByName('Soul Trap')] });
    const orc = foe();
    for (const caster of casters) {
      const by = caster === 'friend' ? { by: 'ben' } : {};
      addEffect(orc, { kind: 'soulTrap', source: 'x', name: '', magnitude: 0, minutesLeft: 3, ...by });
    }
    return catchSoul(ada, orc) !== null;
  };
  expect([trapIt(['player', 'friend']), trapIt(['friend', 'player']), trapIt(['friend'])]).toEqual([
    true,
    true,
    false,
  ]);
});

it('an item whose spell has nothing to do is not worn down', () => {
  const ada = testCharacter();
  // Spell 61 is the cure from the test above, which finds nothing to do on a healthy character.
  const ring = { ...makeByName('Ring'), enchantments: [{ type: powerType('CastWhenUsed'), param: 61 }] };
  expect([useItem(ada, ring)?.needed, ring.currentCondition]).toEqual([[], ring.maxCondition]);
});

it("the prince's key opens whatever can be picked", () => {
  const key = makeArtifact(templateNamed("Skeleton's Key").index);
  const [spell] = useItem(testCharacter({ items: [key] }), key)!.spells;
  const lock = { currentLockValue: MAX_PICKABLE_LOCK };
  // The worst case: the strongest lock that can be picked and a roll close to 1.
  expect(workLock(testCharacter(), lock, lockWorkOf(spell!.effects[0]!, 1)!, () => 0.999)).toBe(true);
});

/** Spells cast by an item: when used, when worn, or on a hit. */
function worksFrom(type: number): void {
  // The same dagger is worn, strikes and is used in turn, and only the way that fits its power may
  // answer. A weapon is needed because other items cannot strike.
  const bearer = testCharacter();
  const dagger = { ...makeByName('Dagger'), enchantments: [{ type, param: 41 }] };
  bearer.items.push(dagger);
  equipItem(bearer, dagger);
  const victim = foe();
  strikeSpells(bearer, victim, dagger, hit);
  const used = useItem(bearer, dagger)?.spells.map(({ name }) => name) ?? [];
  const reached = [bearer, victim].map((body) => magicMovementOf(body).walksOnWater);
  // Order: the power, whether the bearer walks on water, whether the victim does, then the spells
  // returned by use. CastWhenUsed leaves both at false because useItem hands its spells to the
  // caller without casting them.
  expect([POWERS[type]!.key, ...reached, ...used]).toEqual(
    {
      CastWhenUsed: ['CastWhenUsed', false, false, 'Water Walking'],
      CastWhenHeld: ['CastWhenHeld', true, false],
      CastWhenStrikes: ['CastWhenStrikes', false, true],
    }[POWERS[type]!.key],
  );
}
