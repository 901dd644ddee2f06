/** The windows of work in the land, for somebody who has done some. */

import { xpAt } from '../../rules/crafts/professions';
import { put } from '../../rules/crafts/stores';
import { newWork, type WorkRecord } from '../../rules/crafts/workRecord';
import { workPosted } from '../../rules/crafts/writs';
import type { Entity } from '../../rules/entity';
import { templateNamed } from '../../rules/items/templates';
import { showWorkPages } from '../../ui/crafts/professionsWindow';
import { showStation } from '../../ui/crafts/stationWindow';
import { showWorkBoard } from '../../ui/crafts/workBoard';

function someWork(): WorkRecord {
  const work = newWork();
  Object.assign(work.practice, { logging: xpAt(20), carpentry: xpAt(37), outfitting: xpAt(100) });
  for (const name of ['Pine Log', 'Pine Plank', 'Heartwood', 'Linen Cloth'])
    put(work.goods.stores, templateNamed(name).index, { own: 9, bought: 2, loose: 1 });
  put(work.goods.bag, templateNamed('Sage').index, { own: 4, fine: 2 });
  work.goods.silver = 140;
  return work;
}

const showBench = (maker: Entity) => {
  const work = someWork();
  const bench = () => ({ work, goods: work.goods, maker, pack: maker.items, nearStores: true, fee: 2 });
  return showStation(
    { stations: ['bench', 'loom'], at: 'shop', who: 'furnisher', bench, finished: () => {} },
    'bench',
  );
};

export const WORK_WINDOWS: Readonly<Record<string, (entity: Entity) => void>> = {
  station: showBench,
  professions: (player) => showWorkPages({ work: someWork(), player, today: 0, inTown: true }),
  work: (player) =>
    showWorkBoard({
      region: 'Corvelline',
      work: someWork(),
      player,
      posted: workPosted(1, 0),
      daysLeft: 5,
    }),
};
