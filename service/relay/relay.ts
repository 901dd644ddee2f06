/**
 * The relay lets players into the rooms that it holds, and passes on what they send to each other.
 *
 * - The database says who a player is, never a frame.
 * - A frame passes only if its row in the table of messages allows it. What is passed on was read by that
 * row's schema.
 * - A frame that is refused or fails costs its sender the connection at most. Other players do not notice.
 */

import type { WebSocket } from 'ws';
import { isRecord, numberOf, parseRecord, textOf, type UnknownRecord } from '../../src/core/loose';
import { readStrict } from '../../src/core/schema';
import { isPeerId, RELAY_BEAT_MS, type Rights, versionFault } from '../../src/rules/online/frames';
import type { GuildBadge } from '../../src/rules/online/guilds/guild';
import type { PeerLook } from '../../src/rules/online/looks';
import {
  type Body,
  frameOf,
  isFrameKind,
  isMessageKind,
  type MessageKind,
  messageOf,
  RELAY_REQUESTS,
  type RelayRequest,
} from '../../src/rules/online/messages';
import { type Room as PlaceInWorld, parseRoom, roomName } from '../../src/rules/online/rooms';
import { worldMinutesAt } from '../../src/rules/online/worldTime';
import { digest, newId } from '../accounts/secrets';
import { catchErrors } from '../catchErrors';
import { type Database, isUnavailable, publish } from '../database/database';
import { Arrivals } from './arrivals';
import { BattleBlows } from './battleBlows';
import { Leases } from './leases';
import { ConnectionLimits } from './limits';
import { Member, type Player, Room } from './room';
import { type LeftPlace, StoredPlaces, storesPlace } from './storedPlaces';
import { Tables } from './tables';
import { Talk } from './talk';

const RIGHTS: Omit<Rights, 'muteOk' | 'guildOk'> = {
  chanOk: true,
  emoteOk: true,
  rollOk: true,
  castOk: true,
};
const rightsOf = ({ guild, moderates }: Player): Rights => ({
  ...RIGHTS,
  guildOk: guild !== null,
  muteOk: moderates,
});
/** Levels that a player can have gained since the last save. */
const MAX_UNSAVED_LEVELS = 1;
/** The level counts in fights, so it is that of the saved character. */
const knownLook = <Look extends PeerLook | null>({ level }: Player, look: Look): Look =>
  look && { ...look, level: Math.min(look.level, level + MAX_UNSAVED_LEVELS) };
/** Levels of nesting in a frame. */
const MAX_DEPTH = 20;
/**
 * A null character or half of a surrogate pair, as JSON writes them. The database refuses text with either.
 */
const UNSTORABLE = /(?<!\\)(?:\\\\)*\\u(?:0000|d[89a-f])/i;
/** Neighbouring regions that a player may look into at a time. */
const MAX_NEIGHBOUR_ROOMS = 8;
/** Refusals after which a connection is ended, and how fast they are forgiven. */
const [MAX_REFUSALS, FORGIVEN_PER_SECOND] = [30, 1];
/**
 * Milliseconds that a connection may stay without a room, and how many such connections one address may have: a
 * whole school may share one.
 */
const [MAX_ROOMLESS_MS, MAX_ROOMLESS] = [10_000, 200];
/** Milliseconds between two writes of the places that players are in. A crash loses no more than that. */
const STORE_INTERVAL_MS = 60_000;
/** Pings that may go unanswered, for a busy machine or a short loss of the network. */
const MAX_MISSED_PINGS = 3;

export interface RelayOptions {
  /** The address at which players reach this relay. */
  readonly url: string;
  readonly now: () => number;
  readonly mostInRoom: number;
  readonly build: string;
  /** A connection to the database of its own: the relay gives up its rooms if it cannot renew their leases in time. */
  readonly leases: Database;
}

/** One socket, and the player at its other end. */
class Connection {
  member: Member | null = null;
  readonly limits = new ConnectionLimits();
  readonly arrivals = new Arrivals();
  /** Rises with each request to enter a room: only the last one counts. */
  joins = 0;
  /** By the clock of the player's machine. */
  openedAt = 0;
  /** The client's number of the last request. */
  ask: number | undefined;
  unanswered = 0;
  /** When it has last left a room, or was opened. */
  roomlessSince = performance.now();
  #refusals = 0;
  #refusedAt = 0;

