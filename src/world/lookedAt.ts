/** What the player reads about the thing before them: as much as they wish for. */

import type { Thing } from '../scenes/things';
import { modEnabled, readModSetting } from '../systems/settings/modSettings';

const MOD = 'worldTooltips';

/** A lever that one has to find may keep its secret; what lies in a chest is told in any case. */
export function nameOfThing(thing: Thing): string {
  const isTold = modEnabled(MOD)
    ? thing.kind !== 'lever' || !readModSetting<boolean>(MOD, 'HideDefaultInteractTooltip', false)
    : thing.kind === 'loot';
  return (isTold && thing.name()) || '';
}
