/** The bodies that people in the streets steer around: foes and guards first, then one another. */

import type { Creature } from '../people/creatures';

export interface CrowdBody {
  id: Creature;
  /** Its feet. */
  x: number;
  z: number;
  readonly active: true;
  readonly grounded: true;
  radius: number;
  citizen: boolean;
}

/** Of everyone who fights. Townspeople make room by themselves. */
const FIGHTER_RADIUS = 0.35;

/** One list and its records serve all frames: whoever asks again gives up the last answer. */
export class CrowdBodies {
  readonly #pool: CrowdBody[] = [];
  readonly #list: CrowdBody[] = [];
  #count = 0;

  of(creatures: readonly Creature[]): readonly CrowdBody[] {
    this.#count = 0;
    this.#add(creatures, 'foe', FIGHTER_RADIUS);
    this.#add(creatures, 'guard', FIGHTER_RADIUS);
    this.#add(creatures, 'walker', 0);
    // A list that is emptied before it is filled loses its room.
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
