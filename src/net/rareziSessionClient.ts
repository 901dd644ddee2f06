/**
 * The page's connection to the other players: one socket to the relay for the room that one is in, and the halo, a
 * socket for each neighbouring room, so that one is seen across the border. The world calls `enter` for every change
 * of room and `move` once a frame; everything else is sent when it happens.
 *
 * No send waits or throws: false means that nothing was sent and nothing has changed.
 */

import { Emitter } from '../core/emitter';
import { type RaidEntry, sanitizeRaidList } from '../life/events/raidingParties';
import {
  type Bucket,
  FULL_BUCKET,
  takeActToken,
  takeChatToken,
  takeRollToken,
} from '../rules/online/buckets';
import {
  type HeardLine,
  type HeardRoll,
  isPeerId,
  type Pose,
  PROTOCOL,
  type Rights,
  readPeer,
  readPose,
  readRights,
  readWelcome,
  validateAct,
} from '../rules/online/frames';
import type { PeerLook } from '../rules/online/looks';
import { isNumber, isObject, type Loose, plainText, wholeUpTo } from '../rules/online/read';
import { isValidRoom, worldFrameCap } from '../rules/online/rooms';
import { isChannel, LONGEST_LINE, normalizeChatText, type Roll, validateRoll } from '../rules/online/talk';
import { worldMinutesAt } from '../rules/online/worldTime';
import { type PeerRecord, peerOf } from './peer';

export interface RelaySocket {
  /** Throws when the socket takes nothing. */
  send(text: string): void;
  close(): void;
}

/** What a socket tells; never before it has been handed out. */
export interface SocketEars {
  opened(): void;
  heard(text: string): void;
  failed(): void;
  closed(): void;
}

export interface RelaySeat {
  readonly relay: string;
  /** Goes into the first frame and nowhere else. */
  readonly token: string;
  readonly character: string;
}

export interface SessionDeps {
  /** Who plays, or null as long as the account service has not said so. */
  readonly seat: () => RelaySeat | null;
  readonly openSocket?: (url: string, ears: SocketEars) => RelaySocket;
  /** Milliseconds of a clock that never goes back. */
  readonly now?: () => number;
  readonly wallClock?: () => number;
  /** The first wait before another try, in milliseconds. */
  readonly retryMs?: number;
}

export type SessionStatus = 'closed' | 'waitingAccount' | 'connecting' | 'reconnecting' | 'open';

/** Each is the text `net.rarezi.<trouble>`. */
export type SessionTrouble =
  'busy' | 'seat' | 'clock' | 'badUrl' | 'noSocket' | 'socketError' | 'relayError' | 'refused' | 'error';

export interface FrameFailure {
  readonly kind: string;
  readonly text: string;
  /** The client's clock, and the page's. */
  readonly at: number;
  readonly mono: number;
}

interface HaloRecord {
  readonly x: number;
  readonly z: number;
  readonly mv: number;
  readonly at: number;
}

const POSE_MS = 100;
const KNOWN_FAILURES = 32;
const LONGEST_WAIT = 30_000;
const YEAR_MS = 365 * 24 * 3_600_000;
/** After these one stays offline until the player comes back. */
const FINAL: readonly SessionTrouble[] = ['seat', 'badUrl', 'noSocket'];
const ERRORS: Readonly<Record<string, SessionTrouble>> = { busy: 'busy', refused: 'refused', seat: 'seat' };

const isPlain = (data: unknown): data is Loose => isObject(data);

function openWebSocket(url: string, ears: SocketEars): RelaySocket {
  if (typeof WebSocket === 'undefined') throw new ReferenceError('no WebSocket');
  const socket = new WebSocket(url);
  socket.onopen = () => ears.opened();
  socket.onmessage = ({ data }) => ears.heard(String(data));
  socket.onerror = () => ears.failed();
  socket.onclose = () => ears.closed();
  return {
    // A socket that is not open swallows what it is given.
    send(text) {
      if (socket.readyState !== WebSocket.OPEN) throw new Error('the socket is not open');
      socket.send(text);
    },
    close: () => socket.close(),
  };
}

