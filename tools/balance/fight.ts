/** Simulates a fight without rendering. The same seed gives the same course. */

import { type RandomSource, seededRandom } from '../../src/core/random';
import { isAffected, skillOf } from '../../src/rules/character/attributes';
import { isDead } from '../../src/rules/character/vitals';
import { calculateAttackDamage, isMaterialTooWeak } from '../../src/rules/combat/damageRules';
import { weaponSkillOf } from '../../src/rules/combat/hitRules';
import { foeSecondsBetweenBlows, secondsBetweenBlows } from '../../src/rules/combat/tempo';
import { wound } from '../../src/rules/combat/wound';
import { type Entity, RANGE, type SpellRecord } from '../../src/rules/entity';
import { foeRow } from '../../src/rules/foes/foeTable';
import { isArrow } from '../../src/rules/items/condition';
import { equipItem, unequipItem, wearRefusal } from '../../src/rules/items/equip';
import { SLOT } from '../../src/rules/items/equipSlots';
import { takeFromList } from '../../src/rules/items/stacks';
import { isBow, weaponKind } from '../../src/rules/items/weapons';
import { passMinutes } from '../../src/rules/magic/activeEffects';
import { applySpell, castRefusal, payForSpell } from '../../src/rules/magic/cast';
import { EFFECTS, subjectOf } from '../../src/rules/magic/effects';
import { drink, drinkable } from '../../src/rules/magic/potions';

/** Game minutes per second of the fight. */
const MINUTES_PER_SECOND = 0.2;
/** Distance in metres at which the fight begins. */
const START_DISTANCE_M = 10;
const SECONDS_TO_CAST = 1.6;
const SECONDS_TO_DRINK = 1;
/** After this many seconds the fight ends without a winner. */
const MAX_SECONDS = 240;
/** Below this fraction of health the player heals instead of attacking. */
const HEAL_BELOW = 0.45;

/**
 * One turn adds one line to the log, with the health of both fighters after it. The seconds are
 * those of the fight's own clock at the last turn.
 */
export interface FightResult {
  readonly winner: 'player' | 'foe' | 'nobody';
  readonly seconds: number;
  readonly log: readonly string[];
}

/**
 * Effects of the right kind count only if they act on health, so a spell that drains something
 * else is not taken for an attack.
 */
const does = (spell: SpellRecord, key: string) =>
  spell.effects.some((effect) => EFFECTS[effect.type]?.key === key && subjectOf(effect) === 'health');

/**
 * Takes the last match in the caster's list among the spells that castRefusal allows at this
 * moment, so the choice can change from turn to turn. Undefined if none is left.
 */
function knownSpell(caster: Entity, key: string): SpellRecord | undefined {
  const able = caster.spells.filter((spell) => does(spell, key) && castRefusal(caster, spell) === null);
  return able.at(-1);
}

/**
 * Tries a spell first and a potion only if no healing spell can be cast. Zero means that nothing
 * was used and no time passed, and the caller then goes on to attack.
 */
function healSelf(player: Entity, random: RandomSource): number {
  const spell = knownSpell(player, 'heal');
  if (spell) {
    payForSpell(player, spell);
    applySpell(player, player, spell, random);
    return SECONDS_TO_CAST;
  }
  const potion = player.items.find((item) => {
    const drunk = drinkable(item);
    return drunk && does(drunk, 'heal');
  });
  if (!potion) return 0;
  drink(player, potion, random);
  return SECONDS_TO_DRINK;
}

function strike(attacker: Entity, target: Entity, random: RandomSource): number {
  const weapon = attacker.equip.slots[SLOT.RightHand] ?? null;
  const damage = calculateAttackDamage(attacker, target, { weapon, random });
  wound(attacker, target, damage, { weapon }, 0, random);
  return damage;
}

/** Whether spells do more than the weapon. */
function prefersSpells(player: Entity, foe: Entity): boolean {
  const weapon = player.equip.slots[SLOT.RightHand] ?? null;
  // The margin keeps the weapon in use when the skills are close: with a weapon skill of 35,
  // Destruction at 40 still strikes, and 41 casts.
  const better = skillOf(player, 'Destruction') > skillOf(player, weaponSkillOf(weapon)) + 5;
  return better || isMaterialTooWeak(player, foe, weapon);
}

