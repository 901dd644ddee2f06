/**
 * The relay lets players into the rooms that it holds, and passes on what they send to each other.
 *
 * - The database says who somebody is, never a frame.
 * - A frame passes only if its row in the table of messages allows it, and what passes was read by that row's schema.
 * - A frame that is refused or fails costs its sender the connection at most. Nobody else notices.
 */

import type { WebSocket } from 'ws';
import { isRecord, parseRecord, textOf, type UnknownRecord } from '../../src/core/loose';
import { readStrict } from '../../src/core/schema';
import { isPeerId, RELAY_BEAT_MS, type Rights, versionFault } from '../../src/rules/online/frames';
import type { GuildBadge } from '../../src/rules/online/guilds/guild';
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
import { contain } from '../contain';
import { type Database, isUnavailable, publish } from '../database/database';
import { KeptPlaces, keepsPlace, type LeftPlace } from './keptPlaces';
import { Leases } from './leases';
import { ConnectionLimits } from './limits';
import { Member, type Player, Room } from './room';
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
/** Levels of nesting in a frame. */
const MOST_LEVELS = 20;
/** A null character or half of a surrogate pair, as JSON writes them: the database takes no text with either. */
const UNSTORABLE = /(?<!\\)(?:\\\\)*\\u(?:0000|d[89a-f])/i;
/** Regions across the nearest borders that one may look into. */
const MOST_OUTSIDE = 8;
/** Refusals after which a line is ended, and how fast they are forgiven. */
const [MOST_REFUSALS, FORGIVEN_A_SECOND] = [30, 1];
/** Pings that may go unanswered: a busy machine, or a train in a tunnel, is back in a moment. */
const PATIENCE = 3;

export interface RelayOptions {
  /** The address by which players reach this very relay. */
  readonly url: string;
  readonly now: () => number;
  readonly mostInRoom: number;
  readonly build: string;
}

/** One socket, whoever sits at its other end. */
class Line {
  member: Member | null = null;
  readonly allowance = new ConnectionLimits();
  /** Rises with every wish to enter a room: only the last one counts. */
  joins = 0;
  unanswered = 0;
  #refusals = 0;
  #refusedAt = 0;

  constructor(readonly socket: WebSocket) {}

