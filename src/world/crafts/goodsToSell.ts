/** The journal's entry about goods in the Materials Bag: which shops buy them, and where. */

import type { LocationRecord } from '../../assets/records';
import { BUILDING } from '../../core/codes/places';
import { pixelKey } from '../../core/units';
import { housesOf } from '../../land/places/buildingKey';
import { nameOfPlace } from '../../land/places/placeNames';
import type { Shelf } from '../../rules/crafts/stores';
import { buyersOf } from '../../rules/shops/stock';
import { itemsOfBag } from '../../rules/shops/trade';
import { sentences } from '../../text/compose';
import { t } from '../../text/textManager';
import { itemLabel } from '../../ui/inventory/itemWords';
import type { Duty } from '../subjects/hud';
import { nearestTowns } from '../travel/overland';
import type { Uses } from '../uses';

/** Towns that are searched for a shop. */
const MAX_TOWNS = 10;

export class GoodsToSell {
  /** Cached for the map pixel, because finding them reads all towns of the land. */
  #nearest: readonly LocationRecord[] = [];
  /** The nearest town with a kind of shop; null if none of them has one. */
  readonly #towns = new Map<number, LocationRecord | null>();
  #pixel = '';

  constructor(private readonly world: Uses<'buildingName' | 'data' | 'streamer' | 'townHere'>) {}

  /** Null if the bag is empty. Names as few shops as possible: first those of this town, then general stores. */
  entry(bag: Shelf): readonly Duty[] | null {
    const here = new Set(this.world.townHere()?.sites.map(({ building }) => building.data.buildingType));
    const lines: string[] = [];
    let left = itemsOfBag(bag).map((item) => ({ item, buyers: buyersOf(item) }));
    while (left.length > 0) {
      const kinds = [...new Set(left.flatMap(({ buyers }) => buyers))];
      const takes = (kind: number) => left.filter(({ buyers }) => buyers.includes(kind));
      const [best] = kinds.sort(
        (a, b) =>
          Number(here.has(b)) - Number(here.has(a)) ||
          takes(b).length - takes(a).length ||
          Number(b === BUILDING.GeneralStore) - Number(a === BUILDING.GeneralStore),
      );
      if (best === undefined) break;
      const things = takes(best).map(({ item }) => itemLabel(item));
      lines.push(t('prof.toSell.shop', { shop: this.#shopName(best), things }));
      left = left.filter(({ buyers }) => !buyers.includes(best));
    }
    return lines.length > 0
      ? [{ name: t('prof.toSell'), task: sentences(...lines), timeLeft: null, to: null }]
      : null;
  }

  /** A shop of this town by its name, otherwise its kind and the nearest town that has one. */
  #shopName(kind: number): string {
    const { world } = this;
    const site = world.townHere()?.sites.find(({ building }) => building.data.buildingType === kind);
    if (site) return world.buildingName(site);
    const shop = t(`world.building.${kind}`);
    const town = this.#nearestTown(kind);
    return town === null ? shop : t('prof.toSell.in', { shop, town: nameOfPlace(town) });
  }

  #nearestTown(kind: number): LocationRecord | null {
    const { data, streamer } = this.world;
    const { x, y } = streamer.current;
    if (this.#pixel !== pixelKey(x, y)) {
      this.#pixel = pixelKey(x, y);
      this.#nearest = nearestTowns(data, streamer.current, () => true).slice(0, MAX_TOWNS);
      this.#towns.clear();
    }
    const known = this.#towns.get(kind);
    if (known !== undefined) return known;
    const found = this.#nearest.find((location) =>
      housesOf(location, data.blocksOf(location)).some(({ building }) => building.data.buildingType === kind),
    );
    this.#towns.set(kind, found ?? null);
    return found ?? null;
  }
}
