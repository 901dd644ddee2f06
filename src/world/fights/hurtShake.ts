/** How a blow shakes the view of whoever it meets: as the game has it, or as the player has set a mod to do it. */

import { modEnabled, modSettingsOf } from '../../systems/settings/modSettings';
import { AMBIENCE } from '../pictureSettings';
import type { PlayerControl } from '../playerControl';

/** For each share of one's health that a blow takes. */
const SHAKEN = 3;
/** The mod counts in other measures. */
const MOD_MEASURE = 0.5;

export function shakeView(control: PlayerControl, share: number): void {
  if (!modEnabled(AMBIENCE)) {
    control.shake(share * SHAKEN);
    return;
  }
  const own = modSettingsOf(AMBIENCE);
  const wanted =
    Number(own['CameraShake.shakeAmountAdd']) + share * Number(own['CameraShake.shakeAmountMultiplier']);
  control.shake(Math.min(Number(own['CameraShake.maxShake']), wanted) * MOD_MEASURE, {
    fadeIn: Number(own['CameraShake.fadeInTime']),
    fadeOut: Number(own['CameraShake.fadeOutTime']),
    roughness: Number(own['CameraShake.roughness']),
  });
}
