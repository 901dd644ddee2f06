/** How members of the family are related to the player. Follows from everybody's parent and partner. */

import { type Family, type FamilyMember, memberOf, PLAYER_ID } from './family';

export type Relation =
  'spouse' | 'child' | 'parent' | 'grandparent' | 'sibling' | 'uncle' | 'nephew' | 'cousin' | 'relative';

/** By the generations from the player up to the common ancestor, and down from there. */
const BY_BLOOD: Readonly<Record<string, Relation>> = {
  '0,1': 'child',
  '1,0': 'parent',
  '2,0': 'grandparent',
  '1,1': 'sibling',
  '2,1': 'uncle',
  '1,2': 'nephew',
  '2,2': 'cousin',
};
const BY_MARRIAGE: readonly Relation[] = ['parent', 'grandparent', 'uncle'];

/** The person, their parent, and so on. */
export function lineOf(family: Family, id: string): readonly string[] {
  const line: string[] = [];
  // A damaged save could make two people each other's parents.
  for (let next: string | undefined = id; next !== undefined && !line.includes(next); )
    next = memberOf(family, line[line.push(next) - 1]!)?.parent;
  return line;
}

function byBlood(family: Family, id: string): Relation {
  const own = lineOf(family, PLAYER_ID);
  const theirs = lineOf(family, id);
  const down = theirs.findIndex((ancestor) => own.includes(ancestor));
  return BY_BLOOD[`${own.indexOf(theirs[down] ?? '')},${down}`] ?? 'relative';
}

export function relationTo(family: Family, { id, partner }: FamilyMember): Relation {
  if (partner === undefined) return byBlood(family, id);
  if (partner === PLAYER_ID) return 'spouse';
  return BY_MARRIAGE.find((relation) => relation === byBlood(family, partner)) ?? 'relative';
}
