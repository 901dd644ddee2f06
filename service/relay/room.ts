/**
 * One room: who is in it, who hosts it, and where everybody is. Poses are sent in bundles, ten a second. A
 * bundle is written once for all, but in a crowd each player gets the nearest only.
 */

import type { WebSocket } from 'ws';
import type { UnknownRecord } from '../../src/core/loose';
import { readStrict } from '../../src/core/schema';
import { crownAt } from '../../src/life/sea/crowns';
import { HOST_SILENT_MS, isPeerId, type Pose, poseRow } from '../../src/rules/online/frames';
import type { GuildBadge } from '../../src/rules/online/guilds/guild';
import { glyphOfCharter, type Honours } from '../../src/rules/online/honours';
import type { PeerLook } from '../../src/rules/online/looks';
import { type Body, RELAY_REQUESTS } from '../../src/rules/online/messages';
import { renownLevel } from '../../src/rules/online/renown';
import { parseRoom } from '../../src/rules/online/rooms';
import { newId } from '../accounts/secrets';
import { catchErrors } from '../catchErrors';
import type { Arrivals } from './arrivals';
import type { LeftPlace } from './storedPlaces';

const BUNDLE_INTERVAL_MS = 100;
/** Players whose moves a client receives. */
export const MAX_POSES = 50;
/** Every 40th bundle also has those who stand still: a player may have come near them. */
const BUNDLES_PER_FULL_ONE = 40;

/**
 * Bytes waiting on a slow connection: from the first limit on it gets no poses, at the second it is ended.
 */
const [SKIP_POSES_BYTES, DISCONNECT_BYTES] = [200_000, 8_000_000];

export interface Player extends Honours {
  /** Id of the character, and of the peer. */
  readonly id: string;
  readonly name: string;
  readonly account: string;
  readonly device: string;
  readonly moderates: boolean;
  readonly develops: boolean;
  title: Honours['title'];
  /** Level and experience, as last read from the database. */
  level: number;
  renown: number;
  mutedUntil: number;
  /** When a guest's account was made; null for a registered one. */
  readonly guestSince: number | null;
  readonly address: string;
  guild: GuildBadge | null;
  /** Map id of the town whose Charter the guild holds. */
  seat: number | null;
}

/** A connection in a room: a player inside, or one who looks in from across the border. */
export class Member {
  pose: Pose | null = null;
  /** The pose as it is written in bundles, as JSON. Written once for all readers. */
  row = '';
  /** It has moved since the last bundle. */
  moved = false;
  lastFrameAt: number;

  constructor(
    readonly socket: WebSocket,
    readonly player: Player,
    readonly room: Room,
    public look: PeerLook | null,
    /** Looks in from across the border. */
    readonly outside: boolean,
    /** When the player came in. */
    readonly since: number,
    readonly arrivals: Arrivals,
  ) {
    this.lastFrameAt = since;
  }

  get id(): string {
    return this.player.id;
  }

  /** Whether the character is here: not across the border, and not in a party's voice room. */
  get seated(): boolean {
    return !this.outside && !this.room.isParty;
  }

  get peerInfo(): UnknownRecord {
    const { id, name, renown, glyphs, aura, title, guild, seat } = this.player;
    const charter = seat === null ? [] : [glyphOfCharter(crownAt(seat)?.name ?? '')];
    const honours = { glyphs: [...glyphs, ...charter], aura, title };
    return { id, name, look: this.look, pose: this.pose, renown: renownLevel(renown), honours, guild };
  }

  send(frame: UnknownRecord): void {
    this.sendText(JSON.stringify(frame));
  }

  sendText(text: string | Buffer): void {
    const { socket } = this;
    if (socket.readyState !== socket.OPEN) return;
    if (socket.bufferedAmount > DISCONNECT_BYTES) socket.terminate();
    else socket.send(text, { binary: false });
  }

  get isSlow(): boolean {
    return this.socket.bufferedAmount > SKIP_POSES_BYTES;
  }

  /** Distance in metres; infinite while either place is unknown. */
  distanceTo(other: Member): number {
    if (other === this) return 0;
    const { pose } = other;
    return this.pose && pose ? Math.hypot(this.pose.x - pose.x, this.pose.z - pose.z) : Infinity;
  }
}

export class Room {
  /** By character id, in the order of their arrival. */
  readonly inside = new Map<string, Member>();
  readonly outside = new Map<string, Member>();
  host: Member | null = null;
  /** The current event, as a frame for players who come in. */
  event: UnknownRecord | null = null;
  /** The last state that the host has sent, and the players who have been here. */
  lastState: Body<'keep'> | null = null;
  /** The character whose game has sent it. */
  stateBy = '';
  /** Whether it has changed since it was stored. */
  isStateNew = false;
  readonly seenBy = new Set<string>();
  /** Names the stored state. */
  readonly placeId: string;
  #timer: ReturnType<typeof setInterval> | undefined;
  #bundle = 0;

