/** Reads a family back from a save, and leaves out whatever makes no sense. */

import { PERSON_LOOKS } from '../../core/codes/people';
import type { Bond, FamilyMember } from './family';

type Loose = Readonly<Record<string, unknown>>;
const recordOf = (raw: unknown): Loose =>
  typeof raw === 'object' && raw !== null && !Array.isArray(raw) ? (raw as Loose) : {};
const numberOf = (raw: unknown): number => (typeof raw === 'number' && Number.isFinite(raw) ? raw : 0);

export function readMember(raw: unknown): FamilyMember | null {
  const { id, kind, given, surname, gender, look, coat, born, home, childDay, minor } = recordOf(raw);
  const known = PERSON_LOOKS.find((one) => one === look);
  if (typeof id !== 'string' || typeof given !== 'string' || !known) return null;
  if (kind !== 'player' && kind !== 'resident' && kind !== 'child') return null;
  const { town, door } = recordOf(home);
  return {
    id,
    kind,
    given,
    surname: typeof surname === 'string' ? surname : '',
    gender: gender === 'female' ? 'female' : 'male',
    look: known,
    coat: numberOf(coat),
    born: numberOf(born),
    home: typeof town === 'number' && typeof door === 'number' ? { town, door } : null,
    ...(typeof childDay === 'number' ? { childDay } : {}),
    ...(minor === true ? { minor } : {}),
  };
}

export function readBond(raw: unknown): Bond | null {
  const { with: other, name, stage, favour, asked, wedding } = recordOf(raw);
  if (typeof other !== 'string') return null;
  if (stage !== 'courting' && stage !== 'betrothed' && stage !== 'wed') return null;
  return {
    with: other,
    name: typeof name === 'string' ? name : '',
    stage,
    favour: numberOf(favour),
    asked: numberOf(asked),
    wedding: typeof wedding === 'number' ? wedding : null,
  };
}
