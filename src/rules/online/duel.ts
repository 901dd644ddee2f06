/** Duels between players: the values that each side sends, and the conditions for a duel. */

import { intUpTo, isRecord, plainText, type UnknownRecord } from '../../core/loose';
import { attributeOf, skillOf } from '../character/attributes';
import { CLASSES } from '../character/classes';
import { createCharacter } from '../character/createCharacter';
import { RACES, raceOf } from '../character/races';
import { ATTRIBUTES, type Attributes, byName, type Entity, SKILLS, type Skill } from '../entity';

/** Metres between two players who agree on a duel, and from its place to where they may fight. */
export const DUEL_REACH_M = 10;
export const DUEL_GROUND_M = 60;

/** The values that decide a blow. */
export interface DuelSheet {
  readonly race: string;
  readonly gender: Entity['gender'];
  readonly career: string;
  /** Not known by the name, if the class is of the player's own making. */
  readonly expertIn?: readonly Skill[];
  readonly level: number;
  readonly attributes: Attributes;
  readonly skills: Readonly<Record<Skill, number>>;
}

const [BEST_ATTRIBUTE, BEST_SKILL, HIGHEST_LEVEL] = [200, 200, 100];

/** With all effects: the other game does not know of potions, worn powers or a vampire's strength. */
export function sheetOf(player: Entity): DuelSheet {
  const { race, gender, career, level } = player;
  const sent = (value: number, most: number) => Math.min(most, Math.round(value));
  return {
    race,
    gender,
    career: career.name,
    expertIn: career.expertIn,
    level,
    attributes: byName(ATTRIBUTES, (attribute) => sent(attributeOf(player, attribute), BEST_ATTRIBUTE)),
    skills: byName(SKILLS, (skill) => sent(skillOf(player, skill), BEST_SKILL)),
  };
}

function figures<Name extends string>(
  names: readonly Name[],
  raw: unknown,
  most: number,
  usual: number,
): Record<Name, number> {
  const given: UnknownRecord = isRecord(raw) ? raw : {};
  return byName(names, (name) => intUpTo(given[name], most) ?? usual);
}

/**
 * Creates a character for the combat rules from the other side's values. Impossible values are replaced by average
 * ones.
 */
export function duellist(name: string, raw: unknown): Entity {
  const sheet: UnknownRecord = isRecord(raw) ? raw : {};
  const attributes = figures(ATTRIBUTES, sheet['attributes'], BEST_ATTRIBUTE, 50);
  const career = CLASSES.find((known) => known.name === sheet['career']) ?? CLASSES[0]!;
  const { expertIn } = sheet;
  const entity = createCharacter(
    {
      name,
      gender: sheet['gender'] === 'female' ? 'female' : 'male',
      race: raceOf({ race: plainText(sheet['race'], 40) }) ?? RACES[0]!,
      career: Array.isArray(expertIn)
        ? { ...career, expertIn: SKILLS.filter((skill) => expertIn.includes(skill)) }
        : career,
      face: 0,
      attributes,
    },
    () => 0,
  );
  return Object.assign(entity, {
    isPlayer: false,
    level: Math.max(1, intUpTo(sheet['level'], HIGHEST_LEVEL) ?? 1),
    attributes,
    skills: figures(SKILLS, sheet['skills'], BEST_SKILL, 20),
  });
}

/** The reason why no duel can begin now, as the end of a text key; null if one can. */
export function duelHindrance(place: {
  readonly outdoors: boolean;
  readonly distance: number;
  readonly busy: boolean;
}): 'outdoors' | 'far' | 'notNow' | null {
  if (!place.outdoors) return 'outdoors';
  if (place.distance > DUEL_REACH_M) return 'far';
  return place.busy ? 'notNow' : null;
}
