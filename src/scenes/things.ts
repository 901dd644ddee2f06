/** What can be looked at and used in a scene: people, doors, chests, levers, ways in and out. */

import type { PositionHolder } from '../core/floatingOrigin';
import type { MutableVec3, Vec3 } from '../core/units';
import type { ColliderQueries } from '../physics/collider';

export type ThingKind =
  'person' | 'creature' | 'door' | 'portal' | 'lever' | 'loot' | 'ladder' | 'sign' | 'bed' | 'seat' | 'thing';

export interface Thing {
  readonly kind: ThingKind;
  /** Middle of its lower edge. Nothing holds it but the thing's owner and the list it is in. */
  readonly position: MutableVec3;
  readonly radius: number;
  readonly height: number;
  /** Key of its solid body, for things that are part of the scene's shape: a ray that meets it has found it. */
  readonly solid: string | null;
  /** From how far it can be used. */
  readonly reach: number;
  /** What the player reads when looking at it; null for nothing. */
  name(): string | null;
  use(): void;
}

export interface Aim {
  readonly thing: Thing;
  readonly distance: number;
}

/** People and doors answer from here; farther things are seen but not used. */
export const USE_REACH = 3.2;

export class Things implements PositionHolder {
  readonly #all = new Set<Thing>();
  readonly #solid = new Map<string, Thing>();

  [Symbol.iterator](): IterableIterator<Thing> {
    return this.#all.values();
  }

  /** Answers the function that takes it out again. */
  add(thing: Thing): () => void {
    this.#all.add(thing);
    if (thing.solid !== null) this.#solid.set(thing.solid, thing);
    return () => this.remove(thing);
  }

  remove(thing: Thing): void {
    this.#all.delete(thing);
    if (thing.solid !== null && this.#solid.get(thing.solid) === thing) this.#solid.delete(thing.solid);
  }

  offsetOrigin(dx: number, dy: number, dz: number): void {
    for (const { position } of this.#all) {
      position[0] += dx;
      position[1] += dy;
      position[2] += dz;
    }
  }

  /** The first thing along a look, unless a wall is nearer. */
  aimedAt(eye: Vec3, look: Vec3, distance: number, collider: ColliderQueries): Aim | null {
    const hit = collider.raycastHit(eye, look, distance);
    const wall = Number.isFinite(hit.dist) ? hit.dist : distance;
    const solid = hit.key === null ? undefined : this.#solid.get(hit.key);
    let found: Thing | null = solid ?? null;
    // A picture on a wall and the frame of a doorway lie in the wall itself.
    let nearest = solid ? wall : wall + 0.25;
    for (const thing of this.#all) {
      // A lever is thinner than a glance: what is next to it will do.
      if (thing.solid !== null && thing.kind !== 'lever') continue;
      const met = meetsPost(eye, look, thing);
      if (met >= nearest) continue;
      nearest = met;
      found = thing;
    }
    return found && { thing: found, distance: Math.min(nearest, wall) };
  }
}

/** Distance at which a look meets an upright post, or Infinity. */
function meetsPost(eye: Vec3, look: Vec3, { position, radius, height }: Thing): number {
  const x = position[0] - eye[0];
  const z = position[2] - eye[2];
  const flat = look[0] * look[0] + look[2] * look[2];
  if (flat < 1e-6) return Infinity;
  const along = (x * look[0] + z * look[2]) / flat;
  const aside = x * x + z * z - along * along * flat;
  if (aside > radius * radius) return Infinity;
  const half = Math.sqrt((radius * radius - aside) / flat);
  if (along + half < 0) return Infinity;
  const entry = Math.max(0, along - half);
  // Someone looks at the face or at the feet: any height within the post counts, at its front or its middle.
  const meets = isWithin(eye, look, entry, position, height) || isWithin(eye, look, along, position, height);
  return meets ? entry : Infinity;
}

/** Whether the look is between a post's foot and its top after so many metres. */
function isWithin(eye: Vec3, look: Vec3, distance: number, foot: Vec3, height: number): boolean {
  const y = eye[1] + look[1] * distance - foot[1];
  return distance >= 0 && y >= -0.1 && y <= height;
}
