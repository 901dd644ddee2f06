/** Readers for the player's party and its invitations from the account service. */

import { intUpTo, plainText, recordsOf, textOf, type UnknownRecord } from '../../core/loose';
import { isPeerId } from '../../rules/online/frames';

export interface Member {
  readonly id: string;
  readonly name: string;
  readonly level: number;
}

export interface PartyState {
  readonly id: string;
  readonly leader: string;
  /** Invitation code: any player who enters it may join. */
  readonly code: string;
  readonly members: readonly Member[];
}

export interface PartyInvitation {
  readonly party: string;
  readonly inviter: string;
  readonly name: string;
}

const nameOf = ({ name }: UnknownRecord): string => plainText(name, 40).trim();

/** Null if the player is in no party. */
export function readParty(raw: UnknownRecord): PartyState | null {
  // The one value goes through recordsOf as a list, so a party that is missing or no record leaves
  // `party` undefined and ends in null below.
  const [party] = recordsOf([raw['party']]);
  if (!party || !isPeerId(party['id'])) return null;
  // A member without a valid id is left out, and the rest of the party stays. A level that intUpTo
  // gives no number for becomes 1.
  const members = recordsOf(party['members']).flatMap((member): Member[] => {
    const { id, level } = member;
    return isPeerId(id) ? [{ id, name: nameOf(member), level: intUpTo(level, 999) ?? 1 }] : [];
  });
  return { id: party['id'], leader: textOf(party['leader']), code: textOf(party['code']), members };
}

/**
 * A refused invitation becomes an empty list, which flatMap drops, so one bad entry does not cost
 * the player the others.
 */
export const readInvitations = (raw: UnknownRecord): readonly PartyInvitation[] =>
  recordsOf(raw['invitations']).flatMap((one) => readPartyInvitation(one) ?? []);

/**
 * Both ids must be valid, or the result is null; the name is no condition.
 */
export function readPartyInvitation(raw: UnknownRecord): PartyInvitation | null {
  const { party, inviter } = raw;
  return isPeerId(party) && isPeerId(inviter) ? { party, inviter, name: nameOf(raw) } : null;
}
