/** Settings of the two mods for boats and for life under water. */

import { isActive, isModSwitchOn, readModSetting } from '../../systems/settings/modSettings';

/** Id of the boats mod. */
export const MOD = 'comeSailAway';
export const SEA_MOD = 'nimbrelPuddleNoMore';

/** Whether ships fight, and can be boarded. */
export const doShipsFight = (): boolean => isActive('navalCombat');

/** Volume of the sounds of boats, 0 to 1. */
export const boatVolume = (): number => readModSetting(MOD, 'Audio.SoundVolume', 1);

/** A number from the settings of the underwater mod; 0 while the mod is off. */
export const seaSetting = (key: string, fallback: number): number =>
  isActive(SEA_MOD) ? readModSetting(SEA_MOD, key, fallback) : 0;

export const isSeaSettingOn = (key: string): boolean => isModSwitchOn(SEA_MOD, key);