  constructor(
    readonly socket: WebSocket,
    /** Network address of the player. */
    readonly address: string,
  ) {}

  refuse(code: string, now: number): void {
    const forgiven = ((now - this.#refusedAt) / 1000) * FORGIVEN_PER_SECOND;
    this.#refusals = Math.max(0, this.#refusals - forgiven) + 1;
    this.#refusedAt = now;
    if (this.#refusals > MAX_REFUSALS) this.socket.terminate();
    else this.send({ t: 'error', code });
  }

  send(frame: UnknownRecord): void {
    if (this.socket.readyState === this.socket.OPEN) this.socket.send(JSON.stringify(frame));
  }
}

interface Seat extends Pick<Player, 'account' | 'device'> {
  readonly openedAt: number;
}

/** Clocks of different machines cannot be compared. */
const isNewer = ({ member, openedAt }: Connection, seat: Seat): boolean =>
  member?.player.device === seat.device && openedAt > seat.openedAt;

export class Relay {
  readonly #connections = new Set<Connection>();
  readonly #rooms = new Map<string, Room>();
  readonly #id = newId();
  readonly #begun: number;
  readonly #tables = new Map<Room, Tables>();
  /**
   * The room that a player is entering. It is not deleted, even if their old connection was the last one in
   * it.
   */
  #entering: Room | null = null;
  readonly #leases: Leases;
  readonly #places: StoredPlaces;
  readonly #talk: Talk;
  readonly #battleBlows: BattleBlows;
  readonly #pings: ReturnType<typeof setInterval>;
  readonly #stores: ReturnType<typeof setInterval>;

  constructor(
    private readonly database: Database,
    private readonly options: RelayOptions,
  ) {
    this.#leases = new Leases(
      options.leases,
      this.#id,
      options.url,
      () => this.#connections.size,
      () => this.#disconnectAll(),
    );
    this.#begun = options.now();
    this.#places = new StoredPlaces(database, options.now);
    this.#talk = new Talk(
      database,
      options.now,
      () => this.#players(),
      () => this.#members(),
    );
    this.#battleBlows = new BattleBlows(database, options.now);
    this.#pings = setInterval(() => catchErrors('the pings', () => this.#ping()), RELAY_BEAT_MS);
    this.#stores = setInterval(() => {
      catchErrors('the storing of places', () => this.#storePlaces());
      void this.#leases.releaseUnused().catch(() => {});
    }, STORE_INTERVAL_MS);
  }

  begin(): Promise<void> {
    return this.#leases.begin();
  }

  *#members(): Iterable<Member> {
    for (const { member } of this.#connections) if (member) yield member;
  }

  *#players(): Iterable<Member> {
    for (const member of this.#members()) if (member.seated) yield member;
  }

