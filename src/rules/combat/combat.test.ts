/*
 * Checks the combat rules by calling them on characters and foes built for each case. Hooks,
 * formula overrides and the switches of the overhaul are shared state of the modules, so they are
 * put back before each test, which then starts under the classic rules. Random sources are either
 * constants that force one end of a roll or seeded generators, so results repeat exactly.
 * Resolving a blow also wears items, trains skills and ends invisibility, so tests that strike
 * repeatedly restore or copy what they compare.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { FOE } from '../../core/codes/foes';
import { seededRandom } from '../../core/random';
import type { Vec3 } from '../../core/units';
import { attributeOf } from '../character/attributes';
import { attackModifierBits, ENEMY_GROUPS } from '../character/careerBits';
import type { Entity } from '../entity';
import { createFoe } from '../foes/createFoe';
import { foeRow } from '../foes/foeTable';
import { powerType } from '../items/artifacts';
import { equipItem } from '../items/equip';
import { SLOT } from '../items/equipSlots';
import { makeByName } from '../items/makeItem';
import { addEffect } from '../magic/activeEffects';
import { changeCondition } from '../magic/wornEffects';
import { COMBAT_MODULES, switches } from '../switches';
import { testCharacter } from '../testCharacter';
import { armourAbsorption, armourAt, struckBodyPartTable } from './body';
import { maxEncumbrance } from './characterValues';
import { combatCard } from './combatCard';
import { calculateAttackDamage, materialIneffectiveText } from './damageRules';
import { bonusOrPenaltyByEnemyType, calculateSuccessfulHit, dice100, hitChance } from './hitRules';
import { blockedFraction, useCombatModules } from './overhaul';
import {
  registerFormulaOverride,
  registerPlayerStruckListener,
  registerSilverDoubleVeto,
  resetCombatRegistry,
  setPlayerAttackHook,
  setPlayerGuard,
} from './registry';
import { announceBlow, BLOW_TUNING, blowStrikes, RING_BLOW_SHAPE, tellWindup } from './tells';
import { secondsBetweenBlows } from './tempo';
import { wound } from './wound';

beforeEach(() => {
  resetCombatRegistry();
  // With each module refused, armour lowers the chance to hit and absorbs nothing. Tests of the
  // overhaul switch modules on themselves.
  useCombatModules(() => false);
});

/**
 * Each call starts a new generator from the same seed, so foes of one kind are rolled alike.
 */
const foe = (id: number) => createFoe(id, 1, seededRandom(1));
/** A random source that always hits and rolls minimum damage. */
const lucky = () => 0;
/**
 * Stays below 1, as random sources do. At exactly 1, a damage roll would come out one above its
 * maximum, and the index into the table of body parts would be out of range.
 */
const unlucky = () => 0.999;
/**
 * A blow with bare hands and no swing named, which the damage rules treat as a side swing.
 */
const side = { weapon: null };

// Bare hands count as iron, which is too soft here, so the blow settles at 0 before any roll to
// hit. In beast form the check of the material is skipped, and a blow that lands does at least 1
// point.
it('the claws of a werewolf hurt foes that only silver can hurt, and bare hands do not', () => {
  const strikes = (transformed: boolean) => {
    const ada = testCharacter({ level: 10 });
    ada.racialOverride = { kind: 'werewolf', since: 0, fedAt: 0, transformed };
    return calculateAttackDamage(ada, foe(FOE.Vampire), { random: lucky });
  };
  expect(strikes(false)).toBe(0);
  expect(strikes(true)).toBeGreaterThan(0);
});

describe('a class bonus against a kind of foe', () => {
  // The expected bonuses equal the level: 4 at the default level, and 0 at level 0.
  const hunter = (level = 4): Entity => {
    const ada = testCharacter({ level });
    // The first list holds the groups that give a bonus, the second those that give a penalty.
    const flags = attackModifierBits([ENEMY_GROUPS.Undead, ENEMY_GROUPS.Humanoid], [ENEMY_GROUPS.Animals]);
    ada.career = { ...ada.career, attackModifierFlags: flags };
    return ada;
  };
  // Belongs to two favoured groups, as a humanoid and as undead, yet the bonus expected is 4 and
  // not 8: it counts once.
  const vampire = testCharacter({ racialOverride: { kind: 'vampire', fedAt: 0 } });
  it.each<[string, Entity | null, Entity | null, number]>([
    ['the dead', hunter(), foe(FOE.Zombie), 4],
    ['beasts', hunter(), foe(FOE.GiantRat), -4],
    ['people', hunter(), foe(FOE.Thief), 4],
    ['orcs, which are not humans', hunter(), foe(FOE.Orc), 0],
    ['imps', hunter(), foe(FOE.Imp), 0],
    ['the player', hunter(), testCharacter(), 4],
    ['a player who is a vampire', hunter(), vampire, 4],
    ['anybody at level 0', hunter(0), foe(FOE.Zombie), 0],
    ['nobody', hunter(), null, 0],
  ])('%s', (_, attacker, target, bonus) => {
    expect(bonusOrPenaltyByEnemyType(attacker, target)).toBe(bonus);
  });
});

