/** Doors, levers and other moved things of a dungeon, the same for all players. */

import { clamp } from '../../../core/maths/scalar';
import type { RareziSessionClient } from '../../../net/relay/sessionClient';
import { MAX_PICKABLE_LOCK } from '../../../rules/character/locks';
import type { Body } from '../../../rules/online/messages';
import { type ActionRegistry, isAtEnd, type SavedAction } from '../../../scenes/actions/actionRegistry';
import type { Uses } from '../../uses';
import { roomCorner } from '../sharedPlace';

/** Metres from which a player can change a door: as far as an opening spell flies, and some steps more for delays. */
const REACH_M = 32;
/** Milliseconds in which the host may not know of a change yet. */
const HOST_DELAY_MS = 2000;

export class SharedDoors {
  /** Changes from other players are not sent back. */
  #applying = false;
  /** When each thing was last moved. */
  readonly #movedAt = new Map<string, number>();

  constructor(
    private readonly registry: ActionRegistry,
    private readonly client: RareziSessionClient,
    private readonly world: Uses<'controller' | 'data' | 'streamer'>,
  ) {
    registry.onChanged = (rows) => {
      for (const { key } of rows) this.#movedAt.set(key, performance.now());
      if (!this.#applying) client.send('doorsMoved', rows);
    };
  }

  /** Everything that is not in its original state, for players who come later. */
  get moved(): readonly SavedAction[] {
    return this.registry.moved;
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

  /**
   * Takes over the host's state of the whole place. What it does not name is as it was at first, whatever the player
   * remembers of an earlier visit.
   */
  applyWhole(moved: Body<'doorsMoved'>): void {
    const { registry } = this;
    const named = new Set(moved.map(({ key }) => key));
    const back = registry.moved.flatMap(({ key }): Body<'doorsMoved'> => {
      const entry = named.has(key) ? undefined : registry.get(key);
      if (!entry) return [];
      return [{ key, state: 'start', ...(entry.kind === 'door' && { currentLockValue: entry.firstLock }) }];
    });
    const since = performance.now() - HOST_DELAY_MS;
    this.apply([...moved, ...back].filter(({ key }) => (this.#movedAt.get(key) ?? since) <= since));
  }

  apply(rows: Body<'doorsMoved'>): void {
    const { registry } = this;
    this.#applying = true;
    for (const { key, state, currentLockValue } of rows) {
      const entry = registry.get(key);
      if (!entry) continue;
      // A lock that nobody can pick would keep others in.
      if (entry.kind === 'door' && currentLockValue !== undefined)
        entry.currentLockValue = clamp(currentLockValue, 0, Math.max(entry.firstLock, MAX_PICKABLE_LOCK));
      if ((state === 'end') !== isAtEnd(entry)) registry.toggle(entry);
    }
    this.#applying = false;
  }

  end(): void {
    this.registry.onChanged = null;
  }
}
