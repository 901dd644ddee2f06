import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { FloatingOrigin } from '../../core/floatingOrigin';
import { Things } from '../../scenes/things';
import type { PixelWorkshop } from './loadedPixel';
import { WorldStreamer } from './worldStreamer';

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** A world with a milestone. `fails` decides which requests fail. */
function landWhere(fails: (what: 'ground' | 'textures' | 'place') => boolean) {
  const milestone = { kind: 'milestone', position: [0, 0, 0], yaw: 0 };
  const ground = { picture: {}, heights: new Float32Array(200 * 200), wild: null, wayside: [milestone] };
  const collider = { addGround: () => {}, removeGround: () => {}, addMesh: () => {}, removeBucket: () => {} };
  const mesh = { positions: [], indices: [0], subMeshes: [{ textureArchive: 1 }] };
  const putUp = function* () {
    yield;
    return { release: () => {} };
  };
  const renderer = { createGround: putUp, createStatics: putUp };
  const art = {
    renderer,
    data: { mesh: () => mesh },
    showArchives: async () => {
      if (fails('textures')) throw new Error('no textures');
    },
  };
  const workshop = {
    stage: { art, collider, things: new Things() },
    planAt: async () => {
      if (fails('place')) throw new Error('no plan');
      return null;
    },
    buildGround: async () => {
      if (fails('ground')) throw new Error('no ground');
      return ground;
    },
    showFarLand: async () => {},
    season: () => 'summer',
    foliage: () => 'summer',
    plant: async () => putUp,
  };
  const streamer = new WorldStreamer(new FloatingOrigin(), workshop as unknown as PixelWorkshop);
  streamer.distance = 0;
  streamer.begin({ x: 300, y: 200 });
  const pass = async (seconds: number) => {
    for (let second = 0; second < seconds; second++) {
      streamer.update([400, 0, 400], 5);
      await vi.advanceTimersByTimeAsync(1000);
    }
    return streamer.isReadyAt(400, 400);
  };
  return { pass, streamer };
}

it('ground that fails to load once is loaded later', async () => {
  let failures = 1;
  const { pass } = landWhere((what) => what === 'ground' && failures-- > 0);
  expect([await pass(2), await pass(10)]).toEqual([false, true]);
});

it.each(['the land becomes walkable even if its %s cannot be loaded', 'place'])(
  'land stands in the end although its %s always fails',
  async (part) => {
    const { pass } = landWhere((what) => what === part);
    expect([await pass(2), await pass(20)]).toEqual([false, true]);
  },
);

it('hasFailedAt reports ground that fails to load repeatedly', async () => {
  const { pass, streamer } = landWhere((what) => what === 'ground');
  const fails = () => streamer.hasFailedAt(400, 400);
  expect([await pass(4), fails(), await pass(20), fails()]).toEqual([false, false, false, true]);
});
