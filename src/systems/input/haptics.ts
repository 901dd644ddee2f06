/** Vibration feedback on touch devices. */

import { readSetting } from '../settings/settings';
import { input } from './input';

/** Durations in milliseconds. */
const BUZZ = { press: 12, swing: 20, lock: 30 } as const;

/** Vibrates only with touch input, and if the player has enabled it. */
export function buzz(deed: keyof typeof BUZZ): void {
  if (input.device === 'touch' && readSetting('Touch', 'Haptics')) navigator.vibrate?.(BUZZ[deed]);
}
