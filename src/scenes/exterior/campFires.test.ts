/*
 * Checks when campfires are drawn and how often their texture is requested, with a stage and a
 * loader that only record their calls. One test takes fires through loading, the other a loader
 * that fails.
 */
import { expect, it, vi } from 'vitest';
import { CAMP_FIRE_FLAT, CampFires, type FireArt } from './campFires';

/**
 * Each batch is a fresh, truthy object, because a fire that holds a batch is neither drawn again
 * nor skipped when it is put out.
 */
const stage = () => ({ createBillboards: vi.fn(() => ({})), destroyBillboards: vi.fn() });
const art: FireArt = { getFrameCount: () => 3, getSize: () => ({ width: 50, height: 100 }) };

it('every camp gets its fire once the texture is loaded, whether it was lit before or after', async () => {
  const drawn = stage();
  const load = vi.fn(async () => art);
  const fires = new CampFires(drawn, load);
  const putOut = fires.add([1, 0, 0]);
  // Put out before the texture arrives, so this camp has no batch: it is never drawn, and the
  // single destroy call at the end comes from `putOut` alone.
  fires.add([2, 0, 0])();
  expect(drawn.createBillboards).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(fires.frames).toBe(3));
  fires.add([3, 0, 0]);
  const { archive, record } = CAMP_FIRE_FLAT;
  expect(drawn.createBillboards.mock.calls).toEqual([
    [archive, record, { w: 1, h: 2 }, [[1, 0, 0]]],
    [archive, record, { w: 1, h: 2 }, [[3, 0, 0]]],
  ]);
  putOut();
  expect([load.mock.calls.length, drawn.destroyBillboards.mock.calls.length]).toEqual([1, 1]);
});

it('reports once that a fire could not be loaded, and does not try again', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const load = vi.fn(() => Promise.reject(new Error('no such archive')));
  const fires = new CampFires(stage(), load);
  await fires.load();
  await fires.load();
  // Adding a fire also calls `load`, so this is a third chance for a second request or warning.
  fires.add([0, 0, 0]);
  expect([load.mock.calls.length, warn.mock.calls.length]).toEqual([1, 1]);
  warn.mockRestore();
});
