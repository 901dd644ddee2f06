/** A town's boards carry the realm's market beside the notices of the place. */

import { accountService } from '../../net/accountService';
import type { Deal } from '../../rules/online/trade';
import { accountOf, deposit } from '../../rules/property/accounts';
import { t } from '../../text/textManager';
import { messageBox } from '../../ui/notify';
import { showMarket } from '../../ui/online/marketBoard';
import type { Holdings } from '../towns/holdings';
import type { WorldRuntime } from '../worldRuntime';

export function hangMarket(
  world: WorldRuntime,
  holdings: Holdings,
  character: string,
  settle: (deal: Deal, then?: () => void) => void,
): void {
  const readNotices = world.hooks.readNotices;
  world.hooks.readNotices = () => {
    const buttons = [t('market.notices'), t('market.open')];
    void messageBox(t('market.board'), { buttons, title: world.location()?.name ?? '' }).then((choice) => {
      if (choice === 0) readNotices();
      else if (choice === 1) open();
    });
  };

  function open(): void {
    const location = world.location();
    if (!location) return;
    const { regionIndex, mapTableData } = location;
    const { player, data } = world;
    // The service shows the boards of one region only.
    const region = data.maps.getRegion(regionIndex);
    showMarket({
      service: accountService,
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
