/**
 * The room as it is heard: who is in it, who hosts it, what one may do there, and what everybody says and does. The
 * session client builds on it; nothing here sends anything.
 */

import { Emitter } from '../../core/emitter';
import { isNumber, isRecord, type Loose, plainText, recordOf, wholeUpTo } from '../../core/loose';
import { type RaidEntry, sanitizeRaidList } from '../../life/events/raidingParties';
import {
  type HeardLine,
  type HeardRoll,
  isPeerId,
  type Rights,
  readPeer,
  readPose,
  readPoseRow,
  readRights,
  validateAct,
  type Welcome,
} from '../../rules/online/frames';
import { isChannel, LONGEST_LINE, normalizeChatText, validateRoll } from '../../rules/online/talk';
import { currentLanguage } from '../../text/textManager';
import { type PeerRecord, peerOf } from './peer';

export interface FrameFailure {
  readonly kind: string;
  readonly text: string;
  /** The client's clock, and the page's. */
  readonly at: number;
  readonly mono: number;
}

const KNOWN_FAILURES = 32;

/**
 * Foes, doors and chests are everybody's: they stand where whoever answers for them has them, also when one wants to hear
 * nothing of that player.
 */
const OF_THE_PLACE = ['world', 'foes', 'loot', 'raids'];
const DEEDS_IN_THE_PLACE: readonly unknown[] = ['hurt', 'blow', 'moved'];
const isOfThePlace = (kind: string, { k }: Loose): boolean =>
  OF_THE_PLACE.includes(kind) || (kind === 'act' && DEEDS_IN_THE_PLACE.includes(k));

export class HeardRoom {
  /** One's own id among the peers. */
  id = '';
  host = '';
  guildOk = false;
  chanOk = false;
  emoteOk = false;
  rollOk = false;
  castOk = false;
  muteOk = false;
  readonly peers = new Map<string, PeerRecord>();
  /** How the place stood when one came, if anybody had said so: for whoever finds no other host here. */
  kept: Loose | null = null;
  readonly stats = { sent: 0, worlds: 0, acts: 0, chats: 0, rolls: 0, threw: 0 };
  /** The last frame that could not be taken. */
  threw: FrameFailure | null = null;

  /** Anything that the line of the connection tells has changed. */
  readonly changed = new Emitter();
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
  readonly looted = new Emitter<[from: string, data: Loose]>();
  readonly synced = new Emitter<[from: string, data: Loose]>();
  /** A card table's state, or why it would not do something. */
  readonly tabled = new Emitter<[message: Loose]>();
  readonly raided = new Emitter<[from: string, raids: readonly RaidEntry[]]>();
  readonly arena = new Emitter<[from: string, data: Loose]>();
  /** `relayRestart`, `build`, and what the relay answers to commands. */
  readonly notice = new Emitter<[kind: string, args: Loose]>();
  onFoes: (peerId: string, payload: Loose) => void = () => {};
  readonly #threwKinds = new Set<string>();

  /** Who is here and ignored: once they are forgiven, they stand where they are. */
  readonly #unseen = new Map<string, PeerRecord>();

  constructor(
    protected readonly now: () => number,
    /** Whoever is ignored is neither heard nor seen. */
    readonly ignored: ReadonlySet<string> = new Set(),
  ) {}

  /** A frame of everyday life; true when it was one. */
  protected hear(kind: string, frame: Loose): boolean {
    const from = isPeerId(frame['from']) ? frame['from'] : '';
    const data = recordOf(frame['data']);
    if (this.ignored.has(from) && !isOfThePlace(kind, data)) return true;
    const take = TAKERS[kind];
    take?.(this, from, frame, data);
    return take !== undefined;
  }

  protected greet({ id, host, rights, peers, kept }: Welcome): void {
    this.id = id;
    this.host = host;
    this.kept = kept;
    Object.assign(this, rights);
    this.forgetPeers();
    for (const peer of peers) this.meet(peer);
  }

  meet(news: unknown): void {
    const peer = readPeer(news);
    if (!peer || peer.id === this.id) return;
    const known = this.recordOf(peer.id);
    if (known) {
      const { name, look, renown, honours, guild } = peer;
      Object.assign(known, { name, look, renown, honours, guild });
      return;
    }
    this.#show(peerOf(peer));
  }

