/** Camera shake when the player is hit, with the settings of a mod if it is enabled. */

import { isActive, modSettingsOf } from '../../systems/settings/modSettings';
import type { PlayerControl } from '../playerControl';
import { AMBIENCE } from '../videoSettings';

/** Shake per fraction of health lost. */
const SHAKE_PER_HEALTH = 3;
/** Converts the mod's values. */
const MOD_SCALE = 0.5;

export function shakeView(control: PlayerControl, share: number): void {
  if (!isActive(AMBIENCE)) {
    control.shake(share * SHAKE_PER_HEALTH);
    return;
  }
  const own = modSettingsOf(AMBIENCE);
  const wanted =
    Number(own['CameraShake.shakeAmountAdd']) + share * Number(own['CameraShake.shakeAmountMultiplier']);
  control.shake(Math.min(Number(own['CameraShake.maxShake']), wanted) * MOD_SCALE, {
    fadeIn: Number(own['CameraShake.fadeInTime']),
    fadeOut: Number(own['CameraShake.fadeOutTime']),
    roughness: Number(own['CameraShake.roughness']),
  });
}
