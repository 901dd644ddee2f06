/** What a fight asks of the place that it is in, and what everybody in it is to the others. */

import type { RandomSource } from '../core/random';
import type { MutableVec3, Vec3 } from '../core/units';
import type { NearbyTriangles } from '../physics/bodySpace';
import type { ColliderQueries } from '../physics/collider';
import type { Entity, SpellRecord } from '../rules/entity';
import type { ItemRecord } from '../rules/items/item';

export type FightCollider = ColliderQueries & NearbyTriangles;

/** Whoever can be fought: the player and every foe. */
export interface Fighter {
  readonly entity: Entity;
  /** Between the feet. */
  readonly feet: Vec3;
  readonly radius: number;
  readonly height: number;
  /** Metres a second, for whoever aims ahead of it. */
  readonly velX: number;
  readonly velZ: number;
  /** Fights for the player. */
  readonly ourSide?: boolean;
  /** Goes with the player, who cannot hurt them by accident; nobody lays a hand on the unarmed. */
  readonly companion?: 'armed' | 'unarmed' | null;
  /** Stands by those of this number, and not by its kind. */
  readonly team?: number | null;
  /** Fights every other team, whatever the rules of the place. */
  readonly feuds?: boolean;
  /** Whom it strikes at now: only a few strike at one target at a time. */
  readonly turnOn?: Fighter | null;
}

/** Whoever leads, or where they lead to. */
export type Leader = Pick<Fighter, 'feet'>;

/** What of its usual distance a foe sees and hears the player from, by light, gait and skill. */
export interface Noticeable extends Fighter {
  readonly seen: number;
  readonly heard: number;
}

/** A blow that a foe has just dealt: the place settles whom it hurts and what is heard of it. */
export interface DealtBlow {
  readonly weapon: ItemRecord | null;
  /** Times the usual damage: a blow that took long to wind up falls harder. */
  readonly force: number;
}

export interface WayFinder {
  /**
   * Writes the corners of the way into `corners` (three numbers each), the nearest first, and answers how many.
   * 0: there is no way, or none is known yet.
   */
  findWay(from: Vec3, to: Vec3, corners: Float32Array): number;
  /** Whether one who stands there gets anywhere, for whoever knows. */
  isWalkable?(x: number, z: number): boolean;
}

export interface Battlefield {
  readonly collider: FightCollider;
  readonly random: RandomSource;
  readonly player: Noticeable;
  /** Everybody who lives and could be fought, the player left out. */
  readonly fighters: readonly Fighter[];
  /** Seconds that this place has been fought in: blows are timed by it. */
  readonly seconds: number;
  /** Foes take turns, announce their blows, keep their distance and flee. Off: they fight as foes always did. */
  readonly enhanced: boolean;
  /** Monsters fight everything that they are not allied with. */
  readonly infighting: boolean;
  readonly ways: WayFinder | null;
  /** Height of the water's surface over a point, or null. */
  waterAt(x: number, z: number): number | null;
  /** A foe's blow reaches somebody, or with `target` null nobody. */
  strike(attacker: Fighter, target: Fighter | null, blow: DealtBlow): void;
  /** A foe looses an arrow. */
  shoot(attacker: Fighter, from: Vec3, direction: Vec3, bow: ItemRecord): void;
  /** A foe casts at somebody; `from` and `direction` only count for spells that fly. */
  cast(attacker: Fighter, target: Fighter, spell: SpellRecord, from: Vec3, direction: Vec3): void;
  /** A foe has just noticed the player: whether a word in its tongue calms it. */
  parley(foe: Fighter): boolean;
  /** A foe is beaten and throws down its arms before the player; false where nobody hopes for mercy any more. */
  yields(foe: Fighter): boolean;
  /** One of the three voices of a foe: from afar, near by, and when it strikes. */
  cry(foe: Fighter, voice: 0 | 1 | 2): void;
}

export const isDown = ({ entity }: Fighter): boolean => entity.health <= 0;

/** Where blows land. */
export const middleOf = ({ feet, height }: Fighter): MutableVec3 => [
  feet[0],
  feet[1] + height * 0.55,
  feet[2],
];
