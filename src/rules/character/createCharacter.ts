/** Makes a character from the player's choices: skills, health, clothes, a weapon. */

import { type RandomSource, rollBetween } from '../../core/random';
import {
  ATTRIBUTES,
  type Attribute,
  type Attributes,
  type Career,
  type Entity,
  type LevelingSystem,
  type Skill,
} from '../entity';
import { equipItem, wearRefusal } from '../items/equip';
import { SLOT_COUNT } from '../items/equipSlots';
import type { ItemRecord } from '../items/item';
import { makeArrows, makeByName, makeClothing, makeItem } from '../items/makeItem';
import { addItemToList } from '../items/stacks';
import { templateNamed, templatesOf } from '../items/templates';
import { isBow } from '../items/weapons';
import { copySpell, spellOf } from '../magic/spells';
import { switches } from '../switches';
import { attributeCeiling } from './attributes';
import { applyBiography, type GatheredEffect } from './biography';
import { CLASSES, type PlayerClass } from './classes';
import { levellingFigure, levelUpSkillSum, rollLevelHealth } from './levelling';
import type { Race } from './races';
import { noSkills, type SkillTier, skillTier } from './skills';
import { refreshMaxima } from './vitals';

/** Starting value of the skills of each tier, plus up to START_CHANCE random points. */
const START: Readonly<Record<SkillTier, number>> = { primary: 28, major: 20, minor: 14, misc: 4 };
const START_CHANCE = 4;
const START_GOLD = 100;
const START_ARROWS = 40;
const MEDICAL_SUPPLIES = 3;
const START_TORCHES = 4;

/** Dice for each attribute. */
const ATTRIBUTE_DICE = 10;

/** A new character's attributes, before the player assigns points. */
export function rollAttributes(career: Career, race: Race, random: RandomSource): Attributes {
  const roll = (attribute: Attribute) =>
    career.attributes[attribute] + race[attribute] + rollBetween(random, 0, ATTRIBUTE_DICE);
  return Object.fromEntries(
    ATTRIBUTES.map((attribute) => [
      attribute,
      Math.max(10, Math.min(attributeCeiling({ race: race.key }, attribute), roll(attribute))),
    ]),
  ) as Attributes;
}

export interface CharacterChoices {
  readonly name: string;
  readonly gender: 'male' | 'female';
  readonly race: Race;
  /** One of the game's classes, or a custom one. */
  readonly career: Career;
  readonly face: number;
  readonly attributes: Attributes;
  /** Points that the player put on skills. */
  readonly skillPoints?: Partial<Record<Skill, number>>;
  readonly biography?: readonly GatheredEffect[];
  readonly backStory?: readonly string[];
  readonly levelingSystem?: LevelingSystem;
  /**
   * Whether equipment and spells depend on the class. If not, everybody gets the same few items and no
   * spells.
   */
  readonly suited?: { readonly arms: boolean; readonly spells: boolean };
}

const isPlayerClass = (career: Career): career is PlayerClass => CLASSES.some((known) => known === career);

/** Template index of a garment for a man or a woman: both have a shirt, but not the same one. */
export function clothingNamed(name: string, gender: Entity['gender']): number {
  const group = gender === 'male' ? 'MensClothing' : 'WomensClothing';
  return (templatesOf(group).find((template) => template.name === name) ?? templateNamed(name)).index;
}

const CLOTHES = {
  male: ['Linen Shirt', 'Breeches', 'Shoes'],
  female: ['Peasant Blouse', 'Breeches', 'Shoes'],
} as const;

/** Weapons for a custom class by skill. */
const PLAIN_WEAPON: Readonly<Partial<Record<Skill, string>>> = {
  ShortBlade: 'Shortsword',
  LongBlade: 'Broadsword',
  Axe: 'Hand Axe',
  BluntWeapon: 'Mace',
  Archery: 'Short Bow',
};

/** Weapon for a character whose class does not count, and the second weapon beside a bow. */
const PLAIN_ARMS = 'Dagger';

/** Names of suitable weapons, best first. */
function suitingArms(career: Career): readonly string[] {
  const { primarySkills, majorSkills, minorSkills } = career;
  const skills = [...primarySkills, ...majorSkills, ...minorSkills];
  const plain = skills.flatMap((skill) => PLAIN_WEAPON[skill] ?? []);
  return isPlayerClass(career) ? [career.startingWeapon, ...plain] : plain;
}

/** The first of these weapons that the character can wield: a giant cannot use a knife. */
export function armsFor(entity: Entity, names: readonly string[]): ItemRecord {
  const arms = [...names, PLAIN_ARMS, ...Object.values(PLAIN_WEAPON)].map(makeByName);
  return arms.find((weapon) => wearRefusal(entity, weapon) === null) ?? arms[0]!;
}

/** Spells for a custom class with magic skills: one ranged attack, and one that heals. */
const PLAIN_SPELLS = { Destruction: 101, Restoration: 64 } as const;

