/** A default character, for screenshots, tests and starts without character creation. */

import { seededRandom } from '../../core/random';
import { CLASSES } from '../../rules/character/classes';
import { createCharacter } from '../../rules/character/createCharacter';
import { RACES } from '../../rules/character/races';
import type { Entity } from '../../rules/entity';
import { t } from '../../text/textManager';

/**
 * The random numbers start from the fixed seed 1, and class and race are the first of their lists,
 * so each call passes the same choices.
 */
export function readyCharacter(): Entity {
  const career = CLASSES[0]!;
  // The attributes are those of the class, without changes.
  return createCharacter(
    {
      name: t('world.readyName'),
      gender: 'female',
      race: RACES[0]!,
      career,
      face: 0,
      attributes: career.attributes,
    },
    seededRandom(1),
  );
}