describe('a blow', () => {
  it('has a chance to hit between 3 and 97 percent', () => {
    const [ada, rat] = [testCharacter(), foe(FOE.GiantRat)];
    ada.skills.HandToHand = 500;
    // A skill of 500 pushes the sum far above the upper limit. The Dodging of 5000 below then
    // outweighs it and tests the lower limit.
    expect(hitChance(ada, rat, side, 3).total).toBe(97);
    rat.skills.Dodging = 5000;
    expect(hitChance(ada, rat, side, 3).total).toBe(3);
    // Even at a chance of 3 percent a roll of 1 hits. The two dice show that rolls run from 1 to
    // 100, not from 0.
    expect([calculateSuccessfulHit(ada, rat, side, 3, lucky), dice100(lucky), dice100(unlucky)]).toEqual([
      true,
      1,
      100,
    ]);
  });

  it('is reduced by the armour of the part that it hits, and by a shield that covers it', () => {
    const ada = testCharacter();
    const [helm, shield] = [makeByName('Steel:Helm'), makeByName('Iron:Buckler')];
    ada.items.push(helm, shield);
    equipItem(ada, helm);
    equipItem(ada, shield);
    // At 2.5 percent per point, the helm's armour value of 8 gives 20 on the head, and the
    // buckler's 6 gives 15 on the left arm. Neither covers the chest.
    expect([0, 2, 3].map((part) => armourAt(ada, part))).toEqual([20, 15, 0]);
    // A broken item stays in its slot but no longer counts as covering, so the head drops to 0.
    helm.currentCondition = 0;
    expect(armourAt(ada, 0)).toBe(0);
  });

  it('with too soft a metal does no damage and shows a message', () => {
    const [ada, mummy] = [testCharacter(), foe(FOE.Mummy)];
    const said: string[] = [];
    const strike = (name: string) =>
      calculateAttackDamage(ada, mummy, {
        weapon: makeByName(name),
        random: lucky,
        say: (line) => said.push(line),
      });
    expect(strike('Steel:Longsword')).toBe(0);
    expect(said).toEqual([materialIneffectiveText(), expect.stringContaining('Silver')]);
    // Struck before the veto is registered, to compare with the same blow after it. Both roll the
    // minimum, so the doubling shows as a factor of exactly 2. The veto takes away the doubling,
    // not silver's power to hurt the mummy.
    const silver = strike('Silver:Longsword');
    registerSilverDoubleVeto(() => true);
    expect(silver).toBe(strike('Silver:Longsword') * 2);
  });

  it('hits more often from invisibility, and is as fast with the left hand as with the right', () => {
    const [ada, rat] = [testCharacter(), foe(FOE.GiantRat)];
    // One generator serves both runs. The seed makes the counted hits the same each time the test
    // runs.
    const dice = seededRandom(1);
    const landed = (kind: 'invisibility' | 'light') => {
      let hits = 0;
      for (let blow = 0; blow < 2000; blow++) {
        // Blows train skills; reset them so that each one is the first.
        Object.assign(ada.skills, { HandToHand: 15, CriticalStrike: 0 });
        // Added anew for each blow, because settling a blow reveals the attacker, whether it hits
        // or misses.
        addEffect(ada, { kind, source: 'x', name: '', magnitude: 0, minutesLeft: 9 });
        // A blow that lands does at least 1 point after armour, so damage above 0 counts hits and
        // not good rolls.
        if (calculateAttackDamage(ada, rat, { random: dice }) > 0) hits++;
        ada.activeEffects = [];
      }
      return hits / 2000;
    };
    expect(landed('invisibility') - landed('light')).toBeGreaterThan(0.1);

    const [mace, dagger] = [makeByName('Steel:Mace'), makeByName('Dagger')];
    const paces = [SLOT.RightHand, SLOT.LeftHand].map((hand) => {
      // In the first pass the mace replaces this dagger. In the second the dagger stays in the
      // right hand, and must not change the pace of the mace in the left.
      ada.equip.slots[SLOT.RightHand] = dagger;
      ada.equip.slots[hand] = mace;
      return secondsBetweenBlows(ada, mace);
    });
    expect(paces[0]).toBe(paces[1]);
  });

  it("uses up the weapon's poison, and ends the attacker's invisibility", () => {
    const [ada, rat] = [testCharacter(), foe(FOE.GiantRat)];
    const dagger = { ...makeByName('Dagger'), poison: 2 };
    addEffect(ada, { kind: 'invisibility', source: 'x', name: '', magnitude: 0, minutesLeft: 9 });
    const poisons: number[] = [];
    const onInflictPoison = (_: Entity, __: Entity, poison: number) => poisons.push(poison);
    // Both blows use the same dagger object. The first deletes its poison, so the second has none
    // to pass on and the callback hears a single 2.
    for (let times = 0; times < 2; times++) {
      calculateAttackDamage(ada, rat, { weapon: dagger, random: lucky, onInflictPoison });
    }
    expect([poisons, ada.activeEffects]).toEqual([[2], []]);
  });

  it('passes hooks, guard and shields before it wounds', () => {
    const [ada, orc] = [testCharacter(), foe(FOE.Orc)];
    const heard: number[] = [];
    registerPlayerStruckListener(({ damage }) => heard.push(damage));
    // Comes before the guard and the shield are set, so the listener hears the orc's plain minimum
    // damage.
    const damage = calculateAttackDamage(orc, ada, { random: lucky });
    setPlayerGuard({ take: (_, full) => full - 1 });
    addEffect(ada, { kind: 'shield', source: 'x', name: '', magnitude: 0.5, minutesLeft: 9 });
    const least = foeRow(FOE.Orc).damage.min;
    expect([heard, damage]).toEqual([[least], least]);
    // The guard takes 1 off 12. The shield of half a point is too small to change the whole number
    // lost, 11, but it is used up all the same.
    expect(wound(orc, ada, 12, side, 0, unlucky)).toMatchObject({ lost: 11, killed: false });
    expect(ada.activeEffects).toEqual([]);
    // The hook's result replaces the damage when the blow settles, so the 100 added here reaches
    // the caller.
    setPlayerAttackHook(({ damage: full }) => full + 100);
    expect(calculateAttackDamage(ada, orc, { random: lucky })).toBeGreaterThan(100);
  });
});

