/** Lets the player sleep as long as a party member nearby. */

import { readSetting } from '../../../systems/settings/settings';
import { t } from '../../../text/textManager';
import { hudText } from '../../../ui/notify';
import type { Resting } from '../../character/resting';
import { mayInterrupt } from '../../mayInterrupt';
import type { Uses } from '../../uses';
import type { Mates } from './mates';
import type { Party } from './party';

/** Metres between two who sleep together. */
const NEAR_M = 15;

export class Sleepers {
  /** The player sleeps because of another member: do not send it on. */
  #follows = false;
  readonly #undo: (() => void)[];

  constructor(
    private readonly world: Uses<'changing' | 'combat' | 'events'>,
    private readonly party: Party,
    private readonly mates: Mates,
    private readonly resting: Resting,
  ) {
    this.#undo = [
      world.events.liesDown.on((hours) => {
        if (!this.#follows) party.line.send('mateSleeps', hours);
        this.#follows = false;
      }),
      party.line.on('mateSleeps', (from, hours) => this.#join(from, hours)),
    ];
  }

  #join(from: string, hours: number): void {
    if (!readSetting('Peers', 'Rest') || !mayInterrupt(this.world)) return;
    if (!this.mates.around(NEAR_M).includes(from)) return;
    // Until `liesDown`, which the window fires only once it is visible.
    this.#follows = true;
    if (this.resting.sleepAlong(hours)) hudText(t('party.sleeps', { name: this.party.nameOf(from) }));
    else this.#follows = false;
  }

  end(): void {
    for (const undo of this.#undo) undo();
  }
}
