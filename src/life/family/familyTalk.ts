/** Dialogue of family members. */

import { t, wordingsOf } from '../../text/textManager';
import { childrenOf, type Family, type FamilyMember, memberOf } from './family';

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

export const memberName = ({ given, surname }: Pick<FamilyMember, 'given' | 'surname'>): string =>
  surname ? `${given} ${surname}` : given;

/** Relation to the player, and the set of texts that the member uses. */
function placeOf({ kind, kin, gender, minor }: FamilyMember): readonly [kind: string, role: string] {
  // The family in which an heir grew up: those who married into it are the parents.
  if (kin && kind === 'resident') return [gender === 'male' ? 'father' : 'mother', 'kin'];
  if (kin) return [gender === 'male' ? 'brother' : 'sister', minor ? 'child' : 'sibling'];
  if (kind === 'resident') return ['spouse', 'spouse'];
  return [gender === 'male' ? 'son' : 'daughter', minor ? 'child' : 'grown'];
}

/** Null if the person is not in the family. */
export function familyTalk(family: Family, id: string, day: number): FamilyTalk | null {
  const person = memberOf(family, id);
  if (!person || person.kind === 'player') return null;
  const [kind, role] = placeOf(person);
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
    is: t(`family.is.${kind}`),
    name: memberName(person),
    lines: [told('line'), ...(role === 'spouse' ? [t('family.line.children', { n: children })] : [])],
    refusal: t(`family.refusal.${role}`, { name: person.given }),
  };
}
