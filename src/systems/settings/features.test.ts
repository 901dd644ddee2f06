/*
 * Checks that the settings of features and mods survive being stored, turned off, restored, reset
 * and overruled by the shared world. The tests go through the public functions and compare what
 * can be read back afterwards, mostly as a snapshot taken before the change. All but one work on
 * the same loaded modules, so a value written in one test is still there in the next; that is why
 * several end with `featuresDefaults` and stop their watchers. The last test looks at the English
 * texts instead of settings.
 */
import { describe, expect, it, vi } from 'vitest';
import english from '../../../data/strings/en.csv?raw';
import { readStringTable } from '../../text/stringTable';
import { hasText } from '../../text/textManager';
import { FEATURE_NAMES, FEATURES, type FeatureName } from './features';
import {
  FEATURE_TILES,
  featuresAllOff,
  featuresDefaults,
  featuresRestore,
  setTile,
  tileFor,
  tileState,
} from './featureTiles';
import {
  flattenModSettings,
  isActive,
  modSettingsOf,
  obstacleTo,
  readControl,
  readModSetting,
  watchMod,
  writeModSetting,
} from './modSettings';
import { applyOverhaul, currentOverhaul, OVERHAUL_NAMES, resetWithLook } from './overhauls';
import { countDiffering, syncWithRealm, undoSync } from './realmRules';
import { readSetting, watchSetting, writeSetting } from './settings';
import { playBySharedRules, ruleFor, sharedSettings } from './sharedRules';
import { changedPrefs, resetPrefs, setPref } from './uiPrefs';

describe('the settings of a mod', () => {
  // Nested sections become flat keys, "section.setting". The text '0.25' turns into a number, 9000
  // is cut down to 1, and the unknown Colour is dropped. `Enabled` directly at the top is no
  // section, so it yields nothing, just like a section that is null.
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
    // A switch has to be a real boolean: the text 'true' turns the mod off and doesn't fall back
    // to the default, which is on.
    writeModSetting('comeSailAway', 'Enabled', 'true');
    expect(isActive('comeSailAway')).toBe(false);
    writeModSetting('comeSailAway', 'Enabled', true);
    expect(isActive('comeSailAway')).toBe(true);
    expect(flattenModSettings('no such mod', { Audio: { SoundVolume: 1 } })).toEqual({});
    // An unknown choice can be written, but reading gives a known one, so the game never has to
    // handle it.
    writeModSetting('weaponWidget', 'Recoil.Condition', 'a choice of a later version');
    expect(modSettingsOf('weaponWidget')['Recoil.Condition']).toBe('hitsAndParries');
  });
});

it('settings of a mod that were stored in sections are read, and the others are kept', async () => {
  const stored = { comeSailAway: { Audio: { SoundVolume: '0.25', Colour: 'red' }, 'Waves.Speed': 200 } };
  // The modules imported at the top have already run. After the reset, the dynamic imports run
  // them afresh, and the stored text has to be in place before `modSettings` is imported.
  vi.resetModules();
  const { pageStorage } = await import('../pageStorage');
  pageStorage.setItem('corvel.mods.v1', JSON.stringify(stored));
  const settings = await import('./modSettings');
  expect(settings.modSettingsOf('comeSailAway')).toMatchObject({
    'Audio.SoundVolume': 0.25,
    'Waves.Speed': 200,
  });
  // What couldn't be read is kept with its mod and section, without the SoundVolume that was
  // understood.
  expect(settings.unreadSettings()).toEqual([['comeSailAway', 'Audio', { Colour: 'red' }]]);
});

/**
 * Values in the order of the table, so two snapshots can be compared directly. Rows of the group
 * `settings` are not among them.
 */
const values = () => FEATURE_TILES.map(({ control }) => readControl(control));
const turn = (name: FeatureName, on: boolean) => setTile(tileFor(name), on);

