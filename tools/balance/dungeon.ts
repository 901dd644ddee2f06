/** Simulates a dungeon and the visit to town after it, played sensibly. */

import { BUILDING } from '../../src/core/codes/places';
import { type RandomSource, rollBetween, seededRandom } from '../../src/core/random';
import { practise } from '../../src/rules/character/practise';
import { MAGIC_SCHOOLS } from '../../src/rules/character/skills';
import { isDead } from '../../src/rules/character/vitals';
import { maxEncumbrance } from '../../src/rules/combat/characterValues';
import { isMaterialTooWeak } from '../../src/rules/combat/damageRules';
import type { Entity, Skill } from '../../src/rules/entity';
import { drawFoe, type EncounterPlace } from '../../src/rules/foes/encounters';
import { isArrow, repairFully } from '../../src/rules/items/condition';
import { equipItem, slotsFor, wearRefusal } from '../../src/rules/items/equip';
import { SLOT } from '../../src/rules/items/equipSlots';
import type { ItemRecord } from '../../src/rules/items/item';
import { makeArrows } from '../../src/rules/items/makeItem';
import { materialOf } from '../../src/rules/items/materials';
import { addItemToList, countOf, takeFromList } from '../../src/rules/items/stacks';
import { isBow, isShield, isTwoHanded, weaponKind } from '../../src/rules/items/weapons';
import { carriedWeight, itemWeight } from '../../src/rules/items/weight';
import { lootOfFoe, rollLoot } from '../../src/rules/loot/lootTables';
import { payForSpell } from '../../src/rules/magic/cast';
import { makePotion } from '../../src/rules/magic/potions';
import { belongsToSchool } from '../../src/rules/magic/spellCost';
import { SPELLS } from '../../src/rules/magic/spells';
import { changeCondition } from '../../src/rules/magic/wornEffects';
import { buyingPrice, learnFromTrade, sellingPrice } from '../../src/rules/shops/prices';
import {
  buySpell,
  pay,
  repairPrice,
  roomPrice,
  train,
  trainingRefusal,
} from '../../src/rules/shops/services';
import { stockShop } from '../../src/rules/shops/stock';
import { recoverHour } from '../../src/rules/survival/recovery';
import { fight } from './fight';
import { levelUp } from './people';

const SHOP_QUALITY = 8;
const MIN_FOES = 8;
const MAX_FOES = 12;
/** Foes more than this many levels above the character are avoided. */
const MAX_LEVELS_ABOVE = 4;
/** Uses of other skills in an average dungeon, about half an hour of play. */
const SKILL_USES: Readonly<Partial<Record<Skill, number>>> = {
  Running: 60,
  Jumping: 40,
  Climbing: 15,
  Stealth: 25,
  Lockpicking: 8,
  Swimming: 6,
  Pickpocket: 4,
  Streetwise: 5,
  Etiquette: 5,
};

/**
 * Tally of one dungeon, filled in while it is explored. Each room adds to either `avoided` or
 * `fights`.
 */
export interface Run {
  deaths: number;
  /** Names of the foes that killed the character. */
  readonly killers: string[];
  avoided: number;
  hoursRested: number;
  fights: number;
}

/**
 * Average damage with the material's bonus, divided by tempo: 2 to 8 damage, a bonus of 1 and a
 * tempo of 2 give (5 + 1) / 2 = 3. Items that are not weapons count by the protection of their
 * material alone, or 0 without one.
 */
const armsWorth = (item: ItemRecord) => {
  const kind = weaponKind(item);
  if (kind) return ((kind.damage.min + kind.damage.max) / 2 + (materialOf(item)?.damage ?? 0)) / kind.tempo;
  return materialOf(item)?.protection ?? 0;
};

/** A bow is only an upgrade with enough arrows, and then no other weapon is. */
const hasArrowsFor = (person: Entity, weapon: ItemRecord) => {
  // Without arrows, a copy of the weapon with a stack of 0 gives `countOf` a record to count.
  const arrows = countOf(person.items.find(isArrow) ?? { ...weapon, stackCount: 0 });
  // With 20 arrows and a bow in hand, a sword is turned down whatever its worth. With 14 the bow
  // no longer blocks it, and no other bow is accepted.
  return isBow(weapon) ? arrows >= 15 : !(isBow(person.equip.slots[SLOT.RightHand]) && arrows >= 15);
};