  constructor(
    readonly name: string,
    private readonly now: () => number,
    left: LeftPlace | null = null,
  ) {
    this.placeId = left?.id ?? newId();
    this.lastState = readStrict(RELAY_REQUESTS.keep.body, left?.state) ?? null;
    this.stateBy = left?.stateBy ?? '';
    for (const id of left?.seenBy ?? []) this.seenBy.add(id);
  }

  get isParty(): boolean {
    return parseRoom(this.name)?.kind === 'party';
  }

  get isEmpty(): boolean {
    return this.inside.size === 0 && this.outside.size === 0;
  }

  /** Finds a member by id, on either side of the border. */
  find(id: unknown): Member | undefined {
    return isPeerId(id) ? (this.inside.get(id) ?? this.outside.get(id)) : undefined;
  }

  enter(member: Member): void {
    const isKnown = this.find(member.id) !== undefined;
    (member.outside ? this.outside : this.inside).set(member.id, member);
    if (!member.outside) {
      this.host ??= member;
      this.seenBy.add(member.id);
    }
    if (!isKnown) this.broadcast({ t: 'peer', peer: member.peerInfo }, member);
    this.#timer ??= setInterval(() => catchErrors('a room', () => this.#tick()), BUNDLE_INTERVAL_MS);
  }

  leave(member: Member): void {
    const side = member.outside ? this.outside : this.inside;
    // A newer connection of the same character may have replaced this one.
    if (side.get(member.id) === member) side.delete(member.id);
    if (!this.find(member.id)) this.broadcast({ t: 'gone', id: member.id });
    if (this.host === member) this.#chooseHost();
    if (!this.isEmpty) return;
    clearInterval(this.#timer);
    this.#timer = undefined;
  }

  peersOf(member: Member): readonly UnknownRecord[] {
    const peers = new Map([...this.outside, ...this.inside]);
    peers.delete(member.id);
    return [...peers.values()].map(({ peerInfo: news }) => news);
  }

  move(member: Member, pose: Pose): void {
    member.arrivals.move(parseRoom(this.name)?.kind === 'land' ? null : this.name, pose, this.now());
    member.pose = pose;
    member.row = JSON.stringify(poseRow(member.id, pose));
    member.moved = true;
  }

  /** Sends to everybody inside. */
  broadcast(frame: UnknownRecord, but?: Member): void {
    const text = Buffer.from(JSON.stringify(frame));
    for (const member of this.inside.values()) if (member.id !== but?.id) member.sendText(text);
  }

  /** Sends to everybody within `reach` metres, also across the border. */
  broadcastNear(frame: UnknownRecord, speaker: Member, reach: number, but?: Member): void {
    const text = JSON.stringify(frame);
    for (const member of new Map([...this.outside, ...this.inside]).values())
      if (member.id !== but?.id && member.distanceTo(speaker) <= reach) member.sendText(text);
  }

  /** Starts an event; an empty kind ends the current one. */
  setEvent(kind: string, at: number): void {
    const frame = { t: 'notice', kind: 'event', args: { kind, at: Math.floor(at) } };
    this.event = kind === '' ? null : frame;
    this.broadcast(frame);
  }

  #chooseHost(): void {
    const inside = [...this.inside.values()];
    const awake = inside.find((one) => one !== this.host && this.now() - one.lastFrameAt < HOST_SILENT_MS);
    const next = awake ?? inside[0] ?? null;
    if (next === this.host) return;
    this.host = next;
    if (next) this.broadcast({ t: 'host', id: next.id });
  }

  #tick(): void {
    if (this.host && this.now() - this.host.lastFrameAt > HOST_SILENT_MS) this.#chooseHost();
    const all = this.#bundle++ % BUNDLES_PER_FULL_ONE === 0;
    const moved = [...this.inside.values(), ...this.outside.values()].filter(
      (member) => member.row !== '' && (member.moved || all),
    );
    for (const member of moved) member.moved = false;
    if (moved.length === 0) return;
    // Now and then all get everybody, for the map.
    if (all || moved.length <= MAX_POSES) {
      const text = bundleOf(moved);
      for (const member of this.inside.values()) if (!member.isSlow) member.sendText(text);
      return;
    }
    for (const member of this.inside.values())
      if (!member.isSlow) member.sendText(bundleOf(nearest(member, moved)));
  }
}

const bundleOf = (members: readonly Member[]): Buffer =>
  Buffer.from(`{"t":"poses","rows":[${members.map(({ row }) => row).join(',')}]}`);

function nearest(member: Member, moved: readonly Member[]): readonly Member[] {
  if (!member.pose) return moved.slice(0, MAX_POSES);
  return moved
    .map((other) => ({ other, away: member.distanceTo(other) }))
    .sort((one, two) => one.away - two.away)
    .slice(0, MAX_POSES)
    .map(({ other }) => other);
}
