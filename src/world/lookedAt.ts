/** The text at the crosshair for a thing, by the player's settings. */

import type { Thing } from '../scenes/things';
import { isActive, readModSetting } from '../systems/settings/modSettings';

const MOD = 'worldTooltips';

/** A setting can hide the names of levers, so that players must find them. Piles always show their name. */
export function nameOfThing(thing: Thing): string {
  const isTold = isActive(MOD)
    ? thing.kind !== 'lever' || !readModSetting<boolean>(MOD, 'HideDefaultInteractTooltip', false)
    : thing.kind === 'loot';
  return (isTold && thing.name()) || '';
}