  #show(record: PeerRecord): void {
    if (this.ignored.has(record.id)) {
      this.#unseen.set(record.id, record);
      return;
    }
    this.peers.set(record.id, record);
    this.peerCame.emit(record);
  }

  /** Whoever is here, seen or not. */
  recordOf(id: string): PeerRecord | undefined {
    return this.peers.get(id) ?? this.#unseen.get(id);
  }

  part(id: string): void {
    this.#unseen.delete(id);
    const peer = this.peers.get(id);
    if (!peer) return;
    this.peers.delete(id);
    this.peerLeft.emit(peer);
  }

  protected forgetPeers(): void {
    for (const id of [...this.peers.keys(), ...this.#unseen.keys()]) this.part(id);
  }

  /** Somebody is ignored from now on, or not any more. */
  judgeAnew(id: string): void {
    const record = this.recordOf(id);
    this.part(id);
    if (record) this.#show(record);
  }

  /** Lines come from farther away than the room reaches, so they bring their speaker's name. */
  nameOf(from: string, frame: Loose): string {
    return plainText(frame['name'], 40).trim() || this.peers.get(from)?.name || '';
  }

  /** A frame that somebody else's client sent and ours cannot take is dropped; the session stands. */
  protected contain(kind: string, error: unknown): void {
    this.stats.threw++;
    const fault = error instanceof Error || isRecord(error) ? (error as Partial<Error>) : {};
    const text = `${fault.name ?? 'Error'}: ${fault.message ?? String(error)}`.slice(0, LONGEST_LINE);
    this.threw = { kind, text, at: this.now(), mono: performance.now() };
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

type Taker = (room: HeardRoom, from: string, frame: Loose, data: Loose) => void;

/** What is done with each kind of frame. */
const TAKERS: Readonly<Partial<Record<string, Taker>>> = {
  host(room, _from, { id }) {
    if (isPeerId(id)) room.host = id;
  },
  rights(room, _from, { rights }) {
    Object.assign(room, readRights(rights) satisfies Rights);
    room.changed.emit();
  },
  peer: (room, _from, { peer }) => room.meet(peer),
  gone: (room, _from, { id }) => room.part(String(id)),
  poses(room, _from, { rows }) {
    for (const row of Array.isArray(rows) ? rows : []) {
      const told = readPoseRow(row);
      const peer = told && room.recordOf(told.id);
      if (peer) peer.pose = told.pose;
    }
  },
  pose(room, from, { p }) {
    const peer = room.peers.get(from);
    if (peer) peer.pose = readPose(p) ?? peer.pose;
  },
  chat(room, from, frame) {
    const text = normalizeChatText(frame['text']);
    if (text === '' || (frame['ch'] === 'lang' && frame['lang'] !== currentLanguage())) return;
    const channel = isChannel(frame['ch']) ? frame['ch'] : null;
    room.line.emit({ from, name: room.nameOf(from, frame), text, channel, emote: frame['me'] === true });
  },
  roll(room, from, frame) {
    const { n, m, k, dice } = frame;
    const roll = { n, m, k };
    const isRoll =
      validateRoll(roll) && Array.isArray(dice) && dice.every((face) => wholeUpTo(face, roll.m) !== null);
    if (!isRoll) return;
    const channel = isChannel(frame['ch']) ? frame['ch'] : null;
    const name = room.nameOf(from, frame);
    room.rolled.emit({ ...roll, from, name, dice: dice.filter(isNumber), channel });
  },
  world(room, from, { final }, data) {
    if (from === room.host) room.worldTold.emit(from, data, final === true);
  },
  act(room, from, _frame, data) {
    if (validateAct(data)) room.acted.emit(from, data);
  },
  foes: (room, from, _frame, data) => room.onFoes(from, data),
  trade: (room, from, _frame, data) => room.traded.emit(from, data),
  duel: (room, from, _frame, data) => room.duelled.emit(from, data),
  loot: (room, from, _frame, data) => room.looted.emit(from, data),
  sync: (room, from, _frame, data) => room.synced.emit(from, data),
  table: (room, _from, frame) => room.tabled.emit(frame),
  raids: (room, from, _frame, { raids }) => room.raided.emit(from, sanitizeRaidList(raids)),
  arena: (room, from, _frame, data) => room.arena.emit(from, data),
  card: (room, from, { ask, card }) => room.carded.emit(from, ask === true ? null : recordOf(card)),
  notice: (room, _from, { kind, args }) => room.notice.emit(plainText(kind, 40), recordOf(args)),
};