/** Whether an item is better than the one worn in its slot. Only weapons that the class is trained in count. */
function isBetter(person: Entity, item: ItemRecord): boolean {
  // Only the first possible slot is compared. A numeric `equipSlot` means that the item is already
  // worn.
  const [slot] = slotsFor(item);
  if (slot === undefined || typeof item.equipSlot === 'number' || wearRefusal(person, item)) return false;
  const kind = weaponKind(item);
  const trained = [...person.career.primarySkills, ...person.career.majorSkills];
  if (kind && (!trained.includes(kind.skill) || !hasArrowsFor(person, item))) return false;
  if (item.group !== 'Armor' && !kind) return false;
  const worn = person.equip.slots[slot];
  const inHand = person.equip.slots[SLOT.RightHand];
  // A shield must not push a two-handed weapon out of the hand.
  if (isShield(item) && inHand && isTwoHanded(inHand)) return false;
  // Equal worth is not better, so two equal items do not keep replacing each other.
  return !worn || armsWorth(item) > armsWorth(worn);
}

function wearBest(person: Entity): void {
  // Walks over a copy, so that changes to the pack while equipping cannot disturb the loop. Each
  // item is compared with what is worn by then, so a better one later in the pack still replaces
  // an earlier choice.
  for (const item of [...person.items]) if (isBetter(person, item)) equipItem(person, item);
}

/** Picks up what can still be carried, in the order given. */
function pickUp(person: Entity, found: readonly ItemRecord[]): void {
  // Coins skip this limit and go straight to the gold. An item that is too heavy is left behind,
  // but a lighter one after it may still fit.
  const room = maxEncumbrance(person.attributes.strength);
  for (const item of found) {
    if (item.group === 'Currency') person.gold += countOf(item);
    else if (carriedWeight(person) + itemWeight(item) <= room) addItemToList(person.items, item);
  }
}

/** Casts with the remaining magicka before a rest, to train the schools of magic. The rest restores it. */
function practiseMagic(person: Entity): void {
  const known = [...person.career.primarySkills, ...person.career.majorSkills, ...person.career.minorSkills];
  const schools = MAGIC_SCHOOLS.filter((school) => known.includes(school));
  // One spell per school, the first that the person knows. The empty list drops schools without a
  // spell.
  const spells = schools.flatMap(
    (school) => person.spells.find((spell) => belongsToSchool(spell, school)) ?? [],
  );
  // `left` counts down refusals in a row, and a paid cast sets it back to the number of spells.
  // With three spells the loop ends after three refusals running, when none can be paid any more.
  // It relies on casts using up magicka.
  for (let turn = 0, left = spells.length; left > 0; turn++) {
    const spell = spells[turn % spells.length];
    left = spell && payForSpell(person, spell) === null ? spells.length : left - 1;
  }
}

/** Rests until mostly healed. Spellcasters also rest until they have enough magicka. */
function restUntilFit(person: Entity, run: Run): void {
  const casts = person.career.primarySkills.some((skill) => MAGIC_SCHOOLS.includes(skill));
  // Zero for the others, so that magicka never keeps them resting.
  const enough = casts ? person.maxMagicka * 0.6 : 0;
  // A function, because it must be asked again after each hour. With 50 maximum health, resting
  // goes on below 40.
  const tired = () => person.health < person.maxHealth * 0.8 || person.magicka < enough;
  if (tired()) practiseMagic(person);
  // After 12 hours the next fight begins even if the person is still tired.
  for (let hours = 0; hours < 12 && tired(); hours++) {
    recoverHour(person, 0.5);
    run.hoursRested += 1;
  }
}

/** A foe that neither weapon nor spells can hurt is avoided. */
function canHurt(person: Entity, foe: Entity): boolean {
  // Having the skill is enough here; neither known spells nor magicka are looked at.
  const casts =
    person.career.primarySkills.includes('Destruction') || person.career.majorSkills.includes('Destruction');
  return casts || !isMaterialTooWeak(person, foe, person.equip.slots[SLOT.RightHand] ?? null);
}

export function exploreDungeon(person: Entity, place: EncounterPlace, seed: number): Run {
  const random = seededRandom(seed);
  const run: Run = { deaths: 0, killers: [], avoided: 0, hoursRested: 0, fights: 0 };
  const rooms = rollBetween(random, MIN_FOES, MAX_FOES);
  for (let room = 0; room < rooms; room++) {
    // The last argument is the progress through the dungeon: with 10 rooms it runs from 0 to 0.9.
    const foe = drawFoe(place, person.level, random, room / rooms);
    // At level 5 a foe of level 9 is still fought and one of level 10 is avoided. An avoided room
    // gives no loot and no rest.
    if (foe.level > person.level + MAX_LEVELS_ABOVE || !canHurt(person, foe)) {
      run.avoided += 1;
      continue;
    }
    restUntilFit(person, run);
    run.fights += 1;
    // The fight draws from its own seed, so its length does not change what the later rooms hold.
    const { winner } = fight(person, foe, Math.floor(random() * 2 ** 31));
    if (winner === 'player') pickUp(person, lootOfFoe(foe, person, random));
    if (isDead(person)) {
      // After a death the player reloads and goes on.
      run.deaths += 1;
      run.killers.push(foe.name);
      // Half health is below the limit in `restUntilFit`, so the next fight is preceded by a rest.
      person.health = person.maxHealth / 2;
    }
    // Independent of the fight's outcome. About 9% of the rooms that are not avoided hold a chest
    // and 21% a heap.
    if (random() < 0.3)
      pickUp(person, rollLoot(random() < 0.3 ? 'chest' : 'heap', { level: person.level }, random));
    wearBest(person);
    levelUp(person, random);
  }
  // Practice comes after the last room, so it cannot help in this dungeon's fights. The `levelUp`
  // below lets it count before the visit to town.
  for (const [skill, uses] of Object.entries(SKILL_USES) as [Skill, number][]) {
    for (let use = 0; use < uses; use++) practise(person, skill);
  }
  levelUp(person, random);
  return run;
}

