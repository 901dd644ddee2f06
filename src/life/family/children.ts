/** Children come to a wedded couple, some moons apart. */

import type { RandomSource } from '../../core/random';
import { drawName } from '../../rules/character/names';
import { childrenOf, type Family, type FamilyMember, partnerOf } from './family';

/** Game days between two chances. */
const PERIOD = 30;
const MOST = 6;
const CHANCE = 0.25;

export interface ChildRoll {
  readonly day: number;
  readonly rng: RandomSource;
  /** Where a child would be at home. */
  readonly at: FamilyMember['home'];
  readonly settings: { readonly race: string };
}

/** One chance at most, however many moons have passed since the last. */
export function rollChild(family: Family, person: FamilyMember, roll: ChildRoll): FamilyMember | null {
  const { day, rng } = roll;
  const partner = partnerOf(family, person);
  if (!partner || person.minor) return null;
  if (person.childDay === undefined) {
    person.childDay = day;
    return null;
  }
  const periods = Math.floor((day - person.childDay) / PERIOD);
  if (periods < 1) return null;
  person.childDay += periods * PERIOD;
  if (childrenOf(family).length >= MOST || rng() >= CHANCE) return null;
  const child = newChild(family, person, roll);
  family.members.push(child);
  return child;
}

/** Game days from a cradle to a life of one's own: a tale cannot wait for sixteen winters. */
const GROWN_AFTER = 360;
const GROWN_LOOKS = {
  male: ['northManA', 'northManB'],
  female: ['northWomanA', 'northWomanB'],
} as const;

/** Those who are children no longer, as of today. */
export function growUp(family: Family, day: number): readonly FamilyMember[] {
  const grown = family.members.filter(({ minor, born }) => minor && day - born >= GROWN_AFTER);
  for (const child of grown) {
    child.minor = false;
    child.look = GROWN_LOOKS[child.gender][child.born % 2]!;
  }
  return grown;
}

/** No two of a house are ever called by one number, whoever has left it. */
const nextNumber = ({ members }: Family): number =>
  1 + Math.max(...members.map(({ id, kind }) => (kind === 'child' ? Number(id.replace(/\D/g, '')) : 1)));

function newChild(
  family: Family,
  { surname }: FamilyMember,
  { day, rng, at, settings }: ChildRoll,
): FamilyMember {
  const gender = rng() < 0.5 ? 'male' : 'female';
  const [given = ''] = drawName(settings.race, gender, rng).split(' ');
  return {
    id: `child${nextNumber(family)}`,
    kind: 'child',
    given,
    surname,
    gender,
    look: gender === 'male' ? 'boy' : 'girl',
    coat: 0,
    born: day,
    home: at,
    minor: true,
  };
}
