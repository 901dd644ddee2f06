/**
 * Parties: members, leader and invitations. They outlive a lost connection. Messages between members go
 * through a room of their own on a relay.
 */

import { publish } from '../database/database';
import { type Answers, type Call, Refusal } from './requests';
import { nameKey, newId } from './secrets';

const MAX_MEMBERS = 8;
/** Milliseconds that an invitation is valid, and until a repeated one notifies the player again. */
const [INVITATION_TTL_MS, RENOTIFY_AFTER_MS] = [10 * 60_000, 20_000];

interface Party {
  readonly id: string;
  readonly leader: string;
  readonly code: string;
}

interface Mate {
  readonly id: string;
  readonly name: string;
  readonly level: number;
}

/** Locks the character's party until the request ends; null if there is none. */
async function lockParty({ sql }: Pick<Call, 'sql'>, character: string): Promise<Party | null> {
  const [party] = await sql<Party[]>`
    select parties.* from party_members join parties on parties.id = party
    where character = ${character} for update of parties`;
  return party ?? null;
}

const matesOf = ({ sql }: Pick<Call, 'sql'>, { id }: Party) => sql<Mate[]>`
  select id, name, level from party_members join characters on characters.id = character
  where party = ${id} order by no`;

async function stateOf(call: Pick<Call, 'sql' | 'now'>, character: string) {
  const { sql, now } = call;
  const party = await lockParty(call, character);
  const invitations = await sql`
    select party, characters.id as inviter, characters.name from party_invitations
    join characters on characters.id = inviter
    where character = ${character} and at > ${now - INVITATION_TTL_MS} order by at`;
  return { party: party && { ...party, members: await matesOf(call, party) }, invitations };
}

/** Notifies all members of a change, and tells the relay who may stay in the party's room. */
async function announce(call: Pick<Call, 'sql'>, party: Party): Promise<void> {
  const members = (await matesOf(call, party)).map(({ id }) => id);
  await publish(call.sql, { k: 'party', party: party.id, members });
}

async function found(call: Pick<Call, 'sql'>, leader: string): Promise<Party> {
  const { sql } = call;
  const party = { id: newId(), leader, code: newId() };
  await sql`insert into parties ${sql(party)}`;
  await sql`insert into party_members (character, party) values (${leader}, ${party.id})`;
  return party;
}

/**
 * Removes a member, whose invitations end: two leaders who accept each other's would change places otherwise. The member
 * who joined first leads next; an empty party is deleted.
 */
async function removeMember(call: Pick<Call, 'sql'>, party: Party, character: string): Promise<void> {
  const { sql } = call;
  await sql`delete from party_members where character = ${character}`;
  await sql`delete from party_invitations where inviter = ${character} and party = ${party.id}`;
  const [next] = await matesOf(call, party);
  if (!next) await sql`delete from parties where id = ${party.id}`;
  else if (party.leader === character)
    await sql`update parties set leader = ${next.id} where id = ${party.id}`;
  await announce(call, party);
}

/** Takes a deleted character out of its party. */
export async function leaveParty(call: Pick<Call, 'sql'>, character: string): Promise<void> {
  const party = await lockParty(call, character);
  if (party) await removeMember(call, party, character);
}

/** Locks the caller's party. Refuses if the caller does not lead it. */
async function lockLed(call: Pick<Call, 'sql'>, character: string): Promise<Party> {
  const party = await lockParty(call, character);
  if (!party) throw new Refusal('noParty');
  if (party.leader !== character) throw new Refusal('partyLeader');
  return party;
}

/** Locks the party that the invitation or the code belongs to. */
async function lockOpenParty(
  { sql, now }: Pick<Call, 'sql' | 'now'>,
  character: string,
  { party: asked, code }: { readonly party: string; readonly code: string },
): Promise<Party> {
  const find = () => sql<Party[]>`
    select * from parties where code = ${code} or id in (
      select party from party_invitations
      where character = ${character} and party = ${asked} and at > ${now - INVITATION_TTL_MS})
    for update`;
  await find();
  // Reads after locking: the invitation may have ended meanwhile.
  const [party] = await find();
  if (!party) throw new Refusal('noInvite');
  return party;
}

export const PARTIES: Answers<
  'party' | 'partyFound' | 'partyInvite' | 'partyJoin' | 'partyLeave' | 'partyLead'
> = {
  party: (call) => stateOf(call, call.character.id),

  async partyFound(call) {
    const { id } = call.character;
    if (!(await lockParty(call, id))) await found(call, id);
    return stateOf(call, id);
  },

  async partyInvite(call, { to, name: named }) {
    const { sql, now } = call;
    const { id, name } = call.character;
    const [other] = await sql<Mate[]>`
      select id, name from characters where id = ${to} or key = ${nameKey(named)}`;
    if (!other) throw new Refusal('noPlayer');
    const party = (await lockParty(call, id)) ?? (await found(call, id));
    const mates = await matesOf(call, party);
    if (mates.some((mate) => mate.id === other.id)) throw new Refusal('partyAlready', { name: other.name });
    if (mates.length >= MAX_MEMBERS) throw new Refusal('partyFull', { max: MAX_MEMBERS });
    const asked = await sql`
      insert into party_invitations (character, party, inviter, at) values (${other.id}, ${party.id}, ${id}, ${now})
      on conflict (character, party) do update set inviter = excluded.inviter, at = excluded.at
        where party_invitations.at < ${now - RENOTIFY_AFTER_MS} returning party`;
    if (asked.length > 0) {
      const args = { party: party.id, inviter: id, name };
      await publish(sql, {
        k: 'tell',
        to: other.id,
        frame: { t: 'notice', from: id, kind: 'invited', args },
      });
    }
    return { ...(await stateOf(call, id)), name: other.name };
  },

  async partyJoin(call, asked) {
    const { sql } = call;
    const { id } = call.character;
    const party = await lockOpenParty(call, id, asked);
    const before = await lockParty(call, id);
    if (before?.id !== party.id) {
      if ((await matesOf(call, party)).length >= MAX_MEMBERS)
        throw new Refusal('partyFull', { max: MAX_MEMBERS });
      if (before) await removeMember(call, before, id);
      await sql`insert into party_members (character, party) values (${id}, ${party.id})`;
    }
    await sql`delete from party_invitations where character = ${id} and party = ${party.id}`;
    await announce(call, party);
    return stateOf(call, id);
  },

  /** Members may leave; the leader may also remove others. */
  async partyLeave(call, { who }) {
    const { sql } = call;
    const { id } = call.character;
    const party = who === id ? await lockParty(call, id) : await lockLed(call, id);
    if (party && (await matesOf(call, party)).some((mate) => mate.id === who)) {
      if (who !== id) {
        await sql`update parties set code = ${newId()} where id = ${party.id}`;
        await sql`delete from party_invitations where character = ${who} and party = ${party.id}`;
      }
      await removeMember(call, party, who);
    }
    return stateOf(call, id);
  },

  async partyLead(call, { who }) {
    const { id } = call.character;
    const party = await lockLed(call, id);
    if (!(await matesOf(call, party)).some((mate) => mate.id === who)) throw new Refusal('noPlayer');
    await call.sql`update parties set leader = ${who} where id = ${party.id}`;
    await announce(call, party);
    return stateOf(call, id);
  },
};
