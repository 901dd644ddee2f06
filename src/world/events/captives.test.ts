/*
 * Runs a giants' camp with one or three living captives from the first check to the reward. The
 * renderer fake records which sprites are on show, and two emitters drive played time and the
 * clearing of the camp. The cages must be up before the band is cleared, because the reward is
 * paid only for cages that exist.
 */
import { expect, it } from 'vitest';
import { Emitter } from '../../core/emitter';
import type { Vec3 } from '../../core/units';
import { type Band, captivesOf } from '../../life/roads/hideouts';
import type { WildStage } from '../../scenes/exterior/wildStage';
import { Things } from '../../scenes/things';
import { testWorld } from '../testWorld';
import { captiveNames } from './bandFolk';
import { CagedPeople } from './captives';
import type { HideoutCamps } from './hideoutCamps';

it.each([1, 3])('%d freed captives thank the player once each', async (count) => {
  const bands = Array.from(
    { length: 200 },
    (_, index): Band => ({
      key: `5,5:${index}`,
      name: 0,
      orcs: false,
      giants: true,
      hideout: { px: 5, py: 5, region: 1 },
    }),
  );
  const held = (band: Band) => captivesOf(band, 0)!;
  const band = bands.find((one) => held(one).alive && held(one).count === count)!;
  const camp = {
    key: 'wild:5,5',
    isWhole: true,
    posts: [{ position: [0, 0, 0] }],
    toScene: (at: unknown) => at,
    // There are rocks where the cages would be.
    roomNear: ([x, y, z]: Vec3) => [x, y, z + 10],
  };
  const cages: Vec3[] = [];
  const shown = new Set<number>();
  const things = new Things();
  const played = new Emitter<[number]>();
  const world = testWorld({
    played,
    departing: new Emitter(),
    body: { pos: [0, 0, 0] },
    clock: { worldMinutes: 0 },
    player: { gold: 0 },
    renderer: {
      createBillboardBatch: (...[, record, , positions]) => {
        // Only the first batch gives its positions. The batch of empty cages is created before the
        // old one is released, so the set is not empty then.
        if (shown.size === 0) cages.push(...positions);
        shown.add(record);
        return { positions, release: () => shown.delete(record) } as never;
      },
    },
    streamer: { loaded: new Map([['5,5', { wild: camp as unknown as WildStage }]]) as never },
    controller: {
      mode: 'exterior',
      left: new Emitter(),
      visit: { after: async (_: unknown, work: () => void) => work() } as never,
      scene: { stage: { things: things as never, art: { showArchives: async () => {} } } },
    },
  });
  const cleared = new Emitter<[Band]>();
  const camps = {
    cleared,
    bandOfSite: () => band,
    bandKeys: { heard: new Set<string>(), looted: new Set<string>() },
  };
  new CagedPeople(world, camps satisfies Partial<HideoutCamps> as unknown as HideoutCamps);
  played.emit(2);
  await Promise.resolve();
  // Three cages are wanted at z -2.2, 0 and 2.2. Moved by roomNear they stand at 7.8, 10 and 12.2,
  // so z above 5 proves that its answer was used.
  expect([cages.length, cages.every(([, , z]) => z > 5)]).toEqual([count, true]);
  const [full] = shown;
  expect([...things].map((thing) => thing.name())).toEqual(captiveNames(held(band)));
  cleared.emit(band);
  // One record that differs from the first means that the old batch was released and replaced.
  const [empty, ...others] = shown;
  expect([empty === full, others, [...things]]).toEqual([false, [], []]);
  expect(world.player.gold).toBe(45 * count);
});
