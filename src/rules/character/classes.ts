/** The classes of the game, with their starting equipment. */

import classesSource from '../../../data/tables/classes.csv?raw';
import { type Cell, list, number, oneOf, readTable, text, whole } from '../../core/table';
import { translate } from '../../text/textManager';
import { type Career, type Entity, SKILLS } from '../entity';
import { ABILITIES, abilityBits, attackModifierBits, ENEMY_GROUPS, type EnemyGroup } from './careerBits';
import { taken } from './tolerances';

/**
 * Spelled as in the table, where a sign follows the name. Each must also be a key of
 * `ENEMY_GROUPS`.
 */
const GROUP_NAMES = ['Undead', 'Daedra', 'Animals', 'Humanoid'] as const;

/** A bonus or penalty against a group of foes: Undead+ or Animals-. */
const favour: Cell<{ readonly group: EnemyGroup; readonly good: boolean }> = (cell) => ({
  group: ENEMY_GROUPS[oneOf(GROUP_NAMES)(cell.slice(0, -1))],
  good: oneOf(['+', '-'])(cell.slice(-1)) === '+',
});

/**
 * Read once, when the module loads. Every column has its own parser. In `foes`, a cell such as
 * Undead+ is split into the name and its last character, which gives the Undead group with `good`
 * true.
 */
const rows = readTable('classes', classesSource, {
  name: text,
  family: oneOf(['warrior', 'mage', 'thief']),
  strength: whole,
  intelligence: whole,
  willpower: whole,
  agility: whole,
  endurance: whole,
  personality: whole,
  speed: whole,
  luck: whole,
  life: whole,
  magic: number,
  primary: list(oneOf(SKILLS)),
  major: list(oneOf(SKILLS)),
  minor: list(oneOf(SKILLS)),
  expert: list(oneOf(SKILLS)),
  abilities: list(oneOf(ABILITIES)),
  foes: list(favour),
  takes: list(taken),
  forbids: list(text),
  weapon: text,
  wears: list(text),
  spells: list(whole),
  about: text,
});

/**
 * Must list the same words as the `family` column parser above.
 */
export type ClassFamily = 'warrior' | 'mage' | 'thief';

/** A class that the player can choose. */
export interface PlayerClass extends Career {
  /**
   * Row number in the table, counted from 0. `setClass` picks a class by it and the character
   * stores it as `careerIndex`, so a new row in the middle shifts all later classes.
   */
  readonly index: number;
  readonly family: ClassFamily;
  readonly about: string;
  /** Name of the starting weapon. */
  readonly startingWeapon: string;
  /** Starting armour, as Leather:Cuirass. */
  readonly startingArmour: readonly string[];
  /** Ids of the starting spells. */
  readonly startingSpells: readonly number[];
}

/**
 * Other code recognises a game class by identity with an entry of this list. A copy of an entry
 * would be treated as a custom class and lose its own starting equipment and spells.
 */
export const CLASSES: readonly PlayerClass[] = rows.map((row, index) => {
  // A wrong number of skills stops the module from loading, so a faulty row cannot reach the
  // creation screens.
  if (row.primary.length !== 3 || row.major.length !== 3 || row.minor.length !== 6) {
    throw new Error(`[tables] classes: ${row.name} needs 3 primary, 3 major and 6 minor skills`);
  }
  // Splits the foes by sign: Undead+ and Animals- give Undead for `against(true)` and Animals for
  // `against(false)`.
  const against = (good: boolean) => row.foes.filter((foe) => foe.good === good).map((foe) => foe.group);
  // The freeze is shallow: the lists and attributes inside are protected only by their readonly
  // types.
  return Object.freeze({
    index,
    name: row.name,
    family: row.family,
    attributes: {
      strength: row.strength,
      intelligence: row.intelligence,
      willpower: row.willpower,
      agility: row.agility,
      endurance: row.endurance,
      personality: row.personality,
      speed: row.speed,
      luck: row.luck,
    },
    primarySkills: row.primary,
    majorSkills: row.major,
    minorSkills: row.minor,
    hitPointsPerLevel: row.life,
    abilityFlagsAndSpellPointsBitfield: abilityBits(row.abilities, row.magic),
    attackModifierFlags: attackModifierBits(against(true), against(false)),
    tolerances: Object.fromEntries(row.takes),
    expertIn: row.expert,
    forbids: row.forbids,
    about: row.about,
    startingWeapon: row.weapon,
    startingArmour: row.wears,
    startingSpells: row.spells,
  });
});

/** Translates the name of one of the game's classes; a custom class has the player's name for it. */
export const className = ({ name }: Pick<Career, 'name'>, sex: Entity['gender'] = 'male'): string =>
  CLASSES.some((known) => known.name === name) ? translate(`class.${name}.name`, name, { sex }) : name;
/**
 * The key contains the name from the table, so renaming a class there also changes its translation
 * keys.
 */
export const classAbout = ({ name, about }: PlayerClass): string => translate(`class.${name}.about`, about);
