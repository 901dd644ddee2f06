import { describe, expect, it } from 'vitest';
import { hasText } from '../../text/textManager';
import {
  FEATURE_TILES,
  featuresAllOff,
  featuresRestore,
  modFeatureTile,
  setTile,
  tileState,
} from './featureTiles';
import {
  flattenModSettings,
  modEnabled,
  modSettingsOf,
  readModSetting,
  writeModSetting,
} from './modSettings';
import { differingFeatures, realmRuleOf, syncWithRealm, undoSync } from './realmRules';
import { watchSetting, writeSetting } from './settings';
import { playBySharedRules } from './sharedRules';

describe('the settings of a mod', () => {
  it.each([
    [{ Audio: { SoundVolume: '0.25', Colour: 'red' } }, { 'Audio.SoundVolume': 0.25 }],
    [{ Audio: { SoundVolume: 9000 } }, { 'Audio.SoundVolume': 1 }],
    [{ Audio: { SoundVolume: ' TRUE ' } }, { 'Audio.SoundVolume': true }],
    [{ Enabled: true, Audio: null }, {}],
    [undefined, {}],
  ])('%j flattens to %j', (sections, flat) => {
    expect(flattenModSettings('comeSailAway', sections)).toEqual(flat);
  });

  it("return the player's choice, or the default", () => {
    expect(modSettingsOf('comeSailAway')).toMatchObject({ Enabled: true, 'Audio.SoundVolume': 1 });
    writeModSetting('comeSailAway', 'Enabled', 'true');
    expect(modEnabled('comeSailAway')).toBe(false);
    writeModSetting('comeSailAway', 'Enabled', true);
    expect(modEnabled('comeSailAway')).toBe(true);
    expect(flattenModSettings('no such mod', { Audio: { SoundVolume: 1 } })).toEqual({});
  });
});

describe('the features', () => {
  it('are restored after "All off", even if it was used several times', () => {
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
    setTile(third!, true);
  });

  it('refer to a mod and its setting', () => {
    const tile = modFeatureTile('comeSailAway', () => 'now', 'world');
    expect([tile.id, tile.control, tile.effect]).toEqual([
      'mod-comesailaway',
      { store: 'mods', vendor: 'comeSailAway', key: 'Enabled' },
      'now',
    ]);
    expect(tile.title).toBe('Boats of your own');
  });
});

it('everything that the shared world decides has an explanation', () => {
  const reasons = FEATURE_TILES.flatMap((tile) => realmRuleOf(tile)?.why ?? []);
  expect(reasons.length).toBeGreaterThan(0);
  expect(reasons.filter((why) => !hasText(why))).toEqual([]);
});

it("in the shared world its rules override the player's settings, which return afterwards", () => {
  const seen: boolean[] = [];
  const depth = () => readModSetting('nimbrelPuddleNoMore', 'General.WaterDepth', 0);
  writeSetting('World', 'RealForests', false);
  writeModSetting('nimbrelPuddleNoMore', 'General.WaterDepth', 40);
  const stop = watchSetting('World', 'RealForests', (on) => seen.push(on));
  expect(depth()).toBe(40);
  playBySharedRules(true);
  expect(depth()).toBe(200);
  playBySharedRules(false);
  expect([depth(), seen]).toEqual([40, [false, true, false]]);
  stop();
  writeSetting('World', 'RealForests', true);
});

it("a single-player game can use the shared world's rules, and undo that", () => {
  const states = () => FEATURE_TILES.map(tileState);
  setTile(FEATURE_TILES.find(({ id }) => id === 'smallerDungeons')!, true);
  const before = states();
  expect(differingFeatures().map(({ id }) => id)).toEqual(['smallerDungeons']);
  syncWithRealm();
  syncWithRealm();
  expect(differingFeatures()).toEqual([]);
  undoSync();
  expect(states()).toEqual(before);
});
