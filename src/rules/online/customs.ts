/** Changes to a character that comes into the shared world, and back when it leaves. */

import { isRecord, recordOf, recordsOf, textOf } from '../../core/loose';
import type { Json } from '../../core/saveSection';
import { switchToRareziLeveling } from '../character/levelling';
import type { Entity } from '../entity';
import { clanOf } from '../magic/vampirism';
import { FIRMAMENT } from './firmamentBook';

type Sections = { readonly [section: string]: Json };

export interface Customs {
  /** It now uses the shared world's levelling rules. */
  readonly levelling: boolean;
  /** Places of its houses. Banks of the shared world do not buy these back. */
  readonly houses: readonly string[];
  /** Number of its own ships. They cannot be sold there, either. */
  readonly ships: number;
}

const homesOf = (sections: Sections) => recordsOf(recordOf(sections['holdings'])['homes']);
const boatsOf = (sections: Sections) => recordsOf(recordOf(sections['boats'])['boats']);

/** Older saves have no clan of a vampire: it follows from a time, which changes with the clock. */
function storeClan(character: Json | undefined): void {
  if (!isRecord(character) || !isRecord(character['racialOverride'])) return;
  const clan = clanOf(character as unknown as Entity);
  if (clan) Object.assign(character['racialOverride'], { clan: clan.id });
}

/** Changes the sections in place: pass a copy. */
export function convertForShared(sections: Sections): Customs {
  const { character } = sections;
  storeClan(character);
  const homes = homesOf(sections);
  const boats = boatsOf(sections);
  for (const owned of [...homes, ...boats]) Object.assign(owned, { crossed: true });
  return {
    levelling: isRecord(character) && switchToRareziLeveling(character as Partial<Entity>),
    houses: homes.map((home) => textOf(home['location'])),
    ships: boats.filter(({ due }) => typeof due !== 'number').length,
  };
}

export function convertForOwn(sections: Sections): void {
  for (const owned of [...homesOf(sections), ...boatsOf(sections)]) Object.assign(owned, { crossed: false });
  const { character } = sections;
  storeClan(character);
  // Stars of the Firmament only work in the shared world.
  if (!isRecord(character) || !Array.isArray(character['activeEffects'])) return;
  const effects = recordsOf(character['activeEffects']).filter(({ source }) => source !== FIRMAMENT);
  Object.assign(character, { activeEffects: effects });
}
