/**
 * One room: who is in it, who hosts it, and where everybody is. Poses go out in bundles, ten a second, written once for
 * all; where it is crowded, everybody gets those who are nearest.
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
import { contain } from '../contain';
import type { LeftPlace } from './keptPlaces';

const BUNDLES_EVERY = 100;
/** Players whose moves one is told of. */
export const NEAREST = 50;
/** Bundles between two that tell of those who stand still, too: somebody may have come near them. */
const TELLS_ALL = 40;

/** Bytes that wait for a slow line: poses are left out first, and then the line is ended. */
const [LATE, LOST] = [200_000, 8_000_000];

export interface Player extends Honours {
  /** The character's id is the peer's. */
  readonly id: string;
  readonly name: string;
  readonly account: string;
  readonly device: string;
  readonly moderates: boolean;
  readonly develops: boolean;
  title: Honours['title'];
  /** Experience, as the database had it last. */
  renown: number;
  mutedUntil: number;
  guild: GuildBadge | null;
  /** The town whose Charter their guild holds, by its number on the map. */
  seat: number | null;
}

/** Somebody who stands in a room, or looks into it from across its border. */
export class Member {
  pose: Pose | null = null;
  /** The pose as it stands in bundles; written once, however many read it. */
  row = '';
  /** It has moved since the last bundle. */
  moved = false;
  heardAt: number;

  constructor(
    readonly socket: WebSocket,
    readonly player: Player,
    readonly room: Room,
    public look: PeerLook | null,
    /** Looks in from across the border. */
    readonly outside: boolean,
    /** When they came in. */
    readonly since: number,
  ) {
    this.heardAt = since;
  }

  get id(): string {
    return this.player.id;
  }

  /** Their character stands here, and not only their voice. */
  get seated(): boolean {
    return !this.outside && !this.room.isParty;
  }

  get news(): UnknownRecord {
    const { id, name, renown, glyphs, aura, title, guild, seat } = this.player;
    const charter = seat === null ? [] : [glyphOfCharter(crownAt(seat)?.name ?? '')];
    const honours = { glyphs: [...glyphs, ...charter], aura, title };
    return { id, name, look: this.look, pose: this.pose, renown: renownLevel(renown), honours, guild };
  }

  tell(frame: UnknownRecord): void {
    this.post(JSON.stringify(frame));
  }

  post(text: string | Buffer): void {
    const { socket } = this;
    if (socket.readyState !== socket.OPEN) return;
    if (socket.bufferedAmount > LOST) socket.terminate();
    else socket.send(text, { binary: false });
  }

  get isLate(): boolean {
    return this.socket.bufferedAmount > LATE;
  }

  /** Metres between two. A place that is not known yet is out of everybody's reach. */
  distanceTo(other: Member): number {
    if (other === this) return 0;
    const { pose } = other;
    return this.pose && pose ? Math.hypot(this.pose.x - pose.x, this.pose.z - pose.z) : Infinity;
  }
}

export class Room {
  /** In the order in which they came; by the character's id. */
  readonly inside = new Map<string, Member>();
  readonly outside = new Map<string, Member>();
  host: Member | null = null;
  /** What was called for here, as whoever comes in is told of it. */
  event: UnknownRecord | null = null;
  /** How the place stands, as its host has said last, and who has been there to see it. */
  kept: Body<'keep'> | null = null;
  readonly seenBy = new Set<string>();
  #timer: ReturnType<typeof setInterval> | undefined;
  #bundle = 0;

  constructor(
    readonly name: string,
    private readonly now: () => number,
    left: LeftPlace | null = null,
  ) {
    this.kept = readStrict(RELAY_REQUESTS.keep.body, left?.state) ?? null;
    for (const id of left?.seenBy ?? []) this.seenBy.add(id);
  }

  get isParty(): boolean {
    return parseRoom(this.name)?.kind === 'party';
  }

  get isEmpty(): boolean {
    return this.inside.size === 0 && this.outside.size === 0;
  }

  /** Somebody by their id, on whichever side of the border. */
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
    if (!isKnown) this.tell({ t: 'peer', peer: member.news }, member);
    this.#timer ??= setInterval(() => contain('a room', () => this.#tick()), BUNDLES_EVERY);
  }

  leave(member: Member): void {
    const side = member.outside ? this.outside : this.inside;
    // Another line of the same character may stand here since.
    if (side.get(member.id) === member) side.delete(member.id);
    if (!this.find(member.id)) this.tell({ t: 'gone', id: member.id });
    if (this.host === member) this.#handOver();
    if (!this.isEmpty) return;
    clearInterval(this.#timer);
    this.#timer = undefined;
  }

  peersOf(member: Member): readonly UnknownRecord[] {
    const peers = new Map([...this.outside, ...this.inside]);
    peers.delete(member.id);
    return [...peers.values()].map(({ news }) => news);
  }

  move(member: Member, pose: Pose): void {
    member.pose = pose;
    member.row = JSON.stringify(poseRow(member.id, pose));
    member.moved = true;
  }

  /** Tells everybody inside. */
  tell(frame: UnknownRecord, but?: Member): void {
    const text = Buffer.from(JSON.stringify(frame));
    for (const member of this.inside.values()) if (member.id !== but?.id) member.post(text);
  }

  /** Tells those within earshot, across the border, too. */
  tellNear(frame: UnknownRecord, speaker: Member, reach: number, but?: Member): void {
    const text = JSON.stringify(frame);
    for (const member of new Map([...this.outside, ...this.inside]).values())
      if (member.id !== but?.id && member.distanceTo(speaker) <= reach) member.post(text);
  }

  /** An empty kind ends what was called for before. */
  call(kind: string, at: number): void {
    const frame = { t: 'notice', kind: 'event', args: { kind, at: Math.floor(at) } };
    this.event = kind === '' ? null : frame;
    this.tell(frame);
  }

  #handOver(): void {
    const inside = [...this.inside.values()];
    const awake = inside.find((one) => one !== this.host && this.now() - one.heardAt < HOST_SILENT_MS);
    const next = awake ?? inside[0] ?? null;
    if (next === this.host) return;
    this.host = next;
    if (next) this.tell({ t: 'host', id: next.id });
  }

  #tick(): void {
    if (this.host && this.now() - this.host.heardAt > HOST_SILENT_MS) this.#handOver();
    const all = this.#bundle++ % TELLS_ALL === 0;
    const moved = [...this.inside.values(), ...this.outside.values()].filter(
      (member) => member.row !== '' && (member.moved || all),
    );
    for (const member of moved) member.moved = false;
    if (moved.length === 0) return;
    if (moved.length <= NEAREST) {
      const text = bundleOf(moved);
      for (const member of this.inside.values()) if (!member.isLate) member.post(text);
      return;
    }
    for (const member of this.inside.values())
      if (!member.isLate) member.post(bundleOf(nearest(member, moved)));
  }
}

const bundleOf = (members: readonly Member[]): Buffer =>
  Buffer.from(`{"t":"poses","rows":[${members.map(({ row }) => row).join(',')}]}`);

function nearest(member: Member, moved: readonly Member[]): readonly Member[] {
  if (!member.pose) return moved.slice(0, NEAREST);
  return moved
    .map((other) => ({ other, away: member.distanceTo(other) }))
    .sort((one, two) => one.away - two.away)
    .slice(0, NEAREST)
    .map(({ other }) => other);
}
