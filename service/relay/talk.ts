/**
 * Chat lines, dice and channels. What is meant for the whole world goes to every relay; the rest stays in the
 * room.
 */

import { randomInt } from 'node:crypto';
import { textOf, type UnknownRecord } from '../../src/core/loose';
import type { Body } from '../../src/rules/online/messages';
import { type ChatChannel, JOINED_CHANNELS } from '../../src/rules/online/talk';
import { nameKey } from '../accounts/secrets';
import { type Database, publish } from '../database/database';
import type { Member, Player } from './room';

/** Metres from which a line without a channel is received. */
const EARSHOT_M = 60;
/** Milliseconds in which the relay of a muted player must answer; otherwise the player counts as offline. */
const MUTE_REPLY_TIMEOUT_MS = 1500;
/** Milliseconds in which a new guest can talk only to those who are near, to their party and to their guild. */
const NEW_GUEST_MS = 10 * 60_000;
/** Channels that reach all relays. */
const WORLD_CHANNELS: readonly unknown[] = ['world', 'lang', ...JOINED_CHANNELS];

/** Clients show lines of these channels only to players with the same language, or in the same region. */
const channelFields = ({ ch, lang, region }: Pick<Body<'chat'>, 'ch' | 'lang' | 'region'>) => ({
  ...(ch === undefined ? {} : { ch }),
  ...(ch === 'lang' ? { lang } : {}),
  ...(ch === 'region' ? { region } : {}),
});

export class Talk {
  /** Channels that a character has joined. Its client joins them again in each room. */
  readonly #joined = new Map<string, Set<string>>();
  /** Accounts just muted, until a relay reports that they are connected there. */
  readonly #pendingMutes = new Map<string, (isHere: boolean) => void>();

  constructor(
    private readonly database: Database,
    private readonly now: () => number,
    /** All players of this relay. */
    private readonly players: () => Iterable<Member>,
    /** The players, and their connections to the rooms of parties. */
    private readonly members: () => Iterable<Member>,
  ) {}

  /** Call when the character's last connection leaves its room. */
  forget(id: string): void {
    this.#joined.delete(id);
  }

