/** What changes for a character that comes from a game of its own into the shared world, and is put back on the way home. */

import { isRecord, recordOf, recordsOf, textOf } from '../../core/loose';
import type { Json } from '../../core/saveSection';
import { switchToRareziLeveling } from '../character/levelling';
import type { Entity } from '../entity';
import { FIRMAMENT } from './firmamentBook';

type Sections = { readonly [section: string]: Json };

export interface Customs {
  /** It rises by the levels of all from now on. */
  readonly levelling: boolean;
  /** Where it has houses, which no bank of the shared world buys back. */
  readonly houses: readonly string[];
}

const homesOf = (sections: Sections) => recordsOf(recordOf(sections['holdings'])['homes']);

/** Changes the sections, which are the caller's own copy. */
export function passCustoms(sections: Sections): Customs {
  const { character } = sections;
  const homes = homesOf(sections);
  for (const home of homes) Object.assign(home, { crossed: true });
  return {
    levelling: isRecord(character) && switchToRareziLeveling(character as Partial<Entity>),
    houses: homes.map((home) => textOf(home['location'])),
  };
}

export function leaveCustoms(sections: Sections): void {
  for (const home of homesOf(sections)) Object.assign(home, { crossed: false });
  // The stars stay with the realm.
  const { character } = sections;
  if (!isRecord(character) || !Array.isArray(character['activeEffects'])) return;
  const effects = recordsOf(character['activeEffects']).filter(({ source }) => source !== FIRMAMENT);
  Object.assign(character, { activeEffects: effects });
}
