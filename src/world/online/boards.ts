/** Adds the shared world's market to the boards of towns. */

import type { AccountService } from '../../net/account/accountService';
import type { Deal } from '../../rules/online/trade';
import { accountOf, deposit } from '../../rules/property/accounts';
import { t } from '../../text/textManager';
import { showMarket } from '../../ui/online/marketBoard';
import type { Holdings } from '../towns/holdings';
import type { Uses } from '../uses';

export function addMarketPage(
  world: Uses<'boards' | 'data' | 'location' | 'player'>,
  holdings: Holdings,
  service: AccountService,
  character: string,
  settle: (deal: Deal, then?: () => void) => void,
): void {
  world.boards.pages.answer('market', () => ({ label: t('market.open'), open }));

  function open(): void {
    const location = world.location();
    if (!location) return;
    const { regionIndex, mapTableData } = location;
    const { player, data } = world;
    // The service only lists one region at a time.
    const region = data.maps.getRegion(regionIndex);
    showMarket({
      service,
      character,
      trader: player,
      region: String(regionIndex),
      regionName: region?.name ?? location.name,
      map: mapTableData.mapId,
      townOf: (map) => region?.mapNames[region.mapTable.findIndex(({ mapId }) => mapId === map)] ?? '',
      settle,
      settleGold: (deal) =>
        settle(deal, () => {
          deposit(player, accountOf(holdings.accounts, regionIndex, true), deal.gets.gold);
        }),
    });
  }
}
