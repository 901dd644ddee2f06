/**
 * The page's connection to the other players: one line to the relay that holds the room one is in, and the halo, by
 * which one is seen across its borders. The world calls `enter` for every change of room and `move` once a frame;
 * everything else is sent when it happens.
 *
 * No send waits or throws: false means that nothing was sent and nothing has changed.
 */

import { Emitter } from '../../core/emitter';
import { isRecord, type Loose } from '../../core/loose';
import type { RaidEntry } from '../../life/events/raidingParties';
import {
  type Bucket,
  FULL_BUCKET,
  takeActToken,
  takeChatToken,
  takeRollToken,
} from '../../rules/online/buckets';
import { type Pose, PROTOCOL, readWelcome, validateAct } from '../../rules/online/frames';
import type { PeerLook } from '../../rules/online/looks';
import { isValidRoom, worldFrameCap } from '../../rules/online/rooms';
import { isChannel, normalizeChatText, type Roll, validateRoll } from '../../rules/online/talk';
import { worldMinutesAt } from '../../rules/online/worldTime';
import { currentLanguage } from '../../text/textManager';
import { Halo } from './halo';
import { HeardRoom } from './heardRoom';
import { frameText, LineError, type OpenSocket, openWebSocket, RelayLine, readFrame } from './socket';

export interface RelaySeat {
  readonly relay: string;
  /** Goes into the first frame and nowhere else. */
  readonly token: string;
  readonly character: string;
}

export interface SessionDeps {
  /** Who plays, or null as long as the account service has not said so. */
  readonly seat: () => RelaySeat | null;
  readonly openSocket?: OpenSocket;
  /** Milliseconds of a clock that never goes back. */
  readonly now?: () => number;
  readonly wallClock?: () => number;
  /** The first wait before another try, in milliseconds. */
  readonly retryMs?: number;
  /** Of whom the player wants to hear nothing. */
  readonly ignored?: ReadonlySet<string>;
}

export type SessionStatus = 'closed' | 'waitingAccount' | 'connecting' | 'reconnecting' | 'open';

/** Each is the text `net.rarezi.<trouble>`, but `auth`: the account is signed in here no more. */
export type SessionTrouble =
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

const POSE_MS = 100;
/** A host that says nothing for longer than five seconds is followed by the next one. */
const BEAT_MS = 1500;
const LONGEST_WAIT = 30_000;
/** A relay may send one on to another so often before one waits a moment. */
const MOST_MOVES = 3;
const YEAR_MS = 365 * 24 * 3_600_000;
/** Milliseconds that a fault is told of which ends nothing. */
const TOLD_FOR = 5000;
/** After these one stays offline until the player comes back. */
const FINAL: readonly SessionTrouble[] = ['auth', 'seat', 'badUrl', 'noSocket'];
const ERRORS: readonly SessionTrouble[] = ['auth', 'busy', 'refused', 'seat'];

export class RareziSessionClient extends HeardRoom {
  status: SessionStatus = 'closed';
  /** The last thing that went wrong; null once it is over. */
  trouble: SessionTrouble | null = null;
  /** The room that one stands in, or is about to. */
  room = '';
  readonly welcomed = new Emitter();

  #line: RelayLine | null = null;
  readonly #halo: Halo;
  #neighbours: readonly string[] = [];
  #posed: Pose | null = null;
  #posedAt = Number.NEGATIVE_INFINITY;
  #saidAt = Number.NEGATIVE_INFINITY;
  #acts: Bucket = FULL_BUCKET;
  #chats: Bucket = FULL_BUCKET;
  #rolls: Bucket = FULL_BUCKET;
  #look: PeerLook | null = null;
  #tries = 0;
  #moves = 0;
  #retry: ReturnType<typeof setTimeout> | undefined;
  #calmDown: ReturnType<typeof setTimeout> | undefined;
  /** Milliseconds that the world's clock is ahead of this machine's. */
  #ahead = 0;
  #wanted = false;
  #build = '';
  readonly #open: OpenSocket;
  readonly #wallClock: () => number;

