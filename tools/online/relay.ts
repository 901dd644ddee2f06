/** The relay: who is in which room, who hosts it, and who hears what. It believes nobody's word on who they are. */

import { randomInt } from 'node:crypto';
import type { WebSocket } from 'ws';
import {
  type Bucket,
  FULL_BUCKET,
  takeActToken,
  takeChatToken,
  takeRollToken,
} from '../../src/rules/online/buckets';
import { type Pose, PROTOCOL, type Rights, readPose, validateAct } from '../../src/rules/online/frames';
import { type PeerLook, readPeerLook } from '../../src/rules/online/looks';
import { isObject, type Loose, plainText, wholeUpTo } from '../../src/rules/online/read';
import { isValidRoom, parseRoom, worldFrameCap } from '../../src/rules/online/rooms';
import { isChannel, JOINED_CHANNELS, normalizeChatText, validateRoll } from '../../src/rules/online/talk';
import { type Account, digest, type State } from './state';

/** What goes wrong, for tests. */
export interface RelayTrouble {
  /** Every room is full. */
  busy?: boolean;
  /** Frames of these kinds are refused. */
  refuses?: readonly string[];
  /** Nobody is answered. */
  silent?: boolean;
  /** Milliseconds that the relay's clock is ahead. */
  skew?: number;
}

/**
 * One entry for each joined socket, not for each player. The same id can be there several times:
 * once where the player stands, and as a halo in rooms where they are only seen.
 */
interface Member {
  readonly socket: WebSocket;
  readonly account: Account;
  /** The character's id is the peer's. */
  readonly id: string;
  readonly name: string;
  room: string;
  readonly halo: boolean;
  look: PeerLook | null;
  /**
   * Null until the first pose arrives, and again after each join, because a join makes a new
   * entry.
   */
  pose: Pose | null;
  readonly channels: Set<string>;
  /**
   * The take functions return a new bucket, which has to be stored back here or nothing would ever
   * be used up.
   */
  acts: Bucket;
  chats: Bucket;
  rolls: Bucket;
}

const RIGHTS: Rights = { guildOk: false, chanOk: true, emoteOk: true, rollOk: true, castOk: false };
/**
 * Counts inhabitants only, so halos take up no room.
 */
const MOST_IN_ROOM = 100;
/**
 * In minutes: 7 × 24 × 60 = 10,080, one week.
 */
const LONGEST_MUTE = 10_080;
/** Handed to one other player as they are. */
const PRIVATE = ['trade', 'duel', 'card'] as const;
/**
 * some() and not includes(), because the tuple's type would accept only its own three words as an
 * argument.
 */
const isPrivate = (kind: string): boolean => PRIVATE.some((one) => one === kind);
/** Handed to everyone else in the room as they are. */
const SHARED = ['foes', 'sync', 'arena', 'loot', 'raids'] as const;

/**
 * Rooms are not stored anywhere: a room is whichever members carry its name, and it ends with the
 * last of them. Accounts and characters are read from the service's state, and a mute is written
 * back there.
 */
export class Relay {
  trouble: RelayTrouble = {};
  build = 'dev';
  /**
   * The order of this map decides who is host, since it lists members in the order they joined.
   * Setting a key that is already there would keep its old place, so a member is removed before it
   * is put in again.
   */
  readonly #members = new Map<WebSocket, Member>();

  /**
   * Both are functions, so that each use sees the state and the time of that moment.
   */
  constructor(
    private readonly state: () => State,
    private readonly now: () => number,
  ) {}