export class RareziSessionClient {
  status: SessionStatus = 'closed';
  /** The last thing that went wrong; null once the room is entered again. */
  trouble: SessionTrouble | null = null;
  /** The room that one stands in, or is about to. */
  room = '';
  /** One's own id among the peers. */
  id = '';
  host = '';
  guildOk = false;
  chanOk = false;
  emoteOk = false;
  rollOk = false;
  castOk = false;
  readonly peers = new Map<string, PeerRecord>();
  readonly stats = { sent: 0, worlds: 0, acts: 0, chats: 0, rolls: 0, threw: 0 };
  threw: FrameFailure | null = null;

  /** Anything that the line of the connection tells has changed. */
  readonly changed = new Emitter();
  readonly welcomed = new Emitter();
  readonly peerCame = new Emitter<[peer: PeerRecord]>();
  readonly peerLeft = new Emitter<[peer: PeerRecord]>();
  readonly line = new Emitter<[line: HeardLine]>();
  readonly rolled = new Emitter<[roll: HeardRoll]>();
  readonly acted = new Emitter<[from: string, data: Loose]>();
  /** The state of the room as its host tells it. */
  readonly worldTold = new Emitter<[from: string, data: Loose, final: boolean]>();
  readonly traded = new Emitter<[from: string, data: Loose]>();
  readonly duelled = new Emitter<[from: string, data: Loose]>();
  /** Somebody asks for one's card (null), or sends theirs. */
  readonly carded = new Emitter<[from: string, card: Loose | null]>();
  readonly synced = new Emitter<[from: string, data: Loose]>();
  readonly raided = new Emitter<[from: string, raids: readonly RaidEntry[]]>();
  readonly arena = new Emitter<[from: string, data: Loose]>();
  /** `relayRestart`, `build`, and what the relay answers to commands. */
  readonly notice = new Emitter<[kind: string, args: Loose]>();
  onFoes: (peerId: string, payload: Loose) => void = () => {};

  #ws: RelaySocket | null = null;
  /** Sockets that are still listened to. */
  readonly #given = new Set<RelaySocket>();
  readonly #welcomed = new Set<RelaySocket>();
  readonly #halo = new Map<string, RelaySocket>();
  readonly #haloPosed = new Map<RelaySocket, HaloRecord>();
  #neighbours: readonly string[] = [];
  #pose: Pose | null = null;
  #posed: Pose | null = null;
  #posedAt = Number.NEGATIVE_INFINITY;
  #acts: Bucket = FULL_BUCKET;
  #chats: Bucket = FULL_BUCKET;
  #rolls: Bucket = FULL_BUCKET;
  readonly #threwKinds = new Set<string>();
  #look: PeerLook | null = null;
  #tries = 0;
  #retry: ReturnType<typeof setTimeout> | undefined;
  /** Milliseconds that the world's clock is ahead of this machine's. */
  #ahead = 0;
  #wanted = false;
  readonly #now: () => number;
  readonly #wallClock: () => number;

  constructor(private readonly deps: SessionDeps) {
    this.#now = deps.now ?? (() => performance.now());
    this.#wallClock = deps.wallClock ?? Date.now;
  }

  // --- Coming and going

