/*
 * Drives a WorldStreamer through loading failures and a change of season, with stubs in place of
 * the renderer, collider and assets. The stubs share one ground and one town, and a callback is
 * asked at each ground, texture or plan request whether it fails. Tests alternate updates with a
 * faked clock through `pass`, then read whether the land is ready. The season is a variable that
 * several stubs read, so `turn` affects later calls without rebuilding anything.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { CLIMATE } from '../../core/codes/places';
import { BLOCK_NATURE_ARCHIVE, natureArchive, type Season } from '../../core/codes/textures';
import { Emitter } from '../../core/emitter';
import { FloatingOrigin } from '../../core/floatingOrigin';
import { Things } from '../../scenes/things';
import type { PixelWorkshop } from './loadedPixel';
import { WorldStreamer } from './worldStreamer';

beforeEach(() => {
  // Failed loads wait 3 seconds before the next try, which would make these tests slow on a real
  // clock.
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** A world with a milestone, a camp, and a garden for a town. `fails` decides which requests fail. */
function landWhere(fails: (what: 'ground' | 'textures' | 'place') => boolean = () => false) {
  const milestone = { kind: 'milestone', position: [0, 0, 0], yaw: 0 };
  const camp = { layoutName: 'WOX_BanditCamp_01', position: [200, 0, 200], drapes: false };
  // The loaders read the climate at index 4, so a shorter array would break the camp and the
  // plants.
  const picture = { climates: new Array(9).fill(CLIMATE.Highlands) };
  const ground = { picture, heights: new Float32Array(200 * 200), wild: camp, wayside: [milestone] };
  const tree = { archive: BLOCK_NATURE_ARCHIVE, record: 30, position: [0, 0, 0] };
  const empty = { models: [], doors: [], actions: [], portals: [], markers: [], lights: [] };
  const garden = { scenery: { ...empty, flats: [tree] }, buildings: [] };
  const town = {
    location: { mapPixel: { x: 300, y: 200 }, mapTableData: { mapId: 1 } },
    blocks: [{ block: garden, column: 0, row: 0, x: 0, z: 0 }],
  };
  const collider = {
    addGround: () => {},
    removeGround: () => {},
    addMesh: () => {},
    removeBucket: () => {},
    raycast: () => Infinity,
    raycastHit: () => ({ dist: Infinity }),
    sphereOverlaps: () => [],
  };
  const mesh = { positions: [], indices: [0], subMeshes: [{ textureArchive: 1 }] };
  // The yield before the result makes each build take two steps, so the pixel has to keep
  // unfinished steps between calls.
  const putUp = function* () {
    yield;
    return { release: () => {} };
  };
  /** Archives of the flats that are shown. */
  const shown = new Set<readonly number[]>();
  // The set compares arrays by identity, so two groups with equal archives count separately and
  // releasing one leaves the other shown.
  const createFlats = function* (flats: readonly { readonly archive: number }[]) {
    yield;
    const archives = flats.map(({ archive }) => archive);
    shown.add(archives);
    return { release: () => shown.delete(archives) };
  };
  const createLight = () => ({ release: () => {} });
  const renderer = { createGround: putUp, createStatics: putUp, createFlats, createLight };
  let season: Season = 'summer';
  const art = {
    renderer,
    data: { mesh: () => mesh, maps: { getClimateIndex: () => CLIMATE.Highlands } },
    prepareModels: async () => {},
    prepareAhead: async () => {},
    showArchives: async () => {
      if (fails('textures')) throw new Error('no textures');
    },
  };
  const workshop = {
    stage: {
      art,
      collider,
      things: new Things(),
      registry: { toggled: new Emitter(), restored: new Emitter() },
      body: { pos: [0, 0, 0] },
    },
    townHost: { plantsAt: () => natureArchive(CLIMATE.Highlands, season), townsBloom: () => false },
    planAt: async () => {
      if (fails('place')) throw new Error('no plan');
      return town;
    },
    buildGround: async () => {
      if (fails('ground')) throw new Error('no ground');
      return ground;
    },
    showFarLand: async () => {},
    season: () => season,
    foliage: () => season,
    plant: async () => putUp,
  };
  const streamer = new WorldStreamer(new FloatingOrigin(), workshop as unknown as PixelWorkshop);
  streamer.distance = 0;
  streamer.begin({ x: 300, y: 200 });
  const pass = async (seconds: number) => {
    for (let second = 0; second < seconds; second++) {
      streamer.update([400, 0, 400], 5);
      // The async variant also lets promises settle, so loads started by one update can finish
      // before the next.
      await vi.advanceTimersByTimeAsync(1000);
    }
    return streamer.isReadyAt(400, 400);
  };
  const turn = (to: Season) => {
    season = to;
  };
  return { pass, streamer, turn, flats: () => [...shown].flat() };
}

it('ground that fails to load once is loaded later', async () => {
  let failures = 1;
  // The archive of failures is counted down only for ground requests: the first sees 1 and fails,
  // the second sees 0 and succeeds.
  const { pass } = landWhere((what) => what === 'ground' && failures-- > 0);
  expect([await pass(2), await pass(10)]).toEqual([false, true]);
});

it.each(['textures', 'place'])('the land becomes walkable even if its %s cannot be loaded', async (part) => {
  // Town, camp and milestone load one after another, each with at most three tries and two
  // 3-second pauses between them. That is up to 18 seconds of pauses, within the 22 that pass
  // here. Without a plan, the town is not waited for.
  const { pass } = landWhere((what) => what === part);
  expect([await pass(2), await pass(20)]).toEqual([false, true]);
});

it('hasFailedAt reports ground that fails to load repeatedly', async () => {
  const { pass, streamer } = landWhere((what) => what === 'ground');
  const fails = () => streamer.hasFailedAt(400, 400);
  // Elements are evaluated in order on one clock, so `fails` is read after 4 and after 24 seconds.
  expect([await pass(4), fails(), await pass(20), fails()]).toEqual([false, false, false, true]);
});

it('plants of a town and a camp change with the season while the player stays', async () => {
  const { pass, turn, flats } = landWhere();
  const [green, white] = (['summer', 'winter'] as const).map((season) =>
    natureArchive(CLIMATE.Highlands, season),
  );
  await pass(5);
  const before = flats();
  // Without a summer archive here, the replacement below would change nothing and prove nothing.
  expect(before).toContain(green);
  turn('winter');
  await pass(5);
  expect(flats()).toEqual(before.map((archive) => (archive === green ? white : archive)));
});