/**
 * Whatever this does not match is sold in town. Worn items must stay, since selling takes them
 * straight out of the pack.
 */
const isKept = (item: ItemRecord) =>
  typeof item.equipSlot === 'number' ||
  isArrow(item) ||
  item.group === 'UselessItems1' ||
  item.name === 'Bandage';

function buy(person: Entity, item: ItemRecord): boolean {
  const price = buyingPrice(person, item, SHOP_QUALITY);
  // A refused payment leaves the pack as it was and teaches nothing. The caller learns of it from
  // the result.
  if (!pay(person, price)) return false;
  learnFromTrade(person, price);
  addItemToList(person.items, item);
  return true;
}

const HEALING_POTIONS = 4;
const RICH = 1000;

function stockPotions(person: Entity): void {
  const kind = person.gold > RICH ? 'trueHealing' : 'healing';
  // Potions are recognised by `message`, which is compared with the potion's key.
  const held = () =>
    countOf(person.items.find((item) => item.message === kind) ?? { ...makePotion(kind), stackCount: 0 });
  // The condition does the buying: it stops at four potions or at the first one that cannot be
  // paid.
  while (held() < HEALING_POTIONS && buy(person, makePotion(kind)));
}

/** Buys better weapons and armour that cost at most half of the gold. */
function buyBetterArms(person: Entity, random: RandomSource): void {
  // Better shops come with the level: 13 at level 10, and the limit of 20 from level 24.
  const quality = Math.min(20, SHOP_QUALITY + Math.floor(person.level / 2));
  for (const building of [BUILDING.WeaponSmith, BUILDING.Armorer]) {
    for (const item of stockShop(building, quality, random)) {
      // Reads the gold anew for each item, so every purchase lowers the limit for the next.
      if (isArrow(item) || buyingPrice(person, item, quality) > person.gold / 2) continue;
      // Worn at once, so that the next item in stock is compared with this purchase and not with
      // the old equipment.
      if (isBetter(person, item) && buy(person, item)) wearBest(person);
    }
  }
}

/** Sells, repairs, buys, trains and sleeps. */
export function visitTown(person: Entity, random: RandomSource): void {
  // `filter` makes a new list, so items can be taken out of the pack during the loop. Selling
  // comes first because its gold pays for everything below.
  for (const item of person.items.filter((candidate) => !isKept(candidate))) {
    const price = sellingPrice(person, item, SHOP_QUALITY);
    takeFromList(person.items, item);
    person.gold += price;
    learnFromTrade(person, price);
  }
  for (const item of person.items) {
    // Only worn items are repaired, and only for less than a third of the gold at that moment, so
    // the payment is covered.
    if (typeof item.equipSlot === 'number' && repairPrice(person, item, SHOP_QUALITY) < person.gold / 3) {
      pay(person, repairPrice(person, item, SHOP_QUALITY));
      changeCondition(person, item, () => repairFully(item));
    }
  }
  if (person.items.some(isBow)) buy(person, makeArrows(40));
  stockPotions(person);
  buyBetterArms(person, random);
  const schools = [...person.career.primarySkills, ...person.career.majorSkills];
  for (const spell of SPELLS) {
    // Spells are taken in table order, each for less than half of the gold left by then. Minor
    // skills do not count.
    if (schools.some((school) => belongsToSchool(spell, school)) && spell.price < person.gold / 2) {
      buySpell(person, spell, SHOP_QUALITY);
    }
  }
  for (const skill of person.career.primarySkills) {
    // The gold is checked before each lesson, so training stops once 400 or less is left. Null
    // means that nothing speaks against the lesson.
    if (person.gold > 400 && trainingRefusal(person, skill, 0, null, SHOP_QUALITY) === null)
      train(person, skill, 0, null, SHOP_QUALITY);
  }
  // The result is not used: the night's rest follows even if the room could not be paid.
  pay(person, roomPrice(person, 1, SHOP_QUALITY));
  for (let hour = 0; hour < 10; hour++) recoverHour(person);
  levelUp(person, random);
}
