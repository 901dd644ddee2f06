/** Texts on a town's notice board: news for the player first, then others that change every few days. */

import { MINUTES_PER_DAY } from '../../core/clock';
import { BUILDING } from '../../core/codes/places';
import { pick, seededRandom } from '../../core/random';
import { nameOfPlace } from '../../land/places/placeNames';
import { standingIn } from '../../rules/law/law';
import { t } from '../../text/textManager';
import { messageBox } from '../../ui/notify';
import type { Uses } from '../uses';
import type { TownTalk } from './townTalk';

/** Days until the texts change. */
const NOTICE_DAYS = 3;
/**
 * The number of sheets up to which idle texts fill the board. It is no upper limit: news and other
 * sheets can exceed it.
 */
const SHEETS = 5;
/**
 * Idle texts are numbered from 0 to 7. There must be at least `SHEETS` of them, or the loop that
 * looks for unused ones might never end.
 */
const IDLE_SHEETS = 8;
/** Kinds of shops that advertise. */
const ADVERTISERS: readonly number[] = [
  BUILDING.Alchemist,
  BUILDING.Armorer,
  BUILDING.Bookseller,
  BUILDING.ClothingStore,
  BUILDING.GemStore,
  BUILDING.GeneralStore,
  BUILDING.Tavern,
  BUILDING.WeaponSmith,
];

export function hangNotices(
  world: Uses<'boards' | 'buildingName' | 'clock' | 'data' | 'location' | 'player' | 'streamer' | 'talk'>,
  talk: TownTalk,
): void {
  world.boards.read.answer('notices', () => {
    const location = world.location();
    if (!location) return;
    const title = nameOfPlace(location);
    const pages = [
      {
        label: t('market.notices'),
        open: () => void messageBox(noticesAt(world, talk).join('\n\n'), { title }),
      },
      ...world.boards.pages.all(),
    ];
    // The close button comes last, so its index lies past the end of `pages` and nothing opens.
    const buttons = [...pages.map(({ label }) => label), t('menu.sheet.close')];
    void messageBox(t('market.board'), { buttons, title }).then((choice) => pages[choice]?.open());
  });
}

function noticesAt(
  world: Uses<'boards' | 'buildingName' | 'clock' | 'data' | 'player' | 'streamer' | 'talk'>,
  talk: TownTalk,
): string[] {
  const { player, clock, streamer, boards, data } = world;
  const { x, y } = streamer.current;
  const region = data.maps.getRegionIndex(x, y) ?? -1;
  // Uses world time, which players share. Minute 90,000 is day 62.5, and a third of that rounds
  // down to 20.
  const day = Math.floor(clock.worldMinutes / MINUTES_PER_DAY / NOTICE_DAYS);
  // Gives each place its own texts in each period: x 20, y 30 and period 20 make 158,380 + 3,930 +
  // 20 = 162,330.
  const seed = x * 7919 + y * 131 + day;
  const random = seededRandom(seed);
  const sites = talk.namedSites();
  const advertisers = sites.filter(({ building }) => ADVERTISERS.includes(building.data.buildingType));
  const sheets: string[] = [];
  if (standingIn(player, region).charges.length > 0) sheets.push(t('notice.wanted', { name: player.name }));
  sheets.push(...boards.sheets.all());
  // What this player hears must not change the texts that are the same for everybody.
  const news = world.talk.rumour.first(seededRandom(seed));
  if (news) sheets.push(news);
  // Two draws, not two sheets: if both pick the same shop, its text hangs only once.
  for (let tries = 0; tries < 2 && advertisers.length > 0; tries++) {
    const site = pick(random, advertisers);
    const text = t(`notice.shop.${site.building.data.buildingType}`, { name: world.buildingName(site) });
    if (!sheets.includes(text)) sheets.push(text);
  }
  // Repeated texts are skipped and drawn again, so the sheets differ from each other.
  while (sheets.length < SHEETS) {
    const text = t(`notice.idle.${Math.floor(random() * IDLE_SHEETS)}`);
    if (!sheets.includes(text)) sheets.push(text);
  }
  return sheets;
}
