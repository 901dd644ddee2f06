import { afterEach, expect, it } from 'vitest';
import { OfferedButtons } from '../../systems/input/handButtons';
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
