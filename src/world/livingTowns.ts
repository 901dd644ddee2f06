/** The people of every town that the player comes to, and who of them is no more. */

import type { LocationRecord } from '../assets/records';
import type { GameClock } from '../core/clock';
import type { Json, SaveSection } from '../core/saveSection';
import { LivingTown } from '../life/towns/livingTown';
import { settle } from '../life/towns/residents';
import { housesOf, placesOf } from '../scenes/exterior/townPlaces';
import { planTown } from '../scenes/exterior/townPlan';
import type { WorldData } from '../scenes/worldData';

/** Towns whose people are kept at hand. */
const KEPT = 4;

/**
 * Builds a town's people on first request and keeps them for later calls. Deaths are held apart
 * from the towns, so they outlast a town that is dropped and are the only part that is saved.
 */
export class LivingTowns {
  readonly #towns = new Map<number, LivingTown>();
  /** By the town's map number. */
  readonly #dead = new Map<number, Set<string>>();

  constructor(
    private readonly data: WorldData,
    private readonly clock: GameClock,
  ) {}

  of(location: LocationRecord): LivingTown {
    const { mapId } = location.mapTableData;
    let town = this.#towns.get(mapId);
    if (!town) {
      const plan = planTown(location, (name) => this.data.blocks.getTownBlock(name));
      const { x, y } = location.mapPixel;
      const residents = settle(housesOf(plan), mapId, this.data.maps.getClimateIndex(x, y));
      town = new LivingTown(placesOf(plan), residents, { slay: ({ id }) => this.#dies(mapId, id) });
      // A town that was dropped or comes from a save is settled afresh, so its earlier deaths must
      // be applied again.
      town.bury(this.#dead.get(mapId) ?? []);
      this.#towns.set(mapId, town);
      // A Map iterates in order of insertion, so the fifth town pushes out the one built first,
      // never the one just added. Asking for a kept town does not renew its place.
      for (const oldest of this.#towns.keys()) {
        if (this.#towns.size <= KEPT) break;
        this.#towns.delete(oldest);
      }
    }
    // Set on every call, as a kept town would otherwise still have the time of the previous one.
    town.now = this.clock.minutes;
    return town;
  }

  #dies(mapId: number, id: string): void {
    const dead = this.#dead.get(mapId) ?? new Set();
    this.#dead.set(mapId, dead.add(id));
  }

  get section(): SaveSection {
    return {
      key: 'townspeople',
      write: (): Json => ({
        dead: Object.fromEntries([...this.#dead].map(([town, ids]) => [town, [...ids]])),
      }),
      load: (raw) => {
        // Kept towns carry deaths from the game before, so they go too and are rebuilt from the
        // loaded list.
        this.#towns.clear();
        this.#dead.clear();
        const { dead } = (typeof raw === 'object' && raw !== null ? raw : {}) as { dead?: unknown };
        if (typeof dead !== 'object' || dead === null) return;
        for (const [town, ids] of Object.entries(dead)) {
          if (Array.isArray(ids))
            this.#dead.set(Number(town), new Set(ids.filter((id) => typeof id === 'string')));
        }
      },
    };
  }
}