  attach(socket: WebSocket, address: string): void {
    const connection = new Connection(socket, address);
    let roomless = 0;
    for (const other of this.#connections) if (!other.member && other.address === address) roomless++;
    if (roomless >= MAX_ROOMLESS) {
      socket.terminate();
      return;
    }
    this.#connections.add(connection);
    socket.on('pong', () => {
      connection.unanswered = 0;
    });
    socket.on('message', (data, isBinary) => {
      const isDone = catchErrors('a frame', () => {
        if (isBinary || !this.#handleFrame(connection, String(data)))
          connection.refuse('refused', this.options.now());
      });
      if (!isDone) socket.terminate();
    });
    socket.on('close', () => {
      catchErrors('a closed connection', () => this.#leaveRoom(connection));
      this.#connections.delete(connection);
    });
    socket.on('error', () => socket.terminate());
  }

  /** Ends connections that broke without a close frame, and keeps the others alive. */
  #ping(): void {
    const now = performance.now();
    for (const connection of this.#connections) {
      const isIdle = !connection.member && now - connection.roomlessSince > MAX_ROOMLESS_MS;
      if (isIdle || ++connection.unanswered > MAX_MISSED_PINGS) connection.socket.terminate();
      connection.socket.ping();
      if (connection.member) connection.send({ t: 'beat', now: this.options.now() });
    }
    this.#talk.expireMutes();
  }

  // --- Rooms

  #join(connection: Connection, { protocol, data }: UnknownRecord): boolean {
    const fault = versionFault(protocol);
    if (fault) {
      connection.send({ t: 'error', code: fault });
      connection.socket.close();
      return true;
    }
    const wanted = readStrict(RELAY_REQUESTS.join.body, data);
    const room = parseRoom(wanted?.room);
    if (!wanted || !room || (wanted.halo && room.kind !== 'land')) return false;
    const { token, character, room: name, halo, look, opened = 0, ask } = wanted;
    connection.ask = ask;
    connection.openedAt = opened;
    const wish = ++connection.joins;
    const isGone = () => connection.joins !== wish || !this.#connections.has(connection);
    void (async () => {
      const [player, isOpen, left] = await Promise.all([
        this.#playerOf(token, character, connection.address),
        this.#isOpenTo(room, character),
        storesPlace(room) ? this.#places.find(name, character) : null,
      ]);
      if (isGone()) return;
      if (typeof player === 'string') {
        connection.send({ t: 'error', code: player });
        connection.socket.close();
        return;
      }
      if (!isOpen) {
        connection.send({ t: 'error', code: 'closed', room: name });
        return;
      }
      // Only for players who may come in: otherwise strangers could take all rooms.
      let elsewhere = await this.#leases.claimRoom(name);
      // Another player has just not come in after all, and the room was given back.
      while (elsewhere === null && !this.#leases.holds(name)) elsewhere = await this.#leases.claimRoom(name);
      if (!isGone()) {
        if (elsewhere !== null) connection.send({ t: 'moved', relay: elsewhere });
        else this.#enter(connection, player, name, look, halo, left);
      }
      if (!this.#rooms.has(name)) this.#leases.release(name);
    })().catch((error: unknown) => {
      if (!isUnavailable(error)) console.error('[relay] a player could not join:', error);
      connection.socket.close();
    });
    return true;
  }

  /** A party's room is open to its members, a player's own dungeon to the player and their party. */
  async #isOpenTo(room: PlaceInWorld, character: string): Promise<boolean> {
    if (room.kind === 'party') {
      const found = await this.database`
        select from party_members where character = ${character} and party = ${room.id}`;
      return found.length > 0;
    }
    if (room.kind !== 'instance' || room.owner === character) return true;
    const found = await this.database`
      select from party_members owner join party_members guest on guest.party = owner.party
      where owner.character = ${room.owner} and guest.character = ${character}`;
    return found.length > 0;
  }

  /** The player with this secret, or the reason why they may not play the character. */
  async #playerOf(token: string, character: string, address: string): Promise<Player | 'auth' | 'seat'> {
    const device = digest(token);
    const [player] = await this.database<
      (Player & { readonly isElsewhere: boolean; readonly addressMutedUntil: number })[]
    >`
      select characters.id, characters.name, accounts.id as account, secret as device, muted_until, renown, level,
        case when guest then since end as guest_since, ${address} as address,
        (select coalesce(max(until), 0)::bigint from muted_addresses mute
          where address = ${address} and (guest or registered_at > mute.since)) as address_muted_until,
        'mod' = any(glyphs) as moderates, 'dev' = any(glyphs) as develops, shown as glyphs, aura, title, device is distinct from secret as is_elsewhere
      from devices join accounts on accounts.id = devices.account join characters on characters.account = accounts.id
      where devices.secret = ${device} and characters.id = ${character}`;
    if (!player) return 'auth';
    if (player.isElsewhere) return 'seat';
    if (player.mutedUntil > this.options.now()) await this.#talk.muteAddress(player, player.mutedUntil);
    else if (!player.moderates) player.mutedUntil = player.addressMutedUntil;
    return { ...player, ...(await this.#guildOf(character)) };
  }

  async #guildOf(character: string): Promise<Pick<Player, 'guild' | 'seat'>> {
    const [guild] = await this.database<(GuildBadge & Pick<Player, 'seat'>)[]>`
      select id, name, tag, seat from guild_members join guilds on id = guild_members.guild
      left join charters on charters.guild = id where character = ${character}`;
    if (!guild) return { guild: null, seat: null };
    const { id, name, tag, seat } = guild;
    return { guild: { id, name, tag }, seat };
  }

  #enter(
    connection: Connection,
    player: Player,
    name: string,
    look: Member['look'],
    outside: boolean,
    left: LeftPlace | null,
  ): void {
    const { now, mostInRoom, build } = this.options;
    const room = this.#rooms.get(name) ?? new Room(name, now, left);
    const isFull = room.inside.size >= mostInRoom && !room.inside.has(player.id);
    if (isFull || (outside && !this.#mayLookIn(player))) {
      connection.send({ t: 'error', code: 'busy' });
      connection.socket.close();
      return;
    }
    const { account, device } = player;
    const seat = { account, device, openedAt: connection.openedAt };
    if (!outside && !room.isParty && this.#isReplaced(connection, seat)) {
      connection.socket.close();
      return;
    }
    this.#entering = room;
    if (!outside && !room.isParty) {
      this.#takeSeat(connection, seat);
      // Ends the account's seats on all other relays.
      const message = { k: 'seat', ...seat, relay: this.#id, at: now() };
      if (!connection.member) void publish(this.database, message).catch(() => {});
    }
    this.#leaveRoom(connection);
    this.#entering = null;
    // A mute that ended while they were away needs no notice.
    if (player.mutedUntil <= now()) player.mutedUntil = 0;
    this.#rooms.set(name, room);
    const { socket, arrivals } = connection;
    const member = new Member(socket, player, room, knownLook(player, look), outside, now(), arrivals);
    connection.member = member;
    room.enter(member);
    member.send({
      t: 'welcome',
      id: member.id,
      ask: connection.ask,
      room: name,
      host: room.host?.id ?? member.id,
      rights: rightsOf(player),
      peers: outside ? [] : room.peersOf(member),
      now: now(),
      begun: this.#begun,
      build,
      ...(room.lastState ? { kept: room.lastState } : {}),
    });
    if (room.event && !outside) member.send(room.event);
  }

  #mayLookIn({ id }: Player): boolean {
    let connections = 0;
    for (const { member } of this.#connections) if (member?.outside && member.id === id) connections++;
    return connections < MAX_NEIGHBOUR_ROOMS;
  }

  /**
   * An account plays in one place: the newest connection takes the seat. `before` spares connections that are
   * newer than the message.
   */
  #takeSeat(connection: Connection | null, seat: Seat, before = Number.POSITIVE_INFINITY): void {
    for (const other of this.#connections) {
      const { member } = other;
      if (other === connection || member?.player.account !== seat.account || !member.seated) continue;
      if (member.since < before && !isNewer(other, seat)) this.#disconnect(other, 'seat');
    }
  }

  /** Whether the same game has opened another connection since. */
  #isReplaced(connection: Connection, seat: Seat): boolean {
    return [...this.#connections].some(
      (other) => other !== connection && other.member?.seated === true && isNewer(other, seat),
    );
  }

  #disconnect(connection: Connection, code: string): void {
    connection.send({ t: 'error', code, room: connection.member?.room.name });
    this.#leaveRoom(connection);
    connection.socket.close();
  }

