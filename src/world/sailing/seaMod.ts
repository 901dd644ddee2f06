/** What the player wants of boats, and of the sea below its surface. */

import { modEnabled, modWants, readModSetting } from '../../systems/settings/modSettings';

/** The settings of boats. */
export const MOD = 'comeSailAway';
export const SEA_MOD = 'nimbrelPuddleNoMore';

/** How loud hulls, oars and sails are. */
export const boatVolume = (): number => readModSetting(MOD, 'Audio.SoundVolume', 1);

/** A number of it; nothing lives and lies there when the whole is off. */
export const seaWish = (key: string, fallback: number): number =>
  modEnabled(SEA_MOD) ? readModSetting(SEA_MOD, key, fallback) : 0;

export const wantsSea = (key: string): boolean => modWants(SEA_MOD, key);
