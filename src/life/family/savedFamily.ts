/** Save schema of the family. */

import * as v from 'valibot';
import { PERSON_LOOKS } from '../../core/codes/people';
import { GENDERS, RACE_KEYS } from '../../core/codes/races';
import { amount, count, moment, text } from '../../core/schema';
import { JOBS } from '../towns/residents';
import { type FamilyMember, isFormerPlayer, PLAYER_ID } from './family';

/**
 * Fields with `optional` are filled with their default when missing, while `exactOptional` ones
 * stay absent, so `withRelations` can tell that a relation was never saved.
 */
export const MEMBER = v.object({
  id: text(40),
  kind: v.picklist(['player', 'resident', 'child']),
  given: text(40),
  surname: v.optional(text(40), ''),
  marriedName: v.exactOptional(text(40)),
  gender: v.optional(v.picklist(GENDERS), 'male'),
  look: v.picklist(PERSON_LOOKS),
  coat: v.optional(v.number(), 0),
  race: v.exactOptional(v.picklist(RACE_KEYS)),
  job: v.exactOptional(v.picklist(JOBS)),
  work: v.exactOptional(v.object({ town: v.number(), building: v.number() })),
  born: v.optional(moment('days'), 0),
  home: v.nullable(v.object({ town: v.number(), door: v.number() })),
  visits: v.exactOptional(v.nullable(v.object({ town: v.number(), door: v.number() }))),
  childDay: v.exactOptional(moment('days')),
  parent: v.exactOptional(text(40)),
  partner: v.exactOptional(text(40)),
  retired: v.exactOptional(v.boolean()),
  minor: v.exactOptional(v.boolean()),
  /** Written by earlier versions for an heir's relatives, in place of `parent` and `partner`. */
  kin: v.exactOptional(v.boolean()),
  movedIn: v.exactOptional(v.boolean()),
  died: v.exactOptional(moment('days')),
});

/** Adds parents and partners to a family that was saved without them. */
export function withRelations(members: readonly v.InferOutput<typeof MEMBER>[]): FamilyMember[] {
  // The player comes first, then former players by descending id, so whoever follows a person in
  // this list counts as their parent. With former players A and B in that order, the player gets
  // parent A, A gets parent B, and B gets none.
  const line = [
    PLAYER_ID,
    ...members
      .map(({ id }) => id)
      .filter(isFormerPlayer)
      .sort()
      .reverse(),
  ];
  // `kin` is used here only to find a relation, and is left out of each returned member.
  return members.map(({ kin, ...member }) => {
    const { id, kind, died, parent, partner } = member;
    // One known relation is enough to leave a member as saved.
    if (parent !== undefined || partner !== undefined) return member;
    if (kind === 'player' || isFormerPlayer(id)) {
      const before = line[line.indexOf(id) + 1];
      // A former player without a day of death must have retired.
      const retired = kind !== 'player' && died === undefined;
      return { ...member, ...(before ? { parent: before } : {}), ...(retired ? { retired } : {}) };
    }
    // Relatives marked `kin` belong to the latest former player, or to the player if there is
    // none.
    const nearest = (kin && line[1]) || PLAYER_ID;
    return { ...member, ...(kind === 'child' ? { parent: nearest } : { partner: nearest }) };
  });
}

/**
 * `wedding` must be present, as a day or null; `favour` and `asked` fall back to 0.
 */
export const BOND = v.object({
  with: text(40),
  name: v.optional(text(80), ''),
  stage: v.picklist(['courting', 'betrothed', 'wed']),
  favour: v.optional(amount(1000), 0),
  outings: v.exactOptional(count(10_000)),
  asked: v.optional(moment('days'), 0),
  wedding: v.nullable(moment('days')),
});