/** Out of arrows: equips the best other weapon, or none. Returns the seconds that it takes. */
function switchWeapon(player: Entity): number {
  const blades = player.items.filter(
    (item) => weaponKind(item) && !isBow(item) && !wearRefusal(player, item),
  );
  // The dearest weapon counts as the best. Undefined if the player carries none that can be worn.
  const blade = blades.sort((a, b) => b.value - a.value)[0];
  const bow = player.equip.slots[SLOT.RightHand];
  // Without another weapon the bow must still leave the hand, or the player would come back here
  // every turn and never strike.
  if (blade) equipItem(player, blade);
  else if (bow) unequipItem(player, bow);
  return 1;
}

/** The player's next action. Returns the seconds until the following one. */
function actPlayer(player: Entity, foe: Entity, distance: number, random: RandomSource): number {
  if (player.health < player.maxHealth * HEAL_BELOW) {
    const took = healSelf(player, random);
    // With nothing to heal with, the turn is not lost: the player fights on below.
    if (took > 0) return took;
  }
  const spell = prefersSpells(player, foe) ? knownSpell(player, 'damage') : undefined;
  // A spell of shorter range waits until the foe has arrived; until then the weapon code below
  // decides.
  if (spell && (spell.rangeType >= RANGE.target || distance <= 0)) {
    payForSpell(player, spell);
    applySpell(player, foe, spell, random);
    return SECONDS_TO_CAST;
  }
  const weapon = player.equip.slots[SLOT.RightHand] ?? null;
  const arrows = isBow(weapon) ? player.items.find(isArrow) : undefined;
  if (isBow(weapon) && !arrows) return switchWeapon(player);
  // Nobody moves here. The distance shrinks with the clock in fight, so a short wait is enough
  // before looking again.
  if (!isBow(weapon) && distance > 0) return 0.25;
  // The arrow is used up before the blow is worked out, so a miss costs one too.
  if (arrows) takeFromList(player.items, arrows, 1);
  strike(player, foe, random);
  return secondsBetweenBlows(player, weapon);
}

function actFoe(foe: Entity, player: Entity, distance: number, random: RandomSource): number {
  // About a third of the turns try magic: healing below a third of health, harm otherwise. If no
  // such spell can be cast, the foe uses its weapon in the same turn.
  const spell =
    random() < 0.35 ? knownSpell(foe, foe.health < foe.maxHealth / 3 ? 'heal' : 'damage') : undefined;
  if (spell && (spell.rangeType >= RANGE.target || distance <= 0)) {
    payForSpell(foe, spell);
    applySpell(foe, does(spell, 'heal') ? foe : player, spell, random);
    return SECONDS_TO_CAST + 0.5;
  }
  if (distance > 0 && !isBow(foe.equip.slots[SLOT.RightHand])) return 0.25;
  strike(foe, player, random);
  return foeSecondsBetweenBlows(foe);
}

/**
 * Works on the two entities themselves: health, items and equipment stay changed afterwards. The
 * seed repeats a course only if both start in the same state.
 */
export function fight(player: Entity, foe: Entity, seed: number): FightResult {
  const random = seededRandom(seed);
  const log: string[] = [];
  // Seconds that the foe needs to cover the starting distance: at a speed of 4, 10 / 4 = 2.5.
  const approach = START_DISTANCE_M / foeRow(foe.careerIndex).speed;
  let time = 0;
  let playerNext = 0.3;
  let foeNext = 0.8;
  while (time < MAX_SECONDS) {
    // The clock jumps straight to the next action instead of ticking. With the first turns at 0.3
    // and 0.8, the first step is 0.3 seconds, or 0.06 game minutes.
    const now = Math.min(playerNext, foeNext);
    // Effects of both run on before anyone acts, so the check for paralysis below sees the state
    // at this moment.
    for (const entity of [player, foe]) {
      passMinutes(entity, time * MINUTES_PER_SECOND, now * MINUTES_PER_SECOND);
    }
    time = now;
    // What is left of the approach, in seconds. The turns only ask whether it is above zero.
    const distance = Math.max(0, approach - time);
    // The player goes first when both are due at once.
    const turn = playerNext <= foeNext ? player : foe;
    const held = isAffected(turn, 'paralyze');
    // A paralysed fighter loses half a second and is then checked again.
    if (turn === player) playerNext += held ? 0.5 : actPlayer(player, foe, distance, random);
    else foeNext += held ? 0.5 : actFoe(foe, player, distance, random);
    log.push(`${time.toFixed(2)} ${turn.name}: ${Math.round(player.health)} / ${Math.round(foe.health)}`);
    // The player is checked first, so if both are dead after a turn, the foe has won.
    if (isDead(player)) return { winner: 'foe', seconds: time, log };
    if (isDead(foe)) return { winner: 'player', seconds: time, log };
  }
  return { winner: 'nobody', seconds: time, log };
}
