/** What towns keep of the player: rented rooms, shelves as they were left, the last lesson. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { type RandomSource, seededRandom } from '../../core/random';
import type { Json, SaveSection } from '../../core/saveSection';
import type { ItemRecord } from '../../rules/items/item';
import { loadItems } from '../../rules/items/readItem';
import { stockShop } from '../../rules/shops/stock';
import type { BuildingSite } from '../../scenes/scene';

/** Days after which a shop has new things. */
const SHELF_DAYS = 3;

/** Things that a guild sells beside what its building would. */
export interface Ware {
  readonly name: string;
  fill(random: RandomSource): ItemRecord[];
}

interface Shelves {
  readonly filled: number;
  readonly items: ItemRecord[];
}

const keyOf = ({ key, location }: BuildingSite): string => `${location.mapTableData.mapId}/${key}`;
const recordOf = (raw: unknown): Readonly<Record<string, unknown>> =>
  typeof raw === 'object' && raw !== null && !Array.isArray(raw) ? (raw as Record<string, unknown>) : {};

export class TownLedger {
  lastLesson: number | null = null;
  readonly #rooms = new Map<string, number>();
  readonly #shelves = new Map<string, Shelves>();

  rentedUntil(site: BuildingSite): number {
    return this.#rooms.get(keyOf(site)) ?? 0;
  }

  /** Nights follow on those that are paid already. */
  rent(site: BuildingSite, now: number, minutes: number): void {
    this.#rooms.set(keyOf(site), Math.max(now, this.rentedUntil(site)) + minutes);
  }

  /** The shop's things: as they were left, or new ones after some days. */
  shelves(site: BuildingSite, now: number, ware?: Ware): ItemRecord[] {
    const period = Math.floor(now / MINUTES_PER_DAY / SHELF_DAYS);
    const key = ware ? `${keyOf(site)}/${ware.name}` : keyOf(site);
    const kept = this.#shelves.get(key);
    if (kept?.filled === period) return kept.items;
    const { buildingType, quality, nameSeed } = site.building.data;
    const random = seededRandom(nameSeed * 131 + site.key + period * 7919);
    const items = ware ? ware.fill(random) : stockShop(buildingType, quality, random);
    this.#shelves.set(key, { filled: period, items });
    return items;
  }

  get section(): SaveSection {
    return {
      key: 'towns',
      timeStamps: ['rooms.*', 'lastLesson'],
      write: (): Json =>
        ({
          rooms: Object.fromEntries(this.#rooms),
          shelves: Object.fromEntries(this.#shelves),
          lastLesson: this.lastLesson,
        }) as unknown as Json,
      load: (raw) => {
        this.#rooms.clear();
        this.#shelves.clear();
        const { rooms, shelves, lastLesson } = recordOf(raw);
        this.lastLesson = typeof lastLesson === 'number' && Number.isFinite(lastLesson) ? lastLesson : null;
        for (const [key, until] of Object.entries(recordOf(rooms))) {
          if (typeof until === 'number' && Number.isFinite(until)) this.#rooms.set(key, until);
        }
        for (const [key, kept] of Object.entries(recordOf(shelves))) {
          const { filled, items } = recordOf(kept);
          if (typeof filled === 'number') this.#shelves.set(key, { filled, items: loadItems(items) });
        }
      },
    };
  }
}
