/** Makes foes from their table rows: attributes, weapon, spells. */

import { FIRST_HUMAN_FOE, FOE, isHumanFoe, isWomanFoe } from '../../core/codes/foes';
import { type RandomSource, rollBetween } from '../../core/random';
import { CLASSES } from '../character/classes';
import { noSkills } from '../character/skills';
import { formula } from '../combat/registry';
import { ATTRIBUTES, byName, type Career, type Entity, SKILLS } from '../entity';
import { drawMaterial } from '../items/drawMaterial';
import { equipItem, wearRefusal } from '../items/equip';
import { SLOT_COUNT } from '../items/equipSlots';
import type { ItemRecord } from '../items/item';
import { makeArmour, makeArrows, makeWeapon } from '../items/makeItem';
import { templateNamed } from '../items/templates';
import { isBow } from '../items/weapons';
import { copySpell, type KnownSpell, spellOf } from '../magic/spells';
import { type FoeRow, foeRow } from './foeTable';

/** Fighting skill of a creature at level 0, and points per level. */
const CREATURE_SKILL = 30;
const CREATURE_SKILL_PER_LEVEL = 3;
/** The same for humans, who also have weapons and armour. */
const PERSON_SKILL = 24;
const PERSON_SKILL_PER_LEVEL = 3;
const PERSON_BASE_HEALTH = 12;
/** One or two spells that exhaust put a foe of the caster's level to sleep. */
const BASE_STAMINA = 30;
const STAMINA_PER_LEVEL = 5;
const CASTER_MAGICKA = 30;
const CASTER_MAGICKA_PER_LEVEL = 8;

/** A foe weaker than this fraction of its kind knows no spells. */
const MIN_CASTER_STRENGTH = 0.6;

/** The level for which the material of a foe's weapon is drawn. */
const foeMetalLevel = formula('foeMetalLevel', (level: number): number => level);

/** Factors on the health and size in a foe's row. */
const buildOfFoe = formula('buildOfFoe', (_id: number) => ({ health: 1, size: 1 }));

/** Weapon of a human foe. It matches the one in the sprite. */
const armsOfPerson = formula('armsOfPerson', (id: number): string | undefined => {
  return CLASSES[id - FIRST_HUMAN_FOE]?.startingWeapon;
});

/** Number of armour pieces that a human foe of a level wears. */
const piecesWorn = formula('piecesWorn', (_level: number): number => 0);
const PIECES = ['Cuirass', 'Helm', 'Greaves', 'Boots', 'Gauntlets'] as const;

/** Foes whose weapon may be poisoned, their lowest level for it, and the chance. */
const POISONERS: readonly number[] = [FOE.Nightblade, FOE.Burglar, FOE.Rogue, FOE.Thief, FOE.Assassin];
const [POISON_MIN_LEVEL, POISON_CHANCE] = [5, 0.1];
/** Poisons are numbered from 0. The drugs follow them. */
const POISON_KINDS = 8;

/** The foe's weapon; null if it fights with claws or teeth. */
export function chooseEnemyWeapon(id: number, level: number, random: RandomSource): ItemRecord | null {
  if (foeRow(id).hands !== 'weapon') return null;
  const name = armsOfPerson(id) ?? foeRow(id).wields ?? 'Dagger';
  const weapon = makeWeapon(templateNamed(name).index, drawMaterial('weapon', foeMetalLevel(level), random));
  if (POISONERS.includes(id) && level >= POISON_MIN_LEVEL && random() < POISON_CHANCE)
    weapon.poison = Math.floor(random() * POISON_KINDS);
  return weapon;
}

function creatureCareer(foe: FoeRow, level: number): Career {
  return {
    name: foe.name,
    attributes: byName(ATTRIBUTES, () => 45 + level),
    primarySkills: [],
    majorSkills: [],
    minorSkills: [],
    hitPointsPerLevel: 0,
    tolerances: Object.fromEntries(foe.takes),
    expertIn: [],
    forbids: [],
  };
}

function skillsAt(career: Career, level: number, person: boolean): Entity['skills'] {
  const trained = person
    ? PERSON_SKILL + level * PERSON_SKILL_PER_LEVEL
    : CREATURE_SKILL + level * CREATURE_SKILL_PER_LEVEL;
  const skills = noSkills();
  const known = person ? [...career.primarySkills, ...career.majorSkills, ...career.minorSkills] : SKILLS;
  for (const skill of known) skills[skill] = Math.min(100, trained);
  // Creatures dodge less than they hit, and have no Backstabbing or Critical Strike.
  if (!person) Object.assign(skills, { Dodging: level, Backstabbing: 0, CriticalStrike: 0 });
  return skills;
}

/**
 * Makes a foe of a kind. Humans get about the player's level. `grown` is a factor on the strength of its
 * kind: below 1 for young ones, above 1 for leaders.
 */
export function createFoe(
  id: number,
  playerLevel: number,
  random: RandomSource = Math.random,
  grown = 1,
): Entity {
  const foe = foeRow(id);
  const person = isHumanFoe(id);
  const level = person
    ? Math.max(1, playerLevel + rollBetween(random, -2, 1))
    : Math.max(1, Math.round(foe.level * grown));
  const build = buildOfFoe(id);
  const life = rollBetween(random, foe.health.min, foe.health.max);
  const health = Math.max(
    1,
    Math.round((person ? PERSON_BASE_HEALTH + life * level : life) * grown * build.health),
  );
  const career = (person && CLASSES[id - FIRST_HUMAN_FOE]) || creatureCareer(foe, level);
  const known = grown < MIN_CASTER_STRENGTH ? [] : foe.spells;
  const spells = known.map(spellOf).filter((spell): spell is KnownSpell => spell !== undefined);
  const magicka = spells.length > 0 ? CASTER_MAGICKA + CASTER_MAGICKA_PER_LEVEL * level : 0;
  const stamina = BASE_STAMINA + STAMINA_PER_LEVEL * level;
  const entity: Entity = {
    isPlayer: false,
    name: foe.name,
    gender: isWomanFoe(id) ? 'female' : 'male',
    race: '',
    career,
    careerIndex: id,
    ...(person ? { affinity: 'Human' } : {}),
    level,
    ...(grown === 1 ? {} : { grown }),
    ...(build.size === 1 ? {} : { stature: build.size }),
    attributes: { ...career.attributes },
    skills: skillsAt(career, level, person),
    skillUses: {},
    health,
    maxHealth: health,
    fatigue: stamina,
    maxFatigue: stamina,
    magicka,
    maxMagicka: magicka,
    activeEffects: [],
    timeToBecomeVampireOrWerebeast: 0,
    spells: spells.map(copySpell),
    items: [],
    equip: { slots: new Array<null>(SLOT_COUNT).fill(null) },
    gold: 0,
  };
  const weapon = chooseEnemyWeapon(id, level, random);
  if (weapon) {
    entity.items.push(weapon);
    equipItem(entity, weapon);
    if (isBow(weapon)) entity.items.push(makeArrows(rollBetween(random, 8, 20)));
  }
  if (person) {
    for (const name of PIECES.slice(0, piecesWorn(level))) {
      const piece = makeArmour(templateNamed(name).index, drawMaterial('armour', level, random));
      if (wearRefusal(entity, piece)) continue;
      entity.items.push(piece);
      equipItem(entity, piece);
    }
  }
  return entity;
}