  #leaveRoom(connection: Connection): void {
    const { member } = connection;
    connection.member = null;
    if (!member) return;
    connection.roomlessSince = performance.now();
    const { room } = member;
    room.leave(member);
    if (![...this.#connections].some((other) => other.member?.id === member.id)) this.#talk.forget(member.id);
    if (!room.isEmpty || room === this.#entering) return;
    void this.#tables.get(room)?.stop();
    this.#tables.delete(room);
    this.#rooms.delete(room.name);
    this.#places.store(room);
    this.#leases.release(room.name);
  }

  /** Stores the places that players are in, if their state is new. */
  #storePlaces(): void {
    for (const room of this.#rooms.values()) {
      if (room.isStateNew) this.#places.store(room);
      room.isStateNew = false;
    }
  }

  #tablesOf(room: Room): Tables {
    const tables = this.#tables.get(room) ?? new Tables(room, this.database, this.#id, this.options.now);
    this.#tables.set(room, tables);
    return tables;
  }

  // --- Messages from other processes

  receive(message: UnknownRecord): void {
    const { k, frame, account, kept, device } = message;
    if (k === 'line' && isRecord(frame)) this.#talk.receive(frame, textOf(message['guild']));
    else if (k === 'seat' && message['relay'] !== this.#id)
      this.#takeSeat(
        null,
        { account: textOf(account), device: textOf(device), openedAt: numberOf(message['openedAt']) },
        Number(message['at']),
      );
    else if (k === 'muted') this.#talk.receiveMute(message);
    else if (k === 'mutedHere') this.#talk.receiveMutedHere(message);
    else if (k === 'grandmaster') this.#setGrandmaster(account);
    else if (k === 'tell' && isRecord(frame)) {
      for (const member of this.#players()) if (member.id === message['to']) member.send(frame);
    } else if (k === 'toGuilds' && isRecord(frame)) this.#notifyGuilds(message['guilds'], frame);
    else if (k === 'guild') void this.#reloadGuild(message).catch(() => {});
    else if (k === 'registered') this.#register(textOf(device), textOf(message['by']));
    else if (k === 'party') this.#updateParty(textOf(message['party']), message['members']);
    else if (k === 'signedOut') {
      for (const connection of this.#connections) {
        const player = connection.member?.player;
        if (player && (player.device === device || (player.account === account && player.device !== kept)))
          this.#disconnect(connection, 'auth');
      }
    }
  }

  /** A guest has registered while playing: the connection belongs to the device's new secret. */
  #register(device: string, by: string): void {
    for (const { member } of this.#connections)
      if (member?.player.device === device) Object.assign(member.player, { device: by, guestSince: null });
  }

  /** Players nearby see at once who has gained or lost the season's title. */
  #setGrandmaster(account: unknown): void {
    for (const { member } of this.#connections) {
      if (!member) continue;
      const { player, room } = member;
      const isBest = player.account === account;
      if (isBest === (player.title === 'grandmaster')) continue;
      player.title = isBest ? 'grandmaster' : null;
      room.broadcast({ t: 'peer', peer: member.peerInfo }, member);
    }
  }

