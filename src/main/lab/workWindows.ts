/** Windows for gathering and crafting, with some progress made. */

import { CLIMATE } from '../../core/codes/places';
import { openOffice } from '../../rules/crafts/guildOffice';
import { xpAt } from '../../rules/crafts/professions';
import { STATION_IDS } from '../../rules/crafts/stations';
import { put } from '../../rules/crafts/stores';
import { newWork, type WorkRecord } from '../../rules/crafts/workRecord';
import { workPosted } from '../../rules/crafts/writs';
import type { Entity } from '../../rules/entity';
import { templateNamed } from '../../rules/items/templates';
import { showCommissionForm } from '../../ui/crafts/commissionForm';
import { showOrderForm } from '../../ui/crafts/guildOffices';
import { showWorkPages } from '../../ui/crafts/professionsWindow';
import { showStation } from '../../ui/crafts/stationWindow';
import { showWorkBoard } from '../../ui/crafts/workBoard';
import { showWorkSheet } from '../../ui/crafts/workSheet';
import { townsCrafters } from '../../world/crafts/commissionDesk';

const STUFF = [
  'Pine Log',
  'Pine Plank',
  'Heartwood',
  'Linen Cloth',
  'Iron Bar',
  'Raw Stone',
  'Silver',
  'Raw Fish',
  'Red Flowers',
];

function sampleWork(): WorkRecord {
  const work = newWork();
  Object.assign(work.practice, { logging: xpAt(20), carpentry: xpAt(37), outfitting: xpAt(100) });
  for (const name of STUFF)
    put(work.goods.stores, templateNamed(name).index, { own: 9, bought: 2, loose: 1 });
  put(work.goods.bag, templateNamed('Sage').index, { own: 4, fine: 2 });
  work.goods.silver = 140;
  return work;
}

const showBench = (maker: Entity) => {
  const work = sampleWork();
  const bench = () => ({ work, goods: work.goods, maker, pack: maker.items, nearStores: true, fee: 2 });
  return showStation(
    { stations: STATION_IDS, at: 'shop', who: 'furnisher', bench, finished: () => {} },
    'bench',
  );
};

const regionName = (region: number) => (region === 1 ? 'Corvelline' : 'Dunmere');
const HERE = { region: 1, regionName, day: 0 };
const HERE_AT = { region: 1, name: regionName(1), seat: 'Corvelline' };

export const WORK_WINDOWS: Readonly<Record<string, (entity: Entity) => void>> = {
  station: showBench,
  professions: (player) =>
    showWorkPages({
      work: sampleWork(),
      player,
      today: 0,
      worldDay: 0,
      inTown: true,
      carrying: true,
      apothecary: 0,
    }),
  commission: (player) =>
    showCommissionForm({
      desk: townsCrafters(sampleWork(), player, HERE),
      region: regionName(1),
      onPosted: () => {},
    }),
  guildWrit: () =>
    showOrderForm({
      kind: 'writ',
      guild: 'Fighters Guild',
      office: openOffice({}, 'FightersGuild', 0),
      budget: 250,
      here: HERE_AT,
      day: 0,
      posted: () => {},
    }),
  workSheet: () =>
    showWorkSheet({
      row: workPosted(1, [CLIMATE.Woodlands], 0)[0]!,
      region: HERE_AT.name,
      seat: HERE_AT.seat,
    }),
  work: (player) => {
    const work = sampleWork();
    // A high rank in a guild allows posting work for the guild as well.
    player.guilds = [{ guild: 'FightersGuild', rank: 7, joinedAt: 0 }];
    showWorkBoard({
      here: HERE_AT,
      day: 0,
      regionName,
      work,
      player,
      posted: workPosted(1, [CLIMATE.Woodlands], 0),
      hoursLeft: 100,
      carrying: true,
      commissions: townsCrafters(work, player, HERE),
    });
  },
};
