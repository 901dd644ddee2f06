/** Doors, levers and other moved things of a dungeon, the same for all players. */

import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import type { Body } from '../../../rules/online/messages';
import type { ActionRegistry, SavedAction } from '../../../scenes/actions/actionRegistry';

export class SharedDoors {
  /** Changes from other players are not sent back. */
  #applying = false;

  constructor(
    private readonly registry: ActionRegistry,
    client: RareziSessionClient,
  ) {
    registry.onChanged = (rows) => {
      if (!this.#applying) client.send('doorsMoved', rows);
    };
  }

  /** Everything that is not in its original state, for players who come later. */
  get moved(): readonly SavedAction[] {
    return this.registry.collectSaveData().filter(({ state }) => state === 'end');
  }

  apply(rows: Body<'doorsMoved'>): void {
    const { registry } = this;
    this.#applying = true;
    for (const { key, state, currentLockValue } of rows) {
      const entry = registry.get(key);
      if (!entry) continue;
      if (entry.kind === 'door' && currentLockValue !== undefined) entry.currentLockValue = currentLockValue;
      const isAtEnd = entry.state === 'end' || entry.state === 'forwards';
      if ((state === 'end') !== isAtEnd) registry.toggle(entry);
    }
    this.#applying = false;
  }

  end(): void {
    this.registry.onChanged = null;
  }
}
