/** Doors, levers and what else was moved in a dungeon: whoever moves it moves it for all. */

import { isNumber, isRecord } from '../../../core/loose';
import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import type { ActionRegistry, SavedAction } from '../../../scenes/actions/actionRegistry';

export class SharedDoors {
  /** What others have moved is not told back to them. */
  #obeying = false;

  constructor(
    private readonly registry: ActionRegistry,
    client: RareziSessionClient,
  ) {
    registry.onChanged = (rows) => {
      if (!this.#obeying) client.sendAct({ k: 'moved', rows });
    };
  }

  /** All that is not as it was built, for whoever comes later. */
  get moved(): readonly SavedAction[] {
    return this.registry.collectSaveData().filter(({ state }) => state === 'end');
  }

  obey(rows: unknown): void {
    const { registry } = this;
    if (!Array.isArray(rows)) return;
    this.#obeying = true;
    for (const row of rows as readonly Partial<SavedAction>[]) {
      const entry = isRecord(row) && typeof row.key === 'string' ? registry.get(row.key) : undefined;
      if (!entry) continue;
      if (entry.kind === 'door' && isNumber(row.currentLockValue))
        entry.currentLockValue = row.currentLockValue;
      const isAtEnd = entry.state === 'end' || entry.state === 'forwards';
      if ((row.state === 'end') !== isAtEnd) registry.toggle(entry);
    }
    this.#obeying = false;
  }

  end(): void {
    this.registry.onChanged = null;
  }
}
