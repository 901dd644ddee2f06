import { expect, test } from 'vitest';
import { MASK_INDEX } from '../../../../src/assets/records';
import { paintEffect } from './effects';

test('a column of smoke has no holes, which would close or vanish at a distance', () => {
  for (const { data, width } of paintEffect('plume').frames) {
    const isSolid = (at: number) => data![at] !== MASK_INDEX;
    const holes = Array.from(data!.keys()).filter(
      (at) => !isSolid(at) && [at - 1, at + 1, at - width, at + width].every(isSolid),
    );
    expect(holes).toEqual([]);
  }
});