function firstSpells(career: Career): readonly number[] {
  if (isPlayerClass(career)) return career.startingSpells;
  const skills = [...career.primarySkills, ...career.majorSkills];
  return Object.entries(PLAIN_SPELLS).flatMap(([skill, spell]) =>
    skills.includes(skill as Skill) ? [spell] : [],
  );
}

/** Armour for a custom class: the first piece that it may wear. */
const PLAIN_ARMOUR = ['Leather:Cuirass', 'Chain:Cuirass', 'Iron:Cuirass'];

function firstArmour(entity: Entity): readonly ItemRecord[] {
  const { career } = entity;
  if (isPlayerClass(career)) return career.startingArmour.map(makeByName);
  return PLAIN_ARMOUR.map(makeByName)
    .filter((piece) => wearRefusal(entity, piece) === null)
    .slice(0, 1);
}

function dress(entity: Entity, suited: boolean, random: RandomSource): void {
  const give = (item: ItemRecord, wear: boolean) => {
    const kept = addItemToList(entity.items, item);
    if (wear) equipItem(entity, kept);
  };
  for (const name of CLOTHES[entity.gender])
    give(makeClothing(clothingNamed(name, entity.gender), random), true);
  const { career } = entity;
  for (const piece of suited ? firstArmour(entity) : []) give(piece, true);
  const weapon = armsFor(entity, suited ? suitingArms(career) : []);
  // Archers always get a bow, unless their class forbids it, and everybody gets a melee weapon.
  const bow = makeByName('Short Bow');
  const isArcher = career.primarySkills.includes('Archery') && wearRefusal(entity, bow) === null;
  if (suited && (isBow(weapon) || isArcher)) {
    give(makeArrows(START_ARROWS), false);
    give(isBow(weapon) ? armsFor(entity, []) : bow, false);
  }
  give(weapon, true);
  if (switches.bandaging) give(makeItem(templateNamed('Bandage').index, MEDICAL_SUPPLIES), false);
  if (switches.torches) give(makeItem(templateNamed('Torch').index, START_TORCHES), false);
}

function takeFromPast(entity: Entity, effects: readonly GatheredEffect[], random: RandomSource): void {
  for (const { effect } of effects) {
    if ('gold' in effect) entity.gold += effect.gold;
    else if ('spell' in effect) {
      const spell = spellOf(effect.spell);
      if (spell && !entity.spells.some((known) => known.name === spell.name))
        entity.spells.push(copySpell(spell));
    } else if ('item' in effect) {
      const template = templateNamed(effect.item.split(':').at(-1) ?? '');
      const cloth = template.group === 'MensClothing' || template.group === 'WomensClothing';
      const item = cloth
        ? makeClothing(clothingNamed(template.name, entity.gender), random)
        : makeByName(effect.item);
      addItemToList(entity.items, item);
    }
  }
}

export function createCharacter(choices: CharacterChoices, random: RandomSource = Math.random): Entity {
  const { career, race, biography = [], suited = { arms: true, spells: true } } = choices;
  const entity: Entity = {
    isPlayer: true,
    name: choices.name,
    gender: choices.gender,
    race: race.key,
    face: choices.face,
    career,
    careerIndex: isPlayerClass(career) ? career.index : -1,
    level: 1,
    attributes: { ...choices.attributes },
    skills: noSkills(),
    skillUses: {},
    levelingSystem: choices.levelingSystem ?? 'classic',
    health: 1,
    maxHealth: 1,
    fatigue: 1,
    maxFatigue: 1,
    magicka: 0,
    maxMagicka: 0,
    activeEffects: [],
    timeToBecomeVampireOrWerebeast: 0,
    spells: [],
    items: [],
    equip: { slots: new Array<null>(SLOT_COUNT).fill(null) },
    gold: START_GOLD,
    backStory: [...(choices.backStory ?? [])],
  };
  for (const skill of Object.keys(entity.skills) as Skill[]) {
    const start = START[skillTier(entity, skill)] + rollBetween(random, 0, START_CHANCE);
    entity.skills[skill] = start + (choices.skillPoints?.[skill] ?? 0);
  }
  for (const { skill, points } of race.skills) entity.skills[skill] += points;
  applyBiography(entity, biography);
  entity.spells = (suited.spells ? firstSpells(career) : []).flatMap((id) => {
    const spell = spellOf(id);
    return spell ? [copySpell(spell)] : [];
  });
  dress(entity, suited.arms, random);
  takeFromPast(entity, biography, random);
  entity.maxHealth = levellingFigure('startHealth') + rollLevelHealth(entity, () => 1 - Number.EPSILON);
  entity.health = entity.maxHealth;
  refreshMaxima(entity);
  entity.fatigue = entity.maxFatigue;
  entity.magicka = entity.maxMagicka;
  entity.currentLevelUpSkillSum = entity.startingLevelUpSkillSum = levelUpSkillSum(entity);
  entity.birthmark = Math.floor(random() * 2 ** 32);
  return entity;
}