it.each([false, true])('the combat card matches the average of a thousand blows: overhaul %s', (overhaul) => {
  useCombatModules(() => overhaul);
  const [ada, orc] = [testCharacter(), foe(FOE.Orc)];
  const axe = makeByName('Steel:Battle Axe');
  axe.enchantments = [{ type: powerType('Sharp'), param: 4 }];
  ada.items.push(axe);
  equipItem(ada, axe);
  // Makes strength count: (90 - 50) / 5 adds 8 under the classic rules, and a step of 10 adds 4
  // under the overhaul, before any factor for two hands.
  ada.attributes.strength = 90;
  const { perSwing, hit, damage: shown, parts } = combatCard(ada, orc, axe);
  const { roll, strength, material, proficiency, race } = parts;
  expect(roll.max + strength + material + proficiency + race).toBe(shown.max);
  // A precision of -1 allows a difference of just under 5. The parts are rounded one by one, and
  // the total includes the critical roll, which they leave out.
  expect(hit.attack + hit.adjustments + hit.foeArmour + hit.foeDodging).toBeCloseTo(hit.total, -1);
  // The card shows damage before armour.
  const keptOff =
    struckBodyPartTable.reduce((sum, part) => sum + armourAbsorption(orc, part), 0) /
    struckBodyPartTable.length;
  const random = seededRandom(2);
  const blows = Array.from({ length: 4000 }, () =>
    calculateAttackDamage({ ...ada, isPlayer: false }, orc, { weapon: { ...axe }, random }),
  );
  // The card's value per swing already includes misses, so the ratio leaves what armour lets
  // through: 1 under the classic rules. The attacker is not the player, so no skill grows during
  // the blows, and each blow gets a fresh copy of the axe, so wear does not add up.
  expect(blows.reduce((sum, damage) => sum + damage, 0) / blows.length / perSwing).toBeCloseTo(
    1 - keptOff,
    1,
  );
});

