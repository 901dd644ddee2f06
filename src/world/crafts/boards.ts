/** Work on the boards of towns: the same for everybody in a region, a new week's every seven days. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { forgetOldWork, payDefender, workPosted } from '../../rules/crafts/writs';
import { t } from '../../text/textManager';
import { paidText } from '../../ui/crafts/stationWords';
import { showWorkBoard } from '../../ui/crafts/workBoard';
import { hudText } from '../../ui/notify';
import type { WorldRuntime } from '../worldRuntime';
import { townsCrafters } from './commissionDesk';
import { carriesGoods, type Work } from './work';

/** Answers how to take it down. */
export function postWork(world: WorldRuntime, work: Work): () => void {
  const postedHere = () => {
    const region = world.location()?.regionIndex;
    const day = Math.floor(world.clock.worldMinutes / MINUTES_PER_DAY);
    return region === undefined ? null : { region, day, posted: workPosted(region, day) };
  };
  world.hooks.boardPages.push({
    label: () => t('prof.boardWork'),
    open: () => {
      const here = postedHere();
      if (!here) return;
      const { region, day, posted } = here;
      const { player, data, clock, hooks } = world;
      const { record } = work;
      const regionName = data.maps.getRegion(region)?.name ?? '';
      forgetOldWork(record, day);
      showWorkBoard({
        region: regionName,
        work: record,
        player,
        posted,
        hoursLeft: ((posted[0]?.until ?? day) * MINUTES_PER_DAY - clock.worldMinutes) / 60,
        commissions:
          hooks.playersCommissions(region) ?? townsCrafters(record, player, { region, regionName, day }),
        carrying: carriesGoods(),
      });
    },
  });
  return world.hooks.townFreed.on(() => {
    for (const row of postedHere()?.posted ?? []) {
      const paid = row.kind === 'contract' ? payDefender(work.record, row) : null;
      if (paid) hudText(paidText(paid));
    }
  });
}
