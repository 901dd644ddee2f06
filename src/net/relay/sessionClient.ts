/**
 * The page's connection to other players: one socket to the relay that holds the current room, and `NeighbourRooms`
 * for those across its borders. The world calls `enter` for every change of room and `move` once a frame; everything
 * else is sent when it happens.
 *
 * No send waits or throws: false means that nothing was sent and nothing has changed.
 */

import { Emitter } from '../../core/emitter';
import { isNumber, type UnknownRecord } from '../../core/loose';
import { readStrict } from '../../core/schema';
import { RateLimiter } from '../../rules/online/buckets';
import {
  BEAT_MS,
  type Pose,
  PROTOCOL,
  readWelcome,
  SILENT_CONNECTION_MS,
  type VersionFault,
} from '../../rules/online/frames';
import type { PeerLook } from '../../rules/online/looks';
import {
  type Body,
  type FrameKind,
  frameOf,
  GAME_SENDS,
  isMessageKind,
  lengthOf,
  type MessageKind,
  messageOf,
  type Named,
  type RelayRequest,
} from '../../rules/online/messages';
import { isValidRoom } from '../../rules/online/rooms';
import { type ChatChannel, type JoinedChannel, normalizeChatText, type Roll } from '../../rules/online/talk';
import { worldMinutesAt } from '../../rules/online/worldTime';
import { currentLanguage } from '../../text/textManager';
import { NeighbourRooms } from './neighbourRooms';
import { RoomState } from './roomState';
import {
  ConnectionError,
  frameText,
  type OpenSocket,
  openWebSocket,
  RelayConnection,
  readFrame,
} from './socket';

export interface RelaySeat {
  readonly relay: string;
  /** Sent in the first frame only. */
  readonly token: string;
  readonly character: string;
}

export interface SessionDeps {
  /** The character that plays, or null if not signed in. */
  readonly seat: () => RelaySeat | null;
  readonly openSocket?: OpenSocket;
  /** A clock in milliseconds that never goes back. */
  readonly now?: () => number;
  readonly wallClock?: () => number;
  /** Milliseconds until the first retry. Later ones take longer. */
  readonly retryMs?: number;
  /** Ids of ignored players. */
  readonly ignored?: ReadonlySet<string>;
}

/**
 * enter():                 closed → connecting, or waitingAccount if not signed in
 *                          open → connecting (another room over the same socket)
 * #handleWelcome():        connecting, reconnecting → open
 * #handleLostConnection(): connecting, open → reconnecting, or closed after a final error
 * leave():                 any → closed
 */
export type SessionStatus =
  /** No socket, and no retry scheduled. */
  | 'closed'
  /** Not signed in yet. A retry is scheduled. */
  | 'waitingAccount'
  /** Not welcomed to `room` yet: nothing can be sent. */
  | 'connecting'
  /** As `connecting`, after a failure. Retries after up to 1 s, then 2, 4 and 5. */
  | 'reconnecting'
  /** Welcomed to `room`: `peers` and `host` are those of this room. */
  | 'open';

/** Text key `net.rarezi.<trouble>`. Those that the account service also has use its texts: see `statusLine`. */
export type SessionTrouble =
  | VersionFault
  | 'auth'
  | 'busy'
  | 'seat'
  | 'clock'
  | 'badUrl'
  | 'noSocket'
  | 'socketError'
  | 'relayError'
  | 'refused'
  | 'error';

const POSE_INTERVAL_MS = 100;
/** Friends should meet again soon after a break. A service that is down costs each retry next to nothing. */
const MAX_RETRY_MS = 5000;
/** A relay may redirect the client this many times before it waits. */
const MAX_REDIRECTS = 3;
const YEAR_MS = 365 * 24 * 3_600_000;
/** Milliseconds that the status line shows an error that does not end the session. */
const ERROR_SHOWN_MS = 5000;
/** After these the client stays offline until the player enters again. */
const FINAL_ERRORS: readonly SessionTrouble[] = [
  'auth',
  'seat',
  'badUrl',
  'noSocket',
  'olderGame',
  'newerGame',
];
const ERRORS: readonly SessionTrouble[] = ['auth', 'busy', 'refused', 'seat', 'olderGame', 'newerGame'];

export class RareziSessionClient extends RoomState {
  status: SessionStatus = 'closed';
  /** The last error; null once it is over. */
  trouble: SessionTrouble | null = null;
  /** The room that the player is in, or is entering. */
  room = '';
  readonly welcomed = new Emitter();

