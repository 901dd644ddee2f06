/** What the fingers feel when the player's hands do something. */

import { readSetting } from '../settings/settings';
import { input } from './input';

/** Milliseconds: a button gives way, a weapon's weight pulls, a lock's pins fall or hold. */
const BUZZ = { press: 12, swing: 20, lock: 30 } as const;

/** Only a device that lies in the hands is felt, and only where the player wants it. */
export function buzz(deed: keyof typeof BUZZ): void {
  if (input.device === 'touch' && readSetting('Touch', 'Haptics')) navigator.vibrate?.(BUZZ[deed]);
}
