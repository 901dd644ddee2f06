/** Work on town notice boards: the same for everybody in a region, and new every seven days. */

import type { MapPlanes } from '../../assets/classic/mapsFile';
import { MINUTES_PER_DAY } from '../../core/clock';
import { type Climate, LOCATION } from '../../core/codes/places';
import { nameOfPlace, nameOfRegion } from '../../land/places/placeNames';
import { isOfficerOf } from '../../rules/crafts/guildOffice';
import {
  forgetOldWork,
  isSupplied,
  payDefender,
  paysDefenders,
  townRequest,
  workPosted,
} from '../../rules/crafts/writs';
import { sentences } from '../../text/compose';
import { t } from '../../text/textManager';
import { guildName, paidText } from '../../ui/crafts/stationWords';
import { showWorkBoard } from '../../ui/crafts/workBoard';
import { hudText } from '../../ui/notify';
import type { WorldRuntime } from '../worldRuntime';
import { townsCrafters, withEarlier } from './commissionDesk';
import { carriesGoods, type Work } from './work';

/**
 * Additional guards if the player defends a town whose defenders are paid, or whose stockpile is supplied.
 */
const GUARDS = { paid: 2, supplied: 1 } as const;

/** A climate belongs to a region if it has at least this fraction of the region's land. */
const LEAST_CLIMATE_SHARE = 0.05;

/**
 * Counts the region's map cells by climate and drops climates with too small a share. In a region
 * of 200 cells a climate needs 10 of them; one with 9 is left out. The result follows the order in
 * which climates first appear, and is empty for a region without cells.
 */
function climatesOf({ climates, regions }: MapPlanes, region: number): readonly Climate[] {
  const counts = new Map<number, number>();
  let all = 0;
  for (let at = 0; at < regions.length; at++) {
    if (regions[at] !== region) continue;
    counts.set(climates[at]!, (counts.get(climates[at]!) ?? 0) + 1);
    all++;
  }
  return [...counts].flatMap(([climate, count]) =>
    count >= all * LEAST_CLIMATE_SHARE ? [climate as Climate] : [],
  );
}

/** Effects of a region's supplies on its safety. */
export interface Supplies {
  /** Additional guards when this town is raided. */
  moreGuards(): number;
  /** Whether riders keep the region's robbers away. */
  ridersOut(): boolean;
}

/**
 * Connects the player's work record to the notice boards and to the event of a freed town. The
 * board page, the payment and the two supply questions all work out region and day when they are
 * called, so they follow the player and the clock. The returned end is what the townFreed
 * subscription gave back.
 */
export function postWork(world: WorldRuntime, work: Work): Supplies & { end(): void } {
  const { data, boards, events } = world;
  const today = () => Math.floor(world.clock.worldMinutes / MINUTES_PER_DAY);
  // Uses the map pixel the player is on, not a location, so it also works between towns. Callers
  // must handle null.
  const regionHere = () => data.maps.getRegionIndex(world.streamer.current.x, world.streamer.current.y);
  // Finding a region's climates scans the whole map, so each result is kept for as long as this
  // closure lives.
  const lands = new Map<number, readonly Climate[]>();
  const landOf = (region: number) => {
    const land = lands.get(region) ?? climatesOf(data.maps.planes, region);
    lands.set(region, land);
    return land;
  };
  // What hangs on the board where the player is, or null outside a location. The town's own
  // request comes first, followed by the work for the whole region. The day is returned too, so
  // that callers use the same one the postings were made for.
  const postedHere = () => {
    const here = world.location();
    if (!here) return null;
    const { regionIndex: region, mapTableData } = here;
    const day = today();
    const town = { region, name: nameOfPlace(here), mapId: mapTableData.mapId, climate: world.climateHere() };
    return { region, day, posted: [townRequest(town, day), ...workPosted(region, landOf(region), day)] };
  };
  const regionName = (region: number) => nameOfRegion(data.maps.getRegion(region));
  /** The region's first city, where its goods are stored. */
  const seatOf = (region: number) => {
    const mapTable = data.maps.getRegion(region)?.mapTable ?? [];
    // The first match in the order of the region's map table.
    const city = mapTable.findIndex(({ locationType }) => locationType === LOCATION.City);
    return nameOfPlace(data.maps.getLocation(region, city));
  };
  boards.pages.answer('work', () => ({
    label: t('prof.boardWork'),
    open: () => {
      const here = postedHere();
      if (!here) return;
      const { region, day, posted } = here;
      const { player, clock } = world;
      const { record } = work;
      // Takes the day of opening, and the desk keeps that day for as long as the board uses it.
      const towns = townsCrafters(record, player, { region, regionName, day });
      const players = world.others.commissions(region);
      // Runs before the board receives the record, so the board does not show what this drops.
      forgetOldWork(record, day);
      // The hours left run to the start of the first posting's until day. With 1440 minutes to a
      // day, a posting until day 7 seen at noon on day 5 has 36 hours left. Without postings the
      // current day stands in, which gives zero or less.
      showWorkBoard({
        here: { region, name: regionName(region), seat: seatOf(region) },
        day,
        regionName,
        work: record,
        player,
        posted,
        hoursLeft: ((posted[0]?.until ?? day) * MINUTES_PER_DAY - clock.worldMinutes) / 60,
        commissions: players ? withEarlier(players, towns, record) : towns,
        carrying: carriesGoods(),
      });
    },
  }));
  // Goes through everything posted where the player stands and pays for the contracts that apply.
  // Several guilds can pay for the same town, each with its own line of text.
  const end = events.townFreed.on(() => {
    const here = postedHere();
    if (!here) return;
    for (const row of here.posted) {
      // Other kinds of work are not paid here, nor are contracts of a guild in which the player is
      // an officer.
      if (row.kind !== 'contract' || isOfficerOf(world.player, row.guild)) continue;
      const paid = payDefender(work.record, row);
      // No payment means no message either.
      if (!paid) continue;
      // The player may not have read the contract.
      const offer = { guild: guildName(row.guild), region: regionName(here.region) };
      hudText(sentences(t('prof.work.contract.need', offer), paidText(paid)));
    }
  });
  return {
    // The two reasons add up: paid defenders give 2 and a supplied stockpile 1, so a town with
    // both gets 3. Outside any region the answer is 0.
    moreGuards: () => {
      const region = regionHere();
      if (region === null) return 0;
      return (
        (paysDefenders(work.record, region, today()) ? GUARDS.paid : 0) +
        (isSupplied(work.record, region, landOf(region), today(), 'stockpile') ? GUARDS.supplied : 0)
      );
    },
    // Depends on the region's camp being supplied; the stockpile plays no part in it.
    ridersOut: () => {
      const region = regionHere();
      return region !== null && isSupplied(work.record, region, landOf(region), today(), 'camp');
    },
    end,
  };
}
