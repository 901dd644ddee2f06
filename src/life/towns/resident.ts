/** Who somebody in a town is: name, people and looks, the same at every meeting. */

import { genderOfLook, lookOfPicture, type PersonLook, WALKERS } from '../../core/codes/people';
import { CLIMATE, type Climate } from '../../core/codes/places';
import type { Gender, RaceKey } from '../../core/codes/races';
import { seededRandom } from '../../core/random';
import { drawName } from '../../rules/character/names';
import { coatOf, uncoated } from './coats';

export interface Person {
  readonly name: string;
  readonly gender: Gender;
  readonly race: RaceKey;
  readonly look: PersonLook;
  /** The colours that the figure and the portrait have. */
  readonly coat: number;
}

const SOUTHERN: readonly Climate[] = [CLIMATE.Desert, CLIMATE.Badlands, CLIMATE.Jungle, CLIMATE.Steppe];
export const isSouthern = (climate: Climate): boolean => SOUTHERN.includes(climate);

/** Some figures are painted as southerners already. */
const paintedDark = (look: PersonLook): boolean => look === 'dancerWoman' || look.startsWith('south');

/** Whoever has a look of their own wears it everywhere; the others are told apart by their colours. */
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
  const race = isSouthern(climate) ? 'alikri' : 'breton';
  return { look, coat, gender, race, name: drawName(race, gender, seededRandom(nameSeed * 31 + 7)) };
}
