import { afterEach, expect, test, vi } from 'vitest';
import type { Bitmap } from '../../assets/records';
import { Archives } from './archives';
import { Atlas } from './atlas';

/** Each call takes so long that a frame has time for one step only. */
const slowClock = () => {
  let now = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 10));
};
afterEach(() => vi.restoreAllMocks());

const square = (side: number): Bitmap => ({
  width: side,
  height: side,
  data: new Uint8Array(side * side).fill(7),
  palette: { rgb: new Uint8Array(768) },
});

function people(side: number, frames: number, sideNow = () => side): Atlas {
  const archives = new Archives();
  const getRecord = () => ({
    frames: new Array<Bitmap>(frames).fill(square(sideNow())),
    framesPerSecond: 10,
    worldWidth: 1,
    worldHeight: 2,
    glows: false,
  });
  archives.add({ archive: 1, recordCount: 64, getRecord });
  const gl = new Proxy({}, { get: () => () => ({}) });
  return new Atlas({ gl, bindForUpload: () => {} } as never, archives, 1, 1);
}

test('a figure that turns shows its old side until the new one is completely painted', () => {
  slowClock();
  const atlas = people(60, 8);
  const before = atlas.record(1, 0);
  let frames = 0;
  while (atlas.recordInSteps(1, 1, before) === before) {
    atlas.beginFrame();
    frames++;
  }
  expect(frames).toBeGreaterThan(8);
  expect(atlas.recordInSteps(1, 1, before)!.frames).toHaveLength(8);
});

test('a figure never shows another record that replaced its own in the atlas', () => {
  slowClock();
  // The layer has room for four of these.
  const atlas = people(250, 4);
  const [before] = [0, 1, 2].map((record) => atlas.record(1, record));
  for (let frame = 0; frame < 6; frame++) {
    expect(atlas.recordInSteps(1, 3, before!)).toBe(before);
    atlas.beginFrame();
  }
  // A record that cannot wait takes the room of all, also of the half-painted side.
  atlas.record(1, 4);
  for (let frame = 0; frame < 12; frame++) atlas.beginFrame();
  expect(atlas.recordInSteps(1, 3, before!)).toBeNull();
});

test('after a repaint existing rects keep their size, and new requests get the new size', () => {
  let side = 16;
  const atlas = people(16, 2, () => side);
  const before = atlas.record(1, 0);
  const places = () => atlas.pages[0]!.layers[0]!.painted.map(({ x, width }) => [x, width]);
  const standing = places();
  side = 64;
  for (const _ of atlas.repaint()) expect(places()).toEqual(standing);
  expect(before.frames[0]!.width).toBe(16);
  expect(atlas.record(1, 0).frames[0]!.width).toBe(64);
  expect(places().slice(0, 2)).toEqual(standing);
});
