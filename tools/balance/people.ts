/** Creates characters and levels them up as a sensible player would. */

import { pick, type RandomSource } from '../../src/core/random';
import type { PlayerClass } from '../../src/rules/character/classes';
import { createCharacter } from '../../src/rules/character/createCharacter';
import { raiseAttribute, takeLevel } from '../../src/rules/character/levelling';
import { raiseSkill } from '../../src/rules/character/practise';
import { RACES } from '../../src/rules/character/races';
import { refreshMaxima } from '../../src/rules/character/vitals';
import { ATTRIBUTES, type Attribute, type Attributes, type Entity } from '../../src/rules/entity';

/** Attributes to raise for each family of classes, most important first. */
const WANTED: Readonly<Record<PlayerClass['family'], readonly Attribute[]>> = {
  warrior: ['strength', 'endurance', 'agility', 'speed'],
  mage: ['intelligence', 'willpower', 'endurance', 'speed'],
  thief: ['agility', 'speed', 'strength', 'endurance'],
};

/**
 * Draws from the random source in a fixed order (race, attributes, gender, then the creation
 * itself), so reordering these steps gives other people for the same seed.
 */
export function makePerson(career: PlayerClass, random: RandomSource): Entity {
  const race = pick(
    random,
    RACES.filter(({ kind }) => kind === 'humanoid'),
  );
  // Class and race values add up, plus a whole number from 0 to 10: a draw of 0.5 gives floor(5.5)
  // = 5.
  const attributes = Object.fromEntries(
    ATTRIBUTES.map((name) => [name, career.attributes[name] + race[name] + Math.floor(random() * 11)]),
  ) as Attributes;
  return createCharacter(
    { name: career.name, gender: random() < 0.5 ? 'male' : 'female', race, career, face: 0, attributes },
    random,
  );
}

/**
 * Takes all levels that are due, and spends the points of each before asking for the next. The
 * career must be a player class, since its family selects the attributes.
 */
export function levelUp(entity: Entity, random: RandomSource): void {
  const wanted = WANTED[(entity.career as PlayerClass).family];
  while (takeLevel(entity, random)) {
    // Goes round the wanted list: the fifth turn of a warrior is strength again. The limit of 50
    // turns ends the loop even if points cannot be spent.
    for (let turn = 0; (entity.levelRollUp ?? 0) > 0 && turn < 50; turn++) {
      raiseAttribute(entity, wanted[turn % wanted.length] ?? 'luck');
    }
  }
}

/** Raises the class's own skills until the character reaches a level. */
export function growTo(entity: Entity, level: number, random: RandomSource): void {
  const skills = [...entity.career.primarySkills, ...entity.career.majorSkills];
  // A character already at this level or above trains nothing, and is only restored below.
  while (entity.level < level) {
    raiseSkill(entity, pick(random, skills));
    levelUp(entity, random);
  }
  // The maxima come first, or health and magicka would be filled to outdated ones.
  refreshMaxima(entity);
  entity.health = entity.maxHealth;
  entity.magicka = entity.maxMagicka;
}
