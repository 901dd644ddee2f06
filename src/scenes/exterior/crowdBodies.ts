/** Bodies that people in the streets avoid: foes and guards first, then one another. */

import type { Creature } from '../people/creatures';

export interface CrowdBody {
  id: Creature;
  /** Position on the ground. */
  x: number;
  z: number;
  readonly active: true;
  readonly grounded: true;
  radius: number;
  citizen: boolean;
}

/** Radius of foes and guards. Townspeople avoid each other by themselves. */
const FIGHTER_RADIUS = 0.35;

/** The list and its records are reused: each call of `of` invalidates the last result. */
export class CrowdBodies {
  readonly #pool: CrowdBody[] = [];
  readonly #list: CrowdBody[] = [];
  #count = 0;

  of(creatures: readonly Creature[]): readonly CrowdBody[] {
    this.#count = 0;
    this.#add(creatures, 'foe', FIGHTER_RADIUS);
    this.#add(creatures, 'guard', FIGHTER_RADIUS);
    this.#add(creatures, 'walker', 0);
    // Setting the length at the end keeps the array's memory.
    this.#list.length = this.#count;
    return this.#list;
  }

  #add(creatures: readonly Creature[], kind: Creature['kind'], radius: number): void {
    for (const creature of creatures) {
      if (creature.kind !== kind || creature.dead) continue;
      const body = this.#pool[this.#count] ?? this.#another(creature);
      body.id = creature;
      body.x = creature.feet[0];
      body.z = creature.feet[2];
      body.radius = radius;
      body.citizen = kind === 'walker';
      this.#list[this.#count++] = body;
    }
  }

  #another(id: Creature): CrowdBody {
    const body: CrowdBody = { id, x: 0, z: 0, active: true, grounded: true, radius: 0, citizen: false };
    this.#pool.push(body);
    return body;
  }
}
