/**
 * What the game and the relay say to each other: JSON objects, one a message, whose `t` names their kind. Frames of
 * other players arrive with `from`, which the relay writes; a sender that a frame names itself is never believed.
 */

import type { ArmWork, Footing } from '../../core/codes/players';
import type { FigurePose } from '../../core/codes/textures';
import { intUpTo, isNumber, isRecord, plainText, type UnknownRecord } from '../../core/loose';
import { type GuildBadge, readBadge } from './guilds/guild';
import { type Honours, readHonours } from './honours';
import { type PeerLook, readPeerLook } from './looks';
import type { ChatChannel, Roll } from './talk';

/** Rises when game and service would no longer understand each other. */
export const PROTOCOL = 3;

/** Which is older, if game and service have other versions: what the player reads is `account.refusal.<fault>`. */
export type VersionFault = 'olderGame' | 'newerGame';
export const versionFault = (protocol: unknown): VersionFault | null =>
  protocol === PROTOCOL ? null : isNumber(protocol) && protocol > PROTOCOL ? 'newerGame' : 'olderGame';

/** Milliseconds after which a game says that it goes on, when its player stands still. */
export const BEAT_MS = 1500;
/** A host that says nothing for longer is followed by the next one: three beats may be late. */
export const HOST_SILENT_MS = 3 * BEAT_MS + 500;
/** Milliseconds after which the relay says something to everybody it has let in. */
export const RELAY_BEAT_MS = 2500;
/** A line on which nothing comes for longer is dead, whatever its socket says. */
export const LINE_SILENT_MS = 4 * RELAY_BEAT_MS;

/** Where a player is: metres east and north, in the open from the corner of the map, indoors from that of the rooms. */
export interface Pose {
  readonly x: number;
  readonly z: number;
  /** How one moves, a whole number: a place in MOVES, and CARRIES_LIGHT, RIDES, ARMED and CONCEALED on top. */
  readonly mv: number;
  /** Height in metres: over the sea, or over the rooms' own level. */
  readonly y: number;
  /** Where one looks. */
  readonly a: number;
  /** When it was so, in milliseconds of the sender's clock. */
  readonly ts?: number;
}

interface MoveLook {
  /** What a painted figure shows. */
  readonly picture: FigurePose;
  /** What a body in the round does. */
  readonly footing: Footing;
  readonly arms: ArmWork;
}

/**
 * What others see a player do. Its place in the table is its number in `mv`: a new one goes to the end, and there are 16 at
 * most, because the flags begin there.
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
  cast: { picture: 'strike', footing: 'ground', arms: 'cast' },
  block: { picture: 'strike', footing: 'ground', arms: 'block' },
} as const satisfies Readonly<Record<string, MoveLook>>;
export type Move = keyof typeof MOVE_LOOKS;
export const MOVES = Object.keys(MOVE_LOOKS) as readonly Move[];
/** Whoever is armed has drawn what they fight with; magic hides whoever is concealed. */
export const [CARRIES_LIGHT, RIDES, ARMED, CONCEALED] = [16, 32, 64, 128] as const;
export const moveOf = (mv: number): Move => MOVES[mv % CARRIES_LIGHT] ?? 'stand';

export const pictureOf = (mv: number): FigurePose => MOVE_LOOKS[moveOf(mv)].picture;

const WIDEST = 1e6;

export function readPose(value: unknown): Pose | null {
  if (!isRecord(value)) return null;
  const { x, z, y, a, mv, ts } = value;
  if (![x, z, y, a].every((part) => isNumber(part) && Math.abs(part) <= WIDEST)) return null;
  const move = intUpTo(mv, 255);
  if (move === null) return null;
  const pose = { x: x as number, z: z as number, y: y as number, a: a as number, mv: move };
  return isNumber(ts) ? { ...pose, ts } : pose;
}

/** Poses travel in bundles, each as a row: who, the pose's fields in this order, and when it was so. */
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

/** What a player may do in the room just now. */
export const RIGHTS = ['guildOk', 'chanOk', 'emoteOk', 'rollOk', 'castOk', 'muteOk'] as const;
export type Rights = Record<(typeof RIGHTS)[number], boolean>;

export const readRights = (value: unknown): Rights => {
  const given = isRecord(value) ? value : {};
  return Object.fromEntries(RIGHTS.map((right) => [right, given[right] === true])) as Rights;
};

/** Somebody in the room, as the relay tells of them. */
export interface PeerNews {
  readonly id: string;
  readonly name: string;
  readonly look: PeerLook | null;
  readonly renown: number | null;
  readonly honours: Honours;
  /** Null for whoever belongs to none. */
  readonly guild: GuildBadge | null;
  readonly pose: Pose | null;
}

export const isPeerId = (value: unknown): value is string =>
  typeof value === 'string' && /^[\w-]{1,40}$/.test(value);

export function readPeer(value: unknown): PeerNews | null {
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
  readonly room: string;
  readonly host: string;
  readonly rights: Rights;
  readonly peers: readonly PeerNews[];
  /** The relay's wall clock in milliseconds: the world's time follows from it. */
  readonly now: number;
  readonly build: string;
  /** How the place stood when its host last said so; null where nobody has. */
  readonly kept: UnknownRecord | null;
}

export function readWelcome(frame: UnknownRecord): Welcome | null {
  const { id, room, host, rights, peers, now, build, kept } = frame;
  if (!isPeerId(id) || typeof room !== 'string' || !isPeerId(host) || !isNumber(now)) return null;
  return {
    id,
    room,
    host,
    rights: readRights(rights),
    peers: Array.isArray(peers) ? peers.flatMap((peer) => readPeer(peer) ?? []) : [],
    now,
    build: plainText(build, 40),
    kept: isRecord(kept) ? kept : null,
  };
}

/** A line as everybody hears it. */
export interface HeardLine {
  readonly from: string;
  readonly name: string;
  readonly text: string;
  readonly channel: ChatChannel | null;
  readonly emote: boolean;
}

/** A throw, as the relay made it. */
export interface HeardRoll extends Roll {
  readonly from: string;
  readonly name: string;
  readonly dice: readonly number[];
  readonly channel: ChatChannel | null;
}

export const rollSum = ({ dice, k }: Pick<HeardRoll, 'dice' | 'k'>): number =>
  dice.reduce((sum, face) => sum + face, k);
