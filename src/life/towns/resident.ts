/** Name, race and look of a person in a town, always the same for the same seed. */

import { genderOfLook, lookOfPicture, PERSON_LOOKS, type PersonLook, WALKERS } from '../../core/codes/people';
import { CLIMATE, type Climate } from '../../core/codes/places';
import type { Gender, RaceKey } from '../../core/codes/races';
import { PORTRAITS_ARCHIVE } from '../../core/codes/textures';
import { seededRandom } from '../../core/random';
import { drawName } from '../../rules/character/names';
import { coatOf, uncoated } from './coats';

export interface Person {
  readonly name: string;
  readonly gender: Gender;
  readonly race: RaceKey;
  readonly look: PersonLook;
  /** Number of the colours of figure and portrait. */
  readonly coat: number;
}

const SOUTHERN: readonly Climate[] = [CLIMATE.Desert, CLIMATE.Badlands, CLIMATE.Jungle, CLIMATE.Steppe];
export const isSouthern = (climate: Climate): boolean => SOUTHERN.includes(climate);

/** The people who live in most houses of a climate. */
export const peopleOf = (climate: Climate): RaceKey => (isSouthern(climate) ? 'alikri' : 'breton');

/** Some figures are drawn with dark skin already. */
const paintedDark = (look: PersonLook): boolean => look === 'dancerWoman' || look.startsWith('south');

/** Unique figures keep their clothes; townsfolk who share a figure differ by colour. */
export function coatFor(look: PersonLook, cloth: number, climate: Climate): number {
  const isOneOfMany = look === 'boy' || look === 'girl' || WALKERS.some((walker) => walker === look);
  return coatOf(isOneOfMany ? cloth : 0, isSouthern(climate) && !paintedDark(look));
}

export function residentOf(
  picture: { readonly archive: number; readonly record: number },
  nameSeed: number,
  climate: Climate,
): Person {
  const { archive, coat } = uncoated(picture.archive);
  const look = lookOfPicture(archive, picture.record) ?? 'servantMan';
  const gender = genderOfLook(look);
  const race = peopleOf(climate);
  return { look, coat, gender, race, name: drawName(race, gender, seededRandom(nameSeed * 31 + 7)) };
}

/** A picture of the data folder, in the colours of a coat. */
export interface Portrait {
  readonly archive: number;
  readonly record: number;
  readonly coat?: number;
}

export const portraitOf = ({ look, coat }: Pick<Person, 'look' | 'coat'>): Portrait => ({
  archive: PORTRAITS_ARCHIVE,
  record: PERSON_LOOKS.indexOf(look),
  coat,
});

/** The face of somebody in a scene. Orcs and the undead have no portrait, so their figure is shown. */
export function faceOf({ archive, record }: Portrait, person: Pick<Person, 'look' | 'coat'>): Portrait {
  const isPerson = lookOfPicture(uncoated(archive).archive, record) !== null;
  return isPerson ? portraitOf(person) : { archive, record };
}
