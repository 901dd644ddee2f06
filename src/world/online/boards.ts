/** Adds the shared world's market to the boards of towns. */

import { isTown } from '../../core/codes/places';
import type { Emitter } from '../../core/emitter';
import { nameOfMapId, nameOfRegion } from '../../land/places/placeNames';
import { accountClient } from '../../net/account/accountClient';
import type { AccountService } from '../../net/account/accountService';
import type { Deal } from '../../rules/online/trade';
import { accountOf, deposit } from '../../rules/property/accounts';
import { searchable } from '../../text/searchable';
import { t } from '../../text/textManager';
import { showMarket } from '../../ui/online/marketBoard';
import type { Work } from '../crafts/work';
import type { Holdings } from '../towns/holdings';
import type { Uses } from '../uses';

/**
 * Answers the 'market' page of the boards with a label and a function that opens the window. Both
 * callbacks look things up when they run, so a page added once goes on working wherever the player
 * travels.
 */
export function addMarketPage(
  world: Uses<'boards' | 'data' | 'location' | 'player'>,
  { holdings, work }: { readonly holdings: Holdings; readonly work: Pick<Work, 'record'> },
  service: AccountService,
  character: string,
  settle: (deal: Deal, then?: () => void) => void,
  dealsCame: Emitter<[news: string]>,
): void {
  world.boards.pages.answer('market', () => ({ label: t('market.open'), open }));

  function open(): void {
    // The place is read at each opening: region, town and account all belong to where the player
    // stands then. Without a location nothing opens.
    const location = world.location();
    if (!location) return;
    const { regionIndex, mapTableData } = location;
    const { player, data } = world;
    const regionOf = (region: string) => data.maps.getRegion(Number(region));
    const here = data.maps.getRegion(regionIndex);
    showMarket({
      service,
      character,
      trader: player,
      purse: work.record.goods,
      isGuest: accountClient.session?.guest !== false,
      region: String(regionIndex),
      map: mapTableData.mapId,
      regionName: (region) => nameOfRegion(regionOf(region)),
      townOf: (map) => nameOfMapId(data.maps, map),
      // Searches only the current region. `mapTable` and `mapNames` run in parallel, so `place` is
      // the index for both. A town is found by its name in the map data or by the name that the
      // game shows, and other kinds of places are dropped.
      townsNamed: (word) =>
        (here?.mapTable ?? []).flatMap(({ mapId, locationType }, place) =>
          isTown(locationType) &&
          [here?.mapNames[place], nameOfMapId(data.maps, mapId)].some((name) =>
            searchable(name ?? '').includes(searchable(word)),
          )
            ? [mapId]
            : [],
        ),
      dealsCame,
      settle,
      // Gold from such a deal goes to the player's account in this region. The deposit is handed
      // to `settle` as its `then`, so `settle` decides when it runs.
      settleGold: (deal) =>
        settle(deal, () => {
          deposit(player, accountOf(holdings.accounts, regionIndex, true), deal.gets.gold);
        }),
    });
  }
}