  #mayTalk({ id, room, player }: Member, channel: ChatChannel | undefined): boolean {
    // A party talks in its own room, and nobody else is there.
    if (room.isParty) return channel === 'party';
    if (channel === 'party') return false;
    if (channel === undefined) return true;
    if (channel === 'guild' && !player.guild) return false;
    const isJoined = JOINED_CHANNELS.some((joined) => joined === channel);
    return !isJoined || this.#joined.get(id)?.has(channel) === true;
  }

  #spread(member: Member, frame: UnknownRecord): boolean {
    const { ch } = frame;
    if (ch === undefined) member.room.broadcastNear(frame, member, EARSHOT_M);
    else if (ch === 'guild')
      void publish(this.database, { k: 'line', frame, guild: member.player.guild?.id }).catch(() => {});
    // Players in the region's houses and dungeons are in other rooms.
    else if (WORLD_CHANNELS.includes(ch) || frame['region'] !== undefined)
      void publish(this.database, { k: 'line', frame }).catch(() => {});
    else member.room.broadcast(frame);
    return true;
  }

  /** A line for the whole world or for a guild. It may come from another relay. */
  receive(frame: UnknownRecord, guild: string): void {
    const channel = textOf(frame['ch']);
    const isJoined = JOINED_CHANNELS.some((joined) => joined === channel);
    const hears = ({ id, player }: Member) =>
      channel === 'guild' ? player.guild?.id === guild : !isJoined || this.#joined.get(id)?.has(channel);
    const text = JSON.stringify(frame);
    for (const member of this.players()) if (hears(member)) member.sendText(text);
  }

  /** Whether the player must be silent in the channel now. If so, they are told for how long. */
  #isSilenced(member: Member, channel: ChatChannel | undefined): boolean {
    const { mutedUntil, guestSince } = member.player;
    const reachesStrangers = channel !== undefined && channel !== 'party' && channel !== 'guild';
    const guestUntil = guestSince !== null && reachesStrangers ? guestSince + NEW_GUEST_MS : 0;
    const [until, kind] = mutedUntil > this.now() ? [mutedUntil, 'mutedFor'] : [guestUntil, 'newGuest'];
    const left = Math.ceil((until - this.now()) / 60_000);
    if (left > 0) member.send({ t: 'notice', kind, args: { left } });
    return left > 0;
  }

  chat(member: Member, said: Body<'chat'>): boolean {
    const { text, ch, me } = said;
    if (!this.#mayTalk(member, ch)) return false;
    if (this.#isSilenced(member, ch)) return true;
    const line = { t: 'chat', from: member.id, name: member.player.name, text };
    return this.#spread(member, { ...line, ...(me ? { me } : {}), ...channelFields(said) });
  }

  roll(member: Member, thrown: Body<'roll'>): boolean {
    const { roll, ch } = thrown;
    if (!this.#mayTalk(member, ch)) return false;
    if (this.#isSilenced(member, ch)) return true;
    const dice = Array.from({ length: roll.n }, () => randomInt(1, roll.m + 1));
    const told = { t: 'roll', from: member.id, name: member.player.name, ...roll, dice };
    return this.#spread(member, { ...told, ...channelFields(thrown) });
  }

  channel(member: Member, { id, on }: Body<'channel'>): void {
    const joined = this.#joined.get(member.id) ?? new Set();
    this.#joined.set(member.id, joined);
    if (on) joined.add(id);
    else joined.delete(id);
    member.send({ t: 'notice', kind: on ? 'joined' : 'left', args: { id } });
  }

  /** Only moderators may mute, and they cannot be muted themselves. */
  mute(member: Member, { name, minutes }: Body<'mute'>): void {
    const answer = (kind: string) => member.send({ t: 'notice', kind, args: { name, minutes } });
    if (!member.player.moderates) answer('notModerator');
    else void this.#mute(name, minutes ?? 0).then(answer, () => answer('nobody'));
  }

  async #mute(name: string, minutes: number): Promise<string> {
    const until = minutes === 0 ? 0 : this.now() + minutes * 60_000;
    const [muted] = await this.database<{ id: string; moderates: boolean }[]>`
      select accounts.id, 'mod' = any(glyphs) as moderates
      from characters join accounts on accounts.id = characters.account where characters.key = ${nameKey(name)}`;
    if (!muted) return 'nobody';
    if (muted.moderates) return 'protected';
    await this.database`update accounts set muted_until = ${until} where id = ${muted.id}`;
    const past = await this.database<{ account: string; address: string }[]>`
      delete from muted_addresses where account = ${muted.id} or until < ${this.now()} returning account, address`;
    const addresses = past.flatMap(({ account, address }) => (account === muted.id ? address : []));
    const isHere = new Promise<boolean>((resolve) => {
      this.#pendingMutes.set(muted.id, resolve);
      setTimeout(() => resolve(false), MUTE_REPLY_TIMEOUT_MS);
    });
    await publish(this.database, { k: 'muted', account: muted.id, until, addresses });
    if (minutes === 0) return 'unmuted';
    const kind = (await isHere) ? 'muted' : 'mutedLater';
    this.#pendingMutes.delete(muted.id);
    return kind;
  }

  /** `addresses` are those from which the player was muted before. */
  #applyMute({ account, until }: UnknownRecord, addresses: readonly unknown[]): void {
    for (const member of this.members()) {
      const { player } = member;
      const isGuestThere = player.guestSince !== null && addresses.includes(player.address);
      if (player.account !== account && !isGuestThere) continue;
      const wasMuted = player.mutedUntil > 0;
      player.mutedUntil = Number(until);
      if (until === 0 && wasMuted && member.seated) member.send({ t: 'notice', kind: 'chatAgain' });
    }
  }

  /** A mute by a moderator, maybe on another relay. Only the relay that has the player knows their address. */
  receiveMute(mute: UnknownRecord): void {
    const { account, until, addresses } = mute;
    this.#applyMute(mute, Array.isArray(addresses) ? addresses : []);
    const muted = [...this.players()].find(({ player }) => player.account === account)?.player;
    if (!muted) return;
    const stored = until === 0 ? Promise.resolve() : this.muteAddress(muted, Number(until));
    void stored
      .then(() => publish(this.database, { ...mute, k: 'mutedHere', address: muted.address }))
      .catch(() => {});
  }

  /** Otherwise a muted player would talk again as a new guest. */
  async muteAddress({ account, address }: Player, until: number): Promise<void> {
    await this.database`
      insert into muted_addresses (account, address, since, until)
      values (${account}, ${address}, ${this.now()}, ${until})
      on conflict (account, address) do update set until = excluded.until`;
  }

  /** The relay that has a muted player has found them: guests from the same address are silent on all relays. */
  receiveMutedHere(mute: UnknownRecord): void {
    this.#pendingMutes.get(textOf(mute['account']))?.(true);
    this.#applyMute(mute, [mute['address']]);
  }

  /** Ends mutes whose time is over, and notifies the players. */
  expireMutes(): void {
    for (const member of this.players()) {
      const { player } = member;
      if (player.mutedUntil === 0 || player.mutedUntil > this.now()) continue;
      player.mutedUntil = 0;
      member.send({ t: 'notice', kind: 'chatAgain' });
    }
  }
}
