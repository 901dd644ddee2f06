/**
 * State of the room, from received frames: who is in it, who hosts it, and what the player may do. Reports messages
 * of others as events. `sessionClient` extends it; nothing here sends anything.
 */

import { Emitter } from '../../core/emitter';
import { intUpTo, isNumber, isRecord, plainText, recordOf, type UnknownRecord } from '../../core/loose';
import { readStrict } from '../../core/schema';
import {
  isPeerId,
  type ReceivedLine,
  type ReceivedRoll,
  type Rights,
  readPeer,
  readPoseRow,
  readRights,
  type Welcome,
} from '../../rules/online/frames';
import {
  type Body,
  isMessageKind,
  type MessageKind,
  messageOf,
  RELAY_REQUESTS,
} from '../../rules/online/messages';
import { isChannel, MAX_LINE_LENGTH, normalizeChatText, ROLL } from '../../rules/online/talk';
import { currentLanguage } from '../../text/textManager';
import { type PeerRecord, peerOf } from './peer';

export interface FrameFailure {
  readonly kind: string;
  readonly text: string;
  /** The client's clock, and the page's. */
  readonly at: number;
  readonly mono: number;
}

const MAX_LOGGED_FAILURES = 32;

export class RoomState {
  /** The player's own peer id. */
  id = '';
  host = '';
  /** Number of the region that the player is in, also indoors. Set by the world. */
  region: number | null = null;
  guildOk = false;
  chanOk = false;
  emoteOk = false;
  rollOk = false;
  castOk = false;
  muteOk = false;
  readonly peers = new Map<string, PeerRecord>();
  /** State of the place when the player came in, if its last host had stored one. Used if there is no other host. */
  kept: Body<'keep'> | null = null;
  /** Numbers of frames sent, by kind, and of received frames whose handler threw. */
  readonly stats = { sent: 0, worlds: 0, acts: 0, chats: 0, rolls: 0, threw: 0 };
  /** The last received frame whose handler threw. */
  threw: FrameFailure | null = null;

  /** Something has changed that the status line shows. */
  readonly changed = new Emitter();
  readonly peerCame = new Emitter<[peer: PeerRecord]>();
  readonly peerLeft = new Emitter<[peer: PeerRecord]>();
  readonly line = new Emitter<[line: ReceivedLine]>();
  readonly rolled = new Emitter<[roll: ReceivedRoll]>();
  /** A card table's state, or a refusal. */
  readonly tabled = new Emitter<[message: UnknownRecord]>();
  /** `relayClosing`, `relayRestart`, `build`, and the relay's answers to commands. */
  readonly notice = new Emitter<[kind: string, args: UnknownRecord]>();
  readonly #messages = new Map<MessageKind, Emitter<[from: string, body: never]>>();
  readonly #threwKinds = new Set<string>();

  /** Ignored players in the room. Their state is kept, so that they can be shown when they are unignored. */
  readonly #ignoredPeers = new Map<string, PeerRecord>();

  constructor(
    protected readonly now: () => number,
    /** Ids of players that are neither seen nor heard. */
    readonly ignored: ReadonlySet<string> = new Set(),
  ) {}

  /** Subscribes to a message of other players. Returns the unsubscribe function. */
  on<Kind extends MessageKind>(kind: Kind, take: (from: string, body: Body<Kind>) => void): () => void {
    const emitter = this.#messages.get(kind) ?? new Emitter();
    this.#messages.set(kind, emitter);
    return emitter.on((from, body: Body<Kind>) => {
      try {
        take(from, body);
      } catch (error) {
        this.recordFailure(kind, error);
      }
    });
  }

  protected receive(kind: string, frame: UnknownRecord): void {
    const from = isPeerId(frame['from']) ? frame['from'] : '';
    if (isMessageKind(kind)) this.#receiveMessage(kind, from, frame['data']);
    else if (!this.ignored.has(from)) this.#receiveFromRelay(kind, from, frame);
  }

