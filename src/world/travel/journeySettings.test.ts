/*
 * Checks that a changed setting counts while its mod is on and falls back to its usual value once
 * the mod is off.
 */
import { afterEach, expect, it } from 'vitest';
import type { Json } from '../../core/saveSection';
import { writeModSetting } from '../../systems/settings/modSettings';
import { passageSettings, sellsSteps } from './journeySettings';
import { horseCartSettings } from './transportWishes';

/**
 * Each value must differ from the usual one, and read is a function because settings are looked up
 * at each call.
 */
const CASES: readonly (readonly [mod: string, setting: string, value: Json, read: () => Json])[] = [
  ['travelOptions', 'FastTravelCostScaling.ShipTravelCostScaleFactor', 5, () => passageSettings().passages],
  ['travelOptions', 'ShipTravel.OnlyFromPorts', true, () => passageSettings().onlyFromPorts],
  ['travelOptions', 'Teleportation.EnablePaidTeleportation', true, sellsSteps],
  ['horseCartAndCargo', 'Hotkeys.QuickMountDismount', 'KeyH', () => horseCartSettings().mountKey],
];

// Clears the settings and the Enabled flags, so that no case leaves its mod switched off for the
// next.
afterEach(() => {
  for (const [mod, setting] of CASES)
    for (const key of [setting, 'Enabled']) writeModSetting(mod, key, undefined);
});

it.each(CASES)('%s: %s has no effect while the mod is off', (mod, setting, value, read) => {
  const usual = read();
  writeModSetting(mod, setting, value);
  expect(read()).toBe(value);
  writeModSetting(mod, 'Enabled', false);
  expect(read()).toBe(usual);
});
