/** Doors, levers and what else was moved in a dungeon: whoever moves it moves it for all. */

import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import type { Body } from '../../../rules/online/messages';
import type { ActionRegistry, SavedAction } from '../../../scenes/actions/actionRegistry';

export class SharedDoors {
  /** What others have moved is not told back to them. */
  #obeying = false;

  constructor(
    private readonly registry: ActionRegistry,
    client: RareziSessionClient,
  ) {
    registry.onChanged = (rows) => {
      if (!this.#obeying) client.send('doorsMoved', rows);
    };
  }

  /** All that is not as it was built, for whoever comes later. */
  get moved(): readonly SavedAction[] {
    return this.registry.collectSaveData().filter(({ state }) => state === 'end');
  }

  obey(rows: Body<'doorsMoved'>): void {
    const { registry } = this;
    this.#obeying = true;
    for (const { key, state, currentLockValue } of rows) {
      const entry = registry.get(key);
      if (!entry) continue;
      if (entry.kind === 'door' && currentLockValue !== undefined) entry.currentLockValue = currentLockValue;
      const isAtEnd = entry.state === 'end' || entry.state === 'forwards';
      if ((state === 'end') !== isAtEnd) registry.toggle(entry);
    }
    this.#obeying = false;
  }

  end(): void {
    this.registry.onChanged = null;
  }
}
