/** Work on the boards of towns: the same for everybody in a region, a new week's every seven days. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { forgetOldWork, payDefender, workPosted } from '../../rules/crafts/writs';
import { t } from '../../text/textManager';
import { showWorkBoard } from '../../ui/crafts/workBoard';
import { hudText } from '../../ui/notify';
import type { WorldRuntime } from '../worldRuntime';
import type { Work } from './work';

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
      forgetOldWork(work.record, here.day);
      showWorkBoard({
        region: world.data.maps.getRegion(here.region)?.name ?? '',
        work: work.record,
        player: world.player,
        posted: here.posted,
        daysLeft: (here.posted[0]?.until ?? here.day) - here.day,
      });
    },
  });
  return world.hooks.townFreed.on(() => {
    for (const row of postedHere()?.posted ?? []) {
      const paid = row.kind === 'contract' ? payDefender(work.record, row) : 0;
      if (paid > 0) hudText(t('prof.work.paid', { pay: t('prof.silver', { n: paid }) }));
    }
  });
}
