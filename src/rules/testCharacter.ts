/**
 * A level 1 Warrior for tests, without items and with all attributes at 50 unless `changes` says otherwise.
 */

import { seededRandom } from '../core/random';
import { CLASSES } from './character/classes';
import { createCharacter } from './character/createCharacter';
import { RACES } from './character/races';
import { refreshMaxima } from './character/vitals';
import { ATTRIBUTES, type Attributes, type Entity } from './entity';
import { unequipItem } from './items/equip';

/**
 * The fixed seed feeds each call the same random sequence. `race` must be a key in RACES and
 * `className` a name in CLASSES, because the lookups assume a match.
 */
export function testCharacter(changes: Partial<Entity> = {}, race = 'breton', className = 'Warrior'): Entity {
  const entity = createCharacter(
    {
      name: 'Ada',
      gender: 'female',
      race: RACES.find(({ key }) => key === race)!,
      career: CLASSES.find(({ name }) => name === className)!,
      face: 0,
      attributes: Object.fromEntries(ATTRIBUTES.map((name) => [name, 50])) as Attributes,
    },
    seededRandom(1),
  );
  // Must run before the list is emptied, or there would be nothing left to unequip.
  for (const item of [...entity.items]) unequipItem(entity, item);
  entity.items = [];
  // Replaces whole properties, so `attributes` in `changes` must be complete. Maxima are refreshed
  // afterwards to follow from the changed values.
  Object.assign(entity, changes);
  refreshMaxima(entity);
  return entity;
}
