/** Dialogue of family members. */

import { t, wordingsOf } from '../../text/textManager';
import { GROWN_AFTER_DAYS } from './children';
import { childrenOf, type Family, type FamilyMember, memberOf } from './family';
import { type Relation, relationTo } from './relations';

export interface FamilyTalk {
  readonly person: FamilyMember;
  /** The greeting. */
  readonly word: string;
  /** Relation to the player. */
  readonly is: string;
  readonly name: string;
  readonly lines: readonly string[];
  /** Reply when asked to come along. */
  readonly refusal: string;
}

export function memberName(
  member: Pick<FamilyMember, 'given' | 'surname' | 'marriedName' | 'movedIn'>,
): string {
  const { given, marriedName, movedIn } = member;
  const surname = (movedIn && marriedName) || member.surname;
  return surname ? `${given} ${surname}` : given;
}

/** Text keys of a man's and a woman's relation to the player. */
const NAMES: Readonly<Record<Relation, readonly [male: string, female: string]>> = {
  spouse: ['spouse', 'spouse'],
  child: ['son', 'daughter'],
  parent: ['father', 'mother'],
  grandparent: ['grandfather', 'grandmother'],
  sibling: ['brother', 'sister'],
  uncle: ['uncle', 'aunt'],
  nephew: ['nephew', 'niece'],
  cousin: ['cousin', 'cousin'],
  relative: ['relative', 'relative'],
};

/** Game days after which a parent speaks as an old person: four times as many as a child needs to grow up. */
const ELDER_AFTER_DAYS = 4 * GROWN_AFTER_DAYS;

/** The set of texts that a member uses. */
function roleOf(relation: Relation, { minor, born, retired }: FamilyMember, day: number): string {
  if (minor) return 'child';
  if (relation === 'spouse' || relation === 'sibling') return relation;
  if (relation === 'child') return 'grown';
  if (relation === 'grandparent' || (born !== 0 && day - born >= ELDER_AFTER_DAYS)) return 'elder';
  if (retired) return 'retired';
  return relation === 'parent' ? 'kin' : 'relative';
}

/** Null if the person is not in the family. */
export function familyTalk(family: Family, id: string, day: number): FamilyTalk | null {
  const person = memberOf(family, id);
  if (!person || person.kind === 'player') return null;
  const relation = relationTo(family, person);
  const role = roleOf(relation, person, day);
  const children = childrenOf(family).length;
  // Members of a family say different things on the same day.
  const turn = day + [...id].reduce((sum, letter) => sum + letter.charCodeAt(0), 0);
  const told = (what: string) => {
    const lines = wordingsOf(`family.${what}.${role}`);
    return t(lines[turn % lines.length] ?? '');
  };
  return {
    person,
    word: told('word'),
    is: t(`family.is.${NAMES[relation][person.gender === 'male' ? 0 : 1]}`),
    name: memberName(person),
    lines: [told('line'), ...(role === 'spouse' ? [t('family.line.children', { n: children })] : [])],
    refusal: t(`family.refusal.${person.retired ? 'retired' : role}`, { name: person.given }),
  };
}
