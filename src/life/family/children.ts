/** Children of married couples, and how they grow up. */

import { chanceOf, type RandomSource } from '../../core/random';
import { drawName } from '../../rules/character/names';
import { coatOf } from '../towns/coats';
import { childrenOf, type Family, type FamilyMember, PLAYER_ID, partnerOf, surnameFrom } from './family';

/** Game days between two chances of a child. */
const PERIOD_DAYS = 30;
const MAX_CHILDREN = 6;
const CHANCE = 0.25;
/** Least days between two births. */
const PREGNANCY_DAYS = 270;

export interface ChildRoll {
  readonly day: number;
  readonly rng: RandomSource;
  /** Home of the new child. */
  readonly at: FamilyMember['home'];
  readonly settings: { readonly race: string };
}

/** Gives at most one chance, even if several periods have passed. Returns the new child, or null. */
export function rollChild(family: Family, person: FamilyMember, roll: ChildRoll): FamilyMember | null {
  const { day, rng } = roll;
  const partner = partnerOf(family, person);
  if (!partner || person.minor) return null;
  if (person.childDay === undefined) {
    person.childDay = day;
    return null;
  }
  const periods = Math.floor((day - person.childDay) / PERIOD_DAYS);
  if (periods < 1) return null;
  person.childDay += periods * PERIOD_DAYS;
  const children = childrenOf(family);
  const isNursing = children.some(({ born }) => day - born < PREGNANCY_DAYS);
  if (isNursing || children.length >= MAX_CHILDREN || rng() >= CHANCE) return null;
  const isDark = [person, partner].some(({ race }) => race === 'alikri');
  const child = newChild(family, surnameFrom(partner) || person.surname, isDark, roll);
  family.members.push(child);
  return child;
}

/** Game days until a child is grown up. Much shorter than in reality, so that players see it. */
export const GROWN_AFTER_DAYS = 360;
const GROWN_LOOKS = {
  male: ['northManA', 'northManB'],
  female: ['northWomanA', 'northWomanB'],
} as const;

/** Game days from birth until a grown child finds work and a room of their own. */
const SETTLED_AFTER_DAYS = 540;

/** Adult children who live with their parents, and are old enough to leave. */
export const readyToLeave = ({ members }: Family, day: number): readonly FamilyMember[] =>
  members.filter(
    ({ kind, minor, died, visits, home, born }) =>
      kind === 'child' &&
      !minor &&
      died === undefined &&
      visits === undefined &&
      home !== null &&
      day - born >= SETTLED_AFTER_DAYS,
  );

/** Makes children adults if they are old enough, and returns those. */
export function growUp(family: Family, day: number): readonly FamilyMember[] {
  const grown = family.members.filter(({ minor, born }) => minor && day - born >= GROWN_AFTER_DAYS);
  for (const child of grown) {
    child.minor = false;
    child.look = GROWN_LOOKS[child.gender][traitOf(child, 2)]!;
  }
  return grown;
}

/** A number below `count` that differs between brothers and sisters, though all are born on the same day of a month. */
export const traitOf = ({ id, born }: Pick<FamilyMember, 'id' | 'born'>, count: number): number =>
  Math.floor(chanceOf(born * 31 + Number(id.replace(/\D/g, ''))) * count);

/** Unique within the family, even after members have left it. */
const nextNumber = ({ members }: Family): number =>
  1 + Math.max(...members.map(({ id, kind }) => (kind === 'child' ? Number(id.replace(/\D/g, '')) : 1)));

function newChild(
  family: Family,
  surname: string,
  isDark: boolean,
  { day, rng, at, settings }: ChildRoll,
): FamilyMember {
  const number = nextNumber(family);
  const gender = rng() < 0.5 ? 'male' : 'female';
  const taken = family.members.map((member) => member.given);
  let given = '';
  // No two members of a family have one name, unless the land has too few.
  for (let tries = 0; tries < 20 && (given === '' || taken.includes(given)); tries++)
    [given = ''] = drawName(settings.race, gender, rng).split(' ');
  return {
    id: `child${number}`,
    kind: 'child',
    given,
    surname,
    gender,
    look: gender === 'male' ? 'boy' : 'girl',
    // Brothers and sisters wear different colours.
    coat: coatOf(number, isDark),
    born: day,
    parent: PLAYER_ID,
    home: at,
    minor: true,
  };
}