  constructor(private readonly deps: SessionDeps) {
    super(deps.now ?? (() => performance.now()), deps.ignored);
    this.#open = deps.openSocket ?? openWebSocket;
    this.#wallClock = deps.wallClock ?? Date.now;
    this.#halo = new Halo({
      open: this.#open,
      joinFrame: (room) => this.#joinFrame(room, true),
      now: this.now,
      stamp: () => this.#stamp(),
      sent: () => this.stats.sent++,
      heard: (kind, frame) => this.#contained(kind, () => this.hear(kind, frame)),
    });
  }

  // --- Coming and going

  /** Goes into a room; `neighbours` are the rooms across the nearest borders. */
  enter(room: string, look: PeerLook, neighbours: readonly string[] = []): void {
    if (!isValidRoom(room)) return;
    this.#look = look;
    this.#wanted = true;
    if (room !== this.room) {
      this.room = room;
      this.forgetPeers();
      this.#posed = null;
      if (this.#line && this.status === 'open') {
        // The same line: the relay welcomes one anew, and until then nothing may be said in the new room.
        this.#line.welcomed = false;
        this.#setStatus('connecting');
        this.#join(this.#line);
      }
    }
    if (!this.#line && this.#retry === undefined) this.#connect();
    this.#neighbours = neighbours.filter((name) => name !== room && isValidRoom(name));
    this.#spreadHalo();
  }

  /** Leaves the shared world. */
  leave(): void {
    this.#wanted = false;
    clearTimeout(this.#retry);
    clearTimeout(this.#calmDown);
    this.#retry = undefined;
    this.#neighbours = [];
    this.#halo.spread([], '');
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
      this.#line = new RelayLine(relay ?? seat.relay, this.#open, {
        opened: (line) => this.#join(line),
        heard: (line, text) => this.#take(line, text),
        failed: () => this.#fail('socketError'),
        closed: (line) => this.#lose(line),
      });
    } catch (error) {
      this.#fail(error instanceof LineError ? error.fault : 'error');
      this.#setStatus('closed');
    }
  }

  #lose(line: RelayLine): void {
    if (this.#line !== line) return;
    this.#line = null;
    this.forgetPeers();
    if (!this.#wanted || (this.trouble && FINAL.includes(this.trouble))) this.#setStatus('closed');
    else this.#tryLater();
  }

  #tryLater(): void {
    const wait = Math.min(LONGEST_WAIT, (this.deps.retryMs ?? 1000) * 2 ** Math.min(this.#tries, 6));
    this.#tries++;
    this.#moves = 0;
    if (this.status === 'open' || this.status === 'connecting') this.#setStatus('reconnecting');
    clearTimeout(this.#retry);
    this.#retry = setTimeout(() => this.#connect(), wait);
  }

  /** Another relay holds the room. */
  #follow(relay: unknown): void {
    this.#line?.drop();
    this.#line = null;
    if (typeof relay === 'string' && ++this.#moves <= MOST_MOVES) this.#connect(relay);
    else this.#tryLater();
  }

  #joinFrame(room: string, halo = false): object | null {
    const seat = this.deps.seat();
    if (!seat) return null;
    const { token, character } = seat;
    const frame = { t: 'join', token, character, room, protocol: PROTOCOL, look: this.#look };
    return halo ? { ...frame, halo } : frame;
  }

  #join(line: RelayLine): void {
    const frame = this.#joinFrame(this.room);
    if (frame) line.send(frame);
  }

  #spreadHalo(): void {
    const { status } = this;
    if (status === 'open' && this.#line) this.#halo.spread(this.#neighbours, this.#line.url);
  }

  #setStatus(status: SessionStatus): void {
    if (this.status === status) return;
    this.status = status;
    this.changed.emit();
  }

  #fail(trouble: SessionTrouble): void {
    this.trouble = trouble;
    this.changed.emit();
    if (trouble === 'refused') this.#calmLater();
  }

  /** What ends nothing is not told of for long. */
  #calmLater(): void {
    clearTimeout(this.#calmDown);
    this.#calmDown = setTimeout(() => {
      if (this.trouble === 'refused') this.trouble = null;
      this.threw = null;
      this.changed.emit();
    }, TOLD_FOR);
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

  // --- Hearing

  #take(line: RelayLine, text: string): void {
    const frame = readFrame(text);
    if (!frame) return;
    this.#contained(frame.kind, () => {
      if (frame.kind === 'welcome') this.#greeted(line, frame.body);
      else if (frame.kind === 'moved') this.#follow(frame.body['relay']);
      else if (frame.kind === 'error') this.#refused(frame.body['code']);
      else this.hear(frame.kind, frame.body);
    });
  }

  #contained(kind: string, work: () => void): void {
    try {
      work();
    } catch (error) {
      this.contain(kind, error);
      this.#calmLater();
    }
  }

  #greeted(line: RelayLine, frame: Loose): void {
    const welcome = readWelcome(frame);
    // A greeting for a room that one has left since.
    if (!welcome || welcome.room !== this.room) return;
    line.welcomed = true;
    this.#tries = 0;
    this.#moves = 0;
    this.#ahead = welcome.now - this.#wallClock();
    this.trouble = Math.abs(this.#ahead) > YEAR_MS ? 'clock' : null;
    this.greet(welcome);
    // It was another one before the relay's last restart: there is a newer game, too.
    if (this.#build !== '' && welcome.build !== this.#build) this.notice.emit('build', {});
    this.#build = welcome.build;
    this.#posed = null;
    this.#setStatus('open');
    this.#spreadHalo();
    this.welcomed.emit();
  }

  #refused(code: unknown): void {
    // The room is for others; whoever wanted in decides where to go instead.
    if (code === 'closed') {
      this.notice.emit(code, {});
      return;
    }
    const trouble = ERRORS.find((known) => known === code) ?? 'relayError';
    this.#fail(trouble);
    // Not let in just now: it is tried again.
    if (trouble === 'refused' && this.status !== 'open') {
      this.#line?.drop();
      this.#line = null;
      this.#tryLater();
    }
    // The relay ends the session itself when the seat is taken; nobody fights over it.
    if (FINAL.includes(trouble)) this.#wanted = false;
  }

  // --- Sending

  /** The player has changed clothes. */
  sendLook(look: PeerLook): boolean {
    this.#look = look;
    return this.#send({ t: 'look', look });
  }

  /** Where one is now; call it once a frame. */
  move(pose: Pose): void {
    const now = this.now();
    if (now - this.#posedAt < POSE_MS) return;
    this.#posedAt = now;
    this.#halo.pose(pose);
    if (!this.#line?.welcomed) return;
    const before = this.#posed;
    const same =
      before?.x === pose.x &&
      before.z === pose.z &&
      before.y === pose.y &&
      before.a === pose.a &&
      before.mv === pose.mv;
    if (!same && this.#send({ t: 'pose', p: { ...pose, ts: this.#stamp() } })) this.#posed = { ...pose };
    else if (now - this.#saidAt > BEAT_MS) this.#send({ t: 'beat' });
  }

  #stamp(): number {
    return Math.round(this.now());
  }

  /** The state of the room, which only its host tells. */
  sendWorld(data: unknown, { final = false } = {}): boolean {
    if (!isRecord(data) || !this.#postAsHost(final ? { t: 'world', data, final } : { t: 'world', data }))
      return false;
    this.stats.sent++;
    this.stats.worlds++;
    return true;
  }

  /** The same whole, for the relay alone: it tells whoever comes when nobody here can. */
  sendKeep(data: Loose): boolean {
    return this.#postAsHost({ t: 'keep', data });
  }

  #postAsHost(frame: object): boolean {
    if (!this.isHost() || !isValidRoom(this.room)) return false;
    const text = frameText(frame);
    return text !== null && text.length <= worldFrameCap(this.room) && this.#post(text);
  }

  /** Something that one does to what everyone shares. */
  sendAct(data: unknown): boolean {
    if (!isRecord(data) || !isValidRoom(this.room) || this.status !== 'open') return false;
    const { pass, bucket } = takeActToken(this.#acts, this.now());
    if (!pass || !validateAct(data) || !this.#send({ t: 'act', data })) return false;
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
    const { pass, bucket } = takeChatToken(this.#chats, this.now());
    const frame = { t: 'chat', text, ...(ch === undefined ? {} : { ch }), ...(me ? { me } : {}) };
    if (ch === 'lang') Object.assign(frame, { lang: currentLanguage() });
    if (!pass || !this.#send(frame)) return false;
    this.#chats = bucket;
    this.stats.chats++;
    return true;
  }

  /** The relay throws the dice, and everybody sees the same faces. */
  sendRoll(roll: Roll, { ch }: { readonly ch?: string | undefined } = {}): boolean {
    if (!validateRoll(roll) || !this.rollOk || !this.#mayUse(ch)) return false;
    const { pass, bucket } = takeRollToken(this.#rolls, this.now());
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
    return this.#send({ t: 'arena', data: message });
  }

  /** What lives and moves by this player's game: their boats (`sa`), in the room `k`. */
  sendFoes(data: Loose): boolean {
    return this.#send({ t: 'foes', data });
  }

  /** Containers that the room shares; with `to` it is for one of them. */
  sendLoot(data: Loose): boolean {
    const { to } = data;
    return this.#send({ t: 'loot', ...(to === undefined ? {} : { to }), data });
  }

  sendTrade(to: string, data: Loose): boolean {
    return this.reachesPeer(to) && this.#send({ t: 'trade', to, data });
  }

  sendDuel(to: string, data: Loose): boolean {
    return this.reachesPeer(to) && this.#send({ t: 'duel', to, data });
  }

  /** To the card table that one sits at or looks at. */
  sendTable(message: Loose): boolean {
    return this.#send({ t: 'table', ...message });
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

  /** Calls for something to happen around here; an empty kind ends it. */
  callEvent(kind: string): boolean {
    return this.#send({ t: 'event', kind });
  }

  #send(frame: object): boolean {
    const text = frameText(frame);
    return text !== null && this.#post(text);
  }

  #post(text: string): boolean {
    if (this.status !== 'open' || !this.#line?.post(text)) return false;
    this.#saidAt = this.now();
    return true;
  }
}
