/*
 * Reads the same notice board as two players and compares the lines about shops. Their own clocks
 * differ and only one hears news, while place and world time are the same. Choosing button 0 in
 * the mocked `messageBox` opens the sheets, whose text is its last call.
 */
import { expect, test, vi } from 'vitest';
import { BUILDING } from '../../core/codes/places';
import { testWorld } from '../testWorld';
import { hangNotices } from './notices';
import type { TownTalk } from './townTalk';

const { messageBox } = vi.hoisted(() => ({
  messageBox: vi.fn((_lines: string, _options: object) => Promise.resolve(0)),
}));
vi.mock('../../ui/notify', () => ({ messageBox }));

test('two players read the same on a board, whatever time it is for them and whatever else they hear', async () => {
  const read = async (ownMinutes: number, hears: boolean) => {
    const world = testWorld({
      clock: { ownMinutes, worldMinutes: 90_000 },
      data: { maps: { getRegionIndex: () => 3 } },
      location: () => ({ mapTableData: { mapId: 7 } }),
      player: { legal: {} },
      streamer: { current: { x: 20, y: 30 } },
      buildingName: ({ key }) => `shop ${key}`,
    });
    // The condition on `random()` always holds, but a number is drawn for both players, even for
    // the one without news.
    world.talk.rumour.answer('bands', (random) => (random() < 2 && hears ? 'news' : null));
    const sites = Array.from({ length: 9 }, (_, key) => ({
      key,
      building: { data: { buildingType: BUILDING.Tavern } },
    }));
    hangNotices(world, { namedSites: () => sites } as unknown as TownTalk);
    world.boards.read();
    // Lets the promise of the first box settle, so that the second box is shown before its text is
    // read.
    await new Promise((resolve) => setTimeout(resolve));
    return messageBox.mock.lastCall?.[0].split('\n\n').filter((line) => line.includes('shop'));
  };
  const [ann, ben] = [await read(10_000, true), await read(50_000, false)];
  expect(ann).toHaveLength(2);
  expect(ben).toEqual(ann);
});