  #line: RelayConnection | null = null;
  readonly #neighbourRooms: NeighbourRooms;
  #neighbours: readonly string[] = [];
  #posed: Pose | null = null;
  #posedAt = Number.NEGATIVE_INFINITY;
  #sentAt = Number.NEGATIVE_INFINITY;
  readonly #rates = new RateLimiter(GAME_SENDS);
  #look: PeerLook | null = null;
  #tries = 0;
  #redirects = 0;
  #retry: ReturnType<typeof setTimeout> | undefined;
  #hideTimer: ReturnType<typeof setTimeout> | undefined;
  /** Milliseconds that the relay's clock is ahead of this machine's. */
  #ahead = 0;
  #wanted = false;
  /** Number of the last join. */
  #asked = 0;
  #build = '';
  /** When the relay has last let the player in, by its own clock. */
  #welcomedAt = 0;
  readonly #open: OpenSocket;
  readonly #wallClock: () => number;

  constructor(private readonly deps: SessionDeps) {
    super(deps.now ?? (() => performance.now()), deps.ignored);
    this.#open = deps.openSocket ?? openWebSocket;
    this.#wallClock = deps.wallClock ?? Date.now;
    this.#neighbourRooms = new NeighbourRooms({
      open: this.#open,
      joinFrame: (room) => this.#joinFrame(room, { halo: true }),
      now: this.now,
      stamp: () => this.#stamp(),
      sent: () => this.stats.sent++,
      heard: (kind, frame) => this.#catchErrors(kind, () => this.receive(kind, frame)),
    });
  }

  // --- Rooms and connection

  /** Enters a room. `neighbours` are the rooms across the nearest borders. */
  enter(room: string, look: PeerLook, neighbours: readonly string[] = []): void {
    if (!isValidRoom(room)) return;
    this.#look = look;
    this.#wanted = true;
    if (room !== this.room) {
      this.room = room;
      this.forgetPeers();
      this.#posed = null;
      if (this.#line) {
        // Over the same socket. The relay only counts the last join; a socket that is not open yet joins once it is.
        if (this.status === 'open') this.#setStatus('connecting');
        this.#join(this.#line);
      }
    }
    if (!this.#line && this.#retry === undefined) this.#connect();
    this.#neighbours = neighbours.filter((name) => name !== room && isValidRoom(name));
    this.#connectToNeighbours();
  }

  /** Leaves the shared world. */
  leave(): void {
    this.#wanted = false;
    clearTimeout(this.#retry);
    clearTimeout(this.#hideTimer);
    this.#retry = undefined;
    this.#neighbours = [];
    this.#neighbourRooms.connectTo([], '');
    this.#line?.drop();
    this.#line = null;
    this.room = '';
    this.forgetPeers();
    this.#setStatus('closed');
  }

  #connect(relay?: string): void {
    this.#retry = undefined;
    const seat = this.deps.seat();
    if (!seat) {
      this.#setStatus('waitingAccount');
      this.#tryLater();
      return;
    }
    this.#setStatus(this.#tries === 0 ? 'connecting' : 'reconnecting');
    try {
      this.#line = new RelayConnection(relay ?? seat.relay, this.#open, {
        opened: (line) => this.#join(line),
        received: (line, text) => this.#receiveText(line, text),
        failed: () => this.#fail('socketError'),
        closed: (line) => this.#handleLostConnection(line),
      });
    } catch (error) {
      this.#fail(error instanceof ConnectionError ? error.fault : 'error');
      this.#setStatus('closed');
    }
  }

  #handleLostConnection(line: RelayConnection): void {
    if (this.#line !== line) return;
    this.#line = null;
    this.forgetPeers();
    if (!this.#wanted || (this.trouble && FINAL_ERRORS.includes(this.trouble))) this.#setStatus('closed');
    // The player has waited long enough already.
    else this.#tryLater(line.wasSilent ? 0 : undefined);
  }

  /** The usual wait is partly random, so that not all players return to a restarted service at once. */
  #tryLater(
    wait = Math.min(MAX_RETRY_MS, (this.deps.retryMs ?? 1000) * 2 ** this.#tries) * (1 - Math.random() / 2),
  ): void {
    this.#tries++;
    this.#redirects = 0;
    if (this.status === 'open' || this.status === 'connecting') this.#setStatus('reconnecting');
    clearTimeout(this.#retry);
    this.#retry = setTimeout(() => this.#connect(), wait);
  }

  /** Connects to another relay, which holds the room. */
  #changeRelay(relay: unknown): void {
    this.#line?.drop();
    this.#line = null;
    if (typeof relay === 'string' && ++this.#redirects <= MAX_REDIRECTS) this.#connect(relay);
    else this.#tryLater();
  }

  #joinFrame(room: string, more: Pick<Body<'join'>, 'halo' | 'opened' | 'ask'>): object | null {
    const seat = this.deps.seat();
    if (!seat) return null;
    const { token, character } = seat;
    const data: Body<'join'> = { token, character, room, look: this.#look, ...more };
    return { t: 'join', protocol: PROTOCOL, data };
  }

  #join(line: RelayConnection): void {
    const frame = this.#joinFrame(this.room, { halo: false, opened: line.openedAt, ask: ++this.#asked });
    if (frame) line.join(frame);
  }

  #connectToNeighbours(): void {
    const { status } = this;
    if (status === 'open' && this.#line) this.#neighbourRooms.connectTo(this.#neighbours, this.#line.url);
  }

  #setStatus(status: SessionStatus): void {
    if (this.status === status) return;
    this.status = status;
    this.changed.emit();
  }

  #fail(trouble: SessionTrouble): void {
    this.trouble = trouble;
    this.changed.emit();
    if (trouble === 'refused') this.#hideErrorLater();
  }

  /** Hides errors that do not end the session after a while. */
  #hideErrorLater(): void {
    clearTimeout(this.#hideTimer);
    this.#hideTimer = setTimeout(() => {
      if (this.trouble === 'refused') this.trouble = null;
      this.threw = null;
      this.changed.emit();
    }, ERROR_SHOWN_MS);
  }

  // --- State

  /** False without a connection: another player may be host by now. */
  isHost(): boolean {
    return this.status === 'open' && this.host === this.id;
  }

  reachesPeer(id: string): boolean {
    return this.status === 'open' && this.peers.has(id);
  }

  renownOf(id: string): number | null {
    return this.peers.get(id)?.renown ?? null;
  }

  /** The service's time in Unix milliseconds, as this machine's clock may be wrong. Known from the first welcome on. */
  serviceTime(): number {
    return this.#wallClock() + this.#ahead;
  }

  /** Time of the shared world in game minutes. Almost right even before the first welcome. */
  worldMinutes(): number {
    return worldMinutesAt(this.serviceTime());
  }

  // --- Receiving

  #receiveText(line: RelayConnection, text: string): void {
    const frame = readFrame(text);
    if (!frame) return;
    this.#catchErrors(frame.kind, () => {
      if (frame.kind === 'welcome') this.#handleWelcome(line, frame.body);
      else if (frame.kind === 'moved') this.#changeRelay(frame.body['relay']);
      else if (frame.kind === 'error') this.#handleError(frame.body);
      else if (frame.kind === 'beat') this.#handleBeat(frame.body);
      else this.receive(frame.kind, frame.body);
    });
  }

  #catchErrors(kind: string, work: () => void): void {
    try {
      work();
    } catch (error) {
      this.recordFailure(kind, error);
    }
  }

  protected override recordFailure(kind: string, error: unknown): void {
    super.recordFailure(kind, error);
    this.#hideErrorLater();
  }

  #handleWelcome(line: RelayConnection, frame: UnknownRecord): void {
    const welcome = readWelcome(frame);
    // A welcome for a room that the player has left since, even if they are on their way back to it.
    if (!welcome || welcome.room !== this.room || (welcome.ask ?? this.#asked) !== this.#asked) return;
    line.welcome();
    const wasRestarted = this.#tries > 0 && welcome.begun > this.#welcomedAt;
    this.#welcomedAt = welcome.now;
    this.#tries = 0;
    this.#redirects = 0;
    this.#ahead = welcome.now - this.#wallClock();
    this.trouble = Math.abs(this.#ahead) > YEAR_MS ? 'clock' : null;
    this.applyWelcome(welcome);
    // With another build of the service there is also a newer game.
    const isFirst = this.#build === '';
    if (!isFirst && welcome.build !== this.#build) this.notice.emit('build', {});
    else if (!isFirst && wasRestarted) this.notice.emit('relayRestart', {});
    this.#build = welcome.build;
    this.#posed = null;
    this.#setStatus('open');
    this.#connectToNeighbours();
    this.welcomed.emit();
  }

  #handleBeat({ now }: UnknownRecord): void {
    // This machine's clock was changed. Smaller differences are late beats.
    const ahead = isNumber(now) ? now - this.#wallClock() : this.#ahead;
    if (Math.abs(ahead - this.#ahead) > 2 * SILENT_CONNECTION_MS) this.#ahead = ahead;
    // Opens lost connections again.
    this.#connectToNeighbours();
  }

  #handleError({ code, room }: UnknownRecord): void {
    // The room is not open to this player. The listener decides where to go instead.
    if (code === 'closed') {
      // The answer to an earlier wish, while the relay still considers the last one.
      if (room !== this.room) return;
      this.#line?.joinRefused();
      this.notice.emit(code, {});
      return;
    }
    const trouble = ERRORS.find((known) => known === code) ?? 'relayError';
    this.#fail(trouble);
    // Not admitted now: retries later.
    if (trouble === 'refused' && this.status !== 'open') {
      this.#line?.drop();
      this.#line = null;
      this.#tryLater();
    }
    // The seat was taken by another device: does not reconnect, or the two would fight over it.
    if (FINAL_ERRORS.includes(trouble)) this.#wanted = false;
  }

  // --- Sending

  /** Sends a message to other players. The table of messages says to whom, how far and how often. */
  send<Kind extends MessageKind>(kind: Kind, body: Body<Kind>, ...[to]: Named<Kind>): boolean {
    if (messageOf(kind).by === 'host' && !this.isHost()) return false;
    if (to !== undefined && !this.recordOf(to)) return false;
    return this.#post(kind, body, to);
  }

  /** Sends a request to the relay itself. */
  #ask<Kind extends RelayRequest>(kind: Kind, body: Body<Kind>): boolean {
    return this.#post(kind, body);
  }

  #post(kind: FrameKind, body: unknown, to?: string): boolean {
    if (this.status !== 'open' || !this.#line) return false;
    const data = readStrict(frameOf(kind).body, body);
    const text = data === undefined ? null : frameText({ t: kind, to, data });
    if (text === null || text.length > lengthOf(kind)) {
      console.error(`[online] '${kind}' was not sent, because the relay would refuse it`);
      return false;
    }
    const now = this.now();
    if (!this.#rates.allows(kind, now) || !this.#line.post(text)) return false;
    this.#rates.take(kind, now);
    this.#sentAt = now;
    this.#count(kind);
    return true;
  }

  #count(kind: FrameKind): void {
    const { stats } = this;
    if (kind === 'chat') stats.chats++;
    else if (kind === 'roll') stats.rolls++;
    if (!isMessageKind(kind)) return;
    stats.sent++;
    if (kind === 'world') stats.worlds++;
    else stats.acts++;
  }

  /** Call when the player's look has changed. */
  sendLook(look: PeerLook): boolean {
    this.#look = look;
    if (!this.#ask('look', look)) return false;
    this.#neighbourRooms.sendLook(look);
    return true;
  }

  /** Sends the player's pose, at most ten times a second. Call once a frame. */
  move(pose: Pose): void {
    const now = this.now();
    if (now - this.#posedAt < POSE_INTERVAL_MS) return;
    this.#posedAt = now;
    this.#neighbourRooms.sendPose(pose);
    const before = this.#posed;
    const same =
      before?.x === pose.x &&
      before.z === pose.z &&
      before.y === pose.y &&
      before.a === pose.a &&
      before.mv === pose.mv;
    if (!same && this.#ask('pose', { ...pose, ts: this.#stamp() })) this.#posed = { ...pose };
    else if (now - this.#sentAt > BEAT_MS) this.#ask('beat', {});
  }

  #stamp(): number {
    return Math.round(this.now());
  }

  /** As host: stores the state of the place at the relay, for players who come when it is empty. */
  storePlace(left: Body<'keep'>): boolean {
    return this.isHost() && this.#ask('keep', left);
  }

  #channelFields(ch: ChatChannel | undefined) {
    return {
      ...(ch === undefined ? {} : { ch }),
      ...(ch === 'lang' ? { lang: currentLanguage() } : {}),
      ...(ch === 'region' && this.region !== null ? { region: this.region } : {}),
    };
  }

  #mayUse(channel: ChatChannel | undefined): boolean {
    return channel === undefined || (channel === 'guild' ? this.guildOk : this.chanOk);
  }

  sendChat(
    line: string,
    { ch, me = false }: { readonly ch?: ChatChannel | undefined; readonly me?: boolean } = {},
  ): boolean {
    const text = normalizeChatText(line);
    if (text === '' || !this.#mayUse(ch) || (me && !this.emoteOk)) return false;
    return this.#ask('chat', { text, me, ...this.#channelFields(ch) });
  }

  /** The relay rolls, and all players see the same dice. */
  sendRoll(roll: Roll, { ch }: { readonly ch?: ChatChannel | undefined } = {}): boolean {
    if (!this.rollOk || !this.#mayUse(ch)) return false;
    return this.#ask('roll', { roll, ...this.#channelFields(ch) });
  }

  /** Tells the relay that the player's renown has risen. */
  sendRenown(): boolean {
    return this.#ask('renown', {});
  }

  /** To the card table that the player sits at or watches. */
  sendTable(message: Body<'table'>): boolean {
    return this.#ask('table', message);
  }

  joinChannel(id: JoinedChannel, on: boolean): boolean {
    return this.#ask('channel', { id, on });
  }

  /** Without minutes, ends a mute. */
  mute(name: string, minutes: number | null): boolean {
    return this.#ask('mute', { name, minutes });
  }

  /** Starts an event in this room. An empty kind ends the current one. */
  callEvent(kind: string): boolean {
    return this.#ask('event', { kind });
  }
}
