import { describe, expect, it } from 'vitest';
import {
  FEATURE_TILES,
  featuresAllOff,
  featuresRestore,
  modFeatureTile,
  setTile,
  tileState,
} from './featureTiles';
import { flattenModSettings, modEnabled, modSettingsOf, writeModSetting } from './modSettings';

describe('the settings of a mod', () => {
  it.each([
    [{ Waves: { Speed: '250', Colour: 'red' } }, { 'Waves.Speed': 250 }],
    [{ Waves: { Speed: 9000 } }, { 'Waves.Speed': 400 }],
    [{ Waves: { Speed: ' TRUE ' } }, { 'Waves.Speed': true }],
    [{ Enabled: true, Waves: null }, {}],
    [undefined, {}],
  ])('%j flattens to %j', (sections, flat) => {
    expect(flattenModSettings('comeSailAway', sections)).toEqual(flat);
  });

  it('are what the player chose over what they are at first', () => {
    expect(modSettingsOf('comeSailAway')).toMatchObject({ Enabled: true, 'Waves.Speed': 100 });
    writeModSetting('comeSailAway', 'Enabled', 'true');
    expect(modEnabled('comeSailAway')).toBe(false);
    writeModSetting('comeSailAway', 'Enabled', true);
    expect(modEnabled('comeSailAway')).toBe(true);
    expect(flattenModSettings('no such mod', { Waves: { Speed: 1 } })).toEqual({});
  });
});

describe('the features', () => {
  it('come back as they were, however often all were turned off', () => {
    const [first, second, third] = FEATURE_TILES;
    const states = () => FEATURE_TILES.map(tileState);
    setTile(third!, false);
    const before = states();
    featuresAllOff();
    setTile(second!, true);
    featuresAllOff();
    featuresAllOff();
    expect(states()).not.toContain(true);
    featuresRestore();
    expect(states()).toEqual(before);
    expect(tileState(first!)).toBe(true);
  });

  it('name a mod and its setting', () => {
    const tile = modFeatureTile('comeSailAway', () => 'now', 'world');
    expect([tile.id, tile.control, tile.effect]).toEqual([
      'mod-comesailaway',
      { store: 'mods', vendor: 'comeSailAway', key: 'Enabled' },
      'now',
    ]);
    expect(tile.title).toContain('Come Sail Away');
  });
});