describe('with the combat overhaul', () => {
  const armoured = () => {
    const ada = testCharacter();
    const mail = makeByName('Daedric:Cuirass');
    ada.items.push(mail);
    equipItem(ada, mail);
    return { ada, mail };
  };

  it('armour reduces damage instead of the chance to hit, and less so when it is worn down', () => {
    const { ada, mail } = armoured();
    const orc = foe(FOE.OrcWarlord);
    // Aims at the chest, where the cuirass is, and rolls the minimum, so that the armour alone
    // makes the difference between strikes.
    const strike = () => calculateAttackDamage(orc, ada, { part: 3, random: lucky });
    const chance = () => hitChance(orc, ada, side, 3);
    const [classic, full] = [chance(), strike()];
    useCombatModules(() => true);
    // The cuirass is worth 18 points, and 18 * 2.5 = 45. Under the overhaul the same 45 becomes
    // absorption instead: 45 * 1.4 = 63 percent, below the limit of 80.
    expect([classic.foeArmour, chance().foeArmour]).toEqual([-45, 0]);
    // The strike above has already worn the mail, so its condition is set back before the next
    // measurement.
    mail.currentCondition = mail.maxCondition!;
    const whole = strike();
    mail.currentCondition = mail.maxCondition! / 10;
    const battered = strike();
    expect([whole < battered, battered < full, whole > 0]).toEqual([true, true, true]);
  });

  it('a raised shield blocks as much as its material allows', () => {
    const stops = () =>
      ['Leather', 'Daedric'].map((metal) => blockedFraction(makeByName(`${metal}:Buckler`)));
    const classic = stops();
    useCombatModules(() => true);
    // The default of 0 satisfies the type checker. It would fail the lower bound of 0.5 below, so
    // it cannot hide an absent value.
    const [leather = 0, daedric] = stops();
    expect([classic, leather > 0.5 && leather < 0.7, daedric]).toEqual([[1, 1], true, 1]);
  });

  it('a weapon of too soft a material does some damage', () => {
    const [ada, mummy] = [testCharacter(), foe(FOE.Mummy)];
    const strike = () =>
      calculateAttackDamage(ada, mummy, { weapon: makeByName('Steel:Longsword'), random: lucky });
    const classic = strike();
    useCombatModules(() => true);
    // The blow does a quarter of its damage, rounded. A result of 2 still gives 1, as 0.5 rounds
    // up, while a result of 1 would give 0.
    expect([classic, strike() > 0]).toEqual([0, true]);
  });

  it('a module stays off while the one it depends on is off', () => {
    // Accepts `softMaterialRequirements`, yet the set below holds just the strength module:
    // accepting a module is not enough while what it depends on is refused.
    useCombatModules((module) => module !== 'armorHitFormulaRedone' && module !== 'equipmentDamageEnhanced');
    expect([...switches.combat]).toEqual(['fixedStrengthDamageModifier']);
    useCombatModules(() => true);
    expect(switches.combat.size).toBe(COMBAT_MODULES.length);
  });

  it('enchantments weaken as the item wears', () => {
    useCombatModules(() => true);
    const { ada, mail } = armoured();
    mail.enchantments = [{ type: powerType('Strength'), param: 20 }];
    // The mail was put on before it had the enchantment, so it is equipped again for the strength
    // to count.
    equipItem(ada, mail);
    const before = attributeOf(ada, 'strength');
    // Goes through `changeCondition`, as wear in combat does, so that the effects of worn items
    // follow the new condition.
    const set = (condition: number) =>
      changeCondition(ada, mail, () => {
        mail.currentCondition = condition;
      });
    set(mail.maxCondition! / 2);
    const worn = attributeOf(ada, 'strength');
    set(mail.maxCondition!);
    // The enchantment gives 20 on top of 50. At half condition it gives 10, and the full value
    // returns with the condition.
    expect([before, worn, attributeOf(ada, 'strength')]).toEqual([70, 60, 70]);
  });
});

it('an overridden formula is used at once', () => {
  expect(maxEncumbrance(50)).toBe(75);
  // The function imported above stays the same object and looks up the override when called, so
  // callers need not import it again.
  registerFormulaOverride('maxEncumbrance', (strength: number) => strength * 10);
  expect(maxEncumbrance(50)).toBe(500);
});

