/** What a fight needs from its scene, and how the fighters relate to each other. */

import type { RandomSource } from '../core/random';
import type { MutableVec3, Vec3 } from '../core/units';
import type { NearbyTriangles } from '../physics/bodySpace';
import type { ColliderQueries } from '../physics/collider';
import type { TelegraphedBlow } from '../rules/combat/tells';
import type { Entity, SpellRecord } from '../rules/entity';
import type { ItemRecord } from '../rules/items/item';

export type FightCollider = ColliderQueries & NearbyTriangles;

/** The player, a foe, or another player. */
export interface Fighter {
  readonly entity: Entity;
  /** Position on the ground. */
  readonly feet: Vec3;
  /** View direction in radians; absent if unknown. */
  readonly yaw?: number;
  readonly radius: number;
  readonly height: number;
  /** Current height, below `height` while it passes a low door. */
  readonly controllerHeight?: number;
  /** Metres per second, for leading a shot. */
  readonly velX: number;
  readonly velZ: number;
  /** Fights for the player. */
  readonly ourSide?: boolean;
  /** Accompanies the player, who cannot hurt them. Nobody attacks an unarmed companion. */
  readonly companion?: 'armed' | 'unarmed' | null;
  /** Allied with fighters of the same team number instead of with its kind. */
  readonly team?: number | null;
  /** Fights every other team, even without infighting. */
  readonly feuds?: boolean;
  /** Takes no part in infighting: a quest needs it alive until the player comes. */
  readonly isAwaited?: boolean;
  /** Has surrendered, waits or was spared: the player's friends do not attack it. */
  readonly isSpared?: boolean;
  /** Calmed by words or a spell, until somebody hurts it. */
  readonly isPeaceful?: boolean;
  /** The target it is attacking now: only a few fighters attack the same target at a time. */
  readonly turnOn?: Fighter | null;
  /** The blow that it is announcing. */
  publishedBlow?: TelegraphedBlow | null;
  /** Controlled by another player's game, which decides what it does to other foes. */
  readonly isPuppet?: boolean;
  /** Attacks other players as well. */
  readonly meetsOthers?: boolean;
  /** Factors on the distances at which foes see and hear a player, by light, gait and skill. */
  readonly seen?: number;
  readonly heard?: number;
}

/** The one that a follower follows, or a place to go to. */
export type Leader = Pick<Fighter, 'feet'>;

export interface Noticeable extends Fighter {
  readonly seen: number;
  readonly heard: number;
}

/** A blow that a foe has struck. The scene applies the damage and plays the sounds. */
export interface DealtBlow {
  readonly weapon: ItemRecord | null;
  /** Damage factor: higher for a long windup. */
  readonly force: number;
}

export interface WayFinder {
  /**
   * Writes the way's waypoints into `corners` (three numbers each, nearest first) and returns their number.
   * 0 means that there is no way, or that none is known yet.
   */
  findWay(from: Vec3, to: Vec3, corners: Float32Array): number;
  /** Whether it knows the ways from a position. Without this method it knows the whole scene. */
  covers?(position: Vec3): boolean;
  /** Whether a position is connected to the rest of the walkable ground, if known. */
  isWalkable?(x: number, z: number): boolean;
}

export interface Battlefield {
  readonly collider: FightCollider;
  /** What blocks sight and missiles: walls, and with `enhanced` also trees and rocks. */
  readonly cover: Pick<ColliderQueries, 'raycast'>;
  readonly random: RandomSource;
  readonly player: Noticeable;
  /** All living foes and companions. */
  readonly fighters: readonly Fighter[];
  /** Other players in the scene. Their own games decide what happens to them. */
  readonly otherPlayers: readonly Fighter[];
  /** Seconds since the fight scene began. Blows are timed by it. */
  readonly seconds: number;
  /**
   * Foes take turns, telegraph blows, keep their distance and flee. If off, the classic behaviour applies.
   */
  readonly enhanced: boolean;
  /** Foes of different kinds fight each other. */
  readonly infighting: boolean;
  readonly ways: WayFinder | null;
  /** Whether the object with this key is a closed door that foes with hands can open. */
  isOpenable(key: string): boolean;
  /** Whether the object with this key is an open door. */
  readonly isOpenDoor: (key: string | null) => boolean;
  /** Height of the water surface at a position, or null. */
  waterAt(x: number, z: number): number | null;
  /** Called when a foe has struck; `target` is null if it missed. */
  strike(attacker: Fighter, target: Fighter | null, blow: DealtBlow): void;
  /** A foe shoots an arrow. */
  shoot(attacker: Fighter, from: Vec3, direction: Vec3, bow: ItemRecord): void;
  /** A foe casts a spell. `from` and `direction` only matter for projectiles. */
  cast(attacker: Fighter, target: Fighter, spell: SpellRecord, from: Vec3, direction: Vec3): void;
  /** A foe has just noticed the player. Returns true if the player calms it by talking. */
  parley(foe: Fighter): boolean;
  /** A beaten foe surrenders to the player; false if surrender is not possible. */
  yields(foe: Fighter): boolean;
  /** Plays one of the foe's three voices: 0 from a distance, 1 when it notices a target, 2 when it attacks. */
  cry(foe: Fighter, voice: 0 | 1 | 2): void;
}

export const isDown = ({ entity }: Fighter): boolean => entity.health <= 0;

/** The point that blows hit. */
export const middleOf = ({ feet, height }: Pick<Fighter, 'feet' | 'height'>): MutableVec3 => [
  feet[0],
  feet[1] + height * 0.55,
  feet[2],
];

/** The same point on the side that faces somebody, so that an effect there is drawn in front of the body. */
export function frontOf(
  fighter: Pick<Fighter, 'feet' | 'height' | 'radius'>,
  { feet: [x, , z] }: Pick<Fighter, 'feet'>,
): MutableVec3 {
  const point = middleOf(fighter);
  const [dx, dz] = [x - point[0], z - point[2]];
  const share = fighter.radius / Math.max(fighter.radius * 2, Math.hypot(dx, dz));
  point[0] += dx * share;
  point[2] += dz * share;
  return point;
}
