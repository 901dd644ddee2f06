/** The player's family: the person they court or have married, and their children. */

import type { PersonLook } from '../../core/codes/people';
import type { Gender, RaceKey } from '../../core/codes/races';
import type { Job } from '../towns/residents';

export interface FamilyMember {
  readonly id: string;
  /** A resident of a town who married into the family, or a child born into it. */
  readonly kind: 'player' | 'resident' | 'child';
  readonly given: string;
  readonly surname: string;
  /** Surname of the player's house. A spouse has it from when they move in. */
  readonly marriedName?: string;
  readonly gender: Gender;
  look: PersonLook;
  readonly coat: number;
  /** Race, work and workplace of a resident who married into the family. They keep them. */
  readonly race?: RaceKey;
  readonly job?: Job;
  work?: { readonly town: number; readonly building: number };
  /** Game day; 0 if it is not known. */
  readonly born: number;
  /** Id of the parent through whom they belong to the family. */
  readonly parent?: string;
  /** Id of the member whom they married. */
  readonly partner?: string;
  /** Was the player's character, until an heir took over. */
  readonly retired?: boolean;
  /** Building of the home, and the town's map number. */
  home: { readonly town: number; readonly door: number } | null;
  /** Grown children who have a home of their own: that of their parents, where they spend some evenings. */
  visits?: FamilyMember['home'];
  /** Has moved to the player's house. */
  movedIn?: boolean;
  /** Day on which the family learnt of the death. */
  died?: number;
  /** First day of the current period for the chance of a child. */
  childDay?: number;
  minor?: boolean;
}

export interface Bond {
  /** The partner's id, which is that of the resident in their town. */
  readonly with: string;
  readonly name: string;
  stage: 'courting' | 'betrothed' | 'wed';
  favour: number;
  /** Number of outings together. */
  outings?: number;
  /** Last day with a question about courtship or marriage. */
  asked: number;
  /** Day of the wedding, planned or past. */
  wedding: number | null;
}

export interface Family {
  readonly members: FamilyMember[];
  bond: Bond | null;
  /** Others whom the player has courted. They keep their favour. */
  readonly others: Bond[];
}

export const PLAYER_ID = 'player';

/** Heirs give the id `parent1` and so on to the characters before them. */
export const isFormerPlayer = (id: string): boolean => id.startsWith('parent');

export const memberOf = ({ members }: Family, id: string): FamilyMember | null =>
  members.find((member) => member.id === id) ?? null;

/** Surname that a family gets from a member, or ''. A byname such as "the Bold" is no surname. */
export const surnameFrom = ({ surname }: Pick<FamilyMember, 'surname'>): string =>
  /^\p{Ll}/u.test(surname) ? '' : surname;

export function partnerOf(family: Family, { id }: Pick<FamilyMember, 'id'>): FamilyMember | null {
  const { bond } = family;
  if (bond?.stage !== 'wed') return null;
  if (id === PLAYER_ID) return memberOf(family, bond.with);
  return id === bond.with ? memberOf(family, PLAYER_ID) : null;
}

/** Makes this the player's current bond. The previous one is kept in `others`. */
export function setBond(family: Family, bond: Bond): void {
  const { others } = family;
  const at = others.indexOf(bond);
  if (at >= 0) others.splice(at, 1);
  if (family.bond && family.bond !== bond) others.push(family.bond);
  family.bond = bond;
}

/** Ends a marriage. The children stay in the family. */
export function divorce(family: Family): void {
  const { bond, members } = family;
  const at = members.findIndex(({ id }) => id === bond?.with);
  if (at >= 0) members.splice(at, 1);
  family.bond = null;
}

export const childrenOf = ({ members }: Family): FamilyMember[] =>
  members.filter(({ kind, parent }) => kind === 'child' && parent === PLAYER_ID);