describe('the features', () => {
  it('are restored after "All off", even if it was used several times', () => {
    turn('travelOptions', false);
    writeSetting('Video', 'Grass', 'half');
    const before = values();
    featuresAllOff();
    // Turned on between two calls, it enters the second plan as true and joins the values already
    // stored. The third call finds nothing on, and its empty plan must not erase them. Grass goes
    // from 'half' to 'off' and back to 'half'.
    turn('comeSailAway', true);
    featuresAllOff();
    featuresAllOff();
    expect(FEATURE_TILES.filter(tileState)).toEqual([]);
    featuresRestore();
    expect(values()).toEqual(before);
  });

  it('have their defaults again, and the keys that the player assigned', () => {
    turn('travelOptions', false);
    // The row of `blood` lists this option, and that is how the defaults reach it. The cargo
    // threshold is reset with its mod, while the key stays.
    writeSetting('Video', 'BloodAmount', 0.9);
    writeModSetting('comeSailAway', 'Cargo.CargoThreshold', 900);
    writeModSetting('comeSailAway', 'Controls.ToggleSail', 'KeyP');
    featuresDefaults();
    expect(tileState(tileFor('travelOptions'))).toBe(true);
    expect(readSetting('Video', 'BloodAmount')).toBe(0.5);
    expect(modSettingsOf('comeSailAway')).toMatchObject({
      'Cargo.CargoThreshold': 500,
      'Controls.ToggleSail': 'KeyP',
    });
  });

  it('without something that they need are off, and say what is missing', () => {
    let calls = 0;
    const stop = watchMod('handheldTorches', () => calls++);
    turn('handheldTorches', true);
    expect(isActive('handheldTorches')).toBe(true);
    turn('torchesFromItems', false);
    expect(isActive('handheldTorches')).toBe(false);
    expect(obstacleTo('handheldTorches')).toEqual({ kind: 'missing', name: 'torchesFromItems' });
    turn('torchesFromItems', true);
    // The watcher has run three times: for the mod's own switch, and for the needed feature going
    // off and coming back.
    expect([isActive('handheldTorches'), calls]).toEqual([true, 3]);
    stop();
    setPref('skin', 'classic');
    expect(obstacleTo('enhancedMap')).toEqual({ kind: 'replacedBy', name: 'classicWindows' });
    setPref('skin', 'enhanced');
    featuresDefaults();
  });
});

describe('the shared world', () => {
  it('explains everything that it decides', () => {
    const reasons = sharedSettings().map(([section, key]) => ruleFor(section, key)!.why);
    expect(reasons.length).toBeGreaterThan(0);
    expect(reasons.filter((why) => !hasText(why))).toEqual([]);
  });

  it("overrides the player's settings, which return afterwards", () => {
    const seen: boolean[] = [];
    const depth = () => readModSetting('nimbrelPuddleNoMore', 'General.WaterDepth', 0);
    writeSetting('World', 'RealForests', false);
    writeModSetting('nimbrelPuddleNoMore', 'General.WaterDepth', 40);
    const stop = watchSetting('World', 'RealForests', (on) => seen.push(on));
    expect(depth()).toBe(40);
    playBySharedRules(true);
    expect([depth(), modSettingsOf('nimbrelPuddleNoMore')['General.WaterDepth']]).toEqual([200, 200]);
    playBySharedRules(false);
    // The first false is the value reported on subscribing; true and false follow as the shared
    // rules begin and end.
    expect([depth(), seen]).toEqual([40, [false, true, false]]);
    stop();
    featuresDefaults();
  });

  it('lends its rules to single-player games, and they can be undone', () => {
    const usual = countDiffering();
    turn('smallerDungeons', true);
    writeModSetting('nimbrelPuddleNoMore', 'General.WaterDepth', 40);
    const before = [values(), modSettingsOf('nimbrelPuddleNoMore')];
    // Two more differences: the shared world has smaller dungeons off, and its water depth is not
    // 40.
    expect(countDiffering()).toBe(usual + 2);
    syncWithRealm();
    // The second call must not take the shared values for the player's own, or undoing would bring
    // back the wrong ones.
    syncWithRealm();
    expect(countDiffering()).toBe(0);
    undoSync();
    expect([values(), modSettingsOf('nimbrelPuddleNoMore')]).toEqual(before);
  });
});

it.each(OVERHAUL_NAMES)('resetting a part of the look "%s" leaves a complete one', (name) => {
  for (const reset of [
    () => resetPrefs(['skin', 'foeBar', 'cursor']),
    () => writeSetting('Video', 'RetroPicture', false),
  ]) {
    // Applied anew for each reset, because the one before has already left this look.
    applyOverhaul(name);
    resetWithLook(reset, 'enhanced');
    expect(currentOverhaul()).toBe('enhanced');
  }
});

it('a part of the HUD that was put back no longer counts as changed', () => {
  setPref('hudPlaces', { compass: [0.1, 0] });
  expect(changedPrefs(['hudPlaces'])).toBe(1);
  // An empty object counts as unchanged, although it is a new object.
  setPref('hudPlaces', {});
  expect(changedPrefs(['hudPlaces'])).toBe(0);
});

it('texts call a mod by its name on the Features page, and only the credits by its title', () => {
  const texts = [...readStringTable(english)].filter(([key]) => !/^(credits|features)\./.test(key));
  // Features without a mod add no title. The result lists text keys, so a failure names the text
  // to change.
  const titles = FEATURE_NAMES.flatMap((name) => FEATURES[name].mod?.title ?? []);
  const named = texts.filter(([, text]) => titles.some((title) => text.includes(title)));
  expect(named.map(([key]) => key)).toEqual([]);
});
