/**
 * Frames between game and relay: JSON objects whose `t` names their kind. In frames of other players the relay writes
 * `from`; a sender in the frame itself is ignored.
 */

import type { ArmWork, Footing } from '../../core/codes/players';
import type { FigurePose } from '../../core/codes/textures';
import { intUpTo, isNumber, isRecord, numberOf, plainText, type UnknownRecord } from '../../core/loose';
import { type GuildBadge, readBadge } from './guilds/guild';
import { type Honours, readHonours } from './honours';
import { type PeerLook, readPeerLook } from './looks';
import type { ChatChannel, Roll } from './talk';

/** Increase it when game and service would no longer understand each other. */
export const PROTOCOL = 8;

/** Which side is older if the versions differ. The player's text is `account.refusal.<fault>`. */
export type VersionFault = 'olderGame' | 'newerGame';
export const versionFault = (protocol: unknown): VersionFault | null =>
  protocol === PROTOCOL ? null : isNumber(protocol) && protocol > PROTOCOL ? 'newerGame' : 'olderGame';

/** A game whose player does not move sends a beat after this many milliseconds. */
export const BEAT_MS = 1500;
/** A host that sends nothing for longer is replaced. Allows three missing beats. */
export const HOST_SILENT_MS = 3 * BEAT_MS + 500;
/** The relay sends a beat to every connection this often. */
export const RELAY_BEAT_MS = 2500;
/** A connection that receives nothing for longer is dead, whatever its socket reports. */
export const SILENT_CONNECTION_MS = 3 * RELAY_BEAT_MS;

/**
 * Position and movement of a player: metres east and north, outdoors from the corner of the map, indoors from that of
 * the building.
 */
export interface Pose {
  readonly x: number;
  readonly z: number;
  /** An index in MOVES, plus the flags CARRIES_LIGHT, RIDES, ARMED, CONCEALED and DRIVES. */
  readonly mv: number;
  /** Height in metres: outdoors above the sea, indoors above the building's origin. */
  readonly y: number;
  /** View direction as a yaw. */
  readonly a: number;
  /** Time of the pose, in milliseconds of the sender's clock. */
  readonly ts?: number;
}

interface MoveLook {
  /** The pose of a sprite. */
  readonly picture: FigurePose;
  /** The pose of a 3D body. */
  readonly footing: Footing;
  readonly arms: ArmWork;
}

/**
 * How others see each kind of movement. The order is part of the protocol, as the index is sent in `mv`: add new ones
 * at the end. At most 16, because the flags begin there.
 */
export const MOVE_LOOKS = {
  stand: { picture: 'stand', footing: 'ground', arms: 'rest' },
  walk: { picture: 'walk', footing: 'ground', arms: 'rest' },
  strike: { picture: 'strike', footing: 'ground', arms: 'attack' },
  hurt: { picture: 'hurt', footing: 'ground', arms: 'hurt' },
  dead: { picture: 'dead', footing: 'down', arms: 'rest' },
  sit: { picture: 'sit', footing: 'seat', arms: 'rest' },
  sneak: { picture: 'walk', footing: 'ground', arms: 'rest' },
  jump: { picture: 'walk', footing: 'air', arms: 'rest' },
  swim: { picture: 'walk', footing: 'water', arms: 'rest' },
  climb: { picture: 'walk', footing: 'wall', arms: 'rest' },
  cast: { picture: 'cast', footing: 'ground', arms: 'cast' },
  block: { picture: 'strike', footing: 'ground', arms: 'block' },
  gather: { picture: 'strike', footing: 'ground', arms: 'attack' },
} as const satisfies Readonly<Record<string, MoveLook>>;
export type Move = keyof typeof MOVE_LOOKS;
export const MOVES = Object.keys(MOVE_LOOKS) as readonly Move[];
/** ARMED: a weapon is drawn. CONCEALED: hidden by magic. DRIVES: with a wagon behind the horse. */
export const [CARRIES_LIGHT, RIDES, ARMED, CONCEALED, DRIVES] = [16, 32, 64, 128, 256] as const;
export const moveOf = (mv: number): Move => MOVES[mv % CARRIES_LIGHT] ?? 'stand';

export const pictureOf = (mv: number): FigurePose => MOVE_LOOKS[moveOf(mv)].picture;

const MAX_COORDINATE = 1e6;