  #receiveMessage(kind: MessageKind, from: string, data: unknown): void {
    const { body: schema, by, ofPlace } = messageOf(kind);
    if ((!ofPlace && this.ignored.has(from)) || (by === 'host' && from !== this.host)) return;
    const body = readStrict(schema, data);
    if (body !== undefined) this.#messages.get(kind)?.emit(from, body as never);
  }

  #receiveFromRelay(kind: string, from: string, frame: UnknownRecord): void {
    switch (kind) {
      case 'host':
        if (isPeerId(frame['id'])) this.host = frame['id'];
        return;
      case 'rights':
        Object.assign(this, readRights(frame['rights']) satisfies Rights);
        this.changed.emit();
        return;
      case 'peer':
        this.updatePeer(frame['peer']);
        return;
      case 'gone':
        this.removePeer(String(frame['id']));
        return;
      case 'poses':
        this.#updatePoses(frame['rows']);
        return;
      case 'chat':
        this.#receiveLine(from, frame);
        return;
      case 'roll':
        this.#receiveRoll(from, frame);
        return;
      case 'table':
        this.tabled.emit(frame);
        return;
      case 'notice':
        this.notice.emit(plainText(frame['kind'], 40), recordOf(frame['args']));
    }
  }

  #updatePoses(rows: unknown): void {
    for (const row of Array.isArray(rows) ? rows : []) {
      const told = readPoseRow(row);
      const peer = told && this.recordOf(told.id);
      if (peer) peer.pose = told.pose;
    }
  }

  /** From the channel of players with another language, or in another region. */
  #isForeign({ ch, lang, region }: UnknownRecord): boolean {
    if (ch === 'lang') return lang !== currentLanguage();
    return ch === 'region' && region !== undefined && region !== this.region;
  }

  #receiveLine(from: string, frame: UnknownRecord): void {
    const text = normalizeChatText(frame['text']);
    if (text === '' || this.#isForeign(frame)) return;
    const channel = isChannel(frame['ch']) ? frame['ch'] : null;
    this.line.emit({ from, name: this.#nameOf(from, frame), text, channel, emote: frame['me'] === true });
  }

  #receiveRoll(from: string, frame: UnknownRecord): void {
    const roll = readStrict(ROLL, frame);
    const { dice } = frame;
    if (
      !roll ||
      this.#isForeign(frame) ||
      !Array.isArray(dice) ||
      dice.some((face) => intUpTo(face, roll.m) === null)
    )
      return;
    const channel = isChannel(frame['ch']) ? frame['ch'] : null;
    const name = this.#nameOf(from, frame);
    this.rolled.emit({ ...roll, from, name, dice: dice.filter(isNumber), channel });
  }

  protected applyWelcome({ id, host, rights, peers, kept }: Welcome): void {
    this.id = id;
    this.host = host;
    this.kept = readStrict(RELAY_REQUESTS.keep.body, kept) ?? null;
    Object.assign(this, rights);
    this.forgetPeers();
    for (const peer of peers) this.updatePeer(peer);
  }

  updatePeer(news: unknown): void {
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
      this.#ignoredPeers.set(record.id, record);
      return;
    }
    this.peers.set(record.id, record);
    this.peerCame.emit(record);
  }

  /** A player in the room, also if ignored. */
  recordOf(id: string): PeerRecord | undefined {
    return this.peers.get(id) ?? this.#ignoredPeers.get(id);
  }

  removePeer(id: string): void {
    this.#ignoredPeers.delete(id);
    const peer = this.peers.get(id);
    if (!peer) return;
    this.peers.delete(id);
    this.peerLeft.emit(peer);
  }

  protected forgetPeers(): void {
    for (const id of [...this.peers.keys(), ...this.#ignoredPeers.keys()]) this.removePeer(id);
  }

  /** Call after a player was ignored or unignored. */
  applyIgnoreList(id: string): void {
    const record = this.recordOf(id);
    this.removePeer(id);
    if (record) this.#show(record);
  }

  /** Chat lines can come from outside the room, so they include the speaker's name. */
  #nameOf(from: string, frame: UnknownRecord): string {
    return plainText(frame['name'], 40).trim() || this.peers.get(from)?.name || '';
  }

  /** Records that the handler of a frame threw. The frame is dropped, and the session stays open. */
  protected recordFailure(kind: string, error: unknown): void {
    this.stats.threw++;
    const fault = error instanceof Error || isRecord(error) ? (error as Partial<Error>) : {};
    const text = `${fault.name ?? 'Error'}: ${fault.message ?? String(error)}`.slice(0, MAX_LINE_LENGTH);
    this.threw = { kind, text, at: this.now(), mono: performance.now() };
    const key = `${kind}:${text}`;
    if (!this.#threwKinds.has(key)) {
      if (this.#threwKinds.size >= MAX_LOGGED_FAILURES) this.#threwKinds.clear();
      this.#threwKinds.add(key);
      console.error(
        `[online] the handler of a '${kind}' frame failed; the session stays open: ${text}`,
        error,
      );
    }
    this.changed.emit();
  }
}
