/** People's textures, in the order of their records and archives. */

import { GUARD_ARCHIVE, PEOPLE_ARCHIVE, PEOPLE_FIGURES_ARCHIVE, WALKERS_ARCHIVE } from './textures';

/** People at their workplace; a man and a woman where both make sense. */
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
  'castawayWoman',
] as const;
/** Townsfolk who walk in the streets. Each has a figure archive. */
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

/** Everybody with a portrait, in the order of the portrait records. */
export const PERSON_LOOKS = [...PEOPLE, ...WALKERS, 'guard'] as const;
export type PersonLook = (typeof PERSON_LOOKS)[number];

/** The archive of a person's figure, drawn from all sides. */
export function figureArchive(look: PersonLook): number {
  const place = PERSON_LOOKS.indexOf(look);
  if (look === 'guard') return GUARD_ARCHIVE;
  return place < PEOPLE.length ? PEOPLE_FIGURES_ARCHIVE + place : WALKERS_ARCHIVE + place - PEOPLE.length;
}

/** The person that a texture of the data folder shows, or null if it shows no townsperson. */
export function lookOfPicture(archive: number, record: number): PersonLook | null {
  if (archive === PEOPLE_ARCHIVE) return PEOPLE[record] ?? null;
  if (archive === GUARD_ARCHIVE) return 'guard';
  return PEOPLE[archive - PEOPLE_FIGURES_ARCHIVE] ?? WALKERS[archive - WALKERS_ARCHIVE] ?? null;
}

const FEMALE = /Woman|queen|witch|girl/;
export const genderOfLook = (look: PersonLook): 'male' | 'female' => (FEMALE.test(look) ? 'female' : 'male');
