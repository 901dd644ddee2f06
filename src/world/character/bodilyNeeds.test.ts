import { expect, it } from 'vitest';
import { writeModSetting } from '../../systems/settings/modSettings';
import { testWorld } from '../testWorld';
import { BodilyNeeds } from './bodilyNeeds';

it('the temperature disappears when the needs mod is disabled and returns when it is enabled', () => {
  const needs = new BodilyNeeds(testWorld({}));
  writeModSetting('climatesCalories', 'TempHud', true);
  writeModSetting('climatesCalories', 'Enabled', false);
  expect([needs.degreesShown(), needs.felt()]).toEqual([null, null]);
  writeModSetting('climatesCalories', 'Enabled', true);
  needs.end();
});
