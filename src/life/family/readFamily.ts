/** Reads a family back from a save, and leaves out whatever makes no sense. */

import { PERSON_LOOKS } from '../../core/codes/people';
import { numberOf, recordOf, textOf } from '../../core/loose';
import type { Bond, FamilyMember } from './family';

/**
 * A member without a text id or given name, or with an unknown look or kind, is dropped whole.
 * Lesser faults are mended instead: a gender other than `female` becomes `male`, and a home counts
 * only if both town and door are numbers.
 */
export function readMember(raw: unknown): FamilyMember | null {
  const { id, kind, given, surname, gender, look, coat, born, home, ...later } = recordOf(raw);
  const { childDay, minor, movedIn, died, kin } = later;
  // Searching the list, rather than casting, gives `look` its proper type once it matches.
  const known = PERSON_LOOKS.find((one) => one === look);
  if (typeof id !== 'string' || typeof given !== 'string' || !known) return null;
  if (kind !== 'player' && kind !== 'resident' && kind !== 'child') return null;
  const { town, door } = recordOf(home);
  // Optional fields are spread in only when their type fits, so a bad value leaves no key behind;
  // flags must be exactly `true`.
  return {
    id,
    kind,
    given,
    surname: textOf(surname),
    gender: gender === 'female' ? 'female' : 'male',
    look: known,
    coat: numberOf(coat),
    born: numberOf(born),
    home: typeof town === 'number' && typeof door === 'number' ? { town, door } : null,
    ...(typeof childDay === 'number' ? { childDay } : {}),
    ...(minor === true ? { minor } : {}),
    ...(kin === true ? { kin } : {}),
    ...(movedIn === true ? { movedIn } : {}),
    ...(typeof died === 'number' ? { died } : {}),
  };
}

/**
 * A bond needs a partner id and a known stage; a wedding day that is not a number becomes null.
 */
export function readBond(raw: unknown): Bond | null {
  const { with: other, name, stage, favour, asked, wedding } = recordOf(raw);
  if (typeof other !== 'string') return null;
  if (stage !== 'courting' && stage !== 'betrothed' && stage !== 'wed') return null;
  return {
    with: other,
    name: textOf(name),
    stage,
    favour: numberOf(favour),
    asked: numberOf(asked),
    wedding: typeof wedding === 'number' ? wedding : null,
  };
}
