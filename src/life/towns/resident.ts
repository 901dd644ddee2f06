/** Who somebody in a town is: name, people and face, the same at every meeting. */

import { genderOfLook, PEOPLE, type PersonLook, WALKERS } from '../../core/codes/people';
import { CLIMATE, type Climate } from '../../core/codes/places';
import type { Gender, RaceKey } from '../../core/codes/races';
import { FACES_PER_KIND, PEOPLE_ARCHIVE, WALKERS_ARCHIVE } from '../../core/codes/textures';
import { seededRandom } from '../../core/random';
import { drawName } from '../../rules/character/names';

export interface Resident {
  readonly name: string;
  readonly gender: Gender;
  readonly race: RaceKey;
  readonly face: number;
  readonly look: PersonLook;
}

const SOUTHERN: readonly Climate[] = [CLIMATE.Desert, CLIMATE.Badlands, CLIMATE.Jungle, CLIMATE.Steppe];

function lookOf(archive: number, record: number): PersonLook {
  if (archive === PEOPLE_ARCHIVE) return PEOPLE[record] ?? 'servantMan';
  return WALKERS[archive - WALKERS_ARCHIVE] ?? 'guard';
}

export function residentOf(
  picture: { readonly archive: number; readonly record: number },
  nameSeed: number,
  climate: Climate,
): Resident {
  const look = lookOf(picture.archive, picture.record);
  const gender = genderOfLook(look);
  const race = SOUTHERN.includes(climate) ? 'alikri' : 'breton';
  const random = seededRandom(nameSeed * 31 + 7);
  return {
    look,
    gender,
    race,
    name: drawName(race, gender, random),
    face: Math.floor(random() * FACES_PER_KIND),
  };
}
