import { expect, it } from 'vitest';
import type { SaveInfo, SlotEntry } from '../../systems/saves/saveSlots';
import { orderedSaves } from './saveOrder';

it('shows the other saves once all of the selected character are deleted', () => {
  const entries = ['ann', 'ben', 'ann'].map(
    (name, slot): SlotEntry => ({ slot, info: { name, savedAt: slot } as SaveInfo }),
  );
  const shown = (left: readonly SlotEntry[]) =>
    orderedSaves(left, { life: 'ben', order: 'newest' }).map(({ slot }) => slot);
  expect(shown(entries)).toEqual([1]);
  expect(shown(entries.filter(({ slot }) => slot !== 1))).toEqual([2, 0]);
});
