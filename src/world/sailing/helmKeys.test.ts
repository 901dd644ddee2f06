/*
 * Checks that claiming the helm brings the touch button for leaving it and lets a gamepad code
 * stand in for the trim modifier. Offered buttons are shared state, so each test releases what it
 * claimed.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { OfferedButtons } from '../../systems/input/handButtons';
import { input } from '../../systems/input/input';
import { writeSetting } from '../../systems/settings/settings';
import { HelmKeys } from './helmKeys';

afterEach(() => {
  writeSetting('Touch', 'SecondButton', 'jump');
});

it('touch screens have the button for leaving the helm, whatever the player has chosen for land', () => {
  writeSetting('Touch', 'SecondButton', 'castSpell');
  const keys = new HelmKeys();
  keys.claim();
  expect(OfferedButtons.all).toEqual(['jump']);
  keys.release();
  expect(OfferedButtons.all).toEqual([]);
});

it('players with a gamepad can trim the square sails, too', () => {
  const [pad = ''] = input.handsOf('run');
  // Just this code counts as held, so the keyboard's key cannot satisfy the check below.
  const held = vi.spyOn(input, 'heldKey').mockImplementation((code) => code === pad);
  const keys = new HelmKeys();
  keys.claim();
  // Asked before `release`, which empties the hand codes.
  expect(keys.held('trimModifier')).toBe(true);
  keys.release();
  held.mockRestore();
});
