/** Doors, levers and other moved things of a dungeon, the same for all players. */

import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import type { Body } from '../../../rules/online/messages';
import type { ActionRegistry, SavedAction } from '../../../scenes/actions/actionRegistry';
import type { Uses } from '../../uses';
import { roomCorner } from '../sharedPlace';

/** Metres from which a player can change a door: as far as an opening spell flies, and some steps more for delays. */
const REACH_M = 32;

export class SharedDoors {
  /** Changes from other players are not sent back. */
  #applying = false;

  constructor(
    private readonly registry: ActionRegistry,
    private readonly client: RareziSessionClient,
    private readonly world: Uses<'controller' | 'data' | 'streamer'>,
  ) {
    registry.onChanged = (rows) => {
      if (!this.#applying) client.send('doorsMoved', rows);
    };
  }

  /** Everything that is not in its original state, for players who come later. */
  get moved(): readonly SavedAction[] {
    return this.registry.collectSaveData().filter(({ state }) => state === 'end');
  }

  /** The host may change everything, other players only what they can reach. */
  receive(from: string, rows: Body<'doorsMoved'>): void {
    const { client, registry, world } = this;
    if (from === client.host) {
      this.apply(rows);
      return;
    }
    const pose = client.recordOf(from)?.pose;
    if (!pose) return;
    const [x, y, z] = roomCorner(world, [0, 0, 0]);
    const allowed = registry.changeableFrom([x + pose.x, y + pose.y, z + pose.z], REACH_M);
    this.apply(rows.filter(({ key }) => allowed.has(key)));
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
