/** What towns remember of the player: rented rooms, shop shelves, and the last lesson. */

import * as v from 'valibot';
import { MINUTES_PER_DAY } from '../../core/clock';
import { type RandomSource, seededRandom } from '../../core/random';
import { refill, savedForm, section } from '../../core/saveSection';
import { book, moment } from '../../core/schema';
import { seedHere } from '../../life/towns/residents';
import { extraLoot } from '../../rules/crafts/foragingLaw';
import type { ItemRecord } from '../../rules/items/item';
import { savedItems } from '../../rules/items/readItem';
import { stockShop } from '../../rules/shops/stock';
import type { BuildingSite } from '../../scenes/scene';
import { isActive } from '../../systems/settings/modSettings';

/** Days until shops have new goods. */
const SHELF_DAYS = 3;

/** Additional goods of guilds. */
export interface Ware {
  readonly name: string;
  fill(random: RandomSource): ItemRecord[];
}

const SAVED = savedForm('towns', {
  /** Keyed by house: the minute until which the room is rented. */
  rooms: book(moment('minutes'), 100),
  /** `filled` is the number of the period in which the shelves were filled. */
  shelves: book(v.object({ filled: v.number(), items: savedItems(100) }), 60),
  lastLesson: v.nullable(moment('minutes')),
});
type Shelves = v.InferOutput<typeof SAVED.schema>['shelves'][string];

/** Identifies a house in saves. */
export const keyOf = ({ key, location }: BuildingSite): string => `${location.mapTableData.mapId}/${key}`;

/** With the foraging mod, general stores also sell foraged goods. */
function shelvesOf(buildingType: number, quality: number, random: RandomSource): ItemRecord[] {
  const things = stockShop(buildingType, quality, random);
  return isActive('foraging')
    ? [...things, ...extraLoot({ containerType: 'ShopShelves', buildingType }, random)]
    : things;
}

export class TownLedger {
  lastLesson: number | null = null;
  readonly #rooms = new Map<string, number>();
  readonly #shelves = new Map<string, Shelves>();

  rentedUntil(site: BuildingSite): number {
    return this.#rooms.get(keyOf(site)) ?? 0;
  }

  /** Rents a room. Time is added to what is already paid. */
  rent(site: BuildingSite, now: number, minutes: number): void {
    for (const [key, until] of this.#rooms) if (until < now) this.#rooms.delete(key);
    this.#rooms.set(keyOf(site), Math.max(now, this.rentedUntil(site)) + minutes);
  }

  /** Items for sale. The caller removes what is bought; after SHELF_DAYS there are new ones. */
  shelves(site: BuildingSite, now: number, ware?: Ware): ItemRecord[] {
    const { buildingType, quality, nameSeed } = site.building.data;
    const key = ware ? `${keyOf(site)}/${ware.name}` : keyOf(site);
    const fill = ware?.fill ?? ((random: RandomSource) => shelvesOf(buildingType, quality, random));
    const seed = seedHere(nameSeed, site.location.mapTableData.mapId, site.key);
    return this.#stocked(key, seed, now, fill);
  }

  /** Items of a stall in the street, identified by its keeper's seed. */
  stall(seed: number, now: number, fill: Ware['fill']): ItemRecord[] {
    return this.#stocked(`stall/${seed}`, seed, now, fill);
  }

  #stocked(key: string, seed: number, now: number, fill: Ware['fill']): ItemRecord[] {
    const period = Math.floor(now / MINUTES_PER_DAY / SHELF_DAYS);
    const kept = this.#shelves.get(key);
    if (kept?.filled === period) return kept.items;
    // All shops get new goods at the same time.
    for (const [other, { filled }] of this.#shelves) if (filled !== period) this.#shelves.delete(other);
    const items = fill(seededRandom(seed + period * 7919));
    this.#shelves.set(key, { filled: period, items });
    return items;
  }

  readonly section = section(SAVED, {
    write: () => ({
      rooms: Object.fromEntries(this.#rooms),
      shelves: Object.fromEntries(this.#shelves),
      lastLesson: this.lastLesson,
    }),
    load: ({ rooms, shelves, lastLesson }) => {
      this.lastLesson = lastLesson;
      refill(this.#rooms, Object.entries(rooms));
      refill(this.#shelves, Object.entries(shelves));
    },
  });
}
