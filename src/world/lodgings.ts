/** Rooms that the player has rented, each until a game minute. */

import type { Json, SaveSection } from '../core/saveSection';
import type { BuildingSite } from '../scenes/scene';

const keyOf = ({ key, location }: BuildingSite): string => `${location.mapTableData.mapId}/${key}`;

export class Lodgings {
  readonly #rooms = new Map<string, number>();

  rentedUntil(site: BuildingSite): number {
    // Zero stands for a room that was never rented.
    return this.#rooms.get(keyOf(site)) ?? 0;
  }

  /** Nights follow on those that are paid already. */
  rent(site: BuildingSite, now: number, minutes: number): void {
    // With 500 minutes paid until 1500, renting 600 more at minute 1000 gives 2100. If the rent
    // ran out at 800, it counts from now and gives 1600.
    this.#rooms.set(keyOf(site), Math.max(now, this.rentedUntil(site)) + minutes);
  }

  get section(): SaveSection {
    return {
      key: 'rooms',
      timeStamps: ['*'],
      write: (): Json => Object.fromEntries(this.#rooms),
      load: (raw) => {
        // Cleared before the check, so a missing or malformed section leaves no rooms rented
        // instead of those of the previous game.
        this.#rooms.clear();
        if (typeof raw !== 'object' || raw === null || Array.isArray(raw)) return;
        for (const [key, until] of Object.entries(raw)) {
          if (typeof until === 'number' && Number.isFinite(until)) this.#rooms.set(key, until);
        }
      },
    };
  }
}
