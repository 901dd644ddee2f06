import { afterEach, expect, test, vi } from 'vitest';
import type { Bitmap } from '../../assets/records';
import { Archives } from './archives';
import { Atlas } from './atlas';

/** Each look at the clock takes so long that a frame has time for one step. */
const slowClock = () => {
  let now = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 10));
};
afterEach(() => vi.restoreAllMocks());

function people(side: number, frames: number): Atlas {
  const archives = new Archives();
  const picture: Bitmap = {
    width: side,
    height: side,
    data: new Uint8Array(side * side).fill(7),
    palette: { rgb: new Uint8Array(768) },
  } as Bitmap;
  const getRecord = () => ({
    frames: new Array<Bitmap>(frames).fill(picture),
    framesPerSecond: 10,
    worldWidth: 1,
    worldHeight: 2,
    glows: false,
  });
  archives.add({ archive: 1, recordCount: 64, getRecord });
  const gl = new Proxy({}, { get: () => () => ({}) });
  return new Atlas({ gl, fillColours: () => {} } as never, archives, 1, 1);
}

test('whoever turns shows the side of before until the next one is whole', () => {
  slowClock();
  const atlas = people(60, 8);
  const before = atlas.record(1, 0);
  let frames = 0;
  while (atlas.recordSoon(1, 1, before) === before) {
    atlas.beginFrame();
    frames++;
  }
  expect(frames).toBeGreaterThan(8);
  expect(atlas.recordSoon(1, 1, before)!.frames).toHaveLength(8);
});

test('nobody is shown with what lies where their own picture lay', () => {
  slowClock();
  // The layer has room for four of these.
  const atlas = people(250, 4);
  const [before] = [0, 1, 2].map((record) => atlas.record(1, record));
  for (let frame = 0; frame < 6; frame++) {
    expect(atlas.recordSoon(1, 3, before!)).toBe(before);
    atlas.beginFrame();
  }
  // Something that cannot wait takes the room of all, and of the side that is half painted.
  atlas.record(1, 4);
  for (let frame = 0; frame < 12; frame++) atlas.beginFrame();
  expect(atlas.recordSoon(1, 3, before!)).toBeNull();
});
