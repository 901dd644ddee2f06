/** Pictures of people, in the order of their records and archives. */

import { GUARD_ARCHIVE, PEOPLE_ARCHIVE, PEOPLE_FIGURES_ARCHIVE, WALKERS_ARCHIVE } from './textures';

/** People at their place, a man and a woman of each where both make sense. */
export const PEOPLE = [
  'innkeeperMan',
  'innkeeperWoman',
  'shopkeeperMan',
  'shopkeeperWoman',
  'smithMan',
  'smithWoman',
  'alchemistMan',
  'alchemistWoman',
  'scholarMan',
  'scholarWoman',
  'bankerMan',
  'bankerWoman',
  'priestMan',
  'priestWoman',
  'mageMan',
  'mageWoman',
  'fighterMan',
  'fighterWoman',
  'nobleMan',
  'nobleWoman',
  'king',
  'queen',
  'courtierMan',
  'courtierWoman',
  'guardMan',
  'guardWoman',
  'knightMan',
  'knightWoman',
  'servantMan',
  'servantWoman',
  'bardMan',
  'bardWoman',
  'drinkerMan',
  'drinkerWoman',
  'beggarMan',
  'beggarWoman',
  'farmerMan',
  'farmerWoman',
  'sailorMan',
  'sailorWoman',
  'thiefMan',
  'thiefWoman',
  'witch',
  'assassinMan',
  'assassinWoman',
  'dancerWoman',
  'boy',
  'girl',
  'oldMan',
  'oldWoman',
] as const;
/** Townsfolk who walk about, a figure archive each. */
export const WALKERS = [
  'northManA',
  'northManB',
  'northManC',
  'northWomanA',
  'northWomanB',
  'northWomanC',
  'southManA',
  'southManB',
  'southManC',
  'southWomanA',
  'southWomanB',
  'southWomanC',
] as const;

/** Everyone who has a portrait, in its order. */
export const PERSON_LOOKS = [...PEOPLE, ...WALKERS, 'guard'] as const;
export type PersonLook = (typeof PERSON_LOOKS)[number];

/** The figure that shows somebody from all sides. */
export function figureArchive(look: PersonLook): number {
  const place = PERSON_LOOKS.indexOf(look);
  if (look === 'guard') return GUARD_ARCHIVE;
  return place < PEOPLE.length ? PEOPLE_FIGURES_ARCHIVE + place : WALKERS_ARCHIVE + place - PEOPLE.length;
}

/** Who is shown by a picture of the data folder; null for what shows no townsperson. */
export function lookOfPicture(archive: number, record: number): PersonLook | null {
  if (archive === PEOPLE_ARCHIVE) return PEOPLE[record] ?? null;
  if (archive === GUARD_ARCHIVE) return 'guard';
  return PEOPLE[archive - PEOPLE_FIGURES_ARCHIVE] ?? WALKERS[archive - WALKERS_ARCHIVE] ?? null;
}

const FEMALE = /Woman|queen|witch|girl/;
export const genderOfLook = (look: PersonLook): 'male' | 'female' => (FEMALE.test(look) ? 'female' : 'male');
