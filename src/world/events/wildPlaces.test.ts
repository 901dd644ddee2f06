import { expect, test } from 'vitest';
import { Emitter } from '../../core/emitter';
import { mapIdOf } from '../../core/units';
import { writeModSetting } from '../../systems/settings/modSettings';
import { testWorld } from '../testWorld';
import { WildPlaces } from './wildPlaces';

test('the map marks places in the wild that were found, while they exist', () => {
  const maps = { getRegionIndex: () => 1, getRegion: () => ({ index: 1, name: 'Vale' }) };
  const world = testWorld({ played: new Emitter(), data: { maps: maps as never } });
  const places = new WildPlaces(world);
  places.section.load({ [mapIdOf({ x: 5, y: 6 })]: 'shrine' });
  const marked = () => world.hud.mapMarks.all().flat();
  expect(marked()).toMatchObject([{ pixel: { x: 5, y: 6 } }]);
  writeModSetting('worldOfCorvelline', 'Enabled', false);
  expect(marked()).toEqual([]);
  writeModSetting('worldOfCorvelline', 'Enabled', undefined);
});
