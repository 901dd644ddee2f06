/**
 * The player's party. The service stores its members, and a room of its own on the relay connects them wherever they
 * are. A lost connection does not end the membership.
 */

import { Emitter } from '../../../core/emitter';
import type { UnknownRecord } from '../../../core/loose';
import { accountClient } from '../../../net/account/accountClient';
import { askAs, type OwnBody, refusalText } from '../../../net/account/accountService';
import {
  type PartyInvitation,
  type PartyState,
  readInvitations,
  readParty,
  readPartyInvitation,
} from '../../../net/account/party';
import { RareziSessionClient, type SessionDeps } from '../../../net/relay/sessionClient';
import type { PeerLook } from '../../../rules/online/looks';
import { roomName } from '../../../rules/online/rooms';
import { t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import type { Offers } from '../../../ui/online/offers';

type PartyRequest = 'partyFound' | 'partyInvite' | 'partyJoin' | 'partyLeave' | 'partyLead';

/** Milliseconds until the question about an invitation disappears. */
const QUESTION_MS = 45_000;

const invitationOf = (inviter: string): string => `party ${inviter}`;

export class Party {
  /** The members or the leader have changed. */
  readonly changed = new Emitter();
  /** The connection between its members. */
  readonly line: RareziSessionClient;
  #state: PartyState | null = null;
  /** Parties whose last invitation the player has refused. The service repeats it until it expires. */
  readonly #refused = new Set<string>();
  readonly #undo: (() => void)[];

  constructor(
    private readonly client: RareziSessionClient,
    seat: SessionDeps['seat'],
    /** The player's own character. */
    readonly self: string,
    private readonly look: () => PeerLook,
    private readonly offers: Offers,
  ) {
    this.line = new RareziSessionClient({ seat, ignored: client.ignored });
    this.#undo = [
      client.notice.on((kind, args) => {
        const invitation = kind === 'invited' ? readPartyInvitation(args) : null;
        if (!invitation) return;
        this.#refused.delete(invitation.party);
        this.#offer(invitation);
      }),
      // Changes before the connection was open were not received.
      this.line.welcomed.on(() => void this.refresh()),
      this.line.notice.on((kind) => {
        if (kind === 'party' || kind === 'closed') void this.refresh();
      }),
    ];
  }

  get state(): PartyState | null {
    return this.#state;
  }

  get leads(): boolean {
    return this.#state?.leader === this.self;
  }

  isMate(id: string): boolean {
    return id !== this.self && this.#state?.members.some((member) => member.id === id) === true;
  }

  nameOf(id: string): string {
    return this.#state?.members.find((member) => member.id === id)?.name ?? '';
  }

  async refresh(): Promise<void> {
    const answer = await accountClient.ask('party', { character: this.self });
    if (!answer.ok) return;
    this.#take(answer);
    for (const invitation of readInvitations(answer)) this.#offer(invitation);
  }

  #take(answer: UnknownRecord): void {
    const before = this.#state;
    this.#state = readParty(answer);
    const now = this.#state;
    // Members of the player's party cannot invite them to another one.
    for (const { id } of now?.members ?? []) this.offers.withdraw(invitationOf(id));
    if (now) this.line.enter(roomName({ kind: 'party', id: now.id }), this.look());
    else if (before) this.line.leave();
    this.#tellChange(before, now);
    this.changed.emit();
  }

  #tellChange(before: PartyState | null, now: PartyState | null): void {
    if (before && !now) hudText(t('party.over'));
    if (!now || (before && before.id !== now.id)) return;
    const known = before?.members ?? [];
    for (const { id, name } of now.members)
      if (before && !known.some((one) => one.id === id)) hudText(t('party.came', { name }));
    for (const { id, name } of known)
      if (!now.members.some((one) => one.id === id)) hudText(t('party.went', { name }));
  }

  #offer({ party, inviter, name }: PartyInvitation): void {
    if (this.client.ignored.has(inviter) || this.#refused.has(party) || this.isMate(inviter)) return;
    this.offers.make({
      key: invitationOf(inviter),
      text: t('party.asked', { name }),
      lapsesAfterMs: QUESTION_MS,
      answer: (agrees) => {
        if (agrees) void this.join({ party }).then(hudText);
        else if (agrees === false) this.#refused.add(party);
      },
    });
  }

  /** Returns null, or the reason for the refusal. */
  async #change<N extends PartyRequest>(request: N, body: OwnBody<N>): Promise<string | null> {
    const answer = await askAs(accountClient, this.self, request, body);
    if (!answer.ok) return refusalText(answer);
    this.#take(answer);
    return null;
  }

  /** By name, or by id for a player nearby. */
  async invite(who: { readonly name: string; readonly to?: string }): Promise<string> {
    return (await this.#change('partyInvite', who)) ?? t('party.invited', { name: who.name });
  }

  /** By an invitation, or by a code from a friend. Resolves to a message. */
  async join(by: { readonly party: string } | { readonly code: string }): Promise<string> {
    const refusal = await this.#change('partyJoin', by);
    return refusal ?? t('party.joined', { name: this.nameOf(this.#state?.leader ?? '') });
  }

  /** Founds a party, so that there is a code to share. */
  found = (): Promise<string | null> => this.#change('partyFound', {});
  /** The player leaves, or removes another member. */
  leave = (who = this.self): Promise<string | null> => this.#change('partyLeave', { who });
  handOver = (who: string): Promise<string | null> => this.#change('partyLead', { who });

  end(): void {
    for (const undo of this.#undo) undo();
    this.line.leave();
  }
}
