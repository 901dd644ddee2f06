/** Changes to a character that comes into the shared world, and back when it leaves. */

import { isRecord, recordOf, recordsOf, textOf } from '../../core/loose';
import type { Json } from '../../core/saveSection';
import { switchToRareziLeveling } from '../character/levelling';
import type { Entity } from '../entity';
import { FIRMAMENT } from './firmamentBook';

type Sections = { readonly [section: string]: Json };

export interface Customs {
  /** It now uses the shared world's levelling rules. */
  readonly levelling: boolean;
  /** Places of its houses. Banks of the shared world do not buy these back. */
  readonly houses: readonly string[];
}

const homesOf = (sections: Sections) => recordsOf(recordOf(sections['holdings'])['homes']);

/** Changes the sections in place: pass a copy. */
export function convertForShared(sections: Sections): Customs {
  const { character } = sections;
  const homes = homesOf(sections);
  for (const home of homes) Object.assign(home, { crossed: true });
  return {
    levelling: isRecord(character) && switchToRareziLeveling(character as Partial<Entity>),
    houses: homes.map((home) => textOf(home['location'])),
  };
}

export function convertForOwn(sections: Sections): void {
  for (const home of homesOf(sections)) Object.assign(home, { crossed: false });
  // Stars of the Firmament only work in the shared world.
  const { character } = sections;
  if (!isRecord(character) || !Array.isArray(character['activeEffects'])) return;
  const effects = recordsOf(character['activeEffects']).filter(({ source }) => source !== FIRMAMENT);
  Object.assign(character, { activeEffects: effects });
}
