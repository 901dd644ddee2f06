/** Objects in a scene that can be looked at and used: people, doors, chests, levers, exits. */

import type { PositionHolder } from '../core/floatingOrigin';
import type { MutableVec3, Vec3 } from '../core/units';
import type { ColliderQueries } from '../physics/collider';
import type { LockWork } from '../rules/character/locks';

export type ThingKind =
  | 'person'
  | 'sleeper'
  | 'creature'
  | 'door'
  | 'portal'
  | 'lever'
  | 'loot'
  | 'ladder'
  | 'sign'
  | 'bed'
  | 'seat'
  | 'thing';

export interface Thing {
  readonly kind: ThingKind;
  /** Centre of its base. The array is shared by the owner of the object and this list. */
  readonly position: MutableVec3;
  readonly radius: number;
  readonly height: number;
  /**
   * Collider key, for objects that are part of the scene's geometry: a ray that hits it has found the object.
   */
  readonly solid: string | null;
  /** Maximum distance for using it, in metres. */
  readonly reach: number;
  /** Somebody in a boat: parts of the boat behind them can still be used. */
  aboard?: boolean;
  /** Another player, who reports no crimes. */
  readonly isPlayer?: true;
  /** A card table, at which other players may be playing. */
  readonly forCards?: true;
  /** Text shown when the player looks at it; null for none. */
  name(): string | null;
  use(): void;
  /** A blow or spell hits its lock. */
  workLock?(work: LockWork): void;
}

export interface Aim {
  readonly thing: Thing;
  readonly distance: number;
}

/** Metres. Objects farther away can be seen but not used. */
export const USE_REACH = 3.2;

/** Metres that a sign or doorway may be inside the wall. */
const DEEP = 0.25;
const IN_THE_WALL: Partial<Record<ThingKind, number>> = { portal: DEEP, sign: DEEP };

/** Metres between the position of a bed and that of somebody who sleeps in it, at most. */
const BED_M = 1.3;
const liesIn = (sleeper: Thing, bed: Thing): boolean =>
  sleeper.kind === 'sleeper' &&
  bed.kind === 'bed' &&
  Math.hypot(sleeper.position[0] - bed.position[0], sleeper.position[2] - bed.position[2]) < BED_M;

export class Things implements PositionHolder {
  readonly #all = new Set<Thing>();
  readonly #solid = new Map<string, Thing>();
  /**
   * Objects that a ray does not find by their collider key. In a town these are few, compared with hundreds
   * of doors.
   */
  readonly #loose = new Set<Thing>();

  [Symbol.iterator](): IterableIterator<Thing> {
    return this.#all.values();
  }

  /** The object that a part of the scene's geometry belongs to. */
  bySolid(key: string): Thing | undefined {
    return this.#solid.get(key);
  }

  /** Returns the function that removes it. */
  add(thing: Thing): () => void {
    this.#all.add(thing);
    // A lever is too thin to aim at, so its surroundings count as well.
    if (thing.solid === null || thing.kind === 'lever') this.#loose.add(thing);
    if (thing.solid !== null) this.#solid.set(thing.solid, thing);
    return () => this.remove(thing);
  }

  remove(thing: Thing): void {
    this.#all.delete(thing);
    this.#loose.delete(thing);
    if (thing.solid !== null && this.#solid.get(thing.solid) === thing) this.#solid.delete(thing.solid);
  }

  offsetOrigin(dx: number, dz: number): void {
    for (const { position } of this.#all) {
      position[0] += dx;
      position[2] += dz;
    }
  }

  /** The first object in the view direction, unless a wall is nearer. */
  aimedAt(eye: Vec3, look: Vec3, distance: number, collider: ColliderQueries): Aim | null {
    const hit = collider.raycastHit(eye, look, distance);
    const wall = Number.isFinite(hit.dist) ? hit.dist : distance;
    const solid = hit.key === null ? undefined : this.#solid.get(hit.key);
    let found: Thing | null = solid ?? null;
    const isBoatBehind = solid !== undefined && wall <= solid.reach;
    let nearest = wall;
    for (const thing of this.#loose) {
      if (thing.aboard && isBoatBehind) continue;
      const x = thing.position[0] - eye[0];
      const z = thing.position[2] - eye[2];
      // A sleeper may lie behind the front edge of their bed.
      const reach = (found?.kind === 'bed' ? wall : nearest) + thing.radius + DEEP;
      if (x * x + z * z > reach * reach) continue;
      const met = meetsPost(eye, look, thing) - (solid ? 0 : (IN_THE_WALL[thing.kind] ?? 0));
      // A sleeper is inside the space of the bed, but counts first.
      if (found && liesIn(found, thing)) continue;
      const isInBed = found !== null && met < wall && liesIn(thing, found);
      if (met >= nearest && !isInBed) continue;
      nearest = met;
      found = thing;
    }
    return found && { thing: found, distance: Math.max(0, nearest) };
  }
}

/** Distance along the view direction to an upright cylinder, or Infinity. */
function meetsPost(eye: Vec3, look: Vec3, { position, radius, height }: Thing): number {
  const x = position[0] - eye[0];
  const z = position[2] - eye[2];
  const flat = look[0] * look[0] + look[2] * look[2];
  const middle = flat < 1e-6 ? 0 : (x * look[0] + z * look[2]) / flat;
  const off = radius * radius - (x * x + z * z - middle * middle * flat);
  if (off < 0) return Infinity;
  const half = flat < 1e-6 ? Infinity : Math.sqrt(off / flat);
  const [foot, top] = [position[1] - 0.1 - eye[1], position[1] + height - eye[1]];
  const steep = Math.abs(look[1]) < 1e-6 ? 1e-6 : look[1];
  const entry = Math.max(middle - half, Math.min(foot / steep, top / steep));
  const exit = Math.min(middle + half, Math.max(foot / steep, top / steep));
  if (exit < 0 || entry > exit) return Infinity;
  // Inside a doorway, the door only counts if it is ahead.
  return entry > 0 ? entry : middle > 0 ? 0 : Infinity;
}