  #notifyGuilds(guilds: unknown, frame: UnknownRecord): void {
    if (!Array.isArray(guilds)) return;
    for (const member of this.#players()) if (guilds.includes(member.player.guild?.id)) member.send(frame);
  }

  /** A member has joined or left, or the guild has a new name or another Charter. */
  async #reloadGuild({ guild: id, character }: UnknownRecord): Promise<void> {
    for (const member of [...this.#players()]) {
      const { player, room } = member;
      if (player.guild?.id !== id && player.id !== character) continue;
      const before = JSON.stringify([player.guild, player.seat]);
      Object.assign(player, await this.#guildOf(player.id));
      if (before !== JSON.stringify([player.guild, player.seat])) {
        member.send({ t: 'rights', rights: rightsOf(player) });
        room.broadcast({ t: 'peer', peer: member.peerInfo }, member);
      }
      member.send({ t: 'notice', kind: 'guild' });
    }
  }

  /** Closes the party's room, and the private dungeons of its members, to players who no longer belong to it. */
  #updateParty(id: string, members: unknown): void {
    if (!Array.isArray(members)) return;
    for (const connection of this.#connections) {
      const { member } = connection;
      const room = parseRoom(member?.room.name);
      if (!member || !room) continue;
      const isIn = members.includes(member.id);
      // A character has one party at most: if only one of the two is in this one, they share none.
      const isStranger =
        room.kind === 'instance' && room.owner !== member.id && isIn !== members.includes(room.owner);
      if (isStranger || (room.kind === 'party' && room.id === id && !isIn))
        this.#disconnect(connection, 'closed');
    }
    this.#rooms.get(roomName({ kind: 'party', id }))?.broadcast({ t: 'notice', kind: 'party' });
  }

  // --- Frames

  /** Returns false for a frame that is refused. */
  #handleFrame(connection: Connection, text: string): boolean {
    const now = this.options.now();
    // All frames begin with their kind, so its limits hold before anything is parsed.
    const kind = /^\{"t":"(\w+)"/.exec(text)?.[1];
    if (!isFrameKind(kind)) return false;
    const { body: schema, repeats } = frameOf(kind);
    const answer = connection.limits.take(kind, text.length, now);
    if (answer !== 'passes') return answer === 'tooFast' && repeats === true;
    const frame = UNSTORABLE.test(text) ? null : parseRecord(text, MAX_DEPTH);
    if (frame?.['t'] !== kind) return false;
    if (kind === 'join') return this.#join(connection, frame);
    const { member } = connection;
    // Players who look in from across the border only send their pose and look.
    if (!member || (member.outside && kind !== 'pose' && kind !== 'look')) return false;
    const body = readStrict(schema, frame['data']);
    if (body === undefined) return false;
    member.lastFrameAt = now;
    if (isMessageKind(kind)) return this.#passOn(member, kind, frame['to'], body);
    return this.#handlers[kind](member, body as never) !== false;
  }

