/** Shows a message once when the wagon's condition gets worse. */

import { hasWagon } from '../../rules/items/carry';
import type { Upkeep } from '../../rules/lifeRecords';
import { type WagonState, wagonState } from '../../rules/property/upkeep';
import { readSetting } from '../../systems/settings/settings';
import { t } from '../../text/textManager';
import { hudText } from '../../ui/notify';
import type { Uses } from '../uses';

export class WagonWear {
  /**
   * Starting at 'sound' means that a wagon already rickety or failing at the first look is
   * announced once.
   */
  #was: WagonState = 'sound';

  constructor(private readonly world: Uses<'player'>) {}

  look(upkeep: Upkeep): void {
    const state = wagonState(upkeep);
    if (state === this.#was) return;
    // Stored before the checks below, so a change that happens without a wagon, or with the
    // setting off, counts as seen and is not announced later.
    this.#was = state;
    if (!hasWagon(this.world.player) || readSetting('World', 'WagonUpkeep') === 'off') return;
    if (state === 'rickety' || state === 'failing')
      hudText(t(`wagon.upkeep.boons.${state}`, { name: t('gear.wagon') }));
  }
}