describe('a telegraphed blow', () => {
  const { TELL_MIN_WINDUP: floor, IRON_EXTRA: iron, WINDUP_ELITE: elite, WINDUP_RANK: rank } = BLOW_TUNING;
  // The base is 1 in all rows but the one for the minimum, so the expected values are the factors
  // themselves. There, 0.01 lengthened for iron is still below the floor, and the result is the
  // floor itself, with nothing added to it. In the last row a roll of 0.5 between 2 and 4 gives 3,
  // and half of that is 1.5.
  it.each<[string, number, Parameters<typeof tellWindup>[1], Parameters<typeof tellWindup>[2], number]>([
    ['varies', 1, null, { roll: 1 }, BLOW_TUNING.WINDUP_VARY[1]],
    ['does not vary if `roll` is null', 1, { rank: 0 }, { roll: null }, 1],
    ['is shorter for elite foes', 1, { elite: true, rank: 2 }, { roll: null }, elite * (1 - rank * 2)],
    ['is longer for iron blows', 1, null, { roll: null, guard: 'iron' }, 1 + iron],
    ['has a minimum length, also for iron blows', 0.01, null, { roll: null, guard: 'iron' }, floor],
    [
      'is a revenant’s own',
      1,
      { revenant: { edge: { wind: [2, 4] }, p2: { windup: 0.5 } } },
      { roll: 0.5 },
      1.5,
    ],
  ])('%s', (_, base, who, options, windup) => {
    expect(tellWindup(base, who, options)).toBeCloseTo(windup);
  });

  it('stops at walls', () => {
    // A wall one metre ahead; open in all other directions.
    const raycast = (_: Vec3, direction: Vec3) => (direction[2] > 0.9 ? 1 : Number.POSITIVE_INFINITY);
    const blow = announceBlow({ feet: [0, 0, 0], yaw: 0, collider: { raycast } }, RING_BLOW_SHAPE, 'iron');
    const strikes = (feet: Vec3) => blowStrikes(blow, feet);
    // In order: behind the wall, just before it, to the open side, and beyond the radius of the
    // blow.
    expect([strikes([0, 0, 2]), strikes([0, 0, 0.9]), strikes([2, 0, 0]), strikes([9, 0, 0])]).toEqual([
      false,
      true,
      true,
      false,
    ]);
  });

  it('has a mark that lies on the slope, and is level beside a chasm or a table', () => {
    // The ground is a height for each x. Rays that point down return the distance to it, and
    // others meet nothing.
    const slopeOn = (heightAt: (x: number) => number) => {
      const raycast = ([x, y]: Vec3, [, down]: Vec3) =>
        down < 0 ? y - heightAt(x) : Number.POSITIVE_INFINITY;
      return announceBlow({ feet: [0, 0, 0], yaw: 0, collider: { raycast } }, RING_BLOW_SHAPE, 'iron').slope;
    };
    expect(slopeOn((x) => x * 0.2)[0]).toBeCloseTo(0.2, 5);
    // Beyond one metre the ground either falls away without end or jumps up by 0.8. Neither is a
    // slope, so the mark must not tilt.
    for (const height of [Number.NEGATIVE_INFINITY, 0.8])
      expect(slopeOn((x) => (x > 1 ? height : 0))).toEqual([0, 0]);
  });

  it('reaches as far uphill as downhill', () => {
    const hillside = ([x, y]: Vec3, [east, up]: Vec3, most: number) => {
      // Distance along the ray to the plane y = 0.4x. From one metre above the origin, a ray
      // straight down gives 1 / 1 = 1, and a level ray uphill gives 1 / 0.4 = 2.5. A ray parallel
      // to the slope, or one whose hit lies behind it, counts as free.
      const away = (y - 0.4 * x) / (0.4 * east - up);
      return away > 0 && away <= most ? away : Number.POSITIVE_INFINITY;
    };
    const foe = { feet: [0, 0, 0], yaw: 0, collider: { raycast: hillside } } as const;
    // A level ray would meet the hill before 4 metres, so the full reach in each direction shows
    // that the slope itself does not count as a wall.
    for (const free of announceBlow(foe, RING_BLOW_SHAPE, 'iron').reach) expect(free).toBe(4);
  });
});