  /** Passes a message on as its row says. Returns false if the row forbids it. */
  #passOn(member: Member, kind: MessageKind, named: unknown, data: unknown): boolean {
    const { room, id: from } = member;
    const { by, to, reach, onTheMove = false } = messageOf(kind);
    if (by === 'mate' && !room.isParty) return false;
    // The sender was host until a moment ago, and does not know yet that another player is.
    if (by === 'host' && room.host !== member) return true;
    if (reach !== 'room' && !member.arrivals.allows(onTheMove, this.options.now())) return true;
    const message = { t: kind, from, data };
    if (to === 'all') {
      if (reach === 'room') room.broadcast(message, member);
      else room.broadcastNear(message, member, reach, member);
      return true;
    }
    if (to === 'one' && !isPeerId(named)) return false;
    const other = to === 'host' ? room.host : room.find(named);
    // The other player may just have left or gone too far away: no fault of the sender.
    if (other && other !== member && (reach === 'room' || other.distanceTo(member) <= reach)) {
      other.send(message);
      if (kind === 'battleBlow') this.#battleBlows.count(member.id, other.id);
    }
    return true;
  }

  /** Handlers of requests to the relay itself. They return false to refuse. */
  readonly #handlers: {
    readonly [K in Exclude<RelayRequest, 'join'>]: (member: Member, body: Body<K>) => unknown;
  } = {
    pose: (member, pose) => member.room.move(member, pose),
    beat: () => {},
    look: (member, look) => void this.#changeLook(member, look).catch(() => {}),
    keep: (member, left) => {
      const { room } = member;
      if (!storesPlace(parseRoom(room.name))) return false;
      if (room.host !== member) return true;
      room.lastState = left;
      room.stateBy = member.id;
      room.isStateNew = true;
      return true;
    },
    table: (member, message) => this.#tablesOf(member.room).receive(member, message),
    renown: (member) => void this.#reloadRenown(member).catch(() => {}),
    chat: (member, message) => this.#talk.chat(member, message),
    roll: (member, roll) => this.#talk.roll(member, roll),
    channel: (member, wish) => this.#talk.channel(member, wish),
    mute: (member, order) => this.#talk.mute(member, order),
    event: (member, { kind }) => {
      if (member.player.develops) member.room.setEvent(kind, worldMinutesAt(this.options.now()));
      else member.send({ t: 'notice', kind: 'notDeveloper' });
    },
  };

  async #changeLook(member: Member, look: PeerLook): Promise<void> {
    const { player, room } = member;
    if (look.level > player.level + MAX_UNSAVED_LEVELS) {
      const [known] = await this.database<Pick<Player, 'level'>[]>`
        select level from characters where id = ${player.id}`;
      player.level = known?.level ?? player.level;
    }
    member.look = knownLook(player, look);
    room.broadcast({ t: 'peer', peer: member.peerInfo }, member);
  }

  /** Reloads the player's renown from the database, and shows it to the room. */
  async #reloadRenown(member: Member): Promise<void> {
    const { player, room } = member;
    const [known] = await this.database<Pick<Player, 'renown'>[]>`
      select renown from characters where id = ${player.id}`;
    player.renown = known?.renown ?? player.renown;
    room.broadcast({ t: 'peer', peer: member.peerInfo }, member);
  }

  // --- The end

  #disconnectAll(): void {
    for (const connection of this.#connections) {
      this.#leaveRoom(connection);
      connection.socket.close();
    }
  }

  /** Notifies all players, then closes the relay. */
  async end(): Promise<void> {
    clearInterval(this.#pings);
    clearInterval(this.#stores);
    for (const connection of this.#connections) connection.send({ t: 'notice', kind: 'relayClosing' });
    // Stakes that are not paid out by then are free again because this relay is gone.
    await Promise.all([...this.#tables.values()].map((tables) => tables.stop()));
    this.#disconnectAll();
    await this.#places.settled();
    await this.#leases.end();
  }
}