  attach(socket: WebSocket): void {
    socket.on('message', (data, isBinary) => {
      if (this.trouble.silent || isBinary) return;
      // Covers both text that is not JSON and anything thrown while the frame is handled, so one
      // bad frame does not bring the relay down. JSON that is not an object is passed over without
      // an answer.
      try {
        const frame: unknown = JSON.parse(String(data));
        if (isObject(frame)) this.#take(socket, frame);
      } catch {
        this.#tell(socket, { t: 'error', code: 'refused' });
      }
    });
    socket.on('close', () => this.#leave(socket));
    // Without a listener, Node would throw on an 'error' event. terminate() leads to 'close',
    // which removes the member.
    socket.on('error', () => socket.terminate());
  }

  /** Ends every session, as an update does. */
  restart(): void {
    for (const { socket } of [...this.#members.values()]) {
      // Must come before close(), because #tell sends to open sockets only. The members themselves
      // are removed when 'close' arrives.
      this.#tell(socket, { t: 'notice', kind: 'relayRestart' });
      socket.close();
    }
  }

  announceBuild(): void {
    // Halos are left out, so a player with several sockets is told once.
    for (const { socket, halo } of this.#members.values())
      if (!halo) this.#tell(socket, { t: 'notice', kind: 'build' });
  }

  #tell(socket: WebSocket, frame: Loose): void {
    if (socket.readyState === socket.OPEN) socket.send(JSON.stringify(frame));
  }

  #in(room: string): Member[] {
    return [...this.#members.values()].filter((member) => member.room === room);
  }

  /** Those who stand in a room, without the halo of others. */
  #inhabitants(room: string): Member[] {
    return this.#in(room).filter(({ halo }) => !halo);
  }

  #toRoom(room: string, frame: Loose, but?: Member): void {
    // Leaves out by id and not by socket, so a pose sent through a halo does not come back to the
    // same player.
    for (const { socket, id } of this.#inhabitants(room)) if (id !== but?.id) this.#tell(socket, frame);
  }

  // --- Rooms

  #join(socket: WebSocket, frame: Loose): void {
    const { token, character, room, protocol } = frame;
    // The state knows devices by the digest of their token, so the token is digested before it is
    // looked up.
    const device = typeof token === 'string' ? digest(token) : '';
    const { accounts, characters } = this.state();
    const account = accounts.find(({ devices }) => devices.includes(device));
    const played = characters.find(({ id, owner }) => id === character && owner === account?.id);
    const own = parseRoom(room);
    // An instance belongs to one character, and only that one may enter it. Other kinds of room
    // are open to whoever passes the checks below.
    const mayEnter = own !== null && (own.kind !== 'instance' || own.owner === played?.id);
    // A known token is not enough: the character must be leased to this very device. If another
    // one has started to play it since, the join is refused.
    if (
      !account ||
      !played ||
      played.lease !== device ||
      !isValidRoom(room) ||
      !mayEnter ||
      protocol !== PROTOCOL
    ) {
      this.#tell(socket, { t: 'error', code: 'refused' });
      socket.close();
      return;
    }
    // With 99 inhabitants one more gets in, with 100 nobody does. This comes before #takeSeat, so
    // being turned away does not cost the player a session open elsewhere.
    if (this.trouble.busy || this.#inhabitants(room).length >= MOST_IN_ROOM) {
      this.#tell(socket, { t: 'error', code: 'busy' });
      socket.close();
      return;
    }
    const halo = frame['halo'] === true;
    if (!halo) this.#takeSeat(socket, account);
    // The socket may be changing rooms. Its old room has to hear of it first; channels and buckets
    // are carried over below, since otherwise each join would fill the buckets again.
    const before = this.#members.get(socket);
    if (before) this.#quit(before);
    const member: Member = {
      socket,
      account,
      id: played.id,
      name: played.name,
      room,
      halo,
      look: readPeerLook(frame['look']),
      pose: null,
      channels: before?.channels ?? new Set(),
      acts: before?.acts ?? FULL_BUCKET,
      chats: before?.chats ?? FULL_BUCKET,
      rolls: before?.rolls ?? FULL_BUCKET,
    };
    // Asked before the member is added, or it would find itself. If the player was already here
    // through another socket, the room knows them and no 'peer' frame is sent.
    const known = this.#in(room).some(({ id }) => id === member.id);
    this.#members.set(socket, member);
    // Sent after the member was added, so the first to enter finds themselves as host. A halo in
    // an empty room finds no inhabitant and is given its own id.
    this.#tell(socket, {
      t: 'welcome',
      id: member.id,
      room,
      host: this.#hostOf(room)?.id ?? member.id,
      rights: RIGHTS,
      peers: halo ? [] : this.#peersOf(room, member.id),
      now: this.now() + (this.trouble.skew ?? 0),
      build: this.build,
    });
    if (!known) this.#toRoom(room, { t: 'peer', peer: newsOf(member) }, member);
  }

  /** An account plays in one place: whoever comes last has the seat. */
  #takeSeat(socket: WebSocket, account: Account): void {
    for (const member of [...this.#members.values()]) {
      // Goes by account, so another character of the same account loses the seat too. Halos stay.
      if (member.account !== account || member.socket === socket || member.halo) continue;
      this.#tell(member.socket, { t: 'error', code: 'seat' });
      member.socket.close();
      // Does not wait for 'close', so that the old entry is gone before the newcomer's host and
      // peers are worked out. When 'close' comes later, #leave finds nothing to do.
      this.#leave(member.socket);
    }
  }

  #peersOf(room: string, but: string): readonly Loose[] {
    // Lists each id once, and the one who stands here wins over their halo: a halo never replaces
    // an entry, while an inhabitant replaces a halo that came earlier.
    const peers = new Map<string, Member>();
    for (const member of this.#in(room))
      if (member.id !== but && !(member.halo && peers.has(member.id))) peers.set(member.id, member);
    return [...peers.values()].map(newsOf);
  }

  /** Whoever has been there longest. */
  #hostOf(room: string): Member | undefined {
    // If Ann, Ben and Cid joined in this order, Ann is host and Ben follows her. Should Ann come
    // back, she is last in line.
    return this.#inhabitants(room)[0];
  }

  #leave(socket: WebSocket): void {
    const member = this.#members.get(socket);
    if (member) this.#quit(member);
  }

  #quit(member: Member): void {
    const { room, id, socket } = member;
    // Taken before the removal, to see afterwards whether the host has changed.
    const host = this.#hostOf(room);
    this.#members.delete(socket);
    // Not said while another socket of the same player remains in the room, as happens when
    // someone crosses a border and is still seen here.
    if (!this.#in(room).some((one) => one.id === id)) this.#toRoom(room, { t: 'gone', id });
    const next = this.#hostOf(room);
    // An emptied room has no next host, and nobody is left to tell.
    if (next && next !== host) this.#toRoom(room, { t: 'host', id: next.id });
  }

  // --- Frames

  #take(socket: WebSocket, frame: Loose): void {
    const kind = String(frame['t']);
    if (this.trouble.refuses?.includes(kind)) {
      this.#tell(socket, { t: 'error', code: 'refused' });
      return;
    }
    // Comes before the look-up of the member, since joining is what makes one.
    if (kind === 'join') {
      this.#join(socket, frame);
      return;
    }
    const member = this.#members.get(socket);
    // The halo carries poses and nothing else.
    if (!member || (member.halo && kind !== 'pose') || !this.#carry(member, kind, frame))
      this.#tell(socket, { t: 'error', code: 'refused' });
  }

  /** False for a frame that may not pass. */
  #carry(member: Member, kind: string, frame: Loose): boolean {
    const { id: from, room } = member;
    const now = this.now();
    if (kind === 'pose') {
      const pose = readPose(frame['p']);
      if (!pose) return false;
      // Kept so that those who come later get it in their welcome.
      member.pose = pose;
      this.#toRoom(room, { t: 'pose', from, p: pose }, member);
      return true;
    }
    if (kind === 'chat') return this.#chat(member, frame, now);
    if (kind === 'roll') return this.#roll(member, frame, now);
    if (kind === 'world') {
      const { data, final } = frame;
      // Only the host may speak for the room. The limit depends on the room and applies to the
      // whole frame as JSON, not just to its data.
      if (
        this.#hostOf(room) !== member ||
        !isObject(data) ||
        JSON.stringify(frame).length > worldFrameCap(room)
      )
        return false;
      this.#toRoom(room, { t: 'world', from, data, ...(final === true ? { final } : {}) }, member);
      return true;
    }
    if (kind === 'act') {
      // The token is spent before the data is checked, so acts that are refused count as well.
      const { pass, bucket } = takeActToken(member.acts, now);
      member.acts = bucket;
      if (!pass || !validateAct(frame['data'])) return false;
      this.#toRoom(room, { t: 'act', from, data: frame['data'] }, member);
      return true;
    }
    if (isPrivate(kind)) {
      // The other one must stand in the same room. Halos are not reached, and nobody can write to
      // themselves.
      const other = this.#inhabitants(room).find(({ id }) => id === frame['to'] && id !== from);
      // t and from come after the spread, so whatever sender the frame claims is overwritten.
      if (other) this.#tell(other.socket, { ...frame, t: kind, from });
      // Somebody who has just left is nobody's fault.
      return true;
    }
    if (SHARED.some((shared) => shared === kind)) {
      this.#toRoom(room, { ...frame, t: kind, from }, member);
      return true;
    }
    if (kind === 'channel') return this.#channel(member, frame);
    if (kind === 'mute') return this.#mute(member, frame, now);
    if (kind === 'renown') return true;
    return false;
  }

  /** Everyone who hears a channel; without one, those in the room. */
  #hearers(member: Member, channel: unknown): Member[] {
    // The sender is among the hearers, unlike with #toRoom, so players get their own lines and
    // rolls back from here. 'world' and 'lang' reach across all rooms.
    if (channel === undefined || channel === 'region') return this.#inhabitants(member.room);
    const all = [...this.#members.values()].filter(({ halo }) => !halo);
    if (channel === 'trade' || channel === 'lfg') return all.filter(({ channels }) => channels.has(channel));
    return channel === 'world' || channel === 'lang' ? all : [member];
  }

  #mayTalk(member: Member, channel: unknown): boolean {
    if (channel === undefined) return true;
    if (!isChannel(channel) || channel === 'guild') return false;
    // A channel that has to be joined lets only its listeners speak; the remaining ones need no
    // joining.
    return !JOINED_CHANNELS.some((joined) => joined === channel) || member.channels.has(channel);
  }

  #chat(member: Member, frame: Loose, now: number): boolean {
    const { ch, me } = frame;
    const { pass, bucket } = takeChatToken(member.chats, now);
    // Stored before any check, so empty, forbidden and muted lines use up tokens too.
    member.chats = bucket;
    const text = normalizeChatText(frame['text']);
    if (!pass || text === '' || !this.#mayTalk(member, ch)) return false;
    // Rounded up to whole minutes: 61 seconds left are told as 2, and 0 or less means the mute is
    // over. The muted player gets this notice instead of an error, hence true.
    const left = Math.ceil((member.account.mutedUntil - now) / 60_000);
    if (left > 0) {
      this.#tell(member.socket, { t: 'notice', kind: 'mutedFor', args: { left } });
      return true;
    }
    const line = { t: 'chat', from: member.id, name: member.name, text };
    const told = { ...line, ...(ch === undefined ? {} : { ch }), ...(me === true ? { me } : {}) };
    for (const { socket } of this.#hearers(member, ch)) this.#tell(socket, told);
    return true;
  }

  #roll(member: Member, frame: Loose, now: number): boolean {
    const { n, m, k, ch } = frame;
    const roll = { n, m, k };
    const { pass, bucket } = takeRollToken(member.rolls, now);
    member.rolls = bucket;
    if (!pass || !validateRoll(roll) || !this.#mayTalk(member, ch)) return false;
    // The upper bound of randomInt is exclusive, so m = 6 needs 7 to give 1 to 6. The dice are
    // drawn once, before the loop, and so are the same for everyone.
    const dice = Array.from({ length: roll.n }, () => randomInt(1, roll.m + 1));
    const told = { t: 'roll', from: member.id, name: member.name, ...roll, dice };
    for (const { socket } of this.#hearers(member, ch))
      this.#tell(socket, ch === undefined ? told : { ...told, ch });
    return true;
  }

  #channel(member: Member, { id, on }: Loose): boolean {
    const channel = JOINED_CHANNELS.find((name) => name === id);
    if (!channel) return false;
    // Anything but true leaves the channel. Joining or leaving twice does no harm and is answered
    // the same way.
    if (on === true) member.channels.add(channel);
    else member.channels.delete(channel);
    this.#tell(member.socket, { t: 'notice', kind: on === true ? 'joined' : 'left', args: { id: channel } });
    return true;
  }

  /** Moderators wear their glyph, and cannot be muted themselves. */
  #mute(member: Member, frame: Loose, now: number): boolean {
    if (!member.account.held.glyphs.includes('mod')) return false;
    const name = plainText(frame['name'], 60).trim();
    // null in the frame lifts a mute and becomes 0. null after this line means that the number
    // could not be used, and the frame is refused.
    const minutes = frame['minutes'] === null ? 0 : wholeUpTo(frame['minutes'], LONGEST_MUTE);
    if (minutes === null) return false;
    const answer = (kind: string, args: Loose) => this.#tell(member.socket, { t: 'notice', kind, args });
    const { characters, accounts } = this.state();
    // Names are compared without regard to case and may belong to several characters. Then nobody
    // is muted, and the moderator is told how many there are.
    const named = characters.filter((one) => one.name.toLowerCase() === name.toLowerCase());
    const [found] = named;
    const account = accounts.find(({ id }) => id === found?.owner);
    if (named.length > 1) answer('ambiguous', { count: named.length, name });
    else if (!account || account.held.glyphs.includes('mod')) answer('nobody', { name });
    else {
      // Lies on the account, so it holds for all its characters and also while the player is away.
      // 5 minutes add 300,000 ms; 0 sets it to now, which leaves nothing to wait for.
      account.mutedUntil = now + minutes * 60_000;
      const there = [...this.#members.values()].find((one) => one.account === account && !one.halo);
      answer(minutes === 0 ? 'unmuted' : there ? 'muted' : 'mutedLater', { name, minutes });
      // Only the end of a mute is told to the player at once; the mute itself shows when they next
      // try to chat.
      if (there && minutes === 0) this.#tell(there.socket, { t: 'notice', kind: 'chatAgain' });
    }
    return true;
  }
}

/**
 * What others may know of a member; account, channels and buckets stay here. Used both in the
 * welcome and in the 'peer' frame, so the two have the same shape.
 */
const newsOf = ({ id, name, look, pose }: Member): Loose => ({ id, name, look, pose, renown: null });
