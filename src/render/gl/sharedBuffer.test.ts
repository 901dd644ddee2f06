/*
 * Checks the bookkeeping of ranges without a GPU: a long run of allocations and releases, the
 * refusal at the limit, and the merging of index ranges into draws. Numbers of units and byte
 * offsets are compared, not contents.
 */
import { expect, test } from 'vitest';
import { DrawList } from './drawList';
import { SharedBuffer } from './sharedBuffer';

/**
 * Each property reads as a function that returns a new object, which is enough for `#create` and
 * `#grow`.
 */
const gl = new Proxy({}, { get: () => () => ({}) });
const buffer = (capacity: number, most?: number) =>
  new SharedBuffer({ gl, bindVertexArray: () => {} } as never, 'ARRAY_BUFFER', 4, capacity, most);

test('ranges never overlap, and released ones are used again', () => {
  const shared = buffer(8);
  const rooms: { first: number; count: number }[] = [];
  let seed = 7;
  for (let step = 0; step < 2000; step++) {
    // The product stays below 2 ** 53, so the sequence is exact and the same in each run.
    seed = (seed * 16_807) % 2_147_483_647;
    if (seed % 5 < 2 && rooms.length > 0) {
      const [gone] = rooms.splice(seed % rooms.length, 1);
      shared.release(gone!.first, gone!.count);
      continue;
    }
    const count = 1 + (seed % 30);
    const first = shared.allocate(count);
    const meets = rooms.some((room) => first < room.first + room.count && room.first < first + count);
    expect(meets).toBe(false);
    expect(first + count).toBeLessThanOrEqual(shared.capacity);
    rooms.push({ first, count });
    if (rooms.length > 40) for (const gone of rooms.splice(0, 20)) shared.release(gone.first, gone.count);
  }
  // At most forty ranges of up to thirty units each, with gaps between them.
  expect(shared.capacity).toBeLessThan(4096);
  // The end returns to 0 only if the released ranges merge with the gaps between them.
  for (const { first, count } of rooms) shared.release(first, count);
  expect(shared.isEmpty).toBe(true);
});

test('a full buffer returns -1 and keeps what it has', () => {
  const shared = buffer(4, 10);
  // After 6 units, 5 more would end at 11, past 10: they are refused before the end moves, so the
  // 4 start at 6.
  expect([shared.allocate(6), shared.allocate(5), shared.allocate(4)]).toEqual([0, -1, 6]);
});

test('adjacent ranges become one draw', () => {
  const list = new DrawList();
  for (const [first, count] of [
    [6, 6],
    [12, 3],
    [30, 0],
    [30, 9],
  ] as const)
    list.add(first, count);
  // Units 6 to 11 and 12 to 14 meet: 9 units from byte 6 * 4 = 24. The empty range leaves no draw.
  expect([...list.counts.subarray(0, list.length)]).toEqual([9, 9]);
  expect([...list.offsets.subarray(0, list.length)]).toEqual([24, 120]);
  expect(list.indexCount).toBe(18);
});