  refuse(code: string, now: number): void {
    const forgiven = ((now - this.#refusedAt) / 1000) * FORGIVEN_A_SECOND;
    this.#refusals = Math.max(0, this.#refusals - forgiven) + 1;
    this.#refusedAt = now;
    if (this.#refusals > MOST_REFUSALS) this.socket.terminate();
    else this.tell({ t: 'error', code });
  }

  tell(frame: UnknownRecord): void {
    if (this.socket.readyState === this.socket.OPEN) this.socket.send(JSON.stringify(frame));
  }
}

export class Relay {
  readonly #lines = new Set<Line>();
  readonly #rooms = new Map<string, Room>();
  readonly #id = newId();
  readonly #tables = new Map<Room, Tables>();
  /** The room that a player is entering. It stays, even if their old connection was the last one in it. */
  #entering: Room | null = null;
  readonly #leases: Leases;
  readonly #places: KeptPlaces;
  readonly #talk: Talk;
  readonly #pings: ReturnType<typeof setInterval>;

  constructor(
    private readonly database: Database,
    private readonly options: RelayOptions,
  ) {
    this.#leases = new Leases(
      database,
      this.#id,
      options.url,
      () => this.#lines.size,
      () => this.#endAll(),
    );
    this.#places = new KeptPlaces(database, options.now);
    this.#talk = new Talk(database, options.now, () => this.#players());
    this.#pings = setInterval(() => contain('the pings', () => this.#ping()), RELAY_BEAT_MS);
  }

  begin(): Promise<void> {
    return this.#leases.begin();
  }

  *#players(): Iterable<Member> {
    for (const { member } of this.#lines) if (member?.seated) yield member;
  }

  attach(socket: WebSocket): void {
    const line = new Line(socket);
    this.#lines.add(line);
    socket.on('pong', () => {
      line.unanswered = 0;
    });
    socket.on('message', (data, isBinary) => {
      const isDone = contain('a frame', () => {
        const text = isBinary ? '' : String(data);
        const frame = UNSTORABLE.test(text) ? null : parseRecord(text, MOST_LEVELS);
        if (!frame || !this.#take(line, frame, text.length)) line.refuse('refused', this.options.now());
      });
      if (!isDone) socket.terminate();
    });
    socket.on('close', () => {
      contain('a closed line', () => this.#quit(line));
      this.#lines.delete(line);
    });
    socket.on('error', () => socket.terminate());
  }

  /** A line that has broken without a word is ended, or its player would stand there for ever. */
  #ping(): void {
    for (const line of this.#lines) {
      if (++line.unanswered > PATIENCE) line.socket.terminate();
      line.socket.ping();
      if (line.member) line.tell({ t: 'beat' });
    }
    this.#talk.expireMutes();
  }

  // --- Rooms

  #join(line: Line, { protocol, data }: UnknownRecord): boolean {
    const fault = versionFault(protocol);
    if (fault) {
      line.tell({ t: 'error', code: fault });
      line.socket.close();
      return true;
    }
    const wanted = readStrict(RELAY_REQUESTS.join.body, data);
    const room = parseRoom(wanted?.room);
    if (!wanted || !room || (wanted.halo && room.kind !== 'land')) return false;
    const { token, character, room: name, halo, look } = wanted;
    const wish = ++line.joins;
    void (async () => {
      const [player, isOpen, elsewhere, left] = await Promise.all([
        this.#playerOf(token, character),
        this.#isOpenTo(room, character),
        this.#leases.claimRoom(name),
        this.#places.find(name, character),
      ]);
      if (line.joins !== wish || !this.#lines.has(line)) return;
      if (typeof player === 'string') {
        line.tell({ t: 'error', code: player });
        line.socket.close();
      } else if (!isOpen) line.tell({ t: 'error', code: 'closed' });
      else if (elsewhere !== null) line.tell({ t: 'moved', relay: elsewhere });
      else this.#enter(line, player, name, look, halo, left);
    })().catch((error: unknown) => {
      if (!isUnavailable(error)) console.error('[relay] somebody could not be let in:', error);
      line.socket.close();
    });
    return true;
  }

  /** A party's room is for its members, and somebody's own dungeon for them and their party. */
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

  /** Who has this secret, or why they may not play the character. */
  async #playerOf(token: string, character: string): Promise<Player | 'auth' | 'seat'> {
    const device = digest(token);
    const [player] = await this.database<(Player & { readonly isElsewhere: boolean })[]>`
      select characters.id, characters.name, accounts.id as account, secret as device, muted_until, renown,
        'mod' = any(glyphs) as moderates, 'dev' = any(glyphs) as develops, shown as glyphs, aura, title, device is distinct from secret as is_elsewhere
      from devices join accounts on accounts.id = devices.account join characters on characters.account = accounts.id
      where devices.secret = ${device} and characters.id = ${character}`;
    if (!player) return 'auth';
    return player.isElsewhere ? 'seat' : { ...player, ...(await this.#guildOf(character)) };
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
    line: Line,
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
      line.tell({ t: 'error', code: 'busy' });
      line.socket.close();
      return;
    }
    this.#entering = room;
    if (!outside && !room.isParty) {
      this.#takeSeat(line, player);
      // On whichever relay they were before.
      const seat = { k: 'seat', account: player.account, relay: this.#id, at: now() };
      if (!line.member) void publish(this.database, seat).catch(() => {});
    }
    this.#quit(line);
    this.#entering = null;
    // One that ended while they were away is nothing to tell of.
    if (player.mutedUntil <= now()) player.mutedUntil = 0;
    this.#rooms.set(name, room);
    const member = new Member(line.socket, player, room, look, outside, now());
    line.member = member;
    room.enter(member);
    member.tell({
      t: 'welcome',
      id: member.id,
      room: name,
      host: room.host?.id ?? member.id,
      rights: rightsOf(player),
      peers: outside ? [] : room.peersOf(member),
      now: now(),
      build,
      ...(room.kept ? { kept: room.kept } : {}),
    });
    if (room.event && !outside) member.tell(room.event);
  }

  #mayLookIn({ id }: Player): boolean {
    let lines = 0;
    for (const { member } of this.#lines) if (member?.outside && member.id === id) lines++;
    return lines < MOST_OUTSIDE;
  }

  /** An account plays in one place: whoever comes last has the seat. */
  #takeSeat(
    line: Line | null,
    { account }: Pick<Player, 'account'>,
    before = Number.POSITIVE_INFINITY,
  ): void {
    for (const other of this.#lines) {
      const { member } = other;
      if (other === line || member?.player.account !== account || !member.seated) continue;
      if (member.since < before) this.#end(other, 'seat');
    }
  }

  #end(line: Line, code: string): void {
    line.tell({ t: 'error', code });
    this.#quit(line);
    line.socket.close();
  }

  #quit(line: Line): void {
    const { member } = line;
    line.member = null;
    if (!member) return;
    const { room } = member;
    room.leave(member);
    if (!room.isEmpty || room === this.#entering) return;
    void this.#tables.get(room)?.stop();
    this.#tables.delete(room);
    this.#rooms.delete(room.name);
    this.#places.keep(room);
    this.#leases.release(room.name);
  }

  #tablesOf(room: Room): Tables {
    const tables = this.#tables.get(room) ?? new Tables(room, this.database, this.#id, this.options.now);
    this.#tables.set(room, tables);
    return tables;
  }

  // --- What other processes tell

  hear(message: UnknownRecord): void {
    const { k, frame, account, kept, device } = message;
    if (k === 'line' && isRecord(frame)) this.#talk.hear(frame, textOf(message['guild']));
    else if (k === 'seat' && message['relay'] !== this.#id)
      this.#takeSeat(null, { account: textOf(account) }, Number(message['at']));
    else if (k === 'muted') this.#talk.hearMute(message);
    else if (k === 'mutedHere') this.#talk.hearMutedHere(message);
    else if (k === 'grandmaster') this.#crown(account);
    else if (k === 'tell' && isRecord(frame)) {
      for (const member of this.#players()) if (member.id === message['to']) member.tell(frame);
    } else if (k === 'toGuilds' && isRecord(frame)) this.#tellGuilds(message['guilds'], frame);
    else if (k === 'guild') void this.#learnGuild(message).catch(() => {});
    else if (k === 'party') this.#hearParty(textOf(message['party']), message['members']);
    else if (k === 'signedOut') {
      for (const line of this.#lines) {
        const player = line.member?.player;
        if (player && (player.device === device || (player.account === account && player.device !== kept)))
          this.#end(line, 'auth');
      }
    }
  }

  /** Whoever stands around sees at once who wears the season's title now, and who does not any more. */
  #crown(account: unknown): void {
    for (const { member } of this.#lines) {
      if (!member) continue;
      const { player, room } = member;
      const isBest = player.account === account;
      if (isBest === (player.title === 'grandmaster')) continue;
      player.title = isBest ? 'grandmaster' : null;
      room.tell({ t: 'peer', peer: member.news }, member);
    }
  }

  #tellGuilds(guilds: unknown, frame: UnknownRecord): void {
    if (!Array.isArray(guilds)) return;
    for (const member of this.#players()) if (guilds.includes(member.player.guild?.id)) member.tell(frame);
  }

  /** Somebody has come or gone, or the guild is called something else, or holds another Charter. */
  async #learnGuild({ guild: id, character }: UnknownRecord): Promise<void> {
    for (const member of [...this.#players()]) {
      const { player, room } = member;
      if (player.guild?.id !== id && player.id !== character) continue;
      const before = JSON.stringify([player.guild, player.seat]);
      Object.assign(player, await this.#guildOf(player.id));
      if (before !== JSON.stringify([player.guild, player.seat])) {
        member.tell({ t: 'rights', rights: rightsOf(player) });
        room.tell({ t: 'peer', peer: member.news }, member);
      }
      member.tell({ t: 'notice', kind: 'guild' });
    }
  }

  /** Whoever belongs to the party no more hears nothing of it from now on. */
  #hearParty(id: string, members: unknown): void {
    const room = this.#rooms.get(roomName({ kind: 'party', id }));
    if (!room || !Array.isArray(members)) return;
    for (const line of this.#lines)
      if (line.member?.room === room && !members.includes(line.member.id)) this.#end(line, 'closed');
    room.tell({ t: 'notice', kind: 'party' });
  }

  // --- Frames

  /** False for a frame that may not pass. */
  #take(line: Line, frame: UnknownRecord, length: number): boolean {
    const { t: kind } = frame;
    const now = this.options.now();
    if (!isFrameKind(kind)) return false;
    const { body: schema, repeats } = frameOf(kind);
    const answer = line.allowance.take(kind, length, now);
    if (answer !== 'passes') return answer === 'tooFast' && repeats === true;
    if (kind === 'join') return this.#join(line, frame);
    const { member } = line;
    // Across the border one is seen, and nothing else.
    if (!member || (member.outside && kind !== 'pose')) return false;
    const body = readStrict(schema, frame['data']);
    if (body === undefined) return false;
    member.heardAt = now;
    if (isMessageKind(kind)) return this.#passOn(member, kind, frame['to'], body);
    return this.#answers[kind](member, body as never) !== false;
  }

  /** Passes a message on as its row says. */
  #passOn(member: Member, kind: MessageKind, named: unknown, data: unknown): boolean {
    const { room, id: from } = member;
    const { by, to, reach } = messageOf(kind);
    if (by === 'mate' && !room.isParty) return false;
    // Whoever hosted until a moment ago has not heard yet that another does.
    if (by === 'host' && room.host !== member) return true;
    const message = { t: kind, from, data };
    if (to === 'all') {
      if (reach === 'room') room.tell(message, member);
      else room.tellNear(message, member, reach, member);
      return true;
    }
    if (to === 'one' && !isPeerId(named)) return false;
    const other = to === 'host' ? room.host : room.find(named);
    // Somebody who has just left, or gone too far, is nobody's fault.
    if (other && other !== member && (reach === 'room' || other.distanceTo(member) <= reach))
      other.tell(message);
    return true;
  }

  /** What the relay does itself; false for what a player may not ask. */
  readonly #answers: {
    readonly [K in Exclude<RelayRequest, 'join'>]: (member: Member, body: Body<K>) => unknown;
  } = {
    pose: (member, pose) => member.room.move(member, pose),
    beat: () => {},
    look: (member, look) => {
      member.look = look;
      member.room.tell({ t: 'peer', peer: member.news }, member);
    },
    keep: (member, left) => {
      const { room } = member;
      if (!keepsPlace(parseRoom(room.name))) return false;
      if (room.host === member) room.kept = left;
      return true;
    },
    table: (member, message) => this.#tablesOf(member.room).hear(member, message),
    renown: (member) => void this.#learnRenown(member).catch(() => {}),
    chat: (member, line) => this.#talk.chat(member, line),
    roll: (member, roll) => this.#talk.roll(member, roll),
    channel: (member, wish) => this.#talk.channel(member, wish),
    mute: (member, order) => this.#talk.mute(member, order),
    event: (member, { kind }) => {
      if (member.player.develops) member.room.call(kind, worldMinutesAt(this.options.now()));
      else member.tell({ t: 'notice', kind: 'notDeveloper' });
    },
  };

  /** They have risen: the database says how far, and the room hears of it. */
  async #learnRenown(member: Member): Promise<void> {
    const { player, room } = member;
    const [known] = await this.database<Pick<Player, 'renown'>[]>`
      select renown from characters where id = ${player.id}`;
    player.renown = known?.renown ?? player.renown;
    room.tell({ t: 'peer', peer: member.news }, member);
  }

  // --- The end

  #endAll(): void {
    for (const line of this.#lines) {
      this.#quit(line);
      line.socket.close();
    }
  }

  /** Tells everybody that it comes back, as after an update. */
  async end(): Promise<void> {
    clearInterval(this.#pings);
    for (const line of this.#lines) line.tell({ t: 'notice', kind: 'relayRestart' });
    // Stakes that are not paid out by then come home because this relay is gone.
    await Promise.all([...this.#tables.values()].map((tables) => tables.stop()));
    this.#endAll();
    await this.#leases.end();
  }
}
