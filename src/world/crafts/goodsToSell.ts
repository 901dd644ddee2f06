/** The journal's entry about goods in the Materials Bag: which shops buy them, by name where this town has one. */

import { BUILDING } from '../../core/codes/places';
import type { Shelf } from '../../rules/crafts/stores';
import { buyersOf } from '../../rules/shops/stock';
import { itemsOfBag } from '../../rules/shops/trade';
import type { BuildingSite } from '../../scenes/scene';
import { t } from '../../text/textManager';
import { itemLabel } from '../../ui/inventory/itemWords';
import type { Duty } from '../subjects/hud';
import type { Uses } from '../uses';

/** Null if the bag is empty. Names as few shops as possible: first those of this town, then general stores. */
export function goodsToSell(world: Uses<'buildingName' | 'townHere'>, bag: Shelf): readonly Duty[] | null {
  const sites = new Map<number, BuildingSite>();
  for (const site of world.townHere()?.sites ?? []) sites.set(site.building.data.buildingType, site);
  const lines: string[] = [];
  let left = itemsOfBag(bag).map((item) => ({ item, buyers: buyersOf(item) }));
  while (left.length > 0) {
    const kinds = [...new Set(left.flatMap(({ buyers }) => buyers))];
    const takes = (kind: number) => left.filter(({ buyers }) => buyers.includes(kind));
    const [best] = kinds.sort(
      (a, b) =>
        Number(sites.has(b)) - Number(sites.has(a)) ||
        takes(b).length - takes(a).length ||
        Number(b === BUILDING.GeneralStore) - Number(a === BUILDING.GeneralStore),
    );
    if (best === undefined) break;
    const site = sites.get(best);
    lines.push(
      t('prof.toSell.shop', {
        shop: site ? world.buildingName(site) : t(`world.building.${best}`),
        things: takes(best)
          .map(({ item }) => itemLabel(item))
          .join(', '),
      }),
    );
    left = left.filter(({ buyers }) => !buyers.includes(best));
  }
  if (lines.length === 0) return null;
  return [{ name: t('prof.toSell'), task: lines.join(' '), timeLeft: null, to: null }];
}
