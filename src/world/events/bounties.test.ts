/*
 * Follows a bounty from the notice board to its payment, its replacement and its news line.
 * Reading the board's sheets is what accepts a bounty, so the tests call sheets.all() for that
 * side effect. Camps are cleared through a plain emitter, and the results are read from the
 * player's gold, the journal's entries and the HUD text. The clock decides both which bounty is on
 * offer and which band holds a camp.
 */
import { expect, onTestFinished, test } from 'vitest';
import { MINUTES_PER_DAY } from '../../core/clock';
import { Emitter } from '../../core/emitter';
import type { Json } from '../../core/saveSection';
import type { Band } from '../../life/roads/hideouts';
import { convertSaveForJoin } from '../../rules/online/convertSaveForJoin';
import { writeSetting } from '../../systems/settings/settings';
import { t } from '../../text/textManager';
import { onHudText } from '../../ui/notify';
import { testWorld } from '../testWorld';
import { Bounties } from './bounties';
import { bandAt, type HideoutCamps } from './hideoutCamps';
import type { LandSites } from './landSites';

const LAYOUT = 'WOX_BanditCamp_01';

/** A town in a land of camps, at a time. */
function land(worldMinutes: number) {
  const cleared = new Emitter<[Band]>();
  const world = testWorld({
    clock: { worldMinutes },
    wildsAreHeld: true,
    player: { gold: 0 },
    streamer: { current: { x: 50, y: 50 } },
    location: () => ({ mapTableData: { mapId: 7 } }),
    data: {
      maps: {
        // Ignores the id, so the player's map id 7 and the town id stored in a bounty both lead to
        // Aldwick at pixel 50,50.
        atMapId: () => ({ region: 1, location: 0 }),
        getLocation: () => ({
          storedName: 'Aldwick',
          mapPixel: { x: 50, y: 50 },
          mapTableData: { mapId: 50_050 },
        }),
        getRegionIndex: () => 1,
        getClimateIndex: () => 231,
      },
    } as never,
  });
  // Offers a site on whichever pixel is asked for, which leaves it to bandAt whether the court
  // finds a band there.
  const site = (px: number, py: number) => ({ px, py, layoutName: LAYOUT });
  const camps = {
    cleared,
    nameOf: ({ key }: Band) => key,
    bandKeys: { heard: new Set<string>(), looted: new Set<string>() },
  };
  const bounties = new Bounties(
    world,
    camps as unknown as HideoutCamps,
    { siteOn: site } as unknown as LandSites,
  );
  // The band is looked up at the world's present time, so the same pixel can stand for another
  // band once the clock has moved.
  const clears = (px: number, py: number) => cleared.emit(bandAt(world, site(px, py))!);
  return { world, bounties, clears };
}

test('an accepted bounty is still paid after the save has moved to the clock of the shared world', () => {
  const home = land(40 * MINUTES_PER_DAY);
  home.world.boards.sheets.all();
  const [[, taken]] = Object.entries(home.bounties.section.write() as Record<string, { band: string }>) as [
    [string, { band: string }],
  ];
  // The part of a band's key before the colon is its map pixel, as "px,py".
  const [px, py] = taken.band.split(':')[0]!.split(',').map(Number) as [number, number];
  const sections = {
    clock: { minutes: 40 * MINUTES_PER_DAY },
    bounties: home.bounties.section.write(),
  } as unknown as { [key: string]: Json };
  const there = 7777 * MINUTES_PER_DAY;
  const joined = convertSaveForJoin(
    { sections },
    there,
    new Map([['bounties', home.bounties.section.moments ?? {}]]),
  );
  // Must come before the second land is built: end() sets the registered journal to null, which
  // would also drop a newer one.
  home.bounties.end();
  const away = land(there);
  away.bounties.section.load(joined.sections['bounties']!, []);
  expect(away.bounties.hunts()).toMatchObject([{ text: expect.stringContaining('Aldwick') }]);
  // A band on the neighbouring pixel has another key, so clearing it pays nothing and leaves the
  // bounty open.
  away.clears(px + 1, py);
  expect(away.world.player.gold).toBe(0);
  away.clears(px, py);
  expect(away.world.player.gold).toBeGreaterThan(0);
  expect(away.bounties.hunts()).toEqual([]);
});

test('a bounty on a band that has moved on leaves the journal with the next one', () => {
  const { world, bounties } = land(40 * MINUTES_PER_DAY);
  const read = () => world.boards.sheets.all();
  read();
  // Bounties change every 15 days: day 40 falls in period 2 (40 / 15 = 2.67) and day 110 in period
  // 7 (7.33). The next read therefore has a new seed, and accepting it deletes the entry whose
  // band has left.
  Object.assign(world.clock, { worldMinutes: 110 * MINUTES_PER_DAY });
  expect(bounties.hunts().map(({ text }) => text)).toEqual([t('band.movedOn')]);
  read();
  expect(bounties.hunts()).toMatchObject([{ text: expect.stringContaining('Aldwick') }]);
});

test.each([true, false])('a bounty that was read is told as news of the journal: %s', (isWanted) => {
  writeSetting('Gameplay', 'QuestHerald', isWanted);
  const told: string[] = [];
  // Listens before the board is read, as the news is told during that read.
  onTestFinished(onHudText((line) => told.push(line)));
  land(40 * MINUTES_PER_DAY).world.boards.sheets.all();
  expect(told).toEqual(isWanted ? [t('quest.news.note')] : []);
});
