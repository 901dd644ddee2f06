/** Whoever lies down near a member of the party who sleeps gets up with them again. */

import { wholeUpTo } from '../../../core/loose';
import { readSetting } from '../../../systems/settings/settings';
import { t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import { anyWindowOpen } from '../../../ui/parts/windowStack';
import type { Resting } from '../../character/resting';
import type { WorldRuntime } from '../../worldRuntime';
import type { Mates } from './mates';
import type { Party } from './party';

/** Metres. */
const BESIDE = 15;
const MOST_HOURS = 96;

export class Sleepers {
  /** They sleep because somebody else does: nobody follows them in turn. */
  #follows = false;
  readonly #undo: (() => void)[];

  constructor(
    world: WorldRuntime,
    private readonly party: Party,
    private readonly mates: Mates,
    private readonly resting: Resting,
  ) {
    this.#undo = [
      world.events.liesDown.on((hours) => {
        if (!this.#follows) party.line.sendAct({ k: 'sleep', hours });
      }),
      party.line.acted.on((from, { k, hours }) => {
        if (k === 'sleep') this.#join(from, wholeUpTo(hours, MOST_HOURS) ?? 0);
      }),
    ];
  }

  #join(from: string, hours: number): void {
    if (hours < 1 || !readSetting('Peers', 'Rest') || anyWindowOpen()) return;
    if (!this.mates.around(BESIDE).includes(from)) return;
    this.#follows = true;
    if (this.resting.sleepAlong(hours)) hudText(t('party.sleeps', { name: this.party.nameOf(from) }));
    this.#follows = false;
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