export function readPose(value: unknown): Pose | null {
  if (!isRecord(value)) return null;
  const { x, z, y, a, mv, ts } = value;
  if (![x, z, y, a].every((part) => isNumber(part) && Math.abs(part) <= MAX_COORDINATE)) return null;
  const move = intUpTo(mv, 2 * DRIVES - 1);
  if (move === null) return null;
  const pose = { x: x as number, z: z as number, y: y as number, a: a as number, mv: move };
  return isNumber(ts) ? { ...pose, ts } : pose;
}

/** Poses are sent in bundles, each as a row: the player's id, the pose's fields in this order, and its time. */
export const poseRow = (id: string, { x, y, z, a, mv, ts = 0 }: Pose): readonly (string | number)[] => [
  id,
  x,
  y,
  z,
  a,
  mv,
  ts,
];

export function readPoseRow(row: unknown): { readonly id: string; readonly pose: Pose } | null {
  if (!Array.isArray(row)) return null;
  const [id, x, y, z, a, mv, ts] = row as readonly unknown[];
  const pose = readPose({ x, y, z, a, mv, ts });
  return isPeerId(id) && pose ? { id, pose } : null;
}

/** What a player may do in the room at present. */
export const RIGHTS = ['guildOk', 'chanOk', 'emoteOk', 'rollOk', 'castOk', 'muteOk'] as const;
export type Rights = Record<(typeof RIGHTS)[number], boolean>;

export const readRights = (value: unknown): Rights => {
  const given = isRecord(value) ? value : {};
  return Object.fromEntries(RIGHTS.map((right) => [right, given[right] === true])) as Rights;
};

/** A player in the room, as the relay sends it. */
export interface PeerInfo {
  readonly id: string;
  readonly name: string;
  readonly look: PeerLook | null;
  readonly renown: number | null;
  readonly honours: Honours;
  /** Null without a guild. */
  readonly guild: GuildBadge | null;
  readonly pose: Pose | null;
}

export const isPeerId = (value: unknown): value is string =>
  typeof value === 'string' && /^[\w-]{1,40}$/.test(value);

export function readPeer(value: unknown): PeerInfo | null {
  if (!isRecord(value) || !isPeerId(value['id'])) return null;
  return {
    id: value['id'],
    name: plainText(value['name'], 40).trim(),
    look: readPeerLook(value['look']),
    renown: intUpTo(value['renown'], 1000),
    honours: readHonours(value['honours']),
    guild: readBadge(value['guild']),
    pose: readPose(value['pose']),
  };
}

export interface Welcome {
  readonly id: string;
  /** Number of the join that it answers; null from a relay that does not say. */
  readonly ask: number | null;
  readonly room: string;
  readonly host: string;
  readonly rights: Rights;
  readonly peers: readonly PeerInfo[];
  /** The relay's Unix time in milliseconds. The world's time follows from it. */
  readonly now: number;
  /** When the relay was started, by the same clock. */
  readonly begun: number;
  readonly build: string;
  /** The last state that a host has stored for this place, or null. */
  readonly kept: UnknownRecord | null;
}

export function readWelcome(frame: UnknownRecord): Welcome | null {
  const { id, ask, room, host, rights, peers, now, begun, build, kept } = frame;
  if (!isPeerId(id) || typeof room !== 'string' || !isPeerId(host) || !isNumber(now)) return null;
  return {
    id,
    ask: intUpTo(ask, Number.MAX_SAFE_INTEGER),
    room,
    host,
    rights: readRights(rights),
    peers: Array.isArray(peers) ? peers.flatMap((peer) => readPeer(peer) ?? []) : [],
    now,
    begun: numberOf(begun),
    build: plainText(build, 40),
    kept: isRecord(kept) ? kept : null,
  };
}

/** A received chat line. */
export interface ReceivedLine {
  readonly from: string;
  readonly name: string;
  readonly text: string;
  readonly channel: ChatChannel | null;
  readonly emote: boolean;
}

/** A received roll, with the dice that the relay has thrown. */
export interface ReceivedRoll extends Roll {
  readonly from: string;
  readonly name: string;
  readonly dice: readonly number[];
  readonly channel: ChatChannel | null;
}

export const rollSum = ({ dice, k }: Pick<ReceivedRoll, 'dice' | 'k'>): number =>
  dice.reduce((sum, face) => sum + face, k);
