/*
 * Checks that the list of saves falls back to all characters when the selected one has none left,
 * and that the line describing a save is put together correctly from its marks.
 */
import { expect, it } from 'vitest';
import type { SaveInfo, SlotEntry } from '../../systems/saves/saveSlots';
import { orderedSaves } from './saveOrder';
import { saveLine } from './saveTile';

it('shows the other saves once all of the selected character are deleted', () => {
  const entries = ['ann', 'ben', 'ann'].map(
    (name, slot): SlotEntry => ({ slot, info: { name, savedAt: slot } as SaveInfo }),
  );
  const shown = (left: readonly SlotEntry[]) =>
    orderedSaves(left, { life: 'ben', order: 'newest' }).map(({ slot }) => slot);
  expect(shown(entries)).toEqual([1]);
  // Slot 1 was the only save of `ben`. Without it the filter no longer applies, and the rest come
  // newest first: 2, then 0.
  expect(shown(entries.filter(({ slot }) => slot !== 1))).toEqual([2, 0]);
});

it.each([
  [0, {}, 'Ann, Ashford · Quicksave'],
  [501, { quick: true }, 'Ann, Ashford · Quicksave'],
  [3, { title: 'Before the breach' }, '“Before the breach”, Ashford · Slot 3'],
])('names the save in slot %i as its tile does before it is replaced', (slot, marks, line) => {
  const info = { name: 'Ann', place: 'Ashford', ...marks } as SaveInfo;
  expect(saveLine({ slot, info })).toBe(line);
});
