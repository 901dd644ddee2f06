/** Arrows, spells and thrown items in flight: movement and hits. */

import type { PositionHolder } from '../core/floatingOrigin';
import type { MutableVec3, Vec3 } from '../core/units';
import type { SpellRecord } from '../rules/entity';
import type { ItemRecord } from '../rules/items/item';
import { type Fighter, isDown } from './battlefield';

export interface Missile {
  readonly position: MutableVec3;
  /** Metres per second. */
  readonly velocity: MutableVec3;
  readonly owner: Fighter;
  readonly load:
    | { readonly kind: 'arrow'; readonly bow: ItemRecord; readonly arrow: ItemRecord; readonly draw: number }
    | { readonly kind: 'spell'; readonly spell: SpellRecord }
    /** `falls` is its downward acceleration in m/s². `lands` is called once, at the latest after 8 s. */
    | {
        readonly kind: 'thrown';
        readonly item: ItemRecord;
        readonly falls: number;
        lands(hit: MissileHit): void;
      };
  age: number;
  spent: boolean;
}

/** What a missile hit. */
export interface MissileHit {
  readonly missile: Missile;
  readonly target: Fighter | null;
  /** Key of the object that was hit, if it has one, and the normal of its surface. */
  readonly key: string | null;
  readonly normal: Vec3 | null;
}

interface Surface {
  readonly dist: number;
  readonly key: string | null;
  readonly normal?: Vec3 | null;
}

/** Downward acceleration of an arrow in m/s². */
export const ARROW_DROP = 3.5;
/** A missile this close to a surface counts as a hit; otherwise it could start the next step behind it. */
const SKIN = 0.01;
const dropOf = ({ load }: Missile): number =>
  load.kind === 'thrown' ? load.falls : load.kind === 'arrow' ? ARROW_DROP : 0;
/** Maximum flight time in seconds. */
const MAX_FLIGHT_SECONDS = 8;

/** Distance along the flight to an upright body, or Infinity. */
export function meetsBody(
  from: Vec3,
  direction: Vec3,
  distance: number,
  body: Pick<Fighter, 'feet' | 'height' | 'radius'>,
  extra = 0,
): number {
  const radius = body.radius + extra;
  const x = body.feet[0] - from[0];
  const z = body.feet[2] - from[2];
  const flat = direction[0] * direction[0] + direction[2] * direction[2];
  const along = flat < 1e-9 ? 0 : (x * direction[0] + z * direction[2]) / flat;
  const asideX = x - direction[0] * along;
  const asideZ = z - direction[2] * along;
  const aside = asideX * asideX + asideZ * asideZ;
  if (aside > radius * radius) return Infinity;
  const entry = flat < 1e-9 ? 0 : along - Math.sqrt((radius * radius - aside) / flat);
  const at = Math.max(0, entry);
  if (at > distance || along < 0) return Infinity;
  const y = from[1] + direction[1] * at - body.feet[1];
  return y >= -0.1 - extra && y <= body.height + 0.1 + extra ? at : Infinity;
}

export class Missiles implements PositionHolder {
  readonly flying: Missile[] = [];

  /** `harms` decides whether a missile can hurt a target; otherwise it passes through. */
  constructor(private readonly harms: (owner: Fighter, target: Fighter) => boolean = () => true) {}

  add(missile: Missile): void {
    this.flying.push(missile);
  }

  offsetOrigin(dx: number, dz: number): void {
    for (const { position } of this.flying) {
      position[0] += dx;
      position[2] += dz;
    }
  }

  /** The first fighter on the way, within a distance. */
  #firstMet(
    missile: Missile,
    direction: Vec3,
    distance: number,
    fighters: Iterable<Fighter>,
  ): Fighter | null {
    let nearest = distance;
    let found: Fighter | null = null;
    // Additional radius in metres.
    const extra = missile.load.kind === 'spell' ? 0.2 : 0.05;
    for (const fighter of fighters) {
      if (fighter === missile.owner || isDown(fighter) || !this.harms(missile.owner, fighter)) continue;
      const at = meetsBody(missile.position, direction, nearest, fighter, extra);
      if (at >= nearest) continue;
      nearest = at;
      found = fighter;
    }
    this.#metAt = nearest;
    return found;
  }
  #metAt = 0;

  /** Moves all missiles. `surface` returns the next solid surface in a direction. */
  step(
    seconds: number,
    fighters: () => Iterable<Fighter>,
    surface: (from: Vec3, direction: Vec3, distance: number) => Surface,
    hit: (hit: MissileHit) => void,
  ): void {
    // Missiles that are added meanwhile, for example by ricochets, move in the next step.
    const { length } = this.flying;
    for (let index = 0; index < length; index++) {
      const missile = this.flying[index]!;
      missile.age += seconds;
      const { position, velocity } = missile;
      velocity[1] -= dropOf(missile) * seconds;
      const speed = Math.hypot(velocity[0], velocity[1], velocity[2]);
      const distance = speed * seconds;
      way[0] = velocity[0] / speed;
      way[1] = velocity[1] / speed;
      way[2] = velocity[2] / speed;
      const wall = surface(position, way, distance + SKIN);
      const reach = Math.min(distance, wall.dist);
      const target = this.#firstMet(missile, way, reach, fighters());
      const moved = target ? this.#metAt : reach;
      for (const axis of [0, 1, 2] as const) position[axis] += way[axis] * moved;
      const struck = !target && wall.dist <= distance + SKIN ? wall : null;
      if (!target && !struck && missile.age < MAX_FLIGHT_SECONDS) continue;
      missile.spent = true;
      if (missile.age >= MAX_FLIGHT_SECONDS && missile.load.kind !== 'thrown') continue;
      hit({ missile, target, key: struck?.key ?? null, normal: struck?.normal ?? null });
    }
    for (let i = this.flying.length - 1; i >= 0; i--) if (this.flying[i]!.spent) this.flying.splice(i, 1);
  }
}

const way: MutableVec3 = [0, 0, 0];