  /** Goes into a room; `neighbours` are the rooms across the nearest borders. */
  enter(room: string, look: PeerLook, neighbours: readonly string[] = []): void {
    if (!isValidRoom(room)) return;
    this.#look = look;
    this.#wanted = true;
    if (room !== this.room) {
      this.room = room;
      this.#forgetPeers();
      this.#posed = null;
      if (this.#ws && this.status === 'open') {
        // The same socket: the relay welcomes it anew, and until then nothing may be said in the new room.
        this.#welcomed.delete(this.#ws);
        this.#setStatus('connecting');
        this.#join(this.#ws, room);
      }
    }
    if (!this.#ws && this.#retry === undefined) this.#connect();
    this.#neighbours = neighbours.filter((name) => name !== room && isValidRoom(name));
    this.#spreadHalo();
  }

  /** Leaves the shared world. */
  leave(): void {
    this.#wanted = false;
    clearTimeout(this.#retry);
    this.#retry = undefined;
    this.#neighbours = [];
    this.#spreadHalo();
    this.#drop(this.#ws);
    this.#ws = null;
    this.room = '';
    this.#forgetPeers();
    this.#setStatus('closed');
  }

  #connect(): void {
    this.#retry = undefined;
    const seat = this.deps.seat();
    if (!seat) {
      this.#setStatus('waitingAccount');
      this.#tryLater();
      return;
    }
    this.#setStatus(this.#tries === 0 ? 'connecting' : 'reconnecting');
    this.#ws = this.#open(seat.relay, {
      opened: (socket) => this.#join(socket, this.room),
      failed: () => this.#fail('socketError'),
      closed: (socket) => this.#lose(socket),
    });
  }

  #lose(socket: RelaySocket): void {
    if (this.#ws !== socket) return;
    this.#welcomed.delete(socket);
    this.#ws = null;
    this.#forgetPeers();
    if (!this.#wanted || (this.trouble && FINAL.includes(this.trouble))) this.#setStatus('closed');
    else this.#tryLater();
  }

  #open(
    url: string,
    on: { opened(socket: RelaySocket): void; failed(): void; closed(socket: RelaySocket): void },
  ): RelaySocket | null {
    if (!/^wss:\/\//i.test(url)) {
      this.#giveUp('badUrl');
      return null;
    }
    try {
      const socket: RelaySocket = (this.deps.openSocket ?? openWebSocket)(url, {
        opened: () => this.#given.has(socket) && on.opened(socket),
        heard: (text) => this.#given.has(socket) && this.#hear(socket, text),
        failed: () => this.#given.has(socket) && on.failed(),
        closed: () => this.#given.delete(socket) && on.closed(socket),
      });
      this.#given.add(socket);
      return socket;
    } catch (error) {
      this.#giveUp(error instanceof ReferenceError ? 'noSocket' : 'badUrl');
      return null;
    }
  }

  #giveUp(trouble: SessionTrouble): void {
    this.#fail(trouble);
    this.#setStatus('closed');
  }

  #tryLater(): void {
    const wait = Math.min(LONGEST_WAIT, (this.deps.retryMs ?? 1000) * 2 ** Math.min(this.#tries, 6));
    this.#tries++;
    if (this.status === 'open' || this.status === 'connecting') this.#setStatus('reconnecting');
    clearTimeout(this.#retry);
    this.#retry = setTimeout(() => this.#connect(), wait);
  }

  #join(socket: RelaySocket, room: string, halo = false): void {
    const seat = this.deps.seat();
    if (!seat) return;
    const { token, character } = seat;
    const frame = { t: 'join', token, character, room, protocol: PROTOCOL, look: this.#look };
    this.#sendOn(socket, halo ? { ...frame, halo: true } : frame);
  }

  #drop(socket: RelaySocket | null): void {
    if (!socket) return;
    this.#welcomed.delete(socket);
    this.#haloPosed.delete(socket);
    this.#given.delete(socket);
    socket.close();
  }

  #spreadHalo(): void {
    const rooms = this.#neighbours;
    for (const [room, socket] of this.#halo) {
      if (rooms.includes(room)) continue;
      this.#halo.delete(room);
      this.#drop(socket);
    }
    const seat = this.deps.seat();
    if (!seat || this.status !== 'open') return;
    for (const room of rooms) {
      if (this.#halo.has(room)) continue;
      const socket = this.#open(seat.relay, {
        opened: (opened) => this.#join(opened, room, true),
        failed: () => {},
        closed: (closed) => {
          this.#welcomed.delete(closed);
          this.#haloPosed.delete(closed);
          this.#halo.delete(room);
        },
      });
      if (!socket) return;
      this.#halo.set(room, socket);
    }
  }

  #setStatus(status: SessionStatus): void {
    if (this.status === status) return;
    this.status = status;
    this.changed.emit();
  }

  #fail(trouble: SessionTrouble): void {
    this.trouble = trouble;
    this.changed.emit();
  }

  // --- What is asked

  isHost(): boolean {
    return this.id !== '' && this.host === this.id;
  }

  inRoom(room: unknown): boolean {
    return room === this.room;
  }

  reachesPeer(id: string): boolean {
    return this.status === 'open' && this.peers.has(id);
  }

  renownOf(id: string): number | null {
    return this.peers.get(id)?.renown ?? null;
  }

  /** The hour of the shared world; close to it also before the relay has said so. */
  worldMinutes(): number {
    return worldMinutesAt(this.#wallClock() + this.#ahead);
  }

  // --- Sending

  /** Where one is now; call it once a frame. */
  move(pose: Pose): void {
    this.#pose = pose;
    const now = this.#now();
    if (now - this.#posedAt < POSE_MS) return;
    this.#posedAt = now;
    for (const socket of this.#halo.values()) this.#poseToHalo(socket);
    const before = this.#posed;
    const same =
      before?.x === pose.x &&
      before.z === pose.z &&
      before.y === pose.y &&
      before.a === pose.a &&
      before.mv === pose.mv;
    if (same || !this.#ws || !this.#welcomed.has(this.#ws)) return;
    if (this.#sendOn(this.#ws, { t: 'pose', p: { ...pose, ts: this.#stamp() } })) this.#posed = { ...pose };
  }

  #stamp(): number {
    return Math.round(this.#now());
  }

  #poseToHalo(socket: RelaySocket): void {
    const pose = this.#pose;
    if (!pose || socket === this.#ws || !this.#welcomed.has(socket)) return;
    const { x, z } = pose;
    const mv = pose.mv | 0;
    const before = this.#haloPosed.get(socket);
    if (before && before.x === x && before.z === z && before.mv === mv) return;
    if (!this.#sendOn(socket, { t: 'pose', p: { ...pose, ts: this.#stamp() } })) return;
    this.stats.sent++;
    this.#haloPosed.set(socket, { x, z, mv, at: this.#now() });
  }

  /** The state of the room, which only its host tells. */
  sendWorld(data: unknown, { final = false } = {}): boolean {
    if (!isPlain(data) || !this.isHost() || !isValidRoom(this.room) || !this.#ws || this.status !== 'open')
      return false;
    const frame = textOf(final ? { t: 'world', data, final } : { t: 'world', data });
    if (frame === null || frame.length > worldFrameCap(this.room) || !this.#post(this.#ws, frame))
      return false;
    this.stats.sent++;
    this.stats.worlds++;
    return true;
  }

  /** Something that one does to what everyone shares. */
  sendAct(data: unknown): boolean {
    if (!isPlain(data) || !isValidRoom(this.room) || !this.#ws || this.status !== 'open') return false;
    const { pass, bucket } = takeActToken(this.#acts, this.#now());
    if (!pass || !validateAct(data) || !this.#sendOn(this.#ws, { t: 'act', data })) return false;
    this.#acts = bucket;
    this.stats.sent++;
    this.stats.acts++;
    return true;
  }

  #mayUse(channel: string | undefined): boolean {
    if (channel === undefined) return true;
    return isChannel(channel) && (channel === 'guild' ? this.guildOk : this.chanOk);
  }

  sendChat(
    line: string,
    { ch, me = false }: { readonly ch?: string | undefined; readonly me?: boolean } = {},
  ): boolean {
    const text = normalizeChatText(line);
    if (text === '' || !this.#mayUse(ch) || (me && !this.emoteOk)) return false;
    const { pass, bucket } = takeChatToken(this.#chats, this.#now());
    const frame = { t: 'chat', text, ...(ch === undefined ? {} : { ch }), ...(me ? { me } : {}) };
    if (!pass || !this.#send(frame)) return false;
    this.#chats = bucket;
    this.stats.chats++;
    return true;
  }

  /** The relay throws the dice, and everybody sees the same faces. */
  sendRoll(roll: Roll, { ch }: { readonly ch?: string | undefined } = {}): boolean {
    if (!validateRoll(roll) || !this.rollOk || !this.#mayUse(ch)) return false;
    const { pass, bucket } = takeRollToken(this.#rolls, this.#now());
    const { n, m, k } = roll;
    if (!pass || !this.#send({ t: 'roll', n, m, k, ...(ch === undefined ? {} : { ch }) })) return false;
    this.#rolls = bucket;
    this.stats.rolls++;
    return true;
  }

  /** Tells those in the room how many one has beaten in the raids under way. */
  sendRaids(raids: readonly RaidEntry[]): boolean {
    return this.#send({ t: 'raids', data: { raids: raids.map(({ key, n, age }) => [key, n, age]) } });
  }

  /** Asks for a peer's card (`ask`), or hands over one's own (`card`). */
  sendCard(request: { readonly to: string; readonly ask?: true; readonly card?: Loose }): boolean {
    return this.#send({ t: 'card', ...request });
  }

  sendRenownOrder(order: string, level: number): boolean {
    return this.#send({ t: 'renown', order, level });
  }

  sendArena(message: { readonly k: string; readonly r: string }): boolean {
    return this.#send({ t: 'arena', ...message });
  }

  sendTrade(to: string, data: Loose): boolean {
    return this.reachesPeer(to) && this.#send({ t: 'trade', to, data });
  }

  sendDuel(to: string, data: Loose): boolean {
    return this.reachesPeer(to) && this.#send({ t: 'duel', to, data });
  }

  sendSync(data: Loose): boolean {
    return this.#send({ t: 'sync', data });
  }

  joinChannel(id: string, on: boolean): boolean {
    return this.#send({ t: 'channel', id, on });
  }

  /** Null minutes let them speak again. */
  mute(name: string, minutes: number | null): boolean {
    return this.#send({ t: 'mute', name, minutes });
  }

  #send(frame: Loose): boolean {
    return this.status === 'open' && this.#ws !== null && this.#sendOn(this.#ws, frame);
  }

  #sendOn(socket: RelaySocket, frame: Loose): boolean {
    const text = textOf(frame);
    return text !== null && this.#post(socket, text);
  }

  #post(socket: RelaySocket, text: string): boolean {
    try {
      socket.send(text);
      return true;
    } catch {
      return false;
    }
  }

  // --- Hearing

  #hear(socket: RelaySocket, text: string): void {
    let kind = '?';
    try {
      const frame: unknown = JSON.parse(text);
      if (!isObject(frame) || typeof frame['t'] !== 'string') return;
      kind = frame['t'].slice(0, 24);
      if (socket === this.#ws) this.#take(socket, kind, frame);
      else if (kind === 'welcome') this.#welcomed.add(socket);
    } catch (error) {
      this.#contain(kind, error);
    }
  }

  #take(socket: RelaySocket, kind: string, frame: Loose): void {
    const from = isPeerId(frame['from']) ? frame['from'] : '';
    const data = isObject(frame['data']) ? frame['data'] : {};
    switch (kind) {
      case 'welcome':
        this.#greet(socket, frame);
        return;
      case 'host':
        if (isPeerId(frame['id'])) this.host = frame['id'];
        return;
      case 'rights':
        Object.assign(this, readRights(frame['rights']) satisfies Rights);
        return;
      case 'peer':
        this.#meet(frame['peer']);
        return;
      case 'gone':
        this.#part(String(frame['id']));
        return;
      case 'pose': {
        const peer = this.peers.get(from);
        if (peer) peer.pose = readPose(frame['p']) ?? peer.pose;
        return;
      }
      case 'chat':
        this.#hearLine(from, frame);
        return;
      case 'roll':
        this.#hearRoll(from, frame);
        return;
      case 'world':
        if (from === this.host) this.worldTold.emit(from, data, frame['final'] === true);
        return;
      case 'act':
        if (validateAct(data)) this.acted.emit(from, data);
        return;
      case 'foes':
        this.onFoes(from, data);
        return;
      case 'trade':
        this.traded.emit(from, data);
        return;
      case 'duel':
        this.duelled.emit(from, data);
        return;
      case 'sync':
        this.synced.emit(from, data);
        return;
      case 'raids':
        this.raided.emit(from, sanitizeRaidList(data['raids']));
        return;
      case 'arena':
        this.arena.emit(from, data);
        return;
      case 'card':
        this.carded.emit(from, frame['ask'] === true ? null : isObject(frame['card']) ? frame['card'] : {});
        return;
      case 'notice':
        this.notice.emit(plainText(frame['kind'], 40), isObject(frame['args']) ? frame['args'] : {});
        return;
      case 'error': {
        const trouble = ERRORS[String(frame['code'])] ?? 'relayError';
        this.#fail(trouble);
        // The relay ends the session itself when the seat is taken; nobody fights over it.
        if (FINAL.includes(trouble)) this.#wanted = false;
      }
    }
  }

  #greet(socket: RelaySocket, frame: Loose): void {
    const welcome = readWelcome(frame);
    // A greeting for a room that one has left since.
    if (!welcome || welcome.room !== this.room) return;
    this.#welcomed.add(socket);
    this.#tries = 0;
    this.id = welcome.id;
    this.host = welcome.host;
    Object.assign(this, welcome.rights);
    this.#ahead = welcome.now - this.#wallClock();
    this.trouble = Math.abs(this.#ahead) > YEAR_MS ? 'clock' : null;
    this.#forgetPeers();
    for (const peer of welcome.peers) this.#meet(peer);
    this.#posed = null;
    this.#setStatus('open');
    this.#spreadHalo();
    this.welcomed.emit();
  }

  #meet(news: unknown): void {
    const peer = readPeer(news);
    if (!peer || peer.id === this.id) return;
    const known = this.peers.get(peer.id);
    if (known) {
      Object.assign(known, { name: peer.name, look: peer.look, renown: peer.renown });
      return;
    }
    const record = peerOf(peer);
    this.peers.set(record.id, record);
    this.peerCame.emit(record);
  }

  #part(id: string): void {
    const peer = this.peers.get(id);
    if (!peer) return;
    this.peers.delete(id);
    this.peerLeft.emit(peer);
  }

  #forgetPeers(): void {
    for (const id of [...this.peers.keys()]) this.#part(id);
  }

  #hearLine(from: string, frame: Loose): void {
    const text = normalizeChatText(frame['text']);
    if (text === '') return;
    const channel = isChannel(frame['ch']) ? frame['ch'] : null;
    this.line.emit({ from, name: this.#nameOf(from, frame), text, channel, emote: frame['me'] === true });
  }

  #hearRoll(from: string, frame: Loose): void {
    const { n, m, k, dice } = frame;
    const roll = { n, m, k };
    if (
      !validateRoll(roll) ||
      !Array.isArray(dice) ||
      !dice.every((face) => wholeUpTo(face, roll.m) !== null)
    )
      return;
    const channel = isChannel(frame['ch']) ? frame['ch'] : null;
    this.rolled.emit({
      ...roll,
      from,
      name: this.#nameOf(from, frame),
      dice: dice.filter(isNumber),
      channel,
    });
  }

  /** Lines come from farther away than the room reaches, so they bring their speaker's name. */
  #nameOf(from: string, frame: Loose): string {
    return plainText(frame['name'], 40).trim() || this.peers.get(from)?.name || '';
  }

  /** A frame that somebody else's client sent and ours cannot take is dropped; the session stands. */
  #contain(kind: string, error: unknown): void {
    this.stats.threw++;
    const fault = isObject(error) || error instanceof Error ? (error as Partial<Error>) : {};
    const text = `${fault.name ?? 'Error'}: ${fault.message ?? String(error)}`.slice(0, LONGEST_LINE);
    this.threw = { kind, text, at: this.#now(), mono: performance.now() };
    const key = `${kind}:${text}`;
    if (!this.#threwKinds.has(key)) {
      if (this.#threwKinds.size >= KNOWN_FAILURES) this.#threwKinds.clear();
      this.#threwKinds.add(key);
      console.error(
        `[online] a '${kind}' frame threw - the frame is dropped, the session stands: ${text}`,
        error,
      );
    }
    this.changed.emit();
  }
}

function textOf(frame: Loose): string | null {
  try {
    return JSON.stringify(frame);
  } catch {
    return null;
  }
}

/** The line that tells of the connection, as a text key and its arguments; null when there is nothing to tell. */
export function sessionLine(client: Pick<RareziSessionClient, 'status' | 'trouble'>): string | null {
  const { status, trouble } = client;
  if (trouble && (status !== 'open' || trouble === 'clock' || trouble === 'refused')) return trouble;
  return status === 'open' || status === 'closed' ? null : status;
}
