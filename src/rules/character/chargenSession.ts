/** Hands the finished character from the creation screens to the world that it wakes in. */

import type { Entity } from '../entity';

let waiting: Entity | null = null;

export const chargenSession = {
  /** Leaves a new character for the world to take. */
  leave(character: Entity): void {
    waiting = character;
  },
  /** Takes the character that waits, once. */
  take(): Entity | null {
    const character = waiting;
    waiting = null;
    return character;
  },
};
