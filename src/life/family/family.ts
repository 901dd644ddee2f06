/** The player's family: whom they court or have wed, and the children of the house. */

import type { PersonLook } from '../../core/codes/people';
import type { Gender } from '../../core/codes/races';

export interface FamilyMember {
  readonly id: string;
  /** A resident of a town who married into the family, or a child born into it. */
  readonly kind: 'player' | 'resident' | 'child';
  readonly given: string;
  readonly surname: string;
  readonly gender: Gender;
  look: PersonLook;
  readonly coat: number;
  /** Game day; 0 for those who were grown when they came into the family. */
  readonly born: number;
  /** The door they live behind, and the town's map number. */
  home: { readonly town: number; readonly door: number } | null;
  /** Has left the old home for the player's house. */
  movedIn?: boolean;
  /** The day on which the family heard that they were dead. */
  died?: number;
  /** The day on which this person's present child period began. */
  childDay?: number;
  minor?: boolean;
  /** Of the house that an heir was born into: a parent, a brother or a sister. */
  kin?: boolean;
}

export interface Bond {
  /** The member that it binds the player to, by the id that residents have in their town. */
  readonly with: string;
  readonly name: string;
  stage: 'courting' | 'betrothed' | 'wed';
  favour: number;
  /** The last day on which one of them asked the other something that matters. */
  asked: number;
  /** When they are wed, or were. */
  wedding: number | null;
}

export interface Family {
  readonly members: FamilyMember[];
  bond: Bond | null;
  /** Whom the player has courted besides: nobody forgets what they felt. */
  readonly others: Bond[];
}

export const PLAYER_ID = 'player';

export const memberOf = ({ members }: Family, id: string): FamilyMember | null =>
  members.find((member) => member.id === id) ?? null;

export function partnerOf(family: Family, { id }: Pick<FamilyMember, 'id'>): FamilyMember | null {
  const { bond } = family;
  if (bond?.stage !== 'wed') return null;
  if (id === PLAYER_ID) return memberOf(family, bond.with);
  return id === bond.with ? memberOf(family, PLAYER_ID) : null;
}

/** The player turns to somebody; whoever was courted until now keeps their favour. */
export function turnTo(family: Family, bond: Bond): void {
  const { others } = family;
  const at = others.indexOf(bond);
  if (at >= 0) others.splice(at, 1);
  if (family.bond && family.bond !== bond) others.push(family.bond);
  family.bond = bond;
}

/** Two who were wed go their own ways; the children stay the children of both. */
export function partWays(family: Family): void {
  const { bond, members } = family;
  const at = members.findIndex(({ id }) => id === bond?.with);
  if (at >= 0) members.splice(at, 1);
  family.bond = null;
}

export const childrenOf = ({ members }: Family): FamilyMember[] =>
  members.filter(({ kind, kin }) => kind === 'child' && !kin);
